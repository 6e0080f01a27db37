#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TWOPOINTPOSEESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TWOPOINTPOSEESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseEstimator.h"

FACE_NAMESPACE_BEGIN

// Tells where a head looks by a line between two points, such as from its back
// to the tip of the nose. Each point belongs to a model of its own, which is
// turned until it looks like the landmarks.
class vlf_TwoPointPoseEstimator
    : public ebs_TmplRecord<vlf_TwoPointPoseEstimator, vde_PoseEstimator> {
 public:
  FACE_CLASS_ID(vlf_TwoPointPoseEstimator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("graph 1 =             ", selfA.graph1);
    visitA("graph 2 =             ", selfA.graph2);
    visitA("id 1 =                ", selfA.id1);
    visitA("id 2 =                ", selfA.id2);
    visitA("spheric z correction = ", selfA.sphericZCorrection);
  }

  void process(const egp_SpatialGraph& graphA,
               ets_Float3DMat& outPoseMatA) const override;
  using vde_PoseEstimator::process;

  ebs_ObjectRef graph1;  // Two of egp_SpatialGraph, with depth.
  ebs_ObjectRef graph2;
  int32 id1 = 0;
  int32 id2 = 0;
  // Takes the depth of the line from its length in the models.
  bool sphericZCorrection = false;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TWOPOINTPOSEESTIMATOR_H_
