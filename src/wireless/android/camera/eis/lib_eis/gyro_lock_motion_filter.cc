/*
 * Warps frames to what a fixed reference camera would have seen. The first call of Filter settles
 * the reference projection; later calls compare it with the frame's own projections, in LockCenter
 * for a single transform and in LockRows for the mesh. Both get theirs from GetProjection, which
 * joins the gyro's orientation with the focal length and the shifted principal point. The
 * reference is the only state kept between calls, so the order of frames matters just for the
 * first.
 */
#include "wireless/android/camera/eis/lib_eis/gyro_lock_motion_filter.h"

#include <vector>

#include "base/check.h"
#include "base/log.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace eis {

using common::HomographyTransform;
using common::Vector2_32f;

// The cropping ratio is taken off at both sides and must be below 0.5: 0.1 leaves 0.8 of the
// image, hence a zoom of 1.25.
GyroLockMotionFilter::GyroLockMotionFilter(int width, int height,
                                           const MotionFilteringParams& params,
                                           const CameraInfo& camera_info)
    : width_(width),
      height_(height),
      params_(params),
      principal_point_({camera_info.principal_point_x_ratio * (width - 1),
                        camera_info.principal_point_y_ratio * (height - 1)}),
      zoom_(1 / (1 - 2 * params.cropping_ratio)) {}

bool GyroLockMotionFilter::Filter(const FrameMetadata& metadata,
                                  const GyroQueue& gyro_queue,
                                  const LensOffsetQueue& lens_offset_queue,
                                  HomographyTransform* compensation_transform,
                                  VertexGrid* mesh) {
  CHECK(compensation_transform != nullptr);
  const Frame frame = {metadata, gyro_queue, lens_offset_queue};
  if (!has_reference_) {
    // Set even if the reference fails, so later frames don't try again but use what SetReference
    // left behind.
    has_reference_ = true;
    if (!SetReference(frame)) return false;
    compensation_transform->SetIdentity();
  } else if (!LockCenter(frame, compensation_transform)) {
    return false;
  }
  // The mesh already contains the zoom when LockRows returns; here the transform gets the same
  // one.
  return (mesh == nullptr || LockRows(frame, mesh)) &&
         compensation_transform->Zoom(zoom_) &&
         compensation_transform->NormalizeByLastValue();
}

bool GyroLockMotionFilter::SetReference(const Frame& frame) {
  int64_t gyro_timestamp_ns = frame.metadata.gyro_timestamp_ns;
  int64_t lens_timestamp_ns = frame.metadata.lens_offset_timestamp_ns;
  const int64_t wanted = params_.gyro_lock_timestamp_ns;
  if (wanted >= 0) {
    if (frame.gyro_queue.IsTimestampValid(wanted, false)) {
      // The two clocks may differ, so the lens time moves by the same amount as the gyro time,
      // which must still be the old one here. With a frame at 1010 ms, its lens time at 710 ms and
      // 1150 ms wanted, the lens time becomes 850 ms.
      lens_timestamp_ns += wanted - gyro_timestamp_ns;
      gyro_timestamp_ns = wanted;
    } else {
      LOG(ERROR) << "Invalid gyro-lock timestamp specified: " << wanted
                 << ". Reverting to first frame.";
    }
  }

  const float focal_length = width_ / frame.metadata.lock_focal_ratio;
  Vector2_32f center = principal_point_;
  const bool has_center = GetPrincipalPoint(frame, lens_timestamp_ns, &center);
  // A projection without rotation, stored before anything can fail, so that later frames have a
  // reference even if samples are missing now.
  reference_projection_.Set(
      {focal_length, 0, center.x(), 0, focal_length, center.y(), 0, 0, 1});
  if (!has_center) return false;
  if (!frame.gyro_queue.GetProjectionMatrix(gyro_timestamp_ns, focal_length,
                                            center, &reference_projection_)) {
    LOG(ERROR) << "Error getting projection matrix at frame time(ns): "
               << gyro_timestamp_ns;
    return false;
  }
  return true;
}

bool GyroLockMotionFilter::LockCenter(const Frame& frame,
                                      HomographyTransform* compensation) const {
  const int64_t readout_ns = frame.metadata.readout_duration_ns;
  HomographyTransform top, bottom;
  // The two instants bound the middle eleventh of the readout, matching the rectangle below: 15
  // and 18 ms for a readout of 33 ms. Multiplying before dividing keeps the integer result
  // precise.
  if (!GetProjection(frame, readout_ns * 5 / 11, &top) ||
      !GetProjection(frame, readout_ns * 6 / 11, &bottom)) {
    return false;
  }
  const common::Rectangle center(width_ * 5 / 11, width_ * 6 / 11,
                                 height_ * 5 / 11, height_ * 6 / 11);
  *compensation = MakeFrameWarp(center, top, bottom, reference_projection_,
                                {width_, height_});
  return true;
}

bool GyroLockMotionFilter::LockRows(const Frame& frame,
                                    VertexGrid* mesh) const {
  const int64_t num_rows = mesh->num_rows();
  CHECK_GT(num_rows, 1);
  std::vector<HomographyTransform> projections(num_rows);
  for (int64_t row = 0; row < num_rows; ++row) {
    // The first row has no delay and the last one the full readout. Of 25 rows read in 30 ms, row
    // 12 is due at 15 ms.
    const int64_t delay_ns =
        frame.metadata.readout_duration_ns * row / (num_rows - 1);
    if (!GetProjection(frame, delay_ns, &projections[row])) return false;
  }
  // Reached once every row has its projection, so a failure above leaves the mesh untouched.
  MakeRowWarp(projections, reference_projection_, {width_, height_}, mesh);
  mesh->ScaleAroundCenter(zoom_);
  return true;
}

// Writes the unshifted point first, so the result is usable even on failure; SetReference relies
// on that. Offsets are scaled from the crop window to the image: if the window is 3840 wide and
// the image 1920, 10 sensor pixels become 5.
bool GyroLockMotionFilter::GetPrincipalPoint(const Frame& frame,
                                             int64_t lens_timestamp_ns,
                                             Vector2_32f* point) const {
  *point = principal_point_;
  if (!params_.use_ois_lens_offset) return true;
  Vector2_32f offset;  // In pixels of the sensor.
  if (!frame.lens_offset_queue.GetLensOffset(lens_timestamp_ns, &offset)) {
    LOG(ERROR) << "Error getting lens offset at time(ns): "
               << lens_timestamp_ns;
    return false;
  }
  *point += offset * Vector2_32f{width_ / frame.metadata.crop_window_width,
                                 height_ / frame.metadata.crop_window_height};
  return true;
}

bool GyroLockMotionFilter::GetProjection(
    const Frame& frame, int64_t delay_ns,
    HomographyTransform* projection) const {
  const FrameMetadata& metadata = frame.metadata;
  Vector2_32f center;
  if (!GetPrincipalPoint(frame, metadata.lens_offset_timestamp_ns + delay_ns,
                         &center)) {
    return false;
  }
  // The same delay is added on both clocks, so that orientation and lens position belong to one
  // instant.
  const int64_t timestamp_ns = metadata.gyro_timestamp_ns + delay_ns;
  if (!frame.gyro_queue.GetProjectionMatrix(
          timestamp_ns, width_ / metadata.focal_ratio, center, projection)) {
    LOG(ERROR) << "Error getting projection matrix at time(ns): "
               << timestamp_ns;
    return false;
  }
  return true;
}

}  // namespace eis
}  // namespace wireless_android_camera
