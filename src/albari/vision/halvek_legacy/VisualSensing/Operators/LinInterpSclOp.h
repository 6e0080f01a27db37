#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_LININTERPSCLOP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_LININTERPSCLOP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// A curve of straight lines from key to key. Outside, it stays at the values of
// the ends. Text "vop_LinInterpSclOp 1.00 { 0 --> 10 1 --> 20 }".
class vop_LinInterpSclOp
    : public ebs_TmplRecord<vop_LinInterpSclOp, ets_ScalarOperator> {
 public:
  FACE_CLASS_ID(vop_LinInterpSclOp)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("", selfA.keys);
    visitA("", selfA.values);
  }

  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  // Raises unless each key has a value, and the keys are in order. Nothing else
  // is ever read.
  void checkConsistency() const;

  // 0 without keys. Of equal keys, the last one counts.
  float map(float valueA) const override;

  ebs_FloatArr keys;
  ebs_FloatArr values;

 private:
  void readPairs(esm_InStream& inA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_LININTERPSCLOP_H_
