#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_POSEFILTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_POSEFILTER_H_

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Filter.h"

FACE_NAMESPACE_BEGIN

// Smooths a face by the pose in which a reference graph fits it best: each
// number of the pose has a filter of its own, or stays as it is. What comes out
// is the reference graph in the smoothed pose.
//
// The surer a tracker is of a face, the less it is smoothed.
template <typename Self, int32 kNumbers>
class vtr_TmplPoseFilter : public ebs_TmplRecord<Self, vtr_Filter> {
 public:
  void reset() override { stateE.isSet = false; }
  float process(float confidenceA, double timeStampA,
                const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) override;
  // Of no face yet, the reference graph about the origin.
  float predict(double timeA, egp_SpatialGraph& outGraphA) const override;
  void setSmoothness(float smoothnessA) override {
    smoothness = smoothnessA;
    reset();
  }

  ebs_ObjectRef refGraph;
  float smoothness = 1;

 protected:
  struct Pose {
    float numbers[kNumbers] = {};
  };

  virtual Pose poseOf(const egp_SpatialGraph& refGraphA,
                      const egp_SpatialGraph& graphA) const = 0;
  virtual ets_Float3DAlt altOf(const Pose& poseA) const = 0;

  // In the order of the numbers. Each a vtr_ScalarFilter or empty.
  ebs_ObjectRef filtersE[kNumbers];

 private:
  struct State {
    bool isSet = false;
    float confidence = 0;
    Pose pose;
  };

  egp_SpatialGraph centeredRefGraph(const char* signatureA) const;

  ebs_Temporary<State> stateE;
};

// In space: x, y, logarithm of the size, tilt, pan and roll.
class vtr_RigidFilter : public vtr_TmplPoseFilter<vtr_RigidFilter, 6> {
 public:
  FACE_CLASS_ID(vtr_RigidFilter)
  static constexpr ebs_RecordTraits kRecord{101};
  static constexpr float kFullTurn = 360;
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =    ", selfA.refGraph);
    visitA("x filter =     ", selfA.filtersE[0]);
    visitA("y filter =     ", selfA.filtersE[1]);
    visitA("scale filter = ", selfA.filtersE[2]);
    visitA("roll filter =  ", selfA.filtersE[5]);
    visitA("pan filter =   ", selfA.filtersE[4]);
    visitA("tilt filter =  ", selfA.filtersE[3]);
    visitA("smoothness = ", selfA.smoothness);
  }
  esm_InStream& read(esm_InStream& inA) override;

 protected:
  Pose poseOf(const egp_SpatialGraph& refGraphA,
              const egp_SpatialGraph& graphA) const override;
  ets_Float3DAlt altOf(const Pose& poseA) const override;
};

// In the image: x, y, logarithm of the size and roll.
class vtr_RigidPlanarFilter
    : public vtr_TmplPoseFilter<vtr_RigidPlanarFilter, 4> {
 public:
  FACE_CLASS_ID(vtr_RigidPlanarFilter)
  static constexpr ebs_RecordTraits kRecord{100};
  static constexpr float kFullTurn = static_cast<float>(2 * M_PI);
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =    ", selfA.refGraph);
    visitA("x filter =     ", selfA.filtersE[0]);
    visitA("y filter =     ", selfA.filtersE[1]);
    visitA("scale filter = ", selfA.filtersE[2]);
    visitA("roll filter =  ", selfA.filtersE[3]);
    visitA("smoothness = ", selfA.smoothness);
  }

 protected:
  Pose poseOf(const egp_SpatialGraph& refGraphA,
              const egp_SpatialGraph& graphA) const override;
  ets_Float3DAlt altOf(const Pose& poseA) const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_POSEFILTER_H_
