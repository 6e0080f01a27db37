#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_SMOOTHER_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_SMOOTHER_H_

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"
#include "wireless/android/camera/eis/lib_eis/crop_protrusion.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

namespace wireless_android_camera {
namespace eis {

// The rotation at `t` of the way from `a` to `b`; `a` if they are equal but for
// rounding.
inline Quaternion SlerpFrom(const Quaternion& a, const Quaternion& b, float t) {
  return Slerp(a, b, t, a);
}

// What turns `from` into `to`.
inline Quaternion RotationBetween(const Quaternion& from,
                                  const Quaternion& to) {
  return QuaternionMultiply(to, QuaternionInverse(from));
}

// The boxes of the crop test, in pixels of the frame.
struct FrameBoxes {
  common::Rectangle full;
  common::Rectangle outer;  // Where the output should stay.
  common::Rectangle inner;  // The output.
  common::Rectangle
      source;  // Its rows stand for the frame if there is no mesh.
};

// One frame, as a smoother sees it.
struct SmootherFrame {
  const GyroQueue* gyro_queue;
  common::Vector2_32i size;
  FrameMetadata metadata;
  // Since the last frame, in 30ths of a second; 1 if no turn leads here from
  // it. Below 0 if that was a later one, as hosts may swap frames.
  float interval;
  const FrameBoxes* boxes;
  int mesh_rows;  // 0 without a mesh.
  RollingShutterCamera camera;
  common::HomographyTransform camera_intrinsics;  // Without lens movement.
  common::HomographyTransform virtual_intrinsics;

  // What the samples tell. Orientations and the real intrinsics are those of
  // the moment when the middle row is exposed.
  std::vector<common::HomographyTransform> projections = {};
  common::HomographyTransform real_intrinsics = {};
  Quaternion rotation = {};
  Quaternion decomposed_rotation = {};
  // Those of the last frame that had gyro data.
  Quaternion previous_rotation = {};
  Quaternion previous_decomposed_rotation = {};

  // How much it takes of a step that is meant for 30 frames a second. More of
  // them would add up to more.
  float StepSize() const { return std::clamp(interval, 0.0f, 1.0f); }

  int64_t middle_ns() const {
    return metadata.gyro_timestamp_ns + metadata.readout_duration_ns / 2;
  }

  // Whether an output with real projections such as this frame's stays within
  // the picture, and how far it keeps from its border.
  CropProtrusion BorderTest(
      const std::vector<common::HomographyTransform>& real_projections) const;
  float OuterProtrusion(
      const Quaternion& virtual_rotation,
      const std::vector<common::HomographyTransform>& real_projections) const;

  // One projection a mesh row, or those of the source box's edges.
  bool Projections(const RollingShutterCamera& other_camera,
                   int other_mesh_rows,
                   std::vector<common::HomographyTransform>* other) const;
};

// The camera whose smooth path the output shows.
struct VirtualCamera {
  Quaternion rotation;
  // Its rotation from frame to frame.
  Quaternion rotation_offset;
  Quaternion predicted_rotation;
  // The real camera's orientation one frame ago.
  Quaternion last_real_rotation;
  float panning_probability = 0;
  // Once there was a frame.
  std::optional<float> previous_panning_probability;
  // 1 stabilises fully, 0 not at all.
  float strength = 1;
  // Above 1 if no way keeps the output inside the frame.
  float safe_fraction = 0;
};

// Chooses the virtual camera's next orientation.
class GyroSmoother {
 public:
  virtual ~GyroSmoother() = default;

  // Learns about a frame. Comes before Smooth, and also for frames that begin
  // anew at the real orientation.
  virtual void Observe(const SmootherFrame& frame) = 0;
  virtual Quaternion Smooth(const SmootherFrame& frame,
                            VirtualCamera* camera) = 0;
  // Gyro data was missing for a while.
  virtual void RecoverSlowly() {}
};

// Smooths with the past only.
std::unique_ptr<GyroSmoother> MakePastSmoother(
    const MotionFilteringParams& params);

// Smooths with gyro samples that lie after the frame, too.
std::unique_ptr<GyroSmoother> MakeLookaheadSmoother(
    const MotionFilteringParams& params);

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_GYRO_SMOOTHER_H_
