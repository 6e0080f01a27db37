/*
 * Checks the order, replacement and cancelling of timed calls against the real timer thread.
 * Scheduling from inside a timed function is used to hold that thread still while several calls
 * are set up. Plain variables suffice, since a notification or Cancel comes between the last write
 * and the read.
 */
#include "thread/timed_call.h"

#include <memory>
#include <string>

#include "absl/synchronization/notification.h"
#include "absl/time/clock.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "thread/live_thread.h"

namespace thread {
namespace {

using testing::StartsWith;

// Waits until everything that is due now has run.
void DrainTimer() {
  // Due calls run by deadline, and equal ones as they were added, so this one comes after those
  // already due.
  absl::Notification done;
  NewOneShotTimedCall(absl::Now(), [&] { done.Notify(); });
  done.WaitForNotification();
}

TEST(TimedCallTest, RunsInOrderOfDeadlinesOnTheTimerThread) {
  const absl::Time soon = absl::Now() + absl::Milliseconds(30);
  std::string order;
  absl::Notification done;
  // None of the others runs meanwhile.
  NewOneShotTimedCall(absl::Now(), [&] {
    NewOneShotTimedCall(soon, [&] { order += "b"; });
    NewOneShotTimedCall(soon, [&] { order += "c"; });
    NewOneShotTimedCall(soon + absl::Milliseconds(1), [&] {
      EXPECT_THAT(LiveThread::Current()->name, StartsWith("timedcall/"));
      done.Notify();
    });
    // Added last but runs first, as its deadline lies far in the past. "b" and "c" share a
    // deadline and keep their order, and the call one millisecond later ends the test after them.
    NewOneShotTimedCall(absl::UnixEpoch(), [&] { order += "a"; });
  });
  done.WaitForNotification();
  EXPECT_GE(absl::Now(), soon);
  EXPECT_EQ(order, "abc");
}

TEST(TimedCallTest, SchedulingAgainReplaces) {
  std::string order;
  TimedCall call;
  call.Schedule(absl::Now() + absl::Hours(1), [&] { order += "a"; });
  call.Schedule(absl::Now(), [&] { order += "b"; });
  DrainTimer();
  EXPECT_EQ(order, "b");
  NewOneShotTimedCall(absl::Now(), [&] {
    call.Schedule(absl::Now(), [&] { order += "c"; });
    // On the timer thread this does not wait, and "c" cannot have begun, because its thread is
    // busy here.
    call.Cancel();
  });
  DrainTimer();
  // The first drain may be ahead of "c" in the queue, so a second one gives it the chance to run
  // if it was left there.
  DrainTimer();
  EXPECT_EQ(order, "b");
}

TEST(TimedCallTest, CancellingWaitsForTheRunInProgress) {
  absl::Notification running;
  bool finished = false;
  TimedCall call;
  call.Schedule(absl::Now(), [&] {
    running.Notify();
    absl::SleepFor(absl::Milliseconds(20));
    finished = true;
  });
  // Without this, Cancel could remove the call before it began, and `finished` would stay false.
  running.WaitForNotification();
  call.Cancel();
  EXPECT_TRUE(finished);
}

TEST(TimedCallTest, FunctionMayRescheduleCancelAndDeleteItsCall) {
  auto call = std::make_unique<TimedCall>();
  absl::Notification done;
  call->Schedule(absl::Now(), [&] {
    // The call is running and no longer scheduled, so this has nothing to remove and must return
    // without waiting for itself.
    call->Cancel();
    call->Schedule(absl::Now(), [&] {
      // Deletes the call during its own run. The function goes on to use `done`, which belongs to
      // the test and not to the call.
      call.reset();
      done.Notify();
    });
  });
  done.WaitForNotification();
}

TEST(TimedCallExecutorTest, RunsClosuresOnTheTimerThread) {
  TimedCallExecutor* const executor = TimedCallExecutor::Get();
  absl::Notification done;
  int runs = 0;
  executor->Add(NewCallback([&] { ++runs; }));
  EXPECT_TRUE(executor->TryAdd(NewCallback([&] { ++runs; })));
  EXPECT_FALSE(executor->TryAddIfIdle([] {}));
  executor->AddAfter(5, NewCallback([&] { done.Notify(); }));
  // The notifying closure is due 5 ms later than the other two, so both have run by then.
  done.WaitForNotification();
  EXPECT_EQ(runs, 2);
}

}  // namespace
}  // namespace thread
