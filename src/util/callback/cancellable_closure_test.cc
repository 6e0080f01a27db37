/*
 * Tests that the closure runs once, that waiting respects a run in another thread, and that the
 * two references free it.
 */
#include "util/callback/cancellable_closure.h"

#include <thread>

#include "absl/synchronization/notification.h"
#include "gtest/gtest.h"

namespace util::callback {
namespace {

TEST(CancellableClosureTest, RunsOnceWhoeverComesFirst) {
  int runs = 0;
  auto* closure = new CancellableClosure(NewCallback([&] { ++runs; }));
  // The deadline is long past, so this only reports that nothing has run.
  EXPECT_FALSE(closure->WaitUntil(absl::UnixEpoch(), false));
  EXPECT_TRUE(closure->WaitUntil(absl::InfiniteFuture(), true));
  EXPECT_TRUE(closure->WaitUntil(absl::InfiniteFuture(), true));
  // The work is done already; this call just gives up its reference.
  closure->Run();
  closure->Unref();
  EXPECT_EQ(runs, 1);
}

TEST(CancellableClosureTest, WaitsForARunInProgress) {
  absl::Notification running, go_on;
  bool finished = false;
  auto* closure = new CancellableClosure(NewCallback([&] {
    running.Notify();
    go_on.WaitForNotification();
    finished = true;
  }));
  std::thread runner([&] { closure->Run(); });
  running.WaitForNotification();
  // The run has begun in the other thread, so this call can't start it and gives up after 20 ms.
  EXPECT_FALSE(closure->WaitUntil(absl::Now() + absl::Milliseconds(20), true));
  go_on.Notify();
  EXPECT_TRUE(closure->WaitUntil(absl::InfiniteFuture(), true));
  EXPECT_TRUE(finished);
  closure->Unref();
  runner.join();
}

TEST(CancellableClosureTest, UnusedWorkIsFreed) {
  auto* closure = new CancellableClosure(NewCallback([] {}));
  closure->Unref();
  closure->Unref();  // The leak check notices a closure that stays.
}

}  // namespace
}  // namespace util::callback
