#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LINEARPOSEESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LINEARPOSEESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseEstimator.h"

FACE_NAMESPACE_BEGIN

// Turns a head in space until it looks like the landmarks.
class vde_LinearPoseEstimator
    : public ebs_TmplRecord<vde_LinearPoseEstimator, vde_PoseEstimator> {
 public:
  FACE_CLASS_ID(vde_LinearPoseEstimator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph = ", selfA.refGraph);
  }

  void process(const egp_SpatialGraph& graphA,
               ets_Float3DMat& outPoseMatA) const override;
  using vde_PoseEstimator::process;

  ebs_ObjectRef refGraph;  // An egp_SpatialGraph: the head.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LINEARPOSEESTIMATOR_H_
