/*
 * Feeds made-up turns of cameras and faces to a tracker, one frame at a time, and checks what it
 * returns. The tracker keeps its history between calls, so most results are judged only after a
 * run of frames, and each test makes trackers of its own. Angles are given in degrees for faces
 * and turned into radians for rotations.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/motion_tracker.h"

#include <cmath>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector3_32f;
using eis::Quaternion;

// About a thirtieth of a second. The 64-bit type matters: as an int, `frame * kFrameNs` would
// overflow from frame 65 on.
constexpr int64_t kFrameNs = 33333333;
constexpr float kRadiansPerDegree = 0.017453293f;

Quaternion TurnedAboutZ(float degrees) {
  Quaternion rotation;
  eis::AxisAngleToQuaternion({0, 0, 1}, degrees * kRadiansPerDegree, &rotation);
  return rotation;
}

// The resting camera is held at 10 degrees rather than 0, so only a change between frames may
// count as turning.
TEST(MotionTrackerTest, OnlyATurningCameraHoldsTheView) {
  MotionTracker turning{{}}, resting{{}};
  float turning_probability = 0, resting_probability = 0;
  for (int frame = 0; frame < 200; ++frame) {
    turning_probability = turning.UpdateMotionProbability(
        nullptr, TurnedAboutZ(frame), frame * kFrameNs);
    resting_probability = resting.UpdateMotionProbability(
        nullptr, TurnedAboutZ(10), frame * kFrameNs);
  }
  EXPECT_NEAR(turning_probability, 0, 0.01f);
  EXPECT_NEAR(resting_probability, 1, 0.01f);
}

TEST(MotionTrackerTest, TheClockMayBeginAnew) {
  MotionTracker tracker{{}};
  float probability = 1;
  for (int frame = 1000; frame < 1200; ++frame) {
    probability = tracker.UpdateMotionProbability(nullptr, TurnedAboutZ(frame),
                                                  frame * kFrameNs);
  }
  EXPECT_NEAR(probability, 0, 0.01f);
  // The last timestamp was nearly 40 seconds and these all lie below 7, so ignoring them as old
  // would leave the probability near 0.
  for (int frame = 0; frame < 200; ++frame) {
    probability = tracker.UpdateMotionProbability(nullptr, TurnedAboutZ(10),
                                                  frame * kFrameNs);
  }
  EXPECT_NEAR(probability, 1, 0.01f);
}

TEST(MotionTrackerTest, ATurningFaceChangesTheView) {
  KalmetOptimizationOptions options;
  options.set_enable_face_rotating_prob(true);
  MotionTracker tracker(options);
  float probability = 0;
  for (int frame = 0; frame < 200; ++frame) {
    // The face turns by 90 degrees per second.
    const Vector3_32f face_angles = {0, 0, 3.0f * frame};
    // The camera turns just as in the first test, where the probability ends near 0, so here it is
    // the face that lifts it.
    probability = tracker.UpdateMotionProbability(
        &face_angles, TurnedAboutZ(frame), frame * kFrameNs);
  }
  EXPECT_GT(probability, 0.99f);
}

TEST(MotionTrackerTest, TremblingFacesAreNoise) {
  MotionTracker tracker{{}};
  float still = 1, trembling = 0;
  for (int frame = 0; frame < 20; ++frame) {
    still = tracker.AddFace({1, 2, 3}, frame * kFrameNs);
  }
  // Otherwise the jump of the first angle from 1 to 50 degrees would be compared with the old
  // face.
  tracker.ForgetFace();
  EXPECT_LT(tracker.AddFace({50, 2, 3}, 20 * kFrameNs), 1e-6f);
  for (int frame = 21; frame < 40; ++frame) {
    // The first angle alternates between 20 degrees in odd frames and 0 in even ones.
    trembling = tracker.AddFace({frame % 2 * 20.0f, 2, 3}, frame * kFrameNs);
  }
  EXPECT_LT(still, 1e-6f);
  EXPECT_GT(trembling, 0.99f);
}

TEST(MotionTrackerTest, ComparesTheCameras) {
  MotionTracker tracker{{}};
  Vector3_32f ratio;
  for (int frame = 0; frame < 60; ++frame) {
    ratio = tracker.UpdateStabilizationRatio(
        TurnedAboutZ(2 * frame), TurnedAboutZ(frame), frame * kFrameNs);
  }
  // One degree per frame against two gives a half. The z axis comes first, so its ratio is in x().
  EXPECT_NEAR(ratio.x(), 0.5f, 1e-3f);
  EXPECT_EQ(ratio.y(), 0);
}

TEST(MotionTrackerTest, TakesTurnsAlikeWhereverTheCameraLookedFirst) {
  // Held upright first, on its side, or lying on a table.
  for (const Vector3_32f& axis : {Vector3_32f{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
    Quaternion first;
    eis::AxisAngleToQuaternion(axis, 90 * kRadiansPerDegree, &first);
    // The vector (x, y, 0) gives the axis and, by its length, the angle in radians. With `first`
    // on the right, it cancels out of the turn from one frame to the next.
    const auto turned = [&first](float x, float y) {
      Quaternion rotation;
      eis::AxisAngleToQuaternion({x, y, 0}, std::hypot(x, y), &rotation);
      return eis::QuaternionMultiply(rotation, first);
    };
    MotionTracker tracker{{}};
    Vector3_32f ratio;
    float probability = 0;
    for (int frame = 0; frame < 60; ++frame) {
      const float shake = frame % 2 * 0.001f;
      const int64_t time_ns = frame * kFrameNs;
      probability = tracker.UpdateMotionProbability(
          nullptr, turned(shake, 2 * shake), time_ns);
      ratio = tracker.UpdateStabilizationRatio(
          turned(shake, 2 * shake), turned(0.5f * shake, 0.5f * shake),
          time_ns);
    }
    EXPECT_GT(probability, 0.9f) << axis;
    // The virtual shake against the real one is 0.0005 / 0.002 about the y axis and 0.0005 / 0.001
    // about the x axis, whose ratio is in z().
    EXPECT_NEAR(ratio.y(), 0.25f, 0.01f) << axis;
    EXPECT_NEAR(ratio.z(), 0.5f, 0.01f) << axis;
  }
}

// A frame that took too long has no virtual pose.
TEST(MotionTrackerTest, KeepsItsRatioWhenFramesGoBackInTime) {
  MotionTracker tracker{{}};
  Vector3_32f ratio;
  for (int frame = 0; frame < 5; ++frame) {
    ratio = tracker.UpdateStabilizationRatio(
        TurnedAboutZ(2 * frame), TurnedAboutZ(frame), frame * kFrameNs);
  }
  // Moves the real camera on to frame 7, so that frame 6 below comes too late. One frame back must
  // not pass for a new clock.
  tracker.UpdateMotionProbability(nullptr, TurnedAboutZ(10), 7 * kFrameNs);
  EXPECT_EQ(tracker.UpdateStabilizationRatio(TurnedAboutZ(12), TurnedAboutZ(9),
                                             6 * kFrameNs),
            ratio);
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
