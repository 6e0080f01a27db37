/*
 * Tests watchdogs in real time, with timeouts of one second. The test's thread falls silent on one
 * watchdog while it keeps another alive, and those calls do the checking. Callbacks therefore run
 * in the test's own thread and may change its variables without a lock.
 */
#include "thread/watchdog.h"

#include <thread>
#include <utility>

#include "absl/synchronization/notification.h"
#include "absl/time/clock.h"
#include "base/signal_policy.h"
#include "gtest/gtest.h"
#include "thread/live_thread.h"
#include "thread/thread_stacks.h"

namespace {

// Keeps checking all watchdogs, as a thread that works does.
void BeAliveFor(absl::Duration duration) {
  // Its timeout exceeds the durations used here, so it doesn't expire itself.
  WatchDog healthy("healthy", 100);
  const absl::Time end = absl::Now() + duration;
  while (absl::Now() < end) {
    healthy.Alive();
    absl::SleepFor(absl::Milliseconds(10));
  }
}

TEST(WatchDogTest, SilentThreadExpiresAgainAndAgainUntilItIsAlive) {
  WatchDog dog("silent", 1);
  int expired = 0;
  dog.SetCallback(NewPermanentCallback1<WatchDog*>([&](WatchDog* which) {
    EXPECT_EQ(which, &dog);
    ++expired;
  }));
  dog.Alive();
  BeAliveFor(absl::Milliseconds(4500));
  // Checks are over a second apart, so about four fit; asking for two leaves room for a slow
  // machine.
  EXPECT_GE(expired, 2);
}

TEST(WatchDogTest, PausedThreadMayBeSilent) {
  WatchDog dog("paused", 1);
  bool expired = false;
  dog.SetCallback(
      NewPermanentCallback1<WatchDog*>([&](WatchDog*) { expired = true; }));
  dog.Alive();
  dog.Pause();
  BeAliveFor(absl::Milliseconds(2500));
  // The old expiry passed during the pause. This call renews it before anything is checked, and
  // the 500 ms that follow stay below the timeout.
  dog.Alive();
  BeAliveFor(absl::Milliseconds(500));
  EXPECT_FALSE(expired);
}

TEST(WatchDogTest, CallbackMayDeleteItsWatchDogAndOthers) {
  auto* first = new WatchDog("first", 1);
  auto* second = new WatchDog("second", 1);
  int calls = 0;
  const auto delete_both = [&](WatchDog*) {
    // Both watchdogs carry this thread's mark if they expired in one check, so neither deletion
    // waits, and the second callback is skipped.
    ++calls;
    delete std::exchange(first, nullptr);
    delete std::exchange(second, nullptr);
  };
  first->SetCallback(NewPermanentCallback1<WatchDog*>(delete_both));
  second->SetCallback(NewPermanentCallback1<WatchDog*>(delete_both));
  BeAliveFor(absl::Milliseconds(2500));
  EXPECT_EQ(calls, 1);
}

TEST(WatchDogDeathTest, WithoutCallbackTheProcessEndsAndShowsTheStack) {
  testing::GTEST_FLAG(death_test_style) = "threadsafe";
  const auto get_stuck = [] {
    CurrentSignalPolicy().list_decides = true;
    SetUpThreadStacks();
    absl::Notification watched;
    std::thread([&] {
      // The stack is printed only for a thread found among the live ones.
      RegisterLiveThread("stuck", nullptr, 0);
      WatchDog dog("stuck worker", 1);
      watched.Notify();
      absl::SleepFor(absl::Minutes(1));
    }).detach();
    watched.WaitForNotification();
    BeAliveFor(absl::Minutes(1));
  };
  EXPECT_DEATH(get_stuck(),
               "Watchdog: stuck worker \\(pthread id: .* expired; .*\n"
               "(.*\n)*.*Stack trace of thread [0-9]+:\n"
               "(.*\n)*.*SleepFor.*\n"
               "(.*\n)*.*Stack dump of thread [0-9]+ done.\n");
  // The check fails before the watchdog joins the kennel.
  EXPECT_DEATH(WatchDog("impatient", 0), "Check failed: timeout_sec >= 1");
}

}  // namespace
