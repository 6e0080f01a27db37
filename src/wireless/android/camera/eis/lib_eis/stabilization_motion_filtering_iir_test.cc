/*
 * Drives the motion filter with made-up camera turns and measures what is left in the corrected
 * picture. Each turn yields both the homography and the record passed to Filter, and one filter
 * sees a whole sequence frame by frame. One helper compares the jolts of a distant point before
 * and after compensation, another finds how far the compensated frame falls short of the output's
 * edges. The tests change parameters, strength or record and put bounds on those two measures.
 */
#include "wireless/android/camera/eis/lib_eis/stabilization_motion_filtering_iir.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/quad.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Vector2_32f;
using ::testing::Each;
using ::testing::FloatNear;
using ::testing::Pointwise;

constexpr int kWidth = 1920, kHeight = 1080;
constexpr float kFocalLength = 1400;
constexpr int kNumFrames = 200;

// What an estimation says of a good motion that turns the camera, too.
MotionRecord GoodRecord(float angle_y) {
  MotionRecord record;
  record.spread_major = 0.08f;
  record.spread_minor = 0.05f;
  record.angle_y = angle_y;
  record.focal_length = kFocalLength;
  record.principal_x = kWidth / 2;
  record.principal_y = kHeight / 2;
  record.homography_valid = record.pose_valid = true;
  return record;
}

// How the view of a camera moves that turns to the right.
HomographyTransform MotionOfTurn(float angle) {
  HomographyTransform motion;
  const float c = std::cos(angle), s = std::sin(angle);
  // The tangent of half the angle of view: 960 / 1400 is about 0.686. Positions run from -1 to 1
  // across the frame, and this factor turns them into rays.
  const float half_width = kWidth / 2 / kFocalLength;
  // The turn about the y axis, with the scaling to rays and back folded in. The centre x = 0 goes
  // to -tan(angle) / half_width, so 0.017 radians move it by about -0.025.
  motion.Set({c, 0, -s / half_width, 0, 1, 0, s * half_width, 0, c});
  return motion;
}

float Map(const HomographyTransform& transform, float x) {
  const common::Vector3_32f p = transform.TransformPoint({x, 0, 1});
  return p.x() / p.z();
}

// The mean size of the jolts that a series of positions makes.
float Shake(const std::vector<float>& positions) {
  float sum = 0;
  // A second difference is zero for steady motion, so an even pan doesn't count as shake: 0, 1, 2
  // gives 0, but 0, 1, 0 gives -2. There must be at least three positions, or the division below
  // has no jolts to average.
  for (size_t i = 2; i < positions.size(); ++i) {
    const float jolt = positions[i] - 2 * positions[i - 1] + positions[i - 2];
    sum += jolt * jolt;
  }
  return std::sqrt(sum / (positions.size() - 2));
}

// The shake that is left of a trembling camera's.
float RemainingShake(const MotionFilteringParams& params, float strength,
                     const MotionRecord& good_record,
                     const common::Vector3_32f& gyro_rotation = {}) {
  StabilizationMotionFilteringIIR filter(kWidth, kHeight, params);
  EXPECT_TRUE(filter.SetStabilizationStrength(strength));
  std::vector<float> input, output;
  float angle = 0;
  for (int i = 0; i < kNumFrames; ++i) {
    // At 2.1 radians per frame the tremble repeats about every three frames. The filter gets the
    // step from the previous angle, not the angle itself.
    const float next_angle = 0.003f * std::sin(2.1f * i);
    MotionRecord record = good_record;
    record.angle_y = next_angle - angle;
    FrameMetadata metadata;
    metadata.gyro_rotation = gyro_rotation;
    // A zero rotation stands for a case without gyro data, which leaves the metadata's history
    // offset at its default.
    if (gyro_rotation != common::Vector3_32f()) {
      metadata.motion_history_offset = 0;
    }
    HomographyTransform compensation;
    EXPECT_TRUE(filter.Filter(MotionOfTurn(next_angle - angle), record,
                              metadata, &compensation));
    angle = next_angle;
    // A point far away, straight ahead of the first frame.
    const float x = -std::tan(angle) * kFocalLength / (kWidth / 2);
    // The first 100 frames still go through the filter but aren't measured, so that its start
    // doesn't colour the result.
    if (i < kNumFrames / 2) continue;
    input.push_back(x);
    // Takes the crop's zoom out again, which would otherwise magnify the remaining shake. A
    // cropping ratio of 0.15 gives the factor 0.7.
    output.push_back(Map(compensation, x) * (1 - 2 * params.cropping_ratio));
  }
  // 1 means that the shake is unchanged, 0 that it is gone.
  return Shake(output) / Shake(input);
}

MotionFilteringParams WithRotation() {
  MotionFilteringParams params = GetMotionFilteringParams(kImageMotionDevice);
  params.use_rotation = true;
  return params;
}

TEST(IirMotionFilterTest, OnlyCropsWhenNothingMoves) {
  const MotionFilteringParams params = GetMotionFilteringParams(kUntunedDevice);
  StabilizationMotionFilteringIIR filter(kWidth, kHeight, params);
  HomographyTransform compensation;
  for (int i = 0; i < 10; ++i) {
    ASSERT_TRUE(filter.Filter(HomographyTransform(), MotionRecord(),
                              FrameMetadata(), &compensation));
  }
  const float zoom = 1 / 0.7f;
  EXPECT_THAT(compensation.Values(),
              Pointwise(FloatNear(1e-5f),
                        {zoom, 0.f, 0.f, 0.f, zoom, 0.f, 0.f, 0.f, 1.f}));
}

TEST(IirMotionFilterTest, CalmsATremblingCamera) {
  const MotionFilteringParams params =
      GetMotionFilteringParams(kImageMotionDevice);
  MotionFilteringParams two_taps = params;
  two_taps.use_twotap_lowpass = true;
  EXPECT_LT(RemainingShake(params, 1, GoodRecord(0)), 0.1f);
  EXPECT_LT(RemainingShake(two_taps, 1, GoodRecord(0)), 0.1f);
  EXPECT_LT(RemainingShake(WithRotation(), 1, GoodRecord(0)), 0.1f);
  // Strength 0 must pass the shake through, which also shows that the measure itself adds or
  // removes nothing.
  EXPECT_NEAR(RemainingShake(params, 0, GoodRecord(0)), 1, 0.01f);
}

// One reason to doubt an otherwise good record. RemainingShake replaces the record's angle_y in
// each frame, so only the other fields make a case differ.
struct TrustCase {
  const char* name;
  MotionRecord record;
  common::Vector3_32f gyro_rotation;
};

TrustCase FeaturesToOneSide() {
  MotionRecord record = GoodRecord(0);
  record.center_x = -0.45f;
  return {"FeaturesToOneSide", record, {}};
}

TrustCase FeaturesCloseTogether() {
  MotionRecord record = GoodRecord(0);
  record.spread_minor = 0;
  return {"FeaturesCloseTogether", record, {}};
}

TrustCase GyroDisagrees() {
  MotionRecord record = GoodRecord(0);
  record.angle_x = record.angle_z = 0.02f;
  // The record claims 0.02 radians about x and z, the gyro almost none. The tiny z keeps the
  // rotation from being equal to zero, which RemainingShake would take for no gyro data.
  return {"GyroDisagrees", record, {0, 0, 1e-6f}};
}

class IirMotionFilterTrustTest : public testing::TestWithParam<TrustCase> {};

TEST_P(IirMotionFilterTrustTest, LeavesDoubtfulMotionAlone) {
  EXPECT_GT(RemainingShake(GetMotionFilteringParams(kImageMotionDevice), 1,
                           GetParam().record, GetParam().gyro_rotation),
            0.9f);
}

INSTANTIATE_TEST_SUITE_P(IirMotionFilter, IirMotionFilterTrustTest,
                         testing::Values(FeaturesToOneSide(),
                                         FeaturesCloseTogether(),
                                         GyroDisagrees()),
                         [](const auto& info) {
                           // The name becomes part of the test's name, so it must be unique and
                           // made of letters, digits or underscores.
                           return std::string(info.param.name);
                         });

// By how much of its width or height the output shows more than the frame,
// while the camera begins to turn by 1 degree per frame.
float MissingBorder(const MotionFilteringParams& params) {
  StabilizationMotionFilteringIIR filter(kWidth, kHeight, params);
  float missing = 0;
  for (int i = 0; i < 60; ++i) {
    // Ten still frames first, so that the pan starts abruptly for a settled filter.
    const float angle = i < 10 ? 0 : 0.017f;
    HomographyTransform compensation;
    EXPECT_TRUE(filter.Filter(MotionOfTurn(angle), GoodRecord(angle),
                              FrameMetadata(), &compensation));
    common::Quad corners;
    compensation.ToQuad(&corners);
    common::Rectangle covered;
    corners.InnerBoundingBox(&covered);
    // The output spans -1 to 1, so a left edge at -0.9 leaves 0.1 open, and halving that at the
    // end gives 5% of the width. Starting from 0 keeps a frame that reaches beyond the output from
    // counting as negative.
    missing = std::max({missing, covered.left + 1, 1 - covered.right,
                        covered.top + 1, 1 - covered.bottom});
  }
  return missing / 2;
}

TEST(IirMotionFilterTest, FillsTheOutputDuringAPan) {
  MotionFilteringParams params = GetMotionFilteringParams(kImageMotionDevice);
  // Only the constraint shall help.
  params.max_speed_reduction = params.max_distortion_reduction = 0;
  EXPECT_LT(MissingBorder(params), 1e-3f);
  // The switches add up: this one stays off when the window constraint goes too, and the gap may
  // grow at each step.
  params.enable_frame_shrink_prevention = false;
  EXPECT_LT(MissingBorder(params), 0.02f);
  params.enable_window_constrain = false;
  EXPECT_GT(MissingBorder(params), 0.05f);
}

TEST(IirMotionFilterTest, RefusesAStrengthThatIsNoShare) {
  base::LogCapture log;
  StabilizationMotionFilteringIIR filter(
      kWidth, kHeight, GetMotionFilteringParams(kUntunedDevice));
  EXPECT_FALSE(filter.SetStabilizationStrength(1.5f));
  // NaN fails every ordered comparison, so it needs its own case beside a value that is merely too
  // large.
  EXPECT_FALSE(filter.SetStabilizationStrength(NAN));
  EXPECT_THAT(log.Errors(),
              Each("The stabilization strength must be between 0 and 1!"));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
