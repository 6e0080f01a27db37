#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_LOGITSCLOP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_LOGITSCLOP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Turns numbers of any size into a range: the logistic function of
// factor * x + offset, from the least to the most.
class vop_LogitSclOp
    : public ebs_TmplRecord<vop_LogitSclOp, ets_ScalarOperator> {
 public:
  FACE_CLASS_ID(vop_LogitSclOp)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("factor =  ", selfA.factor);
    visitA("offset =  ", selfA.offset);
    visitA("min out = ", selfA.minOut);
    visitA("max out = ", selfA.maxOut);
  }

  vop_LogitSclOp() = default;
  vop_LogitSclOp(float factorA, float offsetA, float minOutA, float maxOutA)
      : factor(factorA), offset(offsetA), minOut(minOutA), maxOut(maxOutA) {}

  // Text may do without any field.
  esm_InStream& read(esm_InStream& inA) override;

  float map(float valueA) const override;

  float factor = 1;
  float offset = 0;
  float minOut = 0;
  float maxOut = 1;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_LOGITSCLOP_H_
