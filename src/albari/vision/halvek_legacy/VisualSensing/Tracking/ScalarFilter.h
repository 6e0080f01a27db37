#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_SCALARFILTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_SCALARFILTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec3D.h"

FACE_NAMESPACE_BEGIN

// Smooths a number over time.
class vtr_ScalarFilter : public ebs_TmplInterface<vtr_ScalarFilter> {
 public:
  FACE_CLASS_ID(vtr_ScalarFilter)

  // Begins anew with the next value.
  virtual void reset() = 0;
  // Returns the smoothed value.
  virtual float process(double timeA, float valueA) = 0;
  // The higher the weight, the less the new value counts.
  virtual float process(double timeA, float valueA, float) {
    return process(timeA, valueA);
  }
  virtual float predict(double timeA) const = 0;
};

// Expects the number to go on as fast as it does.
class vtr_KalmanScalarFilter
    : public ebs_TmplRecord<vtr_KalmanScalarFilter, vtr_ScalarFilter> {
 public:
  FACE_CLASS_ID(vtr_KalmanScalarFilter)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("p init = ", selfA.pInit);
    visitA("q =      ", selfA.q);
    visitA("r =      ", selfA.r);
  }

  void reset() override { stateE.isSet = false; }
  float process(double timeA, float valueA) override {
    return process(timeA, valueA, 1);
  }
  float process(double timeA, float valueA, float weightA) override;
  float predict(double timeA) const override;

  // Variances of value and speed, and their covariance: at first, and what each
  // step adds.
  ets_Float3DVec pInit;
  ets_Float3DVec q;
  float r = 0;  // The variance of measured values.

 private:
  struct State {
    bool isSet = false;
    double time = 0;
    float value = 0;
    float speed = 0;
    ets_Float3DVec p;
  };

  ebs_Temporary<State> stateE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_SCALARFILTER_H_
