/*
 * Drives the helper with a timer that fires only when told to, so that the tests decide whether
 * the timer or Shutdown hands a closure over.
 */
#include "thread/add_after_helper.h"

#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "absl/synchronization/notification.h"
#include "absl/time/clock.h"
#include "gtest/gtest.h"

namespace thread {
namespace {

// A timer whose time the test makes.
class ManualTimer : public Executor {
 public:
  void Add(Closure* closure) override { AddAfter(0, closure); }
  bool TryAdd(Closure*) override { return false; }
  void AddAfter(int, Closure* closure) override { waiting_.push_back(closure); }

  void RunAll() {
    // Empties waiting_ before the first Run, so a closure added meanwhile waits for the next call
    // instead of disturbing the loop.
    for (Closure* closure : std::exchange(waiting_, {})) closure->Run();
  }

 private:
  std::vector<Closure*> waiting_;
};

Callback1<Closure*>* RunAtOnce() {
  return NewPermanentCallback1<Closure*>([](Closure* c) { c->Run(); });
}

TEST(AddAfterHelperTest, HandsOverWhenTheTimerIsDue) {
  ManualTimer timer;
  std::string order;
  AddAfterHelper helper(&timer, RunAtOnce());
  helper.ScheduleAddAfter(1000, NewCallback([&] { order += "a"; }));
  EXPECT_EQ(order, "");
  timer.RunAll();
  EXPECT_EQ(order, "a");
}

TEST(AddAfterHelperTest, ShutdownHandsOverWhatWaitsAndDropsWhatFollows) {
  ManualTimer timer;
  std::string order;
  AddAfterHelper helper(&timer, RunAtOnce());
  helper.ScheduleAddAfter(2000, NewCallback([&] { order += "a"; }));
  // Due sooner than the closure above, but Shutdown goes by the order of scheduling, hence "ab".
  helper.ScheduleAddAfter(1000, NewCallback([&] { order += "b"; }));
  helper.Shutdown();
  EXPECT_EQ(order, "ab");
  helper.ScheduleAddAfter(0, NewCallback([&] { order += "c"; }));
  // The timer still holds what it was given before Shutdown; running that now must not hand
  // anything over a second time.
  timer.RunAll();
  EXPECT_EQ(order, "ab");
}

TEST(AddAfterHelperTest, ShutdownWaitsForAHandOverInProgress) {
  absl::Notification handing_over;
  bool handed_over = false;
  ManualTimer timer;
  AddAfterHelper helper(&timer,
                        NewPermanentCallback1<Closure*>([&](Closure* closure) {
                          handing_over.Notify();
                          // Leaves Shutdown time to start while the closure has not run yet. Were
                          // Shutdown not to wait, handed_over could still be false at the check.
                          absl::SleepFor(absl::Milliseconds(20));
                          closure->Run();
                        }));
  helper.ScheduleAddAfter(0, NewCallback([&] { handed_over = true; }));
  std::thread timer_thread([&] { timer.RunAll(); });
  handing_over.WaitForNotification();
  helper.Shutdown();
  EXPECT_TRUE(handed_over);
  timer_thread.join();
}

}  // namespace
}  // namespace thread
