/*
 * Runs the filter on a square root of the information instead of the covariance: infoSqrt * x =
 * infoState is a system of equations for the state x, whose noise has unit covariance. Both
 * updates join new equations to this system, eliminate unknowns by Householder reflections, and
 * keep the rows that determine the state. prepare() builds the system from initStateCov.
 * timeUpdate() leaves its prediction in infoState and mexsUpdate() solves for state, so the two
 * must alternate.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/KalmanSRIF.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/TriangularMat.h"

FACE_NAMESPACE_BEGIN

namespace {

// The inverse of the lower triangular root of a covariance.
ets_FloatMat infoSqrtOf(const ets_FloatMat& covA, const char* notDecomposableA,
                        const char* notInvertibleA) {
  if (covA.height() == 0) return ets_FloatMat();
  bool success = true;
  // For a variance of 4 the root is 2 and the result 0.5, so multiplying by it brings the noise to
  // unit variance.
  const ets_FloatMat root = ets_choleskyDecompose(covA, &success);
  if (!success) throw ert_Error("%s", notDecomposableA);
  const ets_FloatMat inverse = ets_invertLowerTriangular(root, &success);
  if (!success) throw ert_Error("%s", notInvertibleA);
  return inverse;
}

// Copies a matrix, or a vector as a column, to its place in a system of
// equations.
void place(const ets_FloatMat& matA, int32 rowA, int32 colA,
           ets_FloatMat& equationsA) {
  for (int32 i = 0; i < matA.height(); ++i)
    std::copy(matA[i].begin(), matA[i].end(), &equationsA[rowA + i][colA]);
}

void place(const ets_FloatVec& vecA, int32 rowA, int32 colA,
           ets_FloatMat& equationsA) {
  for (int32 i = 0; i < vecA.size(); ++i) equationsA[rowA + i][colA] = vecA[i];
}

// Solves the equations for their first unknowns: these vanish from all rows but
// the first ones.
void eliminate(int32 unknownsA, ets_FloatMat& equationsA) {
  ets_FloatMat reflection, projection;
  for (int32 i = 0; i < unknownsA; ++i)
    ets_householderZeroRowLeftOf(equationsA, i, i, reflection, projection);
}

}  // namespace

ebs_Object& est_KalmanSRIF::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<est_KalmanSRIF>(objectA);
}

void est_KalmanSRIF::prepare() {
  infoSqrt = infoSqrtOf(
      initStateCov,
      "void est_KalmanSRIF::convertInitStateNoiseCov() : initial state "
      "covariance matrix is not decomposable",
      "void est_KalmanSRIF::convertInitStateNoiseCov() : decomposed initial "
      "state covariance matrix is not invertible");
  convertMexNoiseCov();
  infoState = infoSqrt * state;
  if (hasGivenTrans() && transJacobian.height() == 0)
    transJacobian.setIdentity(stateDim);
  lastWasTimeUpdateE = false;
  // Cleared last, so that a raise above makes the next update try again.
  initStateCovChanged = false;
}

void est_KalmanSRIF::convertMexNoiseCov() {
  mexNoiseInfoSqrt = infoSqrtOf(
      mexNoiseCov,
      "void est_KalmanSRIF::convertMexNoiseCov() : measurement covariance "
      "matrix is not decomposable",
      "void est_KalmanSRIF::convertMexNoiseCov() : decomposed measurement "
      "covariance matrix is not invertible");
  mexNoiseCovChanged = false;
}

ets_FloatMat est_KalmanSRIF::transInverse() const {
  bool success;
  const ets_FloatMat& jacobian =
      transJacobian.height() == 0 ? trans : transJacobian;
  const ets_FloatMat inverse = jacobian.inverse(&success);
  if (!success) {
    throw ert_Error(
        "void est_KalmanSRIF::invertTrans() : something went wrong inverting "
        "the transition function");
  }
  return inverse;
}

// The unknowns are the noise of the step and the state after it. What is known
// of the state before it becomes an equation for both.
void est_KalmanSRIF::timeUpdate(float dtA) {
  if (initStateCovChanged) prepare();
  if (lastWasTimeUpdateE) {
    ert_warn(
        "void est_KalmanSRIF::timeUpdate( float ) : time/mex updates must "
        "alternate, trying automatic repair by running the skipped operation "
        "now!");
    mexsUpdate();
  }
  if (evalDiscreteModel(dtA)) {
    constexpr char kError[] =
        "void est_KalmanSRIF::timeUpdate( float ) : something went wrong "
        "computing the process noise data equation";
    // evalDiscreteModel() has cleared the flag and noted dtA; if the root raises, the same step
    // must not pass as up to date next time.
    coeffsChanged = true;  // Unless the noise can be used, too.
    procNoiseInfoSqrt = infoSqrtOf(procNoiseCov, kError, kError);
    coeffsChanged = false;
  }
  const int32 size = stateDim;
  // The state before is the inverse of trans times (state after - noise), hence stepInfo for the
  // new state and its negative for the noise.
  const ets_FloatMat stepInfo = infoSqrt * transInverse();
  ets_FloatMat equations(2 * size + 1, 2 * size);
  equations.fill(0);
  place(procNoiseInfoSqrt, 0, 0, equations);
  place(stepInfo * -1, size, 0, equations);
  place(stepInfo, size, size, equations);
  // With a given trans, state is already the one after the step, so stepInfo applies to it and not
  // infoSqrt.
  infoState = (hasGivenTrans() ? stepInfo : infoSqrt) * state;
  place(infoState, size, 2 * size, equations);
  eliminate(size, equations);
  // One state of 6 with covariance 9, trans 1 and noise 16: the rows (1/4, 0 | 0) and (-1/3, 1/3 |
  // 2) leave (0, 1/5 | 6/5) up to sign, which is state 6 with covariance 25.
  for (int32 i = 0; i < size; ++i) {
    infoSqrt[i] = equations[size + i].part(size, size);
    infoState[i] = equations[size + i][2 * size];
  }
  lastWasTimeUpdateE = true;
}

// Each measurement is one more equation for the state.
bool est_KalmanSRIF::mexsUpdate() {
  if (initStateCovChanged) prepare();
  if (mexNoiseCovChanged) convertMexNoiseCov();
  // Callers may have set the state since the last measurements.
  if (!lastWasTimeUpdateE) infoState = infoSqrt * state;
  const int32 size = stateDim;
  // The inverse root is lower triangular, so its leading block serves the first mexCount
  // measurements without a new decomposition.
  const ets_FloatMat whitening =
      est_leadingBlock(mexNoiseInfoSqrt, mexCount, mexCount);
  const ets_FloatMat jacobian = est_leadingBlock(mexJacobian, size, mexCount);
  ets_FloatVec values = mex.part(mexCount, 0);
  // Turns the caller's prediction into a linear equation: jacobian * x equals what was measured,
  // less predMex, plus jacobian * state.
  if (hasPredictedMex())
    values = values - predMex.part(mexCount, 0) + jacobian * state;

  ets_FloatMat equations(size + 1, size + mexCount);
  place(infoSqrt, 0, 0, equations);
  place(infoState, 0, size, equations);
  place(whitening * jacobian, size, 0, equations);
  place(whitening * values, size, size, equations);
  eliminate(size, equations);
  for (int32 i = 0; i < size; ++i) {
    infoSqrt[i] = equations[i].part(size, 0);
    infoState[i] = equations[i][size];
  }
  // What is left on the right side below the solved rows is the part of the equations that no
  // state can satisfy.
  residualValue = equations.column(size).part(mexCount, size).norm();
  state = ets_solveUpperTriangular(infoSqrt, infoState);
  mexCount = 0;
  lastWasTimeUpdateE = false;
  return true;
}

FACE_NAMESPACE_END
