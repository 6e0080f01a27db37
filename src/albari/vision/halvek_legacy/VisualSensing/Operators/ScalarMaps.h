#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_SCALARMAPS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_SCALARMAPS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Scores vectors by their product with another one.
class vop_LinSclMap : public ebs_TmplRecord<vop_LinSclMap, ets_ScalarMap> {
 public:
  FACE_CLASS_ID(vop_LinSclMap)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec =  ", selfA.vec);
    visitA("offs = ", selfA.offs);
  }

  // Raises for vectors of another length.
  float map(const ets_FloatVec& vecA) const override;

  ets_FloatVec vec;
  float offs = 0;
};

// Scores vectors, and maps the score.
class vop_SclMapSclOpChnSclMap
    : public ebs_TmplRecord<vop_SclMapSclOpChnSclMap, ets_ScalarMap> {
 public:
  FACE_CLASS_ID(vop_SclMapSclOpChnSclMap)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("scl map = ", selfA.sclMap);
    visitA("scl op =  ", selfA.sclOp);
  }

  // Raises without an ets_ScalarMap.
  float map(const ets_FloatVec& vecA) const override;

  ebs_ObjectRef sclMap;
  ebs_ObjectRef sclOp;  // An ets_ScalarOperator, if there is one.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_SCALARMAPS_H_
