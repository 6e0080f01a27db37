#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_LOCK_MOTION_FILTER_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_LOCK_MOTION_FILTER_H_

#include <cstdint>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

namespace wireless_android_camera {
namespace eis {

// Holds the view still: undoes every turn since a reference instant, which is
// the first frame or the one that the parameters name. Each row is corrected
// for the moment in which it was read.
//
// Of the transforms here, those named projections carry directions in the world
// to pixels.
class GyroLockMotionFilter {
 public:
  GyroLockMotionFilter(int width, int height,
                       const MotionFilteringParams& params,
                       const CameraInfo& camera_info);

  // Writes the transform, in normalised coordinates, that suits the centre of
  // the frame, and the warp of the whole frame; `mesh` may be null. False if
  // samples are missing. If it is the first frame that misses them, the
  // reference is a camera that never turned.
  bool Filter(const FrameMetadata& metadata, const GyroQueue& gyro_queue,
              const LensOffsetQueue& lens_offset_queue,
              common::HomographyTransform* compensation_transform,
              VertexGrid* mesh);

  // By how much the output is enlarged, so that the crop hides its borders.
  float zoom() const { return zoom_; }

 private:
  using HomographyTransform = common::HomographyTransform;

  struct Frame {
    const FrameMetadata& metadata;
    const GyroQueue& gyro_queue;
    const LensOffsetQueue& lens_offset_queue;
  };

  bool SetReference(const Frame& frame);
  bool LockCenter(const Frame& frame, HomographyTransform* compensation) const;
  bool LockRows(const Frame& frame, VertexGrid* mesh) const;
  // Where the lens throws the centre of the view.
  bool GetPrincipalPoint(const Frame& frame, int64_t lens_timestamp_ns,
                         common::Vector2_32f* point) const;
  // So long after the first row.
  bool GetProjection(const Frame& frame, int64_t delay_ns,
                     HomographyTransform* projection) const;

  const float width_;
  const float height_;
  const MotionFilteringParams params_;
  const common::Vector2_32f principal_point_;
  const float zoom_;
  bool has_reference_ = false;
  HomographyTransform reference_projection_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_LOCK_MOTION_FILTER_H_
