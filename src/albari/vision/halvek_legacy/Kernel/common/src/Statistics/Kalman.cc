/*
 * Holds what the Kalman filters share: reading and writing the model, evaluating its matrices for
 * a time step, predicting the state and collecting measurements. A model comes in through read()
 * or init(), and both end up in start(), which sizes the working matrices from it. After that,
 * timeUpdate() predicts, setAbsMex() fills one row per measurement, and a derived class's
 * mexsUpdate() uses the rows up to mexCount. The three change flags tell updates which derived
 * matrices are out of date.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/Kalman.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MatUtil.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

// Writer and reader both walk this list, so the labels and their order are the file format.
template <typename Model, typename Visitor>
void forMatrices(Model& modelA, const Visitor& visitA) {
  visitA("system class =", modelA.systemClass);
  visitA("init state cov =", modelA.initStateCov);
  visitA("mex noise cov =", modelA.mexNoiseCov);
  visitA("control input =", modelA.controlInput);
}

// Labels run row by row, as in "transCoeff[0][1] = ". The loops follow the sizes already there, so
// a reader needs the table sized beforehand.
template <typename Polynomials, typename Visitor>
void forPolynomials(Polynomials& polynomialsA, const std::string& nameA,
                    const Visitor& visitA) {
  for (int32 i = 0; i < polynomialsA.size(); ++i) {
    const std::string row = nameA + "[" + std::to_string(i) + "][";
    for (int32 j = 0; j < polynomialsA[i].size(); ++j)
      visitA((row + std::to_string(j) + "] = ").c_str(), polynomialsA[i][j]);
  }
}

template <typename Model, typename Visitor>
void forOrders(Model& modelA, const Visitor& visitA) {
  visitA("dTE =                    ", modelA.dTE);
  visitA("trans coeff order =      ", modelA.transCoeffOrder);
  visitA("proc noise coeff order = ", modelA.procNoiseCoeffOrder);
  visitA("state pred coeff order = ", modelA.statePredCoeffOrder);
}

ets_FloatVec zeros(int32 sizeA) {
  ets_FloatVec vec;
  vec.size(sizeA, false);
  vec.fill(0);
  return vec;
}

ets_FloatMat zeros(int32 widthA, int32 heightA) {
  ets_FloatMat mat(widthA, heightA);
  mat.fill(0);
  return mat;
}

est_KalmanModel::Polynomials polynomials(int32 sizeA,
                                         const ets_FloatVec& coefficientsA) {
  est_KalmanModel::Polynomials polynomials;
  polynomials.size(sizeA, false);
  for (ert_TmplArr<ets_FloatVec>& row : polynomials) {
    row.size(sizeA, false);
    row.fill(coefficientsA);
  }
  return polynomials;
}

// More coefficients than the order are fine, fewer raise: evaluated() indexes up to the order
// without a check of its own.
void requireCoefficients(const esm_InStream& inA,
                         const est_KalmanModel::Polynomials& polynomialsA,
                         int32 orderA) {
  for (const ert_TmplArr<ets_FloatVec>& row : polynomialsA) {
    for (const ets_FloatVec& coefficients : row) {
      if (coefficients.size() >= orderA) continue;
      inA.raiseParseError("%i coefficients for a polynomial of order %i",
                          coefficients.size(), orderA);
    }
  }
}

// The order is a count of coefficients, not a degree: {1, 2, 3} with order 2 at 0.5 gives 1 + 2 *
// 0.5 = 2, and the 3 is ignored.
float evaluated(const ets_FloatVec& coefficientsA, int32 orderA, float xA) {
  float sum = 0;
  float power = 1;
  for (int32 i = 0; i < orderA; ++i) {
    sum += coefficientsA[i] * power;
    power *= xA;
  }
  return sum;
}

void evaluate(const est_KalmanModel::Polynomials& polynomialsA, int32 orderA,
              float xA, ets_FloatMat& matA) {
  for (int32 i = 0; i < matA.height(); ++i) {
    for (int32 j = 0; j < matA.width(); ++j)
      matA[i][j] = evaluated(polynomialsA[i][j], orderA, xA);
  }
}

}  // namespace

void est_KalmanModel::write(esm_OutStream& outA) const {
  const ebs_FieldWriter writer{outA};
  forMatrices(*this, writer);
  forPolynomials(transCoeff, "transCoeff", writer);
  forPolynomials(procNoiseCovCoeff, "procNoiseCovCoeff", writer);
  forOrders(*this, writer);
}

void est_KalmanModel::read(esm_InStream& inA) {
  constexpr char kFunction[] =
      "esm_InStream& est_Kalman::read( esm_InStream& inA )";
  const ebs_FieldReader reader{inA};
  forMatrices(*this, reader);
  ets_requireSquare(initStateCov, kFunction);
  ets_requireSquare(mexNoiseCov, kFunction);
  ets_requireEqualRows(controlInput, kFunction);
  const int32 stateDim = initStateCov.height();
  if (controlInput.width() > 0 && controlInput.height() != stateDim) {
    inA.raiseParseError("control input of height %i for %i states",
                        controlInput.height(), stateDim);
  }
  // The file tells no sizes for these tables, so they take theirs from initStateCov, which
  // therefore has to be read and checked before them.
  transCoeff = polynomials(stateDim, ets_FloatVec());
  procNoiseCovCoeff = transCoeff;
  forPolynomials(transCoeff, "transCoeff", reader);
  forPolynomials(procNoiseCovCoeff, "procNoiseCovCoeff", reader);
  forOrders(*this, reader);
  // The orders come last in the file, so only now can the coefficients be measured against them.
  requireCoefficients(inA, transCoeff, transCoeffOrder);
  requireCoefficients(inA, procNoiseCovCoeff, procNoiseCoeffOrder);
}

// Two versions: of the common data and of the class itself.
esm_OutStream& est_Kalman::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, staticClassId(), kVersion, false);
  est_KalmanModel::write(outA);
  ebs_writeVersion(outA, classId(), kVersion, false);
  return outA;
}

esm_InStream& est_Kalman::read(esm_InStream& inA) {
  // Reads into a local model, so that a parse error leaves the filter's own model as it was.
  est_KalmanModel model;
  ebs_Object::read(inA);
  ebs_version(inA, staticClassId(), kVersion, false);
  model.read(inA);
  ebs_version(inA, classId(), kVersion, false);
  est_KalmanModel::operator=(model);
  // start() goes first, since prepare() may work on the state and sizes that it sets.
  start();
  prepare();
  return inA;
}

void est_Kalman::init(int32 stateDimA, int32 mexDimA, int32 controlDimA,
                      int32 transOrderA, int32 procNoiseOrderA,
                      int32 statePredOrderA) {
  initStateCov = zeros(stateDimA, stateDimA);
  mexNoiseCov = zeros(mexDimA, mexDimA);
  controlInput = zeros(controlDimA, stateDimA);
  transCoeff = polynomials(stateDimA, zeros(transOrderA + 1));
  procNoiseCovCoeff = polynomials(stateDimA, zeros(procNoiseOrderA + 1));
  transCoeffOrder = transOrderA;
  procNoiseCoeffOrder = procNoiseOrderA;
  statePredCoeffOrder = statePredOrderA;
  // Leaves out prepare(), as the covariances are still zero here; the flags that start() sets let
  // a later update do it.
  start();
}

// Sizes come from the model matrices alone. stateCov is a copy, so a later change of initStateCov
// does not reach it.
void est_Kalman::start() {
  stateDim = initStateCov.width();
  mexDim = mexNoiseCov.width();
  controlDim = controlInput.width();
  state = zeros(stateDim);
  control = zeros(controlDim);
  trans = zeros(stateDim, stateDim);
  stateCov = initStateCov;
  procNoiseCov = trans;
  transJacobian.free();
  mexCount = 0;
  mex = zeros(mexDim);
  residual = mex;
  mexJacobian = zeros(stateDim, mexDim);
  predMex.free();
  gain = mexJacobian;
  coeffsChanged = true;
  mexNoiseCovChanged = true;
  initStateCovChanged = true;
}

bool est_Kalman::evalDiscreteModel(float dtA) {
  // A step within 1e-6 of the last one reuses the matrices. dTE may come from a file, but start()
  // sets coeffsChanged, so the first step after it is evaluated in any case.
  if (!coeffsChanged && !(std::abs(static_cast<double>(dTE) - dtA) > 1e-6))
    return false;
  evaluate(transCoeff, transCoeffOrder, dtA, trans);
  evaluate(procNoiseCovCoeff, procNoiseCoeffOrder, dtA, procNoiseCov);
  dTE = dtA;
  coeffsChanged = false;
  return true;
}

void est_Kalman::timeUpdate(float dtA) {
  evalDiscreteModel(dtA);
  const ets_FloatMat& jacobian = hasGivenTrans() ? transJacobian : trans;
  // For one state with covariance 4, trans 2 and noise 1 this gives 2 * 4 * 2 + 1 = 17.
  stateCov = jacobian * stateCov * jacobian.transposed() + procNoiseCov;
  if (!hasGivenTrans()) state = trans * state;
  if (controlDim > 0) state += controlInput * control;
}

int32 est_Kalman::setAbsMex(float absA, const ets_FloatVec& cA) {
  if (mexCount >= mexDim) return mexDim;
  if (cA.size() != stateDim) {
    // In logs, the square-root filter has the name of the regular one.
    const bool isSequential = isKindOf(ebs_cataloguedClassId("est_KalmanSeq"));
    ert_warn(
        "void %s::setAbsMex( float absA, ets_FloatVec cA ): jacobian of "
        "measurement equation has wrong size",
        isSequential ? "est_KalmanSeq" : "est_KalmanReg");
    return mexCount;
  }
  mex[mexCount] = absA;
  // Taken against the state of this moment; a later change of the state does not update it.
  residual[mexCount] = absA - cA.dotPrd(state);
  mexJacobian[mexCount] = cA;
  return ++mexCount;
}

int32 est_Kalman::setAbsMex(const ets_FloatVec& absA, const ets_FloatMat& cA) {
  if (absA.size() > mexDim) {
    ert_warn(
        "void est_KalmanReg::setAbsMex( const ets_FloatVec& absA, const "
        "ets_FloatMat& cA ) : ignoring all measurements that exceed the max "
        "number %d",
        mexDim);
  }
  const int32 before = mexCount;
  const int32 count = std::min(absA.size(), mexDim);
  for (int32 i = 0; i < count; ++i) {
    // A row that cA lacks becomes an empty vector, which does not fit the state and is skipped.
    setAbsMex(absA[i], i < cA.height() ? cA[i] : ets_FloatVec());
  }
  // With mexDim 3 and one already collected, three more values give 2: the last finds no room.
  return mexCount - before;
}

void est_Kalman::setR(int32 rowA, int32 colA, float valueA) {
  mexNoiseCov[rowA][colA] = valueA;
  mexNoiseCovChanged = true;
}

void est_Kalman::requireDivisor(float innovationCovA) const {
  // Written so that NaN fails too, since no comparison with it holds.
  if (std::abs(innovationCovA) > 1e-20f) return;
  ert_warn(
      "%s::mexsUpdate() : the denominator of the kalman gain is poorly "
      "conditioned",
      classId().name);
  raiseNoGain();
}

void est_Kalman::raiseNoGain() {
  throw ert_Error("Kalman: mexsUpdate: gain comp.: non-invertible!");
}

ets_FloatMat est_leadingBlock(const ets_FloatMat& matA, int32 widthA,
                              int32 heightA) {
  ets_FloatMat block(widthA, heightA);
  for (int32 i = 0; i < heightA; ++i) block[i] = matA[i].part(widthA, 0);
  return block;
}

FACE_NAMESPACE_END
