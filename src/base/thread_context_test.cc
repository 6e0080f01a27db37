/*
 * Checks contexts on fresh threads, because a context lives as long as its thread and would carry
 * values from one test to the next.
 */
#include "base/thread_context.h"

#include <thread>

#include "gtest/gtest.h"

namespace {

TEST(ThreadContextTest, FreshContextHasNoDeadline) {
  std::thread([] {
    EXPECT_EQ(ThreadContext::Current().deadline, absl::InfiniteFuture());
  }).join();
}

TEST(ThreadContextTest, ScopeInstallsCopyAndBringsPreviousBack) {
  ThreadContext work = ThreadContext::Current();
  work.values[3] = 7;
  work.deadline = absl::UnixEpoch();
  work.resources[1] = std::make_shared<int>(1);
  std::thread([&work] {
    ThreadContext::Current().values[3] = 1;
    {
      ScopedThreadContext scope(work);
      EXPECT_EQ(ThreadContext::Current().values[3], 7u);
      EXPECT_EQ(ThreadContext::Current().deadline, absl::UnixEpoch());
      // One reference is work's and one the installed copy's.
      EXPECT_EQ(work.resources[1].use_count(), 2);
      // Changes the installed copy alone. The scope's end drops it, so 1 comes back and work keeps
      // 7.
      ThreadContext::Current().values[3] = 8;
    }
    EXPECT_EQ(ThreadContext::Current().values[3], 1u);
  }).join();
  EXPECT_EQ(work.values[3], 7u);
  EXPECT_EQ(work.resources[1].use_count(), 1);
}

}  // namespace
