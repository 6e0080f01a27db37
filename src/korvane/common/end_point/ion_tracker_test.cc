#include "korvane/common/end_point/ion_tracker.h"

#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane {
namespace {

using testing::ElementsAre;

class Buffer : public IonTracker::LockableBuffer {
 public:
  void Lock(uint64_t usage) override { usages.push_back(usage); }
  void Unlock() override { usages.push_back(0); }

  std::vector<uint64_t> usages;
};

TEST(IonTrackerTest, FindsAllocationsByAnyAddressInside) {
  const char memory[100] = {};
  IonTracker tracker;
  EXPECT_EQ(tracker.Lookup(memory).fd, -1);
  Buffer buffer;
  tracker.RegisterAllocation(memory + 10, 20, 5, &buffer);
  tracker.RegisterAllocation(memory + 40, 20, 6, nullptr);
  EXPECT_EQ(tracker.Lookup(memory + 9).fd, -1);
  EXPECT_EQ(tracker.Lookup(memory + 29).fd, 5);
  EXPECT_EQ(tracker.Lookup(memory + 29).offset, 19);
  EXPECT_EQ(tracker.Lookup(memory + 30).fd, -1);
  EXPECT_EQ(tracker.Lookup(memory + 40).fd, 6);

  tracker.Unlock(memory + 15);
  tracker.Lock(memory + 16, 51);
  tracker.Lock(memory + 50, 51);  // Nobody to tell.
  tracker.Lock(memory + 70, 51);
  EXPECT_THAT(buffer.usages, ElementsAre(0, 51));

  tracker.UnregisterAllocation(memory + 11);
  tracker.UnregisterAllocation(memory + 11);
  EXPECT_EQ(tracker.Lookup(memory + 10).fd, -1);
  EXPECT_EQ(tracker.Lookup(memory + 41).fd, 6);
}

}  // namespace
}  // namespace korvane
