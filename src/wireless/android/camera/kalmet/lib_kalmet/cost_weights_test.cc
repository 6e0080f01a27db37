/*
 * Runs short sequences of frames through CostWeights with the default options, and in one test
 * with rotation detection switched off. The expected numbers rest on those defaults and, where one
 * object sees several frames, on the order of the calls.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/cost_weights.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using testing::ElementsAre;
using testing::FloatEq;

FrameMotion CertainFace() {
  FrameMotion motion;
  motion.face_pose = {0, 0, 0, 1};
  motion.face_weight = 1;
  return motion;
}

// The expected lists below follow this order, which is not that of the table in cost_weights.cc.
std::vector<float> SmoothnessWeights(const KalmetOptimizationOptions& options) {
  return {options.offset_smoothness_weight(),
          options.rotation_following_weight(),
          options.rotation_smoothness_weight(),
          options.rotation_c1_smoothness_weight(),
          options.offset_c1_smoothness_weight()};
}

TEST(CostWeightsTest, UncertainFacesAskForSmoothness) {
  CostWeights weights{{}};
  FrameMotion motion = CertainFace();
  motion.face_weight = 0.1f;
  // One step from calm to high motion: 0.8 * 2 + 0.2 * 20 = 5.6, although the motion probability
  // is 0.
  EXPECT_THAT(SmoothnessWeights(weights.Adapt(motion)),
              ElementsAre(FloatEq(5.6f), FloatEq(2.8f), FloatEq(5.6f),
                          FloatEq(14), FloatEq(0.28f)));
}

TEST(CostWeightsTest, FramesWithoutAFaceStayCalmButTheNextFaceDoesNot) {
  CostWeights weights{{}};
  const KalmetOptimizationOptions without_face = weights.Adapt({});
  EXPECT_EQ(without_face.face_stableness_weight(), 0);
  EXPECT_THAT(SmoothnessWeights(without_face), ElementsAre(2, 1, 2, 5, 0.1f));
  // From the high-motion weights, a fifth of the way back.
  EXPECT_THAT(SmoothnessWeights(weights.Adapt(CertainFace())),
              ElementsAre(FloatEq(16.4f), FloatEq(8.2f), FloatEq(16.4f),
                          FloatEq(41), FloatEq(0.82f)));
}

TEST(CostWeightsTest, FacesGainInfluenceSlowlyAndLoseItAtOnce) {
  CostWeights weights{{}};
  const auto stableness = [&weights](const FrameMotion& motion) {
    return weights.Adapt(motion).face_stableness_weight();
  };
  EXPECT_NEAR(stableness(CertainFace()), 5, 1e-3f);
  FrameMotion turned_away = CertainFace();
  turned_away.face_pose[0] = -60;
  // The drop from 5 to 1 is not smoothed, but the way back is: 0.95 * 1 + 0.05 * 5 = 1.2.
  EXPECT_NEAR(stableness(turned_away), 1, 1e-3f);
  EXPECT_NEAR(stableness(CertainFace()), 1.2f, 1e-3f);
  FrameMotion trembling = CertainFace();
  trembling.face_jitter = 0.9f;
  // The jitter leaves a tenth of what the face is worth: (1 - 0.9) * 5 = 0.5.
  EXPECT_NEAR(stableness(trembling), 0.5f, 1e-3f);
  FrameMotion moving = CertainFace();
  moving.motion_probability = 1;
  // Certain motion caps the weight at (1 - 1) * 5 = 0.
  EXPECT_EQ(stableness(moving), 0);
}

TEST(CostWeightsTest, TurningCamerasMustBeFollowed) {
  KalmetOptimizationOptions options;
  FrameMotion turning = CertainFace();
  turning.gyro_rotating_probability = 1;
  // The remembered weight starts at the calm 1, so the first turning frame gets 4.6, not the full
  // 10.
  EXPECT_FLOAT_EQ(CostWeights(options).Adapt(turning).spherical_angle_weight(),
                  0.4f * 10 + 0.6f * 1);
  options.set_use_rotating_prob(false);
  EXPECT_EQ(CostWeights(options).Adapt(turning).spherical_angle_weight(), 1);
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
