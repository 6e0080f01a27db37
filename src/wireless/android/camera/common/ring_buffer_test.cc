/*
 * Checks RingBuffer mostly with small capacities, so that a few pushes make it wrap and the oldest
 * element moves away from the first slot. Contents are compared by index from oldest to newest,
 * independent of where elements lie in memory. Further tests cover the search by timestamp, pushes
 * from several threads and the fatal range checks.
 */
#include "wireless/android/camera/common/ring_buffer.h"

#include <cstdint>
#include <string>
#include <thread>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using ::testing::ElementsAre;

// PushIfNewer and LowerBound read the member `timestamp`. The default for value lets {t} stand for
// a whole sample.
struct Sample {
  int64_t timestamp;
  int value = 0;
};

std::vector<int64_t> Timestamps(const RingBuffer<Sample>& buffer) {
  std::vector<int64_t> timestamps;
  for (int i = 0; i < buffer.Size(); ++i) {
    timestamps.push_back(buffer.At(i).timestamp);
  }
  return timestamps;
}

TEST(RingBufferTest, NewElementsReplaceTheOldest) {
  RingBuffer<Sample> buffer(3);
  // Eight pushes into three slots overwrite five times, so the oldest element ends up in slot 2.
  for (int64_t t = 10; t <= 80; t += 10) {
    buffer.Push({t});
    EXPECT_EQ(buffer.Back().timestamp, t);
  }
  EXPECT_THAT(Timestamps(buffer), ElementsAre(60, 70, 80));
}

TEST(RingBufferTest, PushIfNewerRefusesWhatIsNotNewer) {
  RingBuffer<Sample> buffer(2);
  // A negative timestamp is accepted because an empty buffer has nothing to compare it with.
  EXPECT_TRUE(buffer.PushIfNewer({-5}));
  EXPECT_TRUE(buffer.PushIfNewer({10}));
  EXPECT_TRUE(buffer.PushIfNewer({20}));
  EXPECT_FALSE(buffer.PushIfNewer({20}));
  EXPECT_FALSE(buffer.PushIfNewer({15}));
  EXPECT_THAT(Timestamps(buffer), ElementsAre(10, 20));
  // Plain Push does not look at timestamps, so it stores 15 after 20 and drops 10.
  buffer.Push({15});
  EXPECT_THAT(Timestamps(buffer), ElementsAre(20, 15));
}

TEST(RingBufferTest, NothingFitsIntoCapacityZero) {
  // Strings have no timestamp; that compiles as long as the members that read one are not called.
  RingBuffer<std::string> buffer(0);
  base::LogCapture log;
  buffer.Push("element");
  EXPECT_THAT(log.Errors(),
              ElementsAre("Failed ot push new data to buffer, due to the "
                          "current buffer size exceeds buffer capacity (0)."));
  EXPECT_EQ(buffer.Size(), 0);
}

TEST(RingBufferTest, ClearedBufferFillsAnew) {
  RingBuffer<Sample> buffer(3);
  for (int64_t t = 1; t <= 5; ++t) buffer.Push({t});
  // Five pushes have left the start at slot 2. Clear must reset it, or the refilled buffer would
  // be read in the wrong order.
  buffer.Clear();
  EXPECT_EQ(buffer.Size(), 0);
  for (int64_t t = 1; t <= 4; ++t) EXPECT_TRUE(buffer.PushIfNewer({t}));
  EXPECT_THAT(Timestamps(buffer), ElementsAre(2, 3, 4));
}

TEST(RingBufferTest, LowerBoundFindsTheFirstElementNotEarlier) {
  RingBuffer<Sample> buffer(3);
  // The end of -1 turns into a huge unsigned number, which is harmless here because emptiness is
  // tested before the range.
  EXPECT_EQ(buffer.LowerBound({5}, 0, buffer.Size() - 1), -1);
  // The oldest element does not stand first in memory.
  for (int64_t t : {1, 2, 10, 20, 30}) buffer.Push({t});
  // Memory now holds 20, 30, 10. For key 25 the search looks at the middle index 1, finds 20 too
  // early and returns 2.
  const struct {
    int64_t key;
    int index;
  } cases[] = {{5, 0}, {10, 0}, {11, 1}, {20, 1}, {25, 2}, {30, 2}, {31, 3}};
  for (const auto& c : cases) {
    EXPECT_EQ(buffer.LowerBound({c.key}, 0, 2), c.index) << c.key;
  }
  // With the range ending at index 1, where 20 is still earlier than 25, the answer is one past
  // that end.
  EXPECT_EQ(buffer.LowerBound({25}, 0, 1), 2);
  EXPECT_EQ(buffer.LowerBound({5}, 1, 2), 1);
}

TEST(RingBufferTest, LowerBoundAgreesWithALinearSearch) {
  RingBuffer<Sample> buffer(100);
  // The last 100 of 150 elements remain, with timestamps 150 to 447. The keys start below and end
  // above them, so both early returns are used as well.
  for (int64_t t = 0; t < 150; ++t) buffer.Push({3 * t});
  for (int64_t key = 140; key < 460; ++key) {
    int expected = 0;
    while (expected < 100 && buffer.At(expected).timestamp < key) ++expected;
    EXPECT_EQ(buffer.LowerBound({key}, 0, 99), expected) << key;
  }
}

TEST(RingBufferTest, ThreadsMayPushTogether) {
  // Four threads with 250 pushes each fill the capacity exactly, so a lost push would show as a
  // smaller size.
  RingBuffer<int> buffer(1000);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      for (int j = 0; j < 250; ++j) buffer.Push(1);
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(buffer.Size(), 1000);
}

TEST(RingBufferDeathTest, IndicesOutsideAreFatal) {
  RingBuffer<Sample> buffer(3);
  EXPECT_DEATH(buffer.Back(), "size > 0");
  buffer.Push({10});
  EXPECT_DEATH(buffer.At(1), "index >= 0 && index < size");
  EXPECT_DEATH(buffer.At(-1), "index >= 0 && index < size");
  // The expected text is a regular expression, hence the escaped parentheses.
  EXPECT_DEATH(buffer.LowerBound({5}, 0, 1), "end < Size\\(\\)");
  EXPECT_DEATH(buffer.LowerBound({5}, 0, -1), "end < Size\\(\\)");
  EXPECT_DEATH(buffer.LowerBound({5}, 1, 0), "begin <= end");
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
