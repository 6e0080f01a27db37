/*
 * Routes each frame to the one stabilisation method that the parameters name. The image methods
 * yield a transform from which the mesh is then warped, while the gyro methods write both
 * themselves and first need valid focal lengths. The filters carry state from frame to frame, so
 * frames have to arrive in order and without gaps. Zoom and strength go to the same filters.
 */
#include "wireless/android/camera/eis/lib_eis/motion_filter.h"

#include "base/log.h"
#include "wireless/android/camera/eis/lib_image/image_utils.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;

// Runs before the gyro filters, so a refused frame does not reach their state.
bool HasFocalLength(const FrameMetadata& metadata) {
  if (metadata.focal_ratio > 0 && metadata.lock_focal_ratio > 0) return true;
  LOG(ERROR) << "Cannot stabilise without focal lengths: the focal ratios are "
             << metadata.focal_ratio << " and " << metadata.lock_focal_ratio;
  return false;
}

// No mesh wanted counts as success.
bool ToMesh(const HomographyTransform& compensation, VertexGrid* mesh) {
  return mesh == nullptr || ApplyHomographyToVertexGrid(compensation, mesh);
}

}  // namespace

// Constructs the filters of all methods, whichever is chosen; the method is fixed from here on.
MotionFilter::MotionFilter(int width, int height,
                           const MotionFilteringParams& params,
                           const CameraInfo& camera_info)
    : params_(params),
      iir_filter_(width, height, params),
      gyro_lock_filter_(width, height, params, camera_info),
      nonlinear_filter_(width, height, params, camera_info) {}

bool MotionFilter::Filter(const HomographyTransform& motion,
                          const MotionRecord& record,
                          const FrameMetadata& metadata,
                          const GyroQueue& gyro_queue,
                          const LensOffsetQueue& lens_offset_queue,
                          HomographyTransform* compensation, VertexGrid* mesh) {
  switch (params_.method) {
    case kSmoothImageMotion:
      // The mesh comes second, as the transform means nothing after a failure.
      return iir_filter_.Filter(motion, record, metadata, compensation) &&
             ToMesh(*compensation, mesh);
    case kLockFirstImage:
      return HoldFirstImage(motion, compensation) &&
             ToMesh(*compensation, mesh);
    case kLockGyroPose:
      return HasFocalLength(metadata) &&
             gyro_lock_filter_.Filter(metadata, gyro_queue, lens_offset_queue,
                                      compensation, mesh);
    case kSmoothGyroPath:
    case kLookAhead:
      return HasFocalLength(metadata) &&
             nonlinear_filter_.Filter(metadata, gyro_queue, lens_offset_queue,
                                      compensation, mesh);
    default:
      LOG(ERROR) << "Not implemented for method: " << params_.method;
      return false;
  }
}

bool MotionFilter::HoldFirstImage(const HomographyTransform& motion,
                                  HomographyTransform* compensation) {
  // The newest motion goes on the left: after a shift and then a stretch, the product shifts
  // first. A frame left out would misplace all later ones, as nothing here resets the product.
  accumulated_motion_.PreMultiply(motion);
  // The product leads from the first frame to this one, so its inverse brings this one back.
  accumulated_motion_.Inverse(compensation);
  return compensation->NormalizeByLastValue();
}

float MotionFilter::GetZoomFactor() const {
  switch (params_.method) {
    case kSmoothImageMotion:
      // The ratio is cut from both sides: 0.1 leaves 0.8 of the picture, which 1.25 enlarges to
      // full size.
      return 1 / (1 - 2 * params_.cropping_ratio);
    case kLockFirstImage:
      return 1;
    case kLockGyroPose:
      return gyro_lock_filter_.zoom();
    case kSmoothGyroPath:
    case kLookAhead:
      return nonlinear_filter_.zoom_factor();
    default:
      LOG(INFO) << "No implementation for getting zoom factor for current "
                   "method. Using default value -1.";
      return -1;
  }
}

bool MotionFilter::SetStabilizationStrength(float strength) {
  // This filter judges the value for both. Setting the other one only afterwards keeps them equal
  // when a strength is refused.
  if (!iir_filter_.SetStabilizationStrength(strength)) return false;
  nonlinear_filter_.set_stabilization_strength(strength);
  return true;
}

}  // namespace eis
}  // namespace wireless_android_camera
