/*
 * Corrects state and covariance by the collected measurements in one step, inverting the
 * covariance of their innovations.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanReg.h"

FACE_NAMESPACE_BEGIN

ebs_Object& est_KalmanReg::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<est_KalmanReg>(objectA);
}

bool est_KalmanReg::mexsUpdate() {
  if (mexCount == 0) return true;
  const ets_FloatMat jacobian =
      est_leadingBlock(mexJacobian, stateDim, mexCount);
  const ets_FloatMat crossCov = stateCov * jacobian.transposed();
  const ets_FloatMat innovationCov =
      jacobian * crossCov + est_leadingBlock(mexNoiseCov, mexCount, mexCount);
  if (mexCount == 1) requireDivisor(innovationCov[0][0]);
  bool invertible;
  const ets_FloatMat inverse = innovationCov.inverse(&invertible);
  if (!invertible) raiseNoGain();

  // Both checks come first, so an undefined gain leaves the state alone. Covariance 4, jacobian 1
  // and noise 1 give gain 4 / 5 = 0.8, and the covariance becomes 4 - 0.8 * 4 = 0.8.
  gain = crossCov * inverse;
  state += gain * residual.part(mexCount, 0);
  stateCov = stateCov - gain * (jacobian * stateCov);
  mexCount = 0;
  return true;
}

FACE_NAMESPACE_END
