/*
 * Runs short closures on real threads and checks what each thread sees of itself: its name, stack
 * size, nice level and scheduling policy. RunInThread starts and joins a thread, so results can be
 * left in plain local variables. The other tests cover how a thread ends: deleting itself, leaving
 * early, not being joined, or being misused, which ends the process.
 */
#include "thread/thread.h"

#include <pthread.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <functional>

#include "absl/synchronization/notification.h"
#include "base/log.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "thread/live_thread.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

ThreadOptions Joinable() {
  ThreadOptions options;
  options.joinable = true;
  return options;
}

// `options` must be joinable. The closure has finished when this returns, so it may refer to the
// caller's variables.
void RunInThread(const ThreadOptions& options, std::function<void()> work) {
  ClosureThread thread(options, "test", NewCallback(std::move(work)));
  thread.Start();
  thread.Join();
}

// Asks the running thread for its attributes, which shows the size it really got, not the one
// requested.
size_t OwnStackSize() {
  pthread_attr_t attributes;
  pthread_getattr_np(pthread_self(), &attributes);
  size_t size;
  pthread_attr_getstacksize(&attributes, &size);
  pthread_attr_destroy(&attributes);
  return size;
}

// `name` becomes part of the test's name, where only letters, digits and underscores may stand, so
// the prefix itself could not serve.
struct PrefixCase {
  const char* name;
  const char* prefix;
  bool valid;
};

class ThreadNamePrefixTest : public testing::TestWithParam<PrefixCase> {};

TEST_P(ThreadNamePrefixTest, IsChecked) {
  EXPECT_EQ(Thread::IsValidThreadNamePrefix(GetParam().prefix),
            GetParam().valid);
}

// Letters, digits, minus and underscore are allowed, but no digit in front. An empty prefix is
// valid; blanks and bytes beyond ASCII are not.
INSTANTIATE_TEST_SUITE_P(
    Thread, ThreadNamePrefixTest,
    testing::Values(PrefixCase{"Empty", "", true},
                    PrefixCase{"Mixed", "aZ-9_", true},
                    PrefixCase{"DigitInFront", "9a", false},
                    PrefixCase{"Blank", "a b", false},
                    PrefixCase{"Umlaut", "\xc3\xa4", false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ThreadTest, RunsNamedAndRegistered) {
  std::string name;
  pid_t id = 0;
  RunInThread(Joinable(), [&] {
    id = gettid();
    name = LiveThread::Current()->name;
    // The creator's stack is that of the test thread at the start, which is several calls deep.
    EXPECT_GT(LiveThread::Current()->creator_stack_depth, 2);
  });
  EXPECT_EQ(name, "test/" + std::to_string(id));
}

// Nothing may touch the object once Run has deleted it, neither Run itself nor the code that
// called it.
TEST(ThreadTest, DetachedThreadMayDeleteItself) {
  struct SelfDeleting : Thread {
    explicit SelfDeleting(absl::Notification* done) : done(done) {}
    void Run() override {
      // The member is gone after the deletion, so the pointer is copied first. Notifying last
      // means that the test waits for the deletion too.
      absl::Notification* const done = this->done;
      delete this;
      done->Notify();
    }
    absl::Notification* const done;
  };
  absl::Notification done;
  (new SelfDeleting(&done))->Start();
  done.WaitForNotification();
}

TEST(ThreadTest, StackHasTheRequestedSizeOrWhatTheMachineNeeds) {
  ThreadOptions options = Joinable();
  size_t size = 0;
  const auto measure = [&] {
    size = OwnStackSize();
    // Formatting a log message uses real stack space, so a stack that is too small would crash
    // here.
    LOG(INFO) << "Work fits the stack: " << 1.5;
  };
  RunInThread(options, measure);
  EXPECT_GE(size, 1998848u);
  // Not a multiple of the page size, so it must be rounded up: with pages of 4096 bytes, the next
  // multiple is 4001792.
  options.stack_size = 4000001;
  RunInThread(options, measure);
  EXPECT_GE(size, 4000001u);
  EXPECT_EQ(size % getpagesize(), 0u);
  // Far too little to run on; the thread must get a workable size instead.
  options.stack_size = 1;
  RunInThread(options, measure);
  EXPECT_GE(size, 8192u);
}

TEST(ThreadTest, NiceLevelBelongsToTheThread) {
  const int before = getpriority(PRIO_PROCESS, 0);
  ThreadOptions options = Joinable();
  options.nice_delta = 2;
  int inside = 0;
  RunInThread(options, [&] { inside = getpriority(PRIO_PROCESS, 0); });
  // 19 is the highest nice level: starting from 18, the thread gets 19 and not 20.
  EXPECT_EQ(inside, std::min(before + 2, 19));  // Nothing is nicer.
  EXPECT_EQ(getpriority(PRIO_PROCESS, 0), before);
}

TEST(ThreadTest, RealTimePriorityIsUsedIfAllowed) {
  ThreadOptions options = Joinable();
  options.priority = ThreadOptions::kRealTime;
  int policy = -1;
  RunInThread(options, [&] { policy = sched_getscheduler(0); });
  sched_param parameters = {};
  parameters.sched_priority = 1;
  // Whether real-time scheduling is allowed depends on the machine, so the test thread tries it on
  // itself. It does so after the run, so that the new thread cannot inherit the policy, and then
  // goes back to the normal one, which requires priority 0.
  const bool allowed = sched_setscheduler(0, SCHED_FIFO, &parameters) == 0;
  parameters.sched_priority = 0;
  sched_setscheduler(0, SCHED_OTHER, &parameters);
  EXPECT_EQ(policy, allowed ? SCHED_FIFO : SCHED_OTHER);
}

// pthread_exit leaves the closure without returning from it. The thread can still be joined, and
// it logs the message, its stack and the memory map, in this order.
TEST(ThreadTest, EarlyEndIsReported) {
  base::LogCapture log;
  ClosureThread thread(Joinable(), "test",
                       NewPermanentCallback([] { pthread_exit(nullptr); }));
  thread.Start();
  thread.Join();
  EXPECT_THAT(log.Errors(),
              ElementsAre(AllOf(StartsWith("Thread test/"),
                                HasSubstr("ended before its work did")),
                          StartsWith("Stack trace:\n"),
                          StartsWith("--- Memory map: ---\n")));
}

TEST(ThreadTest, ForgottenJoinIsReported) {
  absl::Notification done;
  testing::internal::CaptureStderr();
  {
    ClosureThread thread(Joinable(), "", NewCallback([&] { done.Notify(); }));
    thread.Start();
    // The work has run by now, so the missing Join is all there is to complain about. The
    // destructor reports it on stderr and lets the process go on.
    done.WaitForNotification();
  }
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              HasSubstr("Joinable thread was not joined."));
}

class ThreadDeathTest : public testing::Test {
 protected:
  // This style starts the test binary afresh for each death test instead of going on in a fork of
  // a process that may have threads.
  ThreadDeathTest() { testing::GTEST_FLAG(death_test_style) = "threadsafe"; }
};

TEST_F(ThreadDeathTest, MisuseEndsTheProcess) {
  ClosureThread detached(ThreadOptions(), "", NewPermanentCallback([] {}));
  // This thread was not started either, so the message also shows that the check for joinable
  // comes first.
  EXPECT_DEATH(detached.Join(), "Check failed: options_.joinable");
  EXPECT_DEATH(detached.SetNamePrefix("9"),
               "Thread name prefix \"9\" contains a disallowed character.");
  ClosureThread thread(Joinable(), "", NewPermanentCallback([] {}));
  EXPECT_DEATH(thread.Join(),
               "Thread was not started before attempting to join");
  // Runs only in the child process, so in the parent `thread` is never started and needs no Join.
  const auto start_twice = [&] {
    thread.Start();
    thread.Start();
  };
  EXPECT_DEATH(start_twice(),
               "Thread is not restartable! Do not call Start\\(\\) more than "
               "once.");
}

}  // namespace
