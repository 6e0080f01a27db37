#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LINEARESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LINEARESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// How vectors of one space follow from those of another, and the estimator that
// found it out. Files hold both; nothing here estimates.

class est_FloatLinEstResult : public ebs_TmplRecord<est_FloatLinEstResult> {
 public:
  FACE_CLASS_ID(est_FloatLinEstResult)
  static constexpr ebs_RecordTraits kRecord{
      100, ebs_REC_NAME | ebs_REC_BLANK | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("in offset vector =  ", selfA.inOffset);
    visitA("out offset vector = ", selfA.outOffset);
    visitA("matrix =            ", selfA.matrix);
  }

  ebs_Object& operator=(const ebs_Object& objectA) override;
  void free() override;

  ets_FloatVec inOffset;
  ets_FloatVec outOffset;
  ets_FloatMat matrix;
  // These are copied, but not stored.
  int32 count = 0;
  ets_FloatVec aux;
};

class est_LinearEstimator : public ebs_TmplRecord<est_LinearEstimator> {
 public:
  FACE_CLASS_ID(est_LinearEstimator)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME | ebs_REC_BLANK};

  ebs_Object& operator=(const ebs_Object& objectA) override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LINEARESTIMATOR_H_
