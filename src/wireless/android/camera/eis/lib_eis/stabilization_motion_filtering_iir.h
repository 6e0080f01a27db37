#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_STABILIZATION_MOTION_FILTERING_IIR_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_STABILIZATION_MOTION_FILTERING_IIR_H_

#include <cstdint>
#include <deque>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"

namespace wireless_android_camera {
namespace eis {

// Stabilises by the motion that the images show. The output follows a low-pass
// of it; the closer to the input, the less the estimated motion can be trusted:
//
//   StabilizationMotionFilteringIIR filter(1920, 1080, params);
//   filter.Filter(estimation.motion(), estimation.motion_record(), metadata,
//                 &compensation);
//
// All transforms are in normalised coordinates.
class StabilizationMotionFilteringIIR {
 public:
  StabilizationMotionFilteringIIR(int width, int height,
                                  const MotionFilteringParams& params);

  // `motion` leads from the previous frame to this one. Writes the transform
  // that stabilises this frame and enlarges it by the crop.
  bool Filter(const common::HomographyTransform& motion,
              const MotionRecord& record, const FrameMetadata& metadata,
              common::HomographyTransform* output_compensation_transform);

  // 1 stabilises fully, 0 only crops. Refuses all outside of that.
  bool SetStabilizationStrength(float strength);

 private:
  using HomographyTransform = common::HomographyTransform;
  using Vector2_32f = common::Vector2_32f;

  void UpdateLowPass(const HomographyTransform& motion,
                     const MotionRecord& record);
  bool FollowLowPass(const HomographyTransform& motion,
                     HomographyTransform* compensation) const;

  // Parts of the stabilisation to leave out.
  float SpeedReduction(const HomographyTransform& motion);
  float DistortionReduction(const HomographyTransform& compensation);
  // Parts of it to keep: the images agree with the gyro, and the points that
  // they were compared by are neither to one side nor close together.
  float GyroWeight();
  float CenterWeight(const MotionRecord& record);
  float SpreadWeight(const MotionRecord& record);

  // Moves the frame so that it covers the crop window.
  void ConstrainToWindow(HomographyTransform* compensation);

  const MotionFilteringParams params_;
  const Vector2_32f speed_scale_;  // The frame's size over its larger side.
  float strength_ = 1;
  int64_t frame_count_ = 0;

  HomographyTransform previous_motion_;
  HomographyTransform lowpass_;
  HomographyTransform previous_compensation_;
  common::Vector3_32f previous_angles_;  // About z, y and x.
  common::Vector3_32f lowpass_angles_;
  Vector2_32f shift_;  // By ConstrainToWindow.

  Vector2_32f smoothed_speed_;
  float smoothed_distortion_ = 0;
  Vector2_32f smoothed_center_;
  Vector2_32f smoothed_spread_ = {1, 1};
  float gyro_weight_ = 1;
  std::deque<MotionRecord> motion_history_;
  std::deque<FrameMetadata> metadata_history_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_STABILIZATION_MOTION_FILTERING_IIR_H_
