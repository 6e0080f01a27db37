#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_FILTER_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_FILTER_H_

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/gyro_lock_motion_filter.h"
#include "wireless/android/camera/eis/lib_eis/gyro_nonlinear_filter.h"
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/eis/lib_eis/stabilization_motion_filtering_iir.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

namespace wireless_android_camera {
namespace eis {

// Stabilises frame after frame with the method that the parameters name, for as
// long as it lives:
//
//   kSmoothImageMotion  follows a low-pass of the image motion
//   kLockFirstImage     holds the first frame's view by the image motion
//   kLockGyroPose       holds a view by the gyro
//   kSmoothGyroPath     follows the gyro smoothly
//   kLookAhead          does so knowing what comes next
class MotionFilter {
 public:
  MotionFilter(int width, int height, const MotionFilteringParams& params,
               const CameraInfo& camera_info);

  // `motion` and `record` say how the image moved since the last frame; methods
  // that go by the gyro read the queues instead. Writes the stabilising
  // transform, in normalised coordinates, and the same as a warp; `mesh` may be
  // null. After a failure both mean nothing.
  bool Filter(const common::HomographyTransform& motion,
              const MotionRecord& record, const FrameMetadata& metadata,
              const GyroQueue& gyro_queue,
              const LensOffsetQueue& lens_offset_queue,
              common::HomographyTransform* compensation, VertexGrid* mesh);

  // By how much the results enlarge the picture; -1 for an unknown method.
  float GetZoomFactor() const;

  // Whether the last frame, for want of gyro samples, got an earlier result.
  bool IsHolding() const { return nonlinear_filter_.is_holding(); }

  // From 0, which only follows the camera, to 1. Refuses all else.
  bool SetStabilizationStrength(float strength);

  const MotionFilteringParams& params() const { return params_; }

 private:
  bool HoldFirstImage(const common::HomographyTransform& motion,
                      common::HomographyTransform* compensation);

  const MotionFilteringParams params_;
  StabilizationMotionFilteringIIR iir_filter_;
  // Of kLockFirstImage: since the first frame.
  common::HomographyTransform accumulated_motion_;
  GyroLockMotionFilter gyro_lock_filter_;
  GyroNonlinearFilter nonlinear_filter_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_FILTER_H_
