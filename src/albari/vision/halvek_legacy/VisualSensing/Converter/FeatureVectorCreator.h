#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_FEATUREVECTORCREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_FEATUREVECTORCREATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Describes a face by numbers.
class vcv_FeatureVectorCreator
    : public ebs_TmplInterface<vcv_FeatureVectorCreator> {
 public:
  FACE_CLASS_ID(vcv_FeatureVectorCreator)

  // Replaces the vector, and returns how much it counts beside those of others.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                        ets_FloatVec& vecA) const = 0;
};

// Joins the vectors of several creators into one, which a map may change. It
// counts as much as they do on average.
class vcv_FvcCatArr
    : public ebs_TmplRecord<vcv_FvcCatArr, vcv_FeatureVectorCreator> {
 public:
  FACE_CLASS_ID(vcv_FvcCatArr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("arr =     ", selfA.creators);
    visitA("vec map = ", selfA.vectorMap);
  }

  // Text may do without a map.
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { *this = vcv_FvcCatArr(); }

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  // Raises if anything else than creators and a map is there.
  void checkConsistency() const;

  ebs_ObjectArr creators;
  ebs_ObjectRef vectorMap;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_FEATUREVECTORCREATOR_H_
