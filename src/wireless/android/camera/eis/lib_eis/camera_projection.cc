/*
 * Computes the homographies that carry pixels of a rolling shutter frame to a virtual camera, and
 * the motion blur between two moments. RollingShutterCamera turns a time within the frame into a
 * projection, taking the orientation from the gyro queue and moving the intrinsics by the lens
 * offset. Callers fetch projections for grid rows or box edges and pass them to MakeRowWarp or
 * MakeFrameWarp. ComputeRelativeTransform links any two projections, both for the row warps and
 * for the blur vectors.
 */
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

#include <algorithm>

#include "base/check.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Vector2_32f;
using common::Vector2_32i;
using common::Vector3_32f;

// Also the shortest window that is averaged at all; below it a single offset is read.
constexpr int64_t kLensAveragingStepNs = 2000000;

}  // namespace

HomographyTransform MakeIntrinsicMatrix(float focal_length_px,
                                        const Vector2_32i& frame_size,
                                        const CameraInfo& camera) {
  const Vector2_32f size = frame_size.Cast<float>();
  // Pixel positions run from 0 to size - 1, so a width of 101 and a ratio of 0.5 give 50, the
  // middle pixel.
  const float x = (size.x() - 1) * camera.principal_point_x_ratio;
  const float y = (size.y() - 1) * camera.principal_point_y_ratio;
  HomographyTransform intrinsics;
  CHECK(intrinsics.Set({focal_length_px, 0, x,  //
                        0, focal_length_px, y,  //
                        0, 0, 1}));
  return intrinsics;
}

HomographyTransform MakeProjectionMatrix(
    const Quaternion& orientation, const HomographyTransform& intrinsics) {
  float rotation[HomographyTransform::kDimension];
  QuaternionToRotationMatrix(orientation, rotation);
  HomographyTransform projection;
  CHECK(projection.Set(rotation));
  projection.PreMultiply(intrinsics);
  return projection;
}

// Undoes `from`, which leads from a pixel back to a direction, and then applies `to`, which leads
// from there to the other camera's pixel.
HomographyTransform ComputeRelativeTransform(const HomographyTransform& from,
                                             const HomographyTransform& to) {
  HomographyTransform transform = to;
  transform.MultiplyByInverse(from);
  return transform;
}

void MakeRowWarp(const std::vector<HomographyTransform>& row_projections,
                 const HomographyTransform& virtual_projection,
                 const Vector2_32f& frame_size, VertexGrid* grid) {
  // Each grid row needs its own projection, as rows are exposed at different times. A mismatch
  // ends the program.
  CHECK_EQ(row_projections.size(), grid->num_rows());
  grid->ResetToIdentity();
  for (uint32_t row = 0; row < grid->num_rows(); ++row) {
    const HomographyTransform warp =
        ComputeRelativeTransform(row_projections[row], virtual_projection);
    for (uint32_t col = 0; col < grid->num_cols(); ++col) {
      Vertex vertex = grid->GetVertex(col, row);
      // Grid positions are fractions of the frame while the projections work in pixels. At a width
      // of 1920, 0.5 becomes 960 on the way in, and the result is divided by 1920 again after the
      // division by z.
      const Vector3_32f p = warp.TransformPoint(
          {vertex.grid_x * frame_size.x(), vertex.grid_y * frame_size.y(), 1});
      vertex.warped_x = p.x() / p.z() / frame_size.x();
      vertex.warped_y = p.y() / p.z() / frame_size.y();
      grid->SetVertex(vertex, col, row);
    }
  }
}

// Fits one matrix to the whole frame from the projections at the top and bottom edges of `box`,
// where MakeRowWarp uses one per row.
HomographyTransform MakeFrameWarp(const common::Rectangle& box,
                                  const HomographyTransform& top_projection,
                                  const HomographyTransform& bottom_projection,
                                  const HomographyTransform& virtual_projection,
                                  const Vector2_32f& frame_size) {
  HomographyTransform warp;
  common::TwoEdgeHomographyFromInverses(box, top_projection, bottom_projection,
                                        virtual_projection, &warp);
  float values[HomographyTransform::kDimension];
  // The conversion to normalized coordinates changes a plain array in place, so the values are
  // copied out and set again afterwards.
  std::copy_n(warp.Values().begin(), HomographyTransform::kDimension, values);
  common::HomographyPixelsToNormalized(values, HomographyTransform::kDimension,
                                       frame_size.x(), frame_size.y());
  warp.Set(values);
  return warp;
}

// Follows the pixel at the origin, so the place it moves to is itself the displacement.
Vector2_32f ComputeBlurVector(const HomographyTransform& begin,
                              const HomographyTransform& end, int frame_width) {
  const Vector3_32f moved =
      ComputeRelativeTransform(begin, end).TransformPoint(Vector3_32f{0, 0, 1});
  // The small term keeps a z of exactly 0 from dividing by zero. Both components are divided by
  // the width, which leaves the direction of the blur unchanged.
  return Vector2_32f{moved.x(), moved.y()} / (moved.z() + 1e-6f) /
         static_cast<float>(frame_width);
}

// Both projections share the same intrinsics, so only the rotation between the orientations
// contributes.
Vector2_32f ComputeVirtualBlur(int frame_width, const Quaternion& from,
                               const Quaternion& to,
                               const HomographyTransform& intrinsics) {
  return ComputeBlurVector(MakeProjectionMatrix(from, intrinsics),
                           MakeProjectionMatrix(to, intrinsics), frame_width);
}

Vector2_32f GetAveragedLensOffset(const LensOffsetQueue& lens_queue,
                                  int64_t timestamp_ns, int64_t window_ns) {
  // Starts at zero so that there is a defined result even if the queue writes nothing.
  Vector2_32f offset = Vector2_32f::Zero();
  // Outside the covered time, the offset at the near end will do.
  if (window_ns < kLensAveragingStepNs) {
    lens_queue.GetLensOffset(timestamp_ns, &offset);
    return offset;
  }
  Vector2_32f sum = Vector2_32f::Zero();
  int count = 0;
  const int64_t half_window_ns = window_ns / 2;
  // Both ends of the window are included. A window of 10 ms is sampled at -5, -3, -1, 1, 3 and 5
  // ms around the timestamp.
  for (int64_t time_ns = timestamp_ns - half_window_ns;
       time_ns <= timestamp_ns + half_window_ns;
       time_ns += kLensAveragingStepNs) {
    // Times the queue does not cover are left out of the mean instead of pulling it toward an end
    // value.
    if (lens_queue.GetLensOffset(time_ns, &offset)) {
      sum += offset;
      ++count;
    }
  }
  // With no covered sample, `offset` still holds what the last lookup left in it.
  return count > 0 ? sum / static_cast<float>(count) : offset;
}

// The queues are kept as pointers, so they must outlive this camera and its copies. `lens_queue`
// may be null, `gyro_queue` may not.
RollingShutterCamera::RollingShutterCamera(
    const GyroQueue* gyro_queue, const LensOffsetQueue* lens_queue,
    const Vector2_32i& frame_size, const HomographyTransform& intrinsics,
    const FrameMetadata& frame)
    : gyro_queue_(gyro_queue),
      lens_queue_(lens_queue),
      frame_size_(frame_size),
      intrinsics_(intrinsics),
      frame_(frame),
      lens_averaging_ns_(frame.exposure_time_ns) {}

// Gyro and lens samples have timestamps of their own, so both must move by the same delay. A
// window of 0 makes later lookups read one lens offset instead of a mean over the exposure.
RollingShutterCamera RollingShutterCamera::After(int64_t delay_ns) const {
  RollingShutterCamera later = *this;
  later.frame_.gyro_timestamp_ns += delay_ns;
  later.frame_.lens_offset_timestamp_ns += delay_ns;
  later.lens_averaging_ns_ = 0;
  return later;
}

HomographyTransform RollingShutterCamera::IntrinsicsAt(int64_t time_ns) const {
  return IntrinsicsAt(time_ns, lens_averaging_ns_);
}

HomographyTransform RollingShutterCamera::IntrinsicsAt(
    int64_t time_ns, int64_t averaging_ns) const {
  if (lens_queue_ == nullptr) return intrinsics_;
  // In pixels of the active array, of which the frame shows the crop window.
  const Vector2_32f offset = GetAveragedLensOffset(
      *lens_queue_, frame_.lens_offset_timestamp_ns + time_ns, averaging_ns);
  // Scales from crop window to frame pixels. An offset of 2 with a crop window 3840 wide and a
  // frame 1920 wide shifts by 1 pixel.
  const Vector2_32f shift =
      offset * frame_size_.Cast<float>() /
      Vector2_32f{frame_.crop_window_width, frame_.crop_window_height};
  HomographyTransform shifted;
  // Entries 2 and 5 of the row-by-row matrix are the principal point; the others stay as they are.
  shifted.Set({intrinsics_[0], intrinsics_[1], intrinsics_[2] + shift.x(),
               intrinsics_[3], intrinsics_[4], intrinsics_[5] + shift.y(),
               intrinsics_[6], intrinsics_[7], intrinsics_[8]});
  return shifted;
}

bool RollingShutterCamera::ProjectionAt(int64_t time_ns,
                                        HomographyTransform* projection) const {
  return ProjectionAt(time_ns, lens_averaging_ns_, projection);
}

bool RollingShutterCamera::ProjectionAt(int64_t time_ns, int64_t averaging_ns,
                                        HomographyTransform* projection) const {
  // `time_ns` counts from the frame's own timestamps, the same value serving gyro and lens
  // lookups.
  const int64_t timestamp_ns = frame_.gyro_timestamp_ns + time_ns;
  Quaternion orientation;
  if (!gyro_queue_->GetQuaternion(timestamp_ns, &orientation, nullptr)) {
    LOG(ERROR) << "Error getting projection matrix at time(ns): "
               << timestamp_ns;
    return false;
  }
  *projection =
      MakeProjectionMatrix(orientation, IntrinsicsAt(time_ns, averaging_ns));
  return true;
}

// Spreads the rows evenly from the start to the end of the readout, both included: 4 rows over 30
// ms are taken at 0, 10, 20 and 30 ms. `num_rows` must be at least 2, as the divisor is one less.
bool RollingShutterCamera::RowProjections(
    int num_rows, std::vector<HomographyTransform>* projections) const {
  std::vector<int64_t> times_ns(num_rows);
  for (int row = 0; row < num_rows; ++row) {
    times_ns[row] = row * frame_.readout_duration_ns / (num_rows - 1);
  }
  return ProjectionsAt(times_ns, projections);
}

bool RollingShutterCamera::EdgeProjections(
    const common::Rectangle& box,
    std::vector<HomographyTransform>* projections) const {
  // An edge's time is its share of the frame height. With 1000 rows read in 20 ms, a top edge at
  // 250 gives 5 ms.
  const float readout_ns = static_cast<float>(frame_.readout_duration_ns);
  return ProjectionsAt(
      {static_cast<int64_t>(box.top * readout_ns) / frame_size_.y(),
       static_cast<int64_t>(box.bottom * readout_ns) / frame_size_.y()},
      projections);
}

bool RollingShutterCamera::ProjectionsAt(
    const std::vector<int64_t>& times_ns,
    std::vector<HomographyTransform>* projections) const {
  // After a failure the vector may be empty or partly filled, its last entry without a valid
  // projection, so callers must go by the returned value.
  projections->clear();
  // Frames come before the first gyro sample whenever a camera opens.
  if (!gyro_queue_->HasStartedBy(frame_.gyro_timestamp_ns)) return false;
  for (const int64_t time_ns : times_ns) {
    if (!ProjectionAt(time_ns, &projections->emplace_back())) return false;
  }
  return true;
}

// Compares the projections at both ends of the middle row's exposure. With a readout of 20 ms and
// an exposure of 8 ms these are 6 and 14 ms. The averaging window is 0 because a mean over the
// exposure would smooth away the lens motion being measured.
Vector2_32f RollingShutterCamera::MiddleRowBlur() const {
  const int64_t middle_ns = frame_.readout_duration_ns / 2;
  const int64_t half_exposure_ns = frame_.exposure_time_ns / 2;
  HomographyTransform begin, end;
  if (!ProjectionAt(middle_ns - half_exposure_ns, 0, &begin)) {
    LOG(ERROR)
        << "Error getting projection matrix at time(ns) at the beginning "
           "of the middle scan line";
    // A failed lookup thus looks the same to the caller as a frame without blur.
    return Vector2_32f::Zero();
  }
  if (!ProjectionAt(middle_ns + half_exposure_ns, 0, &end)) {
    LOG(ERROR) << "Error getting projection matrix at time(ns) at the end of "
                  "the middle scan line";
    return Vector2_32f::Zero();
  }
  return ComputeBlurVector(begin, end, frame_size_.x());
}

}  // namespace eis
}  // namespace wireless_android_camera
