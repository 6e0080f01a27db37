#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANSRIF_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANSRIF_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kalman.h"

FACE_NAMESPACE_BEGIN

// The square-root information filter, which keeps its precision where the other
// two lose it. Instead of stateCov it has a matrix R with
//
//   transpose of R * R = inverse of the state's covariance
//
// All covariances of the model have to be positive definite. Time updates leave
// the state to the next mexsUpdate(), which has to follow each of them, and the
// control input to the caller.
class est_KalmanSRIF : public est_Kalman {
 public:
  FACE_CLASS_ID(est_KalmanSRIF)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  void prepare() override;
  // The step is transJacobian if there is one, else trans. It has to be
  // invertible.
  void timeUpdate(float dtA) override;
  bool mexsUpdate() override;

  ets_FloatMat infoSqrt;   // R.
  ets_FloatVec infoState;  // R * state.
  ets_FloatMat procNoiseInfoSqrt;
  ets_FloatMat mexNoiseInfoSqrt;
  // How much the last measurements contradicted the state and each other, in
  // standard deviations.
  float residualValue = 0;

 private:
  void convertMexNoiseCov();
  ets_FloatMat transInverse() const;

  bool lastWasTimeUpdateE = false;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMANSRIF_H_
