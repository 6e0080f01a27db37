#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANSEQ_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANSEQ_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kalman.h"

FACE_NAMESPACE_BEGIN

// Takes one measurement after the other, which needs no inverse of a matrix.
// Their noise has to be independent: only the diagonal of mexNoiseCov counts.
class est_KalmanSeq : public est_Kalman {
 public:
  FACE_CLASS_ID(est_KalmanSeq)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Leaves the gain as it is.
  bool mexsUpdate() override;
  void setR(int32 rowA, int32 colA, float valueA) override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANSEQ_H_
