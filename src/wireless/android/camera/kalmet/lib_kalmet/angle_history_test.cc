/*
 * Feeds short artificial histories at a fixed frame interval to the three motion measures.
 * Thresholds are set to the exact rate of the motion, so the expected probability is one half and
 * an error in the rate would shift it. Windows with too few samples are checked for their special
 * answers.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/angle_history.h"

#include <vector>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector3_32f;

constexpr int64_t kFrameNs = 33333333;
constexpr float kFrameSeconds = 0.033333333f;

// One sample per frame, the first at time 0.
void Fill(const std::vector<Vector3_32f>& angles, AngleHistory* history) {
  int64_t timestamp = 0;
  for (const Vector3_32f& a : angles) {
    // A sample that is not newer would be refused, which would make the history shorter than the
    // test assumes.
    ASSERT_TRUE(history->PushIfNewer({a, timestamp}));
    timestamp += kFrameNs;
  }
}

TEST(AngleHistoryTest, SteadyTurnsRotateWithTheirVelocity) {
  const float step = 30 * kFrameSeconds;  // 30 degrees per second.
  // The smallest pair, an odd count whose middle sample has no partner, and an even count.
  for (const int size : {2, 5, 6}) {
    AngleHistory history(30);
    std::vector<Vector3_32f> angles;
    for (int i = 0; i < size; ++i) angles.push_back({step * i, 0, -step * i});
    Fill(angles, &history);
    // The threshold equals the speed. The z angle turns backwards at the same speed and must score
    // the same, while y stands still, far below the threshold.
    const Vector3_32f probability =
        ComputeRotatingProbability(history, 0, 30, 1, {-1, -1, -1});
    EXPECT_NEAR(probability.x(), 0.5f, 1e-3f) << size;
    EXPECT_NEAR(probability.y(), 0, 1e-6f) << size;
    EXPECT_NEAR(probability.z(), 0.5f, 1e-3f) << size;
  }
}

TEST(AngleHistoryTest, TurnsGoTheShortWayRound) {
  AngleHistory history(30);
  Fill({{179, 0, 0}, {-179, 0, 0}}, &history);
  // Two degrees within one frame is exactly this threshold. The long way round would be 358
  // degrees and give a probability near 1.
  EXPECT_NEAR(
      ComputeRotatingProbability(history, 0, 2 / kFrameSeconds, 1, {}).x(),
      0.5f, 1e-3f);
  EXPECT_FLOAT_EQ(ComputeMeanAbsoluteMotion(history, kFrameNs).x(), 1);
}

TEST(AngleHistoryTest, ShortWindowsTellNothing) {
  const Vector3_32f unknown = {0.25f, 0.5f, 0.75f};
  AngleHistory history(30);
  EXPECT_EQ(ComputeRotatingProbability(history, 0, 0, 1, unknown), unknown);
  EXPECT_EQ(ComputeJitteringProbability(history, 0, 0, 1), Vector3_32f());
  EXPECT_EQ(ComputeMeanAbsoluteMotion(history, kFrameNs), Vector3_32f());
  Fill({{1, 2, 3}, {-4, 5, 6}}, &history);
  // The first start leaves only the newest sample in the window, the second lies after it.
  for (const int64_t start_ns : {kFrameNs, 2 * kFrameNs}) {
    EXPECT_EQ(ComputeRotatingProbability(history, start_ns, 0, 1, unknown),
              unknown);
    EXPECT_EQ(ComputeJitteringProbability(history, start_ns, 0, 1),
              Vector3_32f());
  }
  // Half a frame reaches back to the newest sample only, so the answer is the size of its angles.
  EXPECT_EQ(ComputeMeanAbsoluteMotion(history, kFrameNs / 2),
            (Vector3_32f{4, 5, 6}));
}

TEST(AngleHistoryTest, ChangesOfVelocityAreJitter) {
  AngleHistory history(30);
  // Of 60 and of 0 degrees per second; then a steady turn.
  Fill({{0, 0, 0}, {2, 0, 1}, {2, 0, 2}, {4, 0, 3}}, &history);
  // Two changes by 60 degrees per second within three frames.
  const float rate = 2 * 60 / (3 * kFrameSeconds);
  // The rate is 120 / 0.1 s = 1200. The x velocity goes 60, 0, 60 and meets it, while z keeps 30
  // degrees per second and has no changes.
  const Vector3_32f probability =
      ComputeJitteringProbability(history, 0, rate, 0.1f);
  EXPECT_NEAR(probability.x(), 0.5f, 1e-3f);
  EXPECT_NEAR(probability.z(), 0, 1e-3f);
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
