/*
 * Passes a request from the general image to the byte image and on to the bare graph, where the
 * base class raises. The calls are virtual, so a derived class may take over at any of these
 * steps.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseEstimator.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Forwarding.h"

FACE_NAMESPACE_BEGIN

void vde_PoseEstimator::process(const egp_SpatialGraph&,
                                ets_Float3DMat&) const {
  vde_raiseNotImplemented(
      "void vde_PoseEstimator::process( const egp_SpatialGraph& graphA, "
      "ets_Float3DMat& outPoseMatA ) const",
      *this);
}

void vde_PoseEstimator::process(const eim_ByteImage&,
                                const egp_SpatialGraph& graphA,
                                ets_Float3DMat& outPoseMatA) const {
  process(graphA, outPoseMatA);
}

void vde_PoseEstimator::process(const eim_Image& imageA,
                                const egp_SpatialGraph& graphA,
                                ets_Float3DMat& outPoseMatA) const {
  // The cast gives null for other kinds of images, which then go straight to the version without
  // an image.
  if (const auto* const byteImage = ebs_cast<eim_ByteImage>(imageA)) {
    process(*byteImage, graphA, outPoseMatA);
  } else {
    process(graphA, outPoseMatA);
  }
}

FACE_NAMESPACE_END
