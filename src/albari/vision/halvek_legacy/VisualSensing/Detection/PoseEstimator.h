#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSEESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSEESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Tells from its landmarks how a head is turned, as the matrix that face graphs
// carry.
class vde_PoseEstimator : public ebs_TmplInterface<vde_PoseEstimator> {
 public:
  FACE_CLASS_ID(vde_PoseEstimator)

  // Each does without the image if only the first one is overridden. Call the
  // last one.
  virtual void process(const egp_SpatialGraph& graphA,
                       ets_Float3DMat& outPoseMatA) const;
  virtual void process(const eim_ByteImage& imageA,
                       const egp_SpatialGraph& graphA,
                       ets_Float3DMat& outPoseMatA) const;
  virtual void process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                       ets_Float3DMat& outPoseMatA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_POSEESTIMATOR_H_
