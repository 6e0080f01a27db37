/*
 * Feeds made-up gyro samples to a queue and checks the orientations, projections and log messages
 * that come back. Most tests send constant rates at a fixed step, so that the expected angle is
 * rate times elapsed time, and read it back through AngleAbout. Others send times that repeat,
 * jump or go back, and look at which samples remain. The last ones cover waiting for a sample from
 * another thread and the mapping of sensor axes to a camera.
 */
#include "wireless/android/camera/eis/lib_eis/gyro.h"

#include <atomic>
#include <chrono>
#include <cmath>
#include <limits>
#include <string>
#include <thread>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// 5 ms, so a rate of 1 rad/s turns by 0.005 rad a step.
constexpr int64_t kStepNs = 5000000;

GyroSample Sample(float x, float y, float z, int64_t timestamp) {
  GyroSample sample;
  sample.x = x;
  sample.y = y;
  sample.z = z;
  sample.timestamp = timestamp;
  return sample;
}

// Turns by a rate for a number of samples, the first at time 0.
void Turn(int count, float x, float y, float z, int64_t lookahead_ns,
          GyroQueue* queue) {
  // A failed assertion leaves only this helper; the calling test goes on.
  for (int i = 0; i < count; ++i) {
    ASSERT_TRUE(
        queue->ProcessAndEnqueGyro(Sample(x, y, z, i * kStepNs), lookahead_ns));
  }
}

// A unit quaternion holds the sine and cosine of half the angle, hence the factor 2. It gives the
// whole angle only for a turn about that one axis.
float AngleAbout(float component, float w) {
  return 2 * std::atan2(component, w);
}

TEST(GyroQueueTest, RatesActOverTheIntervalThatEndsAtTheirSample) {
  GyroQueue queue;
  // No interval ends at the first sample, so even a rate of 100 must leave the orientation at
  // identity.
  queue.ProcessAndEnqueGyro(Sample(100, 100, 100, 0), 0);
  queue.ProcessAndEnqueGyro(Sample(0, 0, 2, kStepNs), 0);
  Quaternion rotation;
  ASSERT_TRUE(queue.GetQuaternion(0, &rotation, nullptr));
  EXPECT_EQ(rotation.w, 1);
  ASSERT_TRUE(queue.GetQuaternion(kStepNs, &rotation, nullptr));
  EXPECT_NEAR(AngleAbout(rotation.z, rotation.w), 0.01f, 1e-6);
  // Between samples the turn is interpolated: half of 2 rad/s * 0.005 s.
  ASSERT_TRUE(queue.GetQuaternion(kStepNs / 2, &rotation, nullptr));
  EXPECT_NEAR(AngleAbout(rotation.z, rotation.w), 0.005f, 1e-6);
}

TEST(GyroQueueTest, LaterTurnsComeLast) {
  GyroQueue queue;
  // About 314 rad/s, which makes a quarter turn in a single step.
  const float quarter_turn = static_cast<float>(M_PI / 2 / 0.005);
  queue.ProcessAndEnqueGyro(Sample(0, 0, 0, 0), 0);
  queue.ProcessAndEnqueGyro(Sample(quarter_turn, 0, 0, kStepNs), 0);
  queue.ProcessAndEnqueGyro(Sample(0, quarter_turn, 0, 2 * kStepNs), 0);
  Quaternion rotation;
  ASSERT_TRUE(queue.GetQuaternion(2 * kStepNs, &rotation, nullptr));
  // Ry * Rx = (x + y - z + 1) / 2.
  EXPECT_NEAR(rotation.x, 0.5f, 1e-5);
  EXPECT_NEAR(rotation.y, 0.5f, 1e-5);
  // The sign tells the order: Rx * Ry would give +0.5 here and the same values elsewhere.
  EXPECT_NEAR(rotation.z, -0.5f, 1e-5);
  EXPECT_NEAR(rotation.w, 0.5f, 1e-5);

  // Starts after the turn about x, so only the quarter turn about y is left, with sin(45°) as its
  // component.
  ASSERT_TRUE(queue.GetRelativeRotation(kStepNs, 2 * kStepNs, &rotation));
  EXPECT_NEAR(rotation.y, std::sqrt(0.5f), 1e-5);
  EXPECT_NEAR(rotation.x, 0, 1e-5);
}

TEST(GyroQueueTest, RefusesSamplesThatAreNotNewer) {
  GyroQueue queue;
  base::LogCapture log;
  // The lowest possible time is refused even by an empty queue.
  EXPECT_FALSE(queue.ProcessAndEnqueGyro(
      Sample(0, 0, 0, std::numeric_limits<int64_t>::min()), 0));
  Turn(2, 0, 0, 0, 0, &queue);
  EXPECT_FALSE(queue.ProcessAndEnqueGyro(Sample(9, 9, 9, kStepNs), 0));
  EXPECT_EQ(queue.GetSamplesInRange(0, 10 * kStepNs).size(), 2u);
  ASSERT_EQ(log.Errors().size(), 2u);
  EXPECT_EQ(log.Errors()[1],
            "GyroQueue::ProcessAndEnqueGyro(): gyro sample timestamp 5000000 "
            "is less than or equal to last one 5000000 in queue");
}

TEST(GyroQueueTest, ComplainsOnceAboutSamplesThatComeTwice) {
  GyroQueue queue;
  const base::LogCapture log;
  for (int frame = 0; frame < 100; ++frame) {
    for (int i = 0; i < 9; ++i) {
      // Each frame advances by 6 steps but sends 9 samples: frame 0 sends steps 0 to 8, frame 1
      // steps 6 to 14, so 6, 7 and 8 come again.
      queue.ProcessAndEnqueGyro(Sample(0, 0, 0, (6 * frame + i) * kStepNs), 0);
    }
  }
  EXPECT_EQ(log.Errors().size(), 1u);

  // A second queue adds one error of its own, so the limit holds per queue and not for the whole
  // process.
  GyroQueue without_times;
  for (int i = 0; i < 9; ++i) {
    without_times.ProcessAndEnqueGyro(Sample(0, 0, 0, -1), 0);
  }
  EXPECT_EQ(log.Errors().size(), 2u);
}

struct ClockCase {
  const char* name;
  std::vector<int64_t> sent_ms, kept_ms;
};

class GyroClockTest : public testing::TestWithParam<ClockCase> {};

// About 4.4e12 ms, which still fits into 64 bits after the conversion to nanoseconds.
constexpr int64_t kFarFutureMs = int64_t{1} << 42;

TEST_P(GyroClockTest, OneImpossibleTimeCostsOneSample) {
  for (const int64_t lookahead_ns : {int64_t{0}, 2 * kStepNs}) {
    GyroQueue queue;
    for (const int64_t time_ms : GetParam().sent_ms) {
      queue.ProcessAndEnqueGyro(Sample(0, 0, 1, time_ms * 1000000),
                                lookahead_ns);
    }
    std::vector<int64_t> kept_ms;
    // The range has no upper limit, so that an impossible time left in the queue would show up.
    for (const GyroSample& sample :
         queue.GetSamplesInRange(0, std::numeric_limits<int64_t>::max())) {
      kept_ms.push_back(sample.timestamp / 1000000);
    }
    EXPECT_EQ(kept_ms, GetParam().kept_ms);
  }
}

// A lone far time is dropped, but a second one close to it makes the queue start anew, and 5 and
// 10 are lost. A gap of 4.99 s keeps the older samples, one of 14.99 s does not. Going back 10 ms
// over times already sent keeps one copy of each, while going back 90 s starts anew.
INSTANTIATE_TEST_SUITE_P(
    GyroQueue, GyroClockTest,
    testing::Values(
        ClockCase{"FarAhead", {5, 10, kFarFutureMs, 15, 20}, {5, 10, 15, 20}},
        ClockCase{"FirstOfAll", {kFarFutureMs, 5, 10, 15}, {5, 10, 15}},
        ClockCase{"TwoInARow",
                  {5, 10, kFarFutureMs, kFarFutureMs + 5, 15, 20, 25},
                  {15, 20, 25}},
        ClockCase{"SentTwice", {5, 10, 15, 5, 10, 15, 20}, {5, 10, 15, 20}},
        ClockCase{"AfterAPause", {5, 10, 5000, 5005}, {5, 10, 5000, 5005}},
        ClockCase{"AfterALongPause", {5, 10, 15000, 15005}, {15000, 15005}},
        ClockCase{"ClockSetBack", {90000, 90005, 5, 10, 15}, {5, 10, 15}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(GyroQueueTest, AClockThatJumpsTurnsNoCamera) {
  GyroQueue queue;
  Turn(10, 0, 0, 2, 0, &queue);
  Quaternion before, after;
  ASSERT_TRUE(queue.GetQuaternion(9 * kStepNs, &before, nullptr));
  // Two times that agree, so that the queue accepts the jump. At 2 rad/s over some 36 years the
  // angle would be meaningless, so the orientation must carry over exactly.
  for (const int64_t time_ns : {int64_t{1} << 60, (int64_t{1} << 60) + 1000}) {
    queue.ProcessAndEnqueGyro(Sample(0, 0, 2, time_ns), 0);
  }
  ASSERT_TRUE(queue.GetQuaternion(int64_t{1} << 60, &after, nullptr));
  EXPECT_EQ(after.z, before.z);
}

TEST(GyroQueueTest, ATurnGoesOnWhileSamplesAreLost) {
  // Those of one frame, of two, or of half a second. Meanwhile a camera that
  // turned keeps its speed or comes to rest.
  for (const int num_steps : {7, 14, 100}) {
    for (const float speed : {1.0f, 0.0f}) {
      GyroQueue queue;
      Turn(3, 0, 0, 1, 0, &queue);
      const int64_t end_ns = (2 + num_steps) * kStepNs;
      ASSERT_TRUE(queue.ProcessAndEnqueGyro(Sample(0, 0, speed, end_ns), 0));
      Quaternion rotation;
      ASSERT_TRUE(queue.GetRelativeRotation(2 * kStepNs, end_ns, &rotation));
      // The mean of the speeds at both ends acts over the gap. For 7 steps that come to rest this
      // is 0.5 * 7 * 0.005 = 0.0175 rad; the last rate alone would give 0 and miss the tolerance.
      EXPECT_NEAR(AngleAbout(rotation.z, rotation.w),
                  (1 + speed) / 2 * num_steps * 0.005f, 0.006)
          << num_steps;
    }
  }
}

TEST(GyroQueueTest, OnlyInstantsAfterTheBeginningAreErrors) {
  GyroQueue queue;
  for (int i = 1; i < 3; ++i) {
    queue.ProcessAndEnqueGyro(Sample(0, 0, 0, i * kStepNs), 0);
  }
  base::LogCapture log;
  Quaternion rotation;
  // The queue begins at 5 ms. An instant before that fails silently, one after the last sample at
  // 10 ms fails with an error.
  EXPECT_FALSE(queue.GetQuaternion(kStepNs - 1, &rotation, nullptr));
  EXPECT_THAT(log.Errors(), IsEmpty());
  EXPECT_FALSE(queue.GetQuaternion(3 * kStepNs, &rotation, nullptr));
  EXPECT_THAT(log.Errors(), ElementsAre("timestamp 15000000 invalid"));
}

TEST(GyroQueueTest, DecomposedRotationFollowsThePanOnly) {
  for (const int64_t lookahead_ns : {int64_t{0}, 50 * kStepNs}) {
    GyroQueue queue;
    // A steady pan about y with a quick tremble about x.
    for (int i = 0; i < 400; ++i) {
      // The tremble turns by 0.001 rad back and forth and cancels out over two samples, while the
      // pan adds up to 0.995 rad.
      queue.ProcessAndEnqueGyro(
          Sample(i % 2 == 0 ? 0.2f : -0.2f, 0.5f, 0, i * kStepNs),
          lookahead_ns);
    }
    Quaternion full, pan;
    ASSERT_TRUE(queue.GetQuaternion(398 * kStepNs, &full, &pan));
    EXPECT_NEAR(AngleAbout(pan.y, pan.w), 0.5f * 398 * 0.005f, 0.01);
    EXPECT_NEAR(pan.x, 0, 0.01);
  }
}

TEST(GyroQueueTest, LookAheadCorrectsTheAxisOfAPan) {
  constexpr int64_t kLookaheadNs = 100 * kStepNs;
  GyroQueue queue;
  Turn(11, 0, 1, 0, kLookaheadNs, &queue);
  Quaternion rotation, decomposed;
  // It starts with the second sample. A video may start before.
  ASSERT_TRUE(queue.GetQuaternion(kStepNs / 2, &rotation, &decomposed));
  EXPECT_EQ(decomposed.w, 1);
  ASSERT_TRUE(queue.GetQuaternion(10 * kStepNs, &rotation, &decomposed));
  // The first of the ten steps is not counted, which leaves 9.
  EXPECT_NEAR(AngleAbout(decomposed.y, decomposed.w), 9 * 0.005f, 1e-4);
  for (int i = 11; i < 120; ++i) {
    queue.ProcessAndEnqueGyro(Sample(1, 0, 0, i * kStepNs), kLookaheadNs);
  }
  // The same instant as before, now with its look-ahead filled by 0.5 rad about x. The share about
  // y falls from 0.045 to almost 0, so a pan read too early can still change.
  ASSERT_TRUE(queue.GetQuaternion(10 * kStepNs, &rotation, &decomposed));
  EXPECT_NEAR(AngleAbout(decomposed.y, decomposed.w), 0, 0.005);
}

TEST(GyroQueueTest, AFullQueueForgetsTheOldest) {
  GyroQueue queue(100);
  Turn(150, 0, 0, 1, 0, &queue);
  // Steps 50 to 149 remain. Forgotten samples still count in the orientation, which includes all
  // 149 steps.
  EXPECT_FALSE(queue.IsTimestampValid(49 * kStepNs, true));
  Quaternion rotation;
  ASSERT_TRUE(queue.GetQuaternion(149 * kStepNs, &rotation, nullptr));
  EXPECT_NEAR(AngleAbout(rotation.z, rotation.w), 149 * 0.005f, 1e-4);
}

TEST(GyroQueueTest, ProjectionTurnsThenProjects) {
  GyroQueue queue;
  Turn(2, 0, 0, static_cast<float>(M_PI / 2 / 0.005), 0, &queue);
  common::HomographyTransform projection;
  ASSERT_TRUE(
      queue.GetProjectionMatrix(kStepNs, 1000, {320, 240}, &projection));
  // A quarter turn about the optical axis: x goes to y.
  const common::Vector3_32f pixel =
      projection.TransformPoint(common::Vector3_32f{0.1f, 0, 1});
  // (0.1, 0, 1) turns into (0, 0.1, 1), which lands at x = 320 and y = 240 + 1000 * 0.1 = 340.
  EXPECT_NEAR(pixel.x() / pixel.z(), 320, 0.01);
  EXPECT_NEAR(pixel.y() / pixel.z(), 340, 0.01);
}

TEST(GyroQueueTest, OneDeadlineHoldsHoweverManySamplesArrive) {
  GyroQueue queue;
  Turn(1, 0, 0, 0, 0, &queue);
  EXPECT_TRUE(queue.BlockTillTimeWithTimeout(0, 0));

  // The sensor goes on until the wait is over, or for ten seconds.
  constexpr int kMostSamples = 2000;
  std::atomic<bool> waits = true;
  int samples = 0;
  std::thread sensor([&] {
    while (waits && samples < kMostSamples) {
      queue.ProcessAndEnqueGyro(Sample(0, 0, 0, ++samples), 0);
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  });
  // Waits for a time one past the sensor's last. If arrivals restarted the timeout, this would
  // return only after all 2000 samples.
  EXPECT_FALSE(queue.BlockTillTimeWithTimeout(kMostSamples + 1, 50));
  waits = false;
  // samples is a plain int that the thread writes, so it may be read only after the join.
  sensor.join();
  EXPECT_LT(samples, kMostSamples);
}

TEST(MapGyroAxesTest, FrontCamerasAreMirrored) {
  base::LogCapture log;
  GyroSample rear = Sample(1, 2, 3, 0), front = rear, unknown = rear;
  MapGyroAxes(&rear, 0);
  MapGyroAxes(&front, 1);
  EXPECT_THAT(log.Errors(), IsEmpty());
  // An unknown camera logs an error and is then mapped like camera 0, with x and y swapped.
  MapGyroAxes(&unknown, 7);
  EXPECT_THAT(log.Errors(), ElementsAre("No gyro mapping method for camera 7"));
  EXPECT_THAT((std::vector<float>{rear.x, rear.y, rear.z}),
              ElementsAre(2, 1, 3));
  EXPECT_THAT((std::vector<float>{front.x, front.y, front.z}),
              ElementsAre(-2, 1, -3));
  EXPECT_THAT((std::vector<float>{unknown.x, unknown.y, unknown.z}),
              ElementsAre(2, 1, 3));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
