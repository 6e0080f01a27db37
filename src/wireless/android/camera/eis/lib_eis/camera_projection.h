#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_CAMERA_PROJECTION_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_CAMERA_PROJECTION_H_

#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

// Projections carry directions, in the frame of the first gyro sample, to
// pixels of a frame.
namespace wireless_android_camera {
namespace eis {

// One frame at 30 frames per second, the step in which stabilisation looks
// ahead and back whatever the real frame rate.
constexpr int64_t kFrameIntervalNs = 33333333;

common::HomographyTransform MakeIntrinsicMatrix(
    float focal_length_px, const common::Vector2_32i& frame_size,
    const CameraInfo& camera);

common::HomographyTransform MakeProjectionMatrix(
    const Quaternion& orientation,
    const common::HomographyTransform& intrinsics);

// Carries the pixels of one projection to those of the other.
common::HomographyTransform ComputeRelativeTransform(
    const common::HomographyTransform& from,
    const common::HomographyTransform& to);

// Makes the grid the warp from a frame to what the virtual camera sees. Each of
// its rows was exposed at a time of its own, and so has a projection of its
// own.
void MakeRowWarp(
    const std::vector<common::HomographyTransform>& row_projections,
    const common::HomographyTransform& virtual_projection,
    const common::Vector2_32f& frame_size, VertexGrid* grid);

// The one transform that stands for the whole frame, in normalised coordinates.
// It agrees with that warp where the box begins and ends.
common::HomographyTransform MakeFrameWarp(
    const common::Rectangle& box,
    const common::HomographyTransform& top_projection,
    const common::HomographyTransform& bottom_projection,
    const common::HomographyTransform& virtual_projection,
    const common::Vector2_32f& frame_size);

// How far pixel (0, 0) moves between two projections, in frame widths along
// both axes.
common::Vector2_32f ComputeBlurVector(const common::HomographyTransform& begin,
                                      const common::HomographyTransform& end,
                                      int frame_width);
common::Vector2_32f ComputeVirtualBlur(
    int frame_width, const Quaternion& from, const Quaternion& to,
    const common::HomographyTransform& intrinsics);

// The lens offset at an instant, or its mean over a window around it.
common::Vector2_32f GetAveragedLensOffset(const LensOffsetQueue& lens_queue,
                                          int64_t timestamp_ns,
                                          int64_t window_ns);

// The real camera while it exposes one frame row by row. Times count from the
// moment when the first row's exposure begins.
class RollingShutterCamera {
 public:
  // Without a lens queue the lens is taken to rest. The queues must outlive the
  // camera.
  RollingShutterCamera(const GyroQueue* gyro_queue,
                       const LensOffsetQueue* lens_queue,
                       const common::Vector2_32i& frame_size,
                       const common::HomographyTransform& intrinsics,
                       const FrameMetadata& frame);

  // As it will expose a frame that much later. Lens movement during an exposure
  // is neglected there.
  RollingShutterCamera After(int64_t delay_ns) const;

  common::HomographyTransform IntrinsicsAt(int64_t time_ns) const;

  bool ProjectionAt(int64_t time_ns,
                    common::HomographyTransform* projection) const;

  // One projection for each of `num_rows` rows spread over the frame, or for
  // the rows where the box begins and ends.
  bool RowProjections(
      int num_rows,
      std::vector<common::HomographyTransform>* projections) const;
  bool EdgeProjections(
      const common::Rectangle& box,
      std::vector<common::HomographyTransform>* projections) const;

  // How far the image moves while its middle row is exposed; zero if unknown.
  common::Vector2_32f MiddleRowBlur() const;

 private:
  common::HomographyTransform IntrinsicsAt(int64_t time_ns,
                                           int64_t averaging_ns) const;
  bool ProjectionAt(int64_t time_ns, int64_t averaging_ns,
                    common::HomographyTransform* projection) const;
  bool ProjectionsAt(
      const std::vector<int64_t>& times_ns,
      std::vector<common::HomographyTransform>* projections) const;

  const GyroQueue* gyro_queue_;
  const LensOffsetQueue* lens_queue_;
  common::Vector2_32i frame_size_;
  common::HomographyTransform intrinsics_;
  FrameMetadata frame_;
  int64_t lens_averaging_ns_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_CAMERA_PROJECTION_H_
