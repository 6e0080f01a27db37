/*
 * Runs the filter with each method on a synthetic camera that turns while the reported image
 * motion stays at identity. A shift in the output therefore shows that a method went by the gyro.
 * Further tests trace the image lock by hand, set the strength to 0 and try a method number that
 * does not exist.
 */
#include "wireless/android/camera/eis/lib_eis/motion_filter.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/synthetic_camera.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using ::testing::ElementsAre;
using ::testing::FloatNear;
using ::testing::HasSubstr;
using ::testing::Pointwise;

constexpr int kWidth = SyntheticCamera::kWidth;
constexpr int kHeight = SyntheticCamera::kHeight;

MotionFilteringParams WithMethod(StabilizationMethod method) {
  MotionFilteringParams params = GetMotionFilteringParams(kGyroDevice);
  params.method = method;
  return params;
}

// The largest shift, in half frames, that an output without image motion has.
float LargestShift(MotionFilter* filter) {
  const SyntheticCamera camera;
  // The look-ahead method also reads samples after the frame, so the queue is told how far.
  const int64_t lookahead_ns =
      filter->params().method == kLookAhead ? 7 * kFrameIntervalNs : 0;
  GyroQueue gyro_queue;
  LensOffsetQueue lens_offset_queue;
  // Queued in full before the first frame, so that the filter finds samples for coming frames too.
  for (int i = 0; i < 400; ++i) {
    gyro_queue.ProcessAndEnqueGyro(camera.Gyro(i), lookahead_ns);
    lens_offset_queue.Enqueue(camera.LensOffset(i), {1, 1, 0});
  }
  float shift = 0;
  for (int frame = 0; frame < 40; ++frame) {
    HomographyTransform compensation;
    VertexGrid mesh(12, 12);
    EXPECT_TRUE(filter->Filter(HomographyTransform(), MotionRecord(),
                               SyntheticCamera::Metadata(frame), gyro_queue,
                               lens_offset_queue, &compensation, &mesh));
    // Element 2 is the horizontal translation, as the matrix is stored row by row.
    shift = std::max(shift, std::abs(compensation[2]));
  }
  return shift;
}

// The zoom and the source of motion expected of a method.
struct MethodCase {
  const char* name;
  StabilizationMethod method;
  float zoom;
  bool uses_gyro;
};

class MotionFilterMethodTest : public testing::TestWithParam<MethodCase> {};

TEST_P(MotionFilterMethodTest, StabilisesByItsOwnInput) {
  MotionFilter filter(kWidth, kHeight, WithMethod(GetParam().method),
                      CameraInfo());
  // Asked before any frame: the zoom does not depend on footage.
  EXPECT_FLOAT_EQ(filter.GetZoomFactor(), GetParam().zoom);
  const float shift = LargestShift(&filter);
  if (GetParam().uses_gyro) {
    EXPECT_GT(shift, 0.01f);
  } else {
    // Exactly 0, since identity motions add up to no movement.
    EXPECT_EQ(shift, 0);
  }

  // Only the gyro's turns need a focal length to become a motion.
  base::LogCapture log;
  // Continues after frames 0 to 39 of the helper.
  FrameMetadata metadata = SyntheticCamera::Metadata(40);
  metadata.lock_focal_ratio = 0;
  HomographyTransform compensation;
  // Image methods succeed even with empty queues and no mesh. Gyro methods stop at the focal
  // length check, which logs the single error.
  EXPECT_EQ(
      filter.Filter(HomographyTransform(), MotionRecord(), metadata,
                    GyroQueue(), LensOffsetQueue(), &compensation, nullptr),
      !GetParam().uses_gyro);
  EXPECT_EQ(log.Errors().size(), GetParam().uses_gyro ? 1 : 0);
}

// Locking to the first image is the one method that does not enlarge.
INSTANTIATE_TEST_SUITE_P(
    MotionFilter, MotionFilterMethodTest,
    testing::Values(MethodCase{"SmoothImageMotion", kSmoothImageMotion, 1.25f,
                               false},
                    MethodCase{"LockedImage", kLockFirstImage, 1, false},
                    MethodCase{"LockedGyro", kLockGyroPose, 1.25f, true},
                    MethodCase{"SmoothGyro", kSmoothGyroPath, 1.25f, true},
                    MethodCase{"GyroWithLookahead", kLookAhead, 1.25f, true}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(MotionFilterTest, HoldsTheFirstImage) {
  MotionFilter filter(kWidth, kHeight, WithMethod(kLockFirstImage),
                      CameraInfo());
  HomographyTransform shift, stretch, compensation;
  shift.Set({1, 0, 0.5f, 0, 1, -0.25f, 0, 0, 1});
  stretch.Set({2, 0, 0, 0, 2, 0, 0, 0, 1});
  VertexGrid mesh(3, 3);
  // Each transform is the motion since the previous frame, not since the first.
  for (const HomographyTransform& motion : {shift, stretch}) {
    ASSERT_TRUE(filter.Filter(motion, MotionRecord(), FrameMetadata(),
                              GyroQueue(), LensOffsetQueue(), &compensation,
                              &mesh));
  }
  // Together the motions take x to 2 * (x + 0.5) = 2x + 1 and y to 2 * (y - 0.25) = 2y - 0.5.
  // Undone, that is 0.5x - 0.5 and 0.5y + 0.25.
  EXPECT_THAT(compensation.Values(),
              Pointwise(FloatNear(1e-6f),
                        {0.5f, 0.f, -0.5f, 0.f, 0.5f, 0.25f, 0.f, 0.f, 1.f}));
  // The transform moves the centre to (-0.5, 0.25) in half frames. In the mesh that is 0.5 - 0.5 /
  // 2 = 0.25 across and 0.5 - 0.25 / 2 = 0.375 down, so y changes its sign on the way.
  const Vertex center = mesh.GetVertex(1, 1);
  EXPECT_FLOAT_EQ(center.warped_x, 0.25f);
  EXPECT_FLOAT_EQ(center.warped_y, 0.375f);
}

TEST(MotionFilterTest, FollowsTheCameraAtStrengthZero) {
  MotionFilter filter(kWidth, kHeight, WithMethod(kSmoothGyroPath),
                      CameraInfo());
  EXPECT_TRUE(filter.SetStabilizationStrength(0));
  // Refused, so it changes nothing.
  EXPECT_FALSE(filter.SetStabilizationStrength(2));
  // At the strength it starts with, the same method shifts by more than 0.01 in the test above.
  EXPECT_LT(LargestShift(&filter), 0.002f);
}

TEST(MotionFilterTest, RefusesUnknownMethods) {
  base::LogCapture log;
  // One past the last method. The enum has a fixed underlying type, so it can hold the number.
  MotionFilter filter(kWidth, kHeight, WithMethod(StabilizationMethod{5}),
                      CameraInfo());
  HomographyTransform compensation;
  EXPECT_FALSE(filter.Filter(HomographyTransform(), MotionRecord(),
                             FrameMetadata(), GyroQueue(), LensOffsetQueue(),
                             &compensation, nullptr));
  // Checked before the zoom is asked for; that too meets the unknown method, but logs it as
  // information only.
  EXPECT_THAT(log.Errors(), ElementsAre("Not implemented for method: 5"));
  EXPECT_EQ(filter.GetZoomFactor(), -1);
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
