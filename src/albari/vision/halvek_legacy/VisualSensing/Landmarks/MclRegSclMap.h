#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_MCLREGSCLMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_MCLREGSCLMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Makes one number of the scores of several classes, such as an age: a
// polynomial of each, added up and held between two limits.
class vlf_MclRegSclMap
    : public ebs_TmplRecord<vlf_MclRegSclMap, ets_ScalarMap> {
 public:
  FACE_CLASS_ID(vlf_MclRegSclMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("pre map =  ", selfA.preMap);
    visitA("order =    ", selfA.order);
    visitA("vec =      ", selfA.vec);
    visitA("map offs = ", selfA.mapOffs);
    visitA("use exp =  ", selfA.useExp);
    visitA("fix offs = ", selfA.fixOffs);
    visitA("min out =  ", selfA.minOut);
    visitA("max out =  ", selfA.maxOut);
  }

  float map(const ets_FloatVec& inA) const override;

  ebs_ObjectRef preMap;  // An ets_VectorMap for the scores, or none.
  int32 order = 0;       // Of the polynomials.
  ets_FloatVec vec;      // Their coefficients, without the constants.
  float mapOffs = 0;     // The constant.
  bool useExp = false;   // Of the result.
  float fixOffs = 0;     // To be taken off then.
  float minOut = 0;
  float maxOut = 0;  // Wins if it is the smaller one.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_MCLREGSCLMAP_H_
