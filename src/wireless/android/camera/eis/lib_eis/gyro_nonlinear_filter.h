#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_NONLINEAR_FILTER_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_NONLINEAR_FILTER_H_

#include <cstdint>
#include <memory>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/ring_buffer.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/gyro_smoother.h"
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

namespace wireless_android_camera {
namespace eis {

// Stabilises by gyro alone: a virtual camera follows the real one smoothly, and
// each frame is warped to what it would have seen. How closely it follows rises
// steeply as the output nears the frame's border.
//
//   GyroNonlinearFilter filter(width, height, params, camera_info);
//   if (filter.Filter(metadata, gyro_queue, lens_queue, &transform, &grid)) ...
//
// Without gyro data for a frame it holds its last answer. Nobody may enqueue
// samples during Filter.
class GyroNonlinearFilter {
 public:
  GyroNonlinearFilter(int32_t width, int32_t height,
                      const MotionFilteringParams& params,
                      const CameraInfo& camera_info);

  // Both results carry points of the frame to the output. The transform, in
  // normalised coordinates, is one for the whole frame; the grid, which may be
  // null, also undoes the rolling shutter.
  bool Filter(const FrameMetadata& metadata, const GyroQueue& gyro_queue,
              const LensOffsetQueue& lens_queue,
              common::HomographyTransform* compensation_transform,
              VertexGrid* vertex_grid);

  // How much larger the output shows the picture.
  float zoom_factor() const { return zoom_factor_; }

  // Whether the last frame, for want of gyro samples, got an earlier result.
  bool is_holding() const { return hold_count_ > 0; }

  // 1 stabilises fully, 0 follows the real camera.
  void set_stabilization_strength(float strength) {
    virtual_camera_.strength = strength;
  }

 private:
  // The next output need not resemble the last.
  void BeginAnew();
  bool ComesAgain(const FrameMetadata& metadata) const;
  void DetectPan(const FrameMetadata& metadata, const GyroQueue& gyro_queue);
  SmootherFrame DescribeFrame(const FrameMetadata& metadata,
                              const GyroQueue& gyro_queue,
                              const LensOffsetQueue& lens_queue,
                              int mesh_rows) const;
  bool FindProjections(SmootherFrame* frame) const;
  bool PassFrame(SmootherFrame* frame, VertexGrid* vertex_grid);
  void PassLostFrames(SmootherFrame* frame, VertexGrid* vertex_grid);
  bool FindOrientation(SmootherFrame* frame);
  bool MoveVirtualCamera(const SmootherFrame& frame, VertexGrid* vertex_grid);

  bool StartHold(common::HomographyTransform* compensation_transform,
                 VertexGrid* vertex_grid);
  bool HoldOutput(common::HomographyTransform* compensation_transform,
                  VertexGrid* vertex_grid);
  void EndHold(const FrameMetadata& metadata, const GyroQueue& gyro_queue);
  int32_t ComputeHoldLength() const;
  bool ReanchorAfterHold(const FrameMetadata& metadata,
                         const GyroQueue& gyro_queue);
  bool ComputeCompensation(const SmootherFrame& frame,
                           const Quaternion& virtual_rotation,
                           common::HomographyTransform* compensation) const;
  bool Finish(common::HomographyTransform* compensation_transform) const;

  const common::Vector2_32i frame_size_;
  const MotionFilteringParams params_;
  const CameraInfo camera_info_;
  const float zoom_factor_;
  const FrameBoxes boxes_;
  std::unique_ptr<GyroSmoother> smoother_;  // Null for methods without one.

  VirtualCamera virtual_camera_;
  // The next frame with gyro data starts at the real orientation.
  bool reinitialize_ = true;

  // Of the last frame with gyro data; after a hold, of the frame before this.
  Quaternion raw_rotation_;
  Quaternion decomposed_rotation_;

  // The last output, not yet zoomed.
  common::HomographyTransform last_compensation_;
  VertexGrid last_grid_;

  int64_t num_passed_ = 0;  // Frames.
  common::RingBuffer<int64_t> frame_times_ns_;
  int64_t last_good_timestamp_ = 0;
  int32_t hold_length_ = 1;
  int32_t hold_count_ = 0;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_NONLINEAR_FILTER_H_
