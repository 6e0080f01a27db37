/*
 * Exercises a ThreadPool from its start to its destructor: queueing, delays, refusals, the
 * watchdog and fatal misuse. Several tests close the pool's scope before they check results,
 * because the destructor waits for the workers and so makes plain variables written by closures
 * readable. What closures capture by reference is declared ahead of the pool and outlives it.
 */
#include "thread/thread_pool.h"

#include <atomic>
#include <functional>
#include <string>

#include "absl/synchronization/barrier.h"
#include "absl/synchronization/notification.h"
#include "absl/time/clock.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "thread/live_thread.h"
#include "thread/watchdog.h"

namespace {

using testing::ElementsAre;
using testing::StartsWith;

TEST(ThreadPoolTest, DestructorWaitsForAllClosures) {
  std::atomic<int> sum{0};
  {
    ThreadPool pool(4);
    // No worker runs yet, so all 50 closures are still queued when the size is read. The 50 added
    // after the start bring the sum to 100.
    for (int i = 0; i < 50; ++i) pool.Schedule(NewCallback([&] { ++sum; }));
    EXPECT_EQ(pool.queue_size(), 50);
    pool.StartWorkers();
    for (int i = 0; i < 50; ++i) pool.Add([&] { ++sum; });
  }
  EXPECT_EQ(sum, 100);
}

TEST(ThreadPoolTest, ZeroThreadsMeanOneThatKeepsTheOrder) {
  std::string order;
  {
    ThreadPool pool(0);
    EXPECT_EQ(pool.thread_options().stack_size, 1998848u);
    pool.SetNamePrefix("single");
    pool.StartWorkers();
    pool.Add([&] {
      EXPECT_THAT(LiveThread::Current()->name, StartsWith("single/"));
    });
    for (const char c : {'a', 'b', 'c'}) pool.Add([&, c] { order += c; });
  }
  EXPECT_EQ(order, "abc");
}

TEST(ThreadPoolTest, ClosuresRunAtTheSameTime) {
  ThreadPool pool(3);
  pool.StartWorkers();
  // Each closure blocks until all three have arrived, so fewer than three workers would hang here.
  // Block returns true to just one of them, which then deletes the barrier.
  absl::Barrier* const barrier = new absl::Barrier(3);
  for (int i = 0; i < 3; ++i) {
    pool.Add([barrier] {
      if (barrier->Block()) delete barrier;
    });
  }
}

TEST(ThreadPoolTest, TryAddIfIdleNeedsAFreeWorker) {
  absl::Notification go_on;
  ThreadPool pool(1);
  EXPECT_FALSE(pool.TryAddIfIdle([] {}));
  pool.StartWorkers();
  // A worker that has just been started may not be waiting for work yet, so the first attempts can
  // fail.
  while (!pool.TryAddIfIdle([&] { go_on.WaitForNotification(); })) {
    absl::SleepFor(absl::Milliseconds(1));
  }
  EXPECT_FALSE(pool.TryAddIfIdle([] {}));
  // Unlike TryAddIfIdle, this needs no free worker: the closure queues behind the blocked one.
  EXPECT_TRUE(pool.TryAdd([] {}));
  // Must precede the end of the pool, whose destructor waits for the blocked closure.
  go_on.Notify();
}

TEST(ThreadPoolTest, DelayedClosuresRunAtTheLatestWhenThePoolEnds) {
  const absl::Time start = absl::Now();
  absl::Notification soon;
  bool late = false;
  {
    ThreadPool pool(1);
    pool.StartWorkers();
    pool.AddAfter(10, NewCallback([&] { soon.Notify(); }));
    pool.AddAfter(100000, NewCallback([&] { late = true; }));
    soon.WaitForNotification();
    EXPECT_GE(absl::Now() - start, absl::Milliseconds(10));
    EXPECT_FALSE(late);
  }
  EXPECT_TRUE(late);
  // The second delay is 100000 ms, or 100 s, so a shorter total shows that the destructor did not
  // wait for it.
  EXPECT_LT(absl::Now() - start, absl::Seconds(100));
}

TEST(ThreadPoolTest, NullClosuresAreRefusedAndHarmNoWorker) {
  base::LogCapture log;
  bool ran = false;
  {
    ThreadPool pool(1);
    pool.StartWorkers();
    pool.Add(nullptr);
    pool.Add(std::function<void()>());
    EXPECT_FALSE(pool.TryAdd(nullptr));
    pool.AddAfter(0, nullptr);
    pool.Add([&] { ran = true; });
  }
  EXPECT_TRUE(ran);
  // One error for each refused call: two of Add, one of TryAdd and one of AddAfter.
  EXPECT_EQ(log.Errors().size(), 4u);
}

TEST(ThreadPoolTest, PoolThatNeverStartedDropsItsClosures) {
  ThreadPool pool(2);
  pool.Add([] { FAIL(); });
  pool.AddAfter(100000, NewCallback([] { FAIL(); }));
}

TEST(ThreadPoolTest, StuckClosureIsReportedByAnotherWorker) {
  absl::Notification expired;
  ThreadPool pool(2);
  pool.SetWatchdogTimeout(1);
  pool.SetWatchdogClosure(NewPermanentCallback([&] {
    // The closure may run repeatedly, but a second Notify on the same notification is an error.
    if (!expired.HasBeenNotified()) expired.Notify();
  }));
  pool.StartWorkers();
  pool.Add([&] { expired.WaitForNotification(); });
  while (!expired.HasBeenNotified()) {
    // Gives the second worker something to do, so that it gets to notice the stuck one.
    pool.Add([] {});
    absl::SleepFor(absl::Milliseconds(10));
  }
}

// A worker that has just waited for work is watched again at once.
TEST(ThreadPoolTest, StuckClosureOfABusyWorkerIsReportedToo) {
  absl::Notification expired;
  const absl::Time deadline = absl::Now() + absl::Seconds(20);
  ThreadPool pool(1);
  pool.SetWatchdogTimeout(1);
  pool.SetWatchdogClosure(NewPermanentCallback([&] {
    if (!expired.HasBeenNotified()) expired.Notify();
  }));
  pool.StartWorkers();
  for (int i = 0; i < 3; ++i) pool.Add([] {});
  // The deadline frees the worker even if no report comes; otherwise the pool's destructor would
  // hang and the test could not fail.
  pool.Add([&] { expired.WaitForNotificationWithDeadline(deadline); });
  // The only worker is stuck, so the test thread keeps a watchdog of its own active to bring the
  // report about.
  WatchDog healthy("healthy", 100);
  while (!expired.HasBeenNotified() && absl::Now() < deadline) {
    healthy.Alive();
    absl::SleepFor(absl::Milliseconds(10));
  }
  EXPECT_TRUE(expired.HasBeenNotified());
}

TEST(ThreadPoolDeathTest, SettingsAreFixedOnceWorkersRun) {
  testing::GTEST_FLAG(death_test_style) = "threadsafe";
  const auto set_after_start = [](auto setting) {
    ThreadPool pool(1);
    pool.StartWorkers();
    setting(&pool);
  };
  const char* const message = "Check failed: !started_";
  EXPECT_DEATH(set_after_start([](auto* p) { p->StartWorkers(); }), message);
  EXPECT_DEATH(set_after_start([](auto* p) { p->SetNamePrefix("a"); }),
               message);
  EXPECT_DEATH(set_after_start([](auto* p) { p->SetStackSize(1); }), message);
  EXPECT_DEATH(ThreadPool(-1), "Check failed: num_threads");
  EXPECT_DEATH(ThreadPool(1).SetNamePrefix("9"),
               "Thread name prefix \"9\" contains a disallowed character.");
}

}  // namespace
