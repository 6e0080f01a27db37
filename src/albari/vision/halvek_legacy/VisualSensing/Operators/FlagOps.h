/*
 * Turns a number into yes or no, by a threshold or by a range. In both classes map compares first
 * and then matches the result with a flag, so changing the flag swaps what passes and what fails.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FLAGOPS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FLAGOPS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// What decides by a number. People may write short forms, which are read only:
// "below 0.5" and "outside 0 - 1".

class vop_ThrFlagOp : public ebs_TmplRecord<vop_ThrFlagOp, ets_FlagOperator> {
 public:
  FACE_CLASS_ID(vop_ThrFlagOp)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  // Self may be const, so one list can serve visitors that write and those that read. Streams
  // other than text are read in this order, so changing it changes their layout.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("thr =   ", selfA.thr);
    visitA("above = ", selfA.above);
  }
  esm_InStream& read(esm_InStream& inA) override;

  // A value equal to thr is not above it: with a thr of 0.5, 0.5 passes only if the flag is false.
  // The same goes for NaN.
  bool map(float valueA) const override { return (valueA > thr) == above; }

  float thr = 0;
  bool above = true;  // Else what is not above it passes.
};

class vop_RangeFlagOp
    : public ebs_TmplRecord<vop_RangeFlagOp, ets_FlagOperator> {
 public:
  FACE_CLASS_ID(vop_RangeFlagOp)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("min =    ", selfA.min);
    visitA("max =    ", selfA.max);
    visitA("inside = ", selfA.inside);
  }
  esm_InStream& read(esm_InStream& inA) override;

  // The range holds min but not max: from 0 to 1, 0 is inside and 1 is not, so ranges that touch
  // share no value.
  bool map(float valueA) const override {
    return (min <= valueA && valueA < max) == inside;
  }

  // Equal bounds hold no number, so a new object passes nothing until they are set.
  float min = 0;
  float max = 0;
  bool inside = true;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FLAGOPS_H_
