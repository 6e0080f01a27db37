#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMAN_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMAN_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// What a Kalman filter knows of its system, and all that files hold of it. For
// a state x, a control input u and a time step dt:
//
//   x' = trans( dt ) * x + controlInput * u + noise of procNoiseCov( dt )
//   z  = h * x + noise of mexNoiseCov, for each measurement
struct est_KalmanModel {
  // The elements of a matrix as polynomials of the time step, lowest power
  // first.
  using Polynomials = ert_TmplArr<ert_TmplArr<ets_FloatVec>>;

  // Two bits of the system class. The caller predicts the state itself, and
  // sets transJacobian for it:
  bool hasGivenTrans() const { return (systemClass & 1) != 0; }
  // Measurements count from predMex, which belongs to the state.
  bool hasPredictedMex() const { return (systemClass & 2) != 0; }

  void write(esm_OutStream& outA) const;
  // Refuses what does not fit together.
  void read(esm_InStream& inA);

  int32 systemClass = 0;
  ets_FloatMat initStateCov;
  ets_FloatMat mexNoiseCov;
  ets_FloatMat controlInput;
  Polynomials transCoeff;
  Polynomials procNoiseCovCoeff;
  float dTE = 0;  // The last time step.
  // So many coefficients count; there may be more.
  int32 transCoeffOrder = 0;
  int32 procNoiseCoeffOrder = 0;
  int32 statePredCoeffOrder = 0;  // Only stored.
};

// What the Kalman filters have in common:
//
//   in >> filter;
//   for each frame:
//     filter.timeUpdate(dt);
//     for each measurement: filter.setAbsMex(z, h);
//     filter.mexsUpdate();
//     ... filter.state ...
class est_Kalman : public ebs_Object, public est_KalmanModel {
 public:
  FACE_CLASS_ID(est_Kalman)

  esm_OutStream& write(esm_OutStream& outA) const override;
  // The filter starts over.
  esm_InStream& read(esm_InStream& inA) override;

  // Starts over with a model of zeros, for callers that fill it in, and
  // stateCov as well. There is room for one coefficient more than the orders
  // say.
  void init(int32 stateDimA, int32 mexDimA, int32 controlDimA,
            int32 transOrderA, int32 procNoiseOrderA, int32 statePredOrderA);
  // Takes over initStateCov and mexNoiseCov where the filter keeps them in
  // another form. Updates do so by themselves when the flags below are set.
  virtual void prepare() {}

  // Predicts the state.
  virtual void timeUpdate(float dtA);
  // Collects a measurement, and returns how many there are. Ignores what is
  // more than mexDim or does not fit the state.
  int32 setAbsMex(float absA, const ets_FloatVec& cA);
  // The same for each element and row. Returns how many it collected.
  int32 setAbsMex(const ets_FloatVec& absA, const ets_FloatMat& cA);
  // Corrects the state by what was collected, and returns true. If that raises,
  // the state stays.
  virtual bool mexsUpdate() = 0;

  // Changes an element of mexNoiseCov.
  virtual void setR(int32 rowA, int32 colA, float valueA);

  int32 stateDim = 0;
  int32 mexDim = 0;
  int32 controlDim = 0;

  ets_FloatVec state;
  ets_FloatMat stateCov;
  ets_FloatVec control;
  ets_FloatMat trans;
  ets_FloatMat procNoiseCov;
  ets_FloatMat transJacobian;

  int32 mexCount = 0;
  ets_FloatVec mex;
  ets_FloatVec residual;  // How far the measurements were from the state.
  ets_FloatMat mexJacobian;
  ets_FloatVec predMex;
  ets_FloatMat gain;

  // To be set after changes of the model.
  bool coeffsChanged = true;
  bool mexNoiseCovChanged = true;
  bool initStateCovChanged = true;

 protected:
  est_Kalman() = default;
  est_Kalman(const est_Kalman&) = default;
  est_Kalman& operator=(const est_Kalman&) = default;

  // Brings trans and procNoiseCov up to date. Returns whether they were not.
  bool evalDiscreteModel(float dtA);
  // Both raise what leaves the gain undefined.
  void requireDivisor(float innovationCovA) const;
  [[noreturn]] static void raiseNoGain();

 private:
  void start();
};

// The upper left part.
ets_FloatMat est_leadingBlock(const ets_FloatMat& matA, int32 widthA,
                              int32 heightA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_KALMAN_H_
