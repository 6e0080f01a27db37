/*
 * Tests the lens offset queue through its public methods: interpolation, holding at the ends,
 * conversion, clock jumps, waiting and what gets logged. Samples enqueued with kUnchanged are
 * multiplied by one and keep their time, so the numbers in a test are those stored.
 * base::LogCapture collects the messages that are then counted or compared word for word.
 */
#include "wireless/android/camera/eis/lib_eis/lens_offset.h"

#include <thread>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::Vector2_32f;
using testing::ElementsAre;

constexpr LensOffsetSample kUnchanged = {1, 1, 0};

struct OffsetCase {
  const char* name;
  int64_t timestamp;
  float offset;
  bool covered;
};

class GetLensOffsetTest : public testing::TestWithParam<OffsetCase> {};

TEST_P(GetLensOffsetTest, InterpolatesInsideAndHoldsOutside) {
  LensOffsetQueue queue;
  queue.Enqueue({0, 5, 100}, kUnchanged);
  queue.Enqueue({10, 5, 200}, kUnchanged);
  // Neither sample holds a -1, so an offset that was never written would show.
  Vector2_32f offset = {-1, -1};
  EXPECT_EQ(queue.GetLensOffset(GetParam().timestamp, &offset),
            GetParam().covered);
  EXPECT_FLOAT_EQ(offset.x(), GetParam().offset);
  // Both samples have 5 here, so interpolation must keep it, which it does only if the two weights
  // add up to one.
  EXPECT_FLOAT_EQ(offset.y(), 5);
}

INSTANTIATE_TEST_SUITE_P(Times, GetLensOffsetTest,
                         testing::Values(OffsetCase{"Between", 150, 5, true},
                                         OffsetCase{"OnASample", 200, 10, true},
                                         OffsetCase{"Before", 50, 0, false},
                                         OffsetCase{"After", 250, 10, false}),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

TEST(LensOffsetQueueTest, SaysHowFarOutsideAnInstantLies) {
  LensOffsetQueue queue;
  Vector2_32f offset = {7, 8};
  EXPECT_FALSE(queue.GetLensOffset(50, &offset));
  EXPECT_EQ(offset.x(), 7);
  queue.Enqueue({1, 1, 200}, kUnchanged);
  base::LogCapture log;
  // The distance is measured from the newest sample even when the instant lies before the oldest,
  // hence 50 - 200 = -150.
  queue.GetLensOffset(50, &offset);
  EXPECT_THAT(log.Errors(),
              ElementsAre("timestamp 50 invalid. (-150 ns away from the latest "
                          "one)"));
}

TEST(LensOffsetQueueTest, SaysOnceThatSamplesAreMissing) {
  LensOffsetQueue queue;
  Vector2_32f offset;
  base::LogCapture log;
  for (const int64_t newest : {100, 200}) {
    queue.Enqueue({1, 1, newest}, kUnchanged);
    // The first round asks for 101 to 199 and the second for 201 to 299, each beyond the newest
    // sample. That makes 99 failures a round but one error, since enqueueing 200 lets the queue
    // log again.
    for (int i = 1; i < 100; ++i) {
      EXPECT_FALSE(queue.GetLensOffset(newest + i, &offset));
    }
  }
  EXPECT_EQ(log.Errors().size(), 2);
}

TEST(LensOffsetQueueTest, ConvertsUnitsAndClockAndDropsOldSamples) {
  LensOffsetQueue queue;
  queue.Enqueue({3, 4, 5000}, {2, 0.5f, 1000});
  // This one also lands on 5000 - 1000 = 4000, is not newer and gets dropped. What remains is 3 *
  // 2 = 6 and 4 * 0.5 = 2 from the first.
  queue.Enqueue({9, 9, 5000}, {2, 0.5f, 1000});
  Vector2_32f offset;
  EXPECT_TRUE(queue.GetLensOffset(4000, &offset));
  EXPECT_EQ(offset.x(), 6);
  EXPECT_EQ(offset.y(), 2);
}

TEST(LensOffsetQueueTest, OneImpossibleTimeCostsOneSample) {
  constexpr int64_t kFarFutureNs = int64_t{1} << 61;
  LensOffsetQueue queue;
  // The far time is held back, and 200 then follows 100 as if nothing had come between. As x
  // equals the time, reading 150 at instant 150 shows that the neighbours are 100 and 200.
  for (const int64_t time_ns : {int64_t{100}, kFarFutureNs, int64_t{200}}) {
    queue.Enqueue({static_cast<float>(time_ns), 0, time_ns}, kUnchanged);
  }
  Vector2_32f offset;
  EXPECT_TRUE(queue.GetLensOffset(150, &offset));
  EXPECT_EQ(offset.x(), 150);
  EXPECT_FALSE(queue.IsTimestampValid(201));
  // Two in a row are a new clock.
  queue.Enqueue({5, 0, kFarFutureNs}, kUnchanged);
  // Confirms the jump, so the sample held back just before is stored as well and its 5 can be
  // read.
  queue.Enqueue({7, 0, kFarFutureNs + 100}, kUnchanged);
  EXPECT_TRUE(queue.GetLensOffset(kFarFutureNs, &offset));
  EXPECT_EQ(offset.x(), 5);
}

TEST(LensOffsetQueueTest, WaitsForACoveringSample) {
  LensOffsetQueue queue;
  queue.Enqueue({0, 0, 100}, kUnchanged);
  EXPECT_TRUE(queue.BlockTillTimeWithTimeout(100, 0));
  base::LogCapture log;
  EXPECT_FALSE(queue.BlockTillTimeWithTimeout(101, 5));
  EXPECT_THAT(log.Infos(),
              ElementsAre("LensOffsetQueue::BlockTillTimeWithTimeout(): "
                          "timeout in 5 milliseconds"));
  std::thread sensor([&queue] { queue.Enqueue({0, 0, 200}, kUnchanged); });
  // The timeout is only a limit. The wait succeeds whether the thread enqueues 200 before or
  // during it.
  EXPECT_TRUE(queue.BlockTillTimeWithTimeout(150, 60000));
  sensor.join();
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
