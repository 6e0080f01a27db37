/*
 * Corrects the state by one waiting measurement after the other, so a later one is compared with
 * an estimate that the earlier ones have moved. mexsUpdate() divides by a single number for each
 * and stores its copies only at the end. setR() turns away noise that this splitting would ignore.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanSeq.h"

FACE_NAMESPACE_BEGIN

namespace {

void subtractProduct(ets_FloatMat& matA, const ets_FloatVec& colA,
                     const ets_FloatVec& rowA) {
  for (int32 i = 0; i < matA.height(); ++i) matA[i] -= rowA * colA[i];
}

}  // namespace

ebs_Object& est_KalmanSeq::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<est_KalmanSeq>(objectA);
}

bool est_KalmanSeq::mexsUpdate() {
  ets_FloatVec newState(state);
  ets_FloatMat cov(stateCov);
  for (int32 i = 0; i < mexCount; ++i) {
    const ets_FloatVec& jacobian = mexJacobian[i];
    const float noise = mexNoiseCov[i][i];
    const ets_FloatVec crossCov = cov * jacobian;
    const float innovationCov = jacobian.dotPrd(crossCov) + noise;
    // If this raises, state, stateCov and mexCount are still as before.
    requireDivisor(innovationCov);
    const ets_FloatVec scalarGain = crossCov * (1 / innovationCov);
    residual[i] = mex[i] - jacobian.dotPrd(newState);
    newState += scalarGain * residual[i];
    // (1 - K h) * cov * transpose of (1 - K h) + K * noise * transpose of K,
    // which rounding cannot turn negative.
    subtractProduct(cov, scalarGain, crossCov);
    // With variance 5, noise 2 and h = 1, the first step leaves 10/7 and this one subtracts 0: it
    // only mends rounding.
    subtractProduct(cov, cov * jacobian - scalarGain * noise, scalarGain);
  }
  state = newState;
  stateCov = cov;
  mexCount = 0;
  return true;
}

void est_KalmanSeq::setR(int32 rowA, int32 colA, float valueA) {
  if (rowA != colA) {
    ert_warn(
        "est_KalmanSeq::setR( * ) : addressing an off-diagonal element in the "
        "measurement covariance matrix");
    return;
  }
  est_Kalman::setR(rowA, colA, valueA);
}

FACE_NAMESPACE_END
