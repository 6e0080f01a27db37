#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LINEARESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LINEARESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

// How vectors of one space follow from those of another, and the estimator that
// found it out. Files hold both; nothing here estimates.

class est_FloatLinEstResult : public ebs_Object {
 public:
  FACE_CLASS_ID(est_FloatLinEstResult)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("in offset vector =  ", selfA.inOffset);
    visitA("out offset vector = ", selfA.outOffset);
    visitA("matrix =            ", selfA.matrix);
  }

  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Compares what files hold.
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  ets_FloatVec inOffset;
  ets_FloatVec outOffset;
  ets_FloatMat matrix;
  // These are copied, but not stored.
  int32 count = 0;
  ets_FloatVec aux;
};

class est_LinearEstimator : public ebs_Object {
 public:
  FACE_CLASS_ID(est_LinearEstimator)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
};

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LINEARESTIMATOR_H_
