#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANREG_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANREG_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kalman.h"

FACE_NAMESPACE_BEGIN

// The textbook filter: takes all measurements at once, whose noise may be
// correlated.
class est_KalmanReg : public est_Kalman {
 public:
  FACE_CLASS_ID(est_KalmanReg)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool mexsUpdate() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANREG_H_
