/*
 * Starts the process-wide watchers in child processes and judges them by how each child ends. Two
 * children report the number of new threads as their exit code. The others hang at exit, fork
 * while locks are busy or lose a thread, and are judged by their exit code or by the signal and
 * message that end them.
 */
#include "thread/housekeeping.h"

#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <iterator>
#include <thread>

#include "absl/synchronization/mutex.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/build_info.h"
#include "gtest/gtest.h"
#include "thread/live_thread.h"

namespace {

class HousekeepingDeathTest : public testing::Test {
 protected:
  HousekeepingDeathTest() {
    // Runs the test binary anew for each child instead of merely forking, so no started watchers
    // are carried over.
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
  }
};

int CountThreads() {
  const std::filesystem::directory_iterator threads("/proc/self/task");
  return std::distance(begin(threads), end(threads));
}

// Every check needs a process in which nothing has started.
TEST_F(HousekeepingDeathTest, StartsTwoThreadsOnce) {
  const auto start_twice = [] {
    // A sanitizer adds a thread of its own to the first one. The system may
    // still list that after its end.
    LiveThread first = {};
    std::thread([&] { first.thread_id = gettid(); }).join();
    while (SignalLiveThread(first, 0)) absl::SleepFor(absl::Milliseconds(1));
    const int before = CountThreads();
    StartHousekeeping();
    StartHousekeeping();
    // Leaves at once with the count as exit code: one thread watches the exit, one checks live
    // threads, and the second call adds none.
    _exit(CountThreads() - before);
  };
  EXPECT_EXIT(start_twice(), testing::ExitedWithCode(2), "");
}

TEST_F(HousekeepingDeathTest, SwitchesKeepThreadsAway) {
  const auto start_none = [] {
    const int before = CountThreads();
    FLAGS_watch_exit = false;
    FLAGS_check_live_threads = false;
    StartHousekeeping();
    _exit(CountThreads() - before);
  };
  EXPECT_EXIT(start_none(), testing::ExitedWithCode(0), "");
}

TEST_F(HousekeepingDeathTest, HangingExitIsEnded) {
  const auto hang_at_exit = [] {
    // Exit handlers run last in, first out. Registered before StartHousekeeping, this one hangs
    // only after the watcher has been told of the exit.
    atexit([] { absl::SleepFor(absl::Minutes(5)); });
    FLAGS_exit_timeout_s = 1;
    StartHousekeeping();
    exit(0);
  };
  const absl::Time start = absl::Now();
  EXPECT_EXIT(hang_at_exit(), testing::KilledBySignal(SIGABRT),
              "exit\\(\\) hanging: killing process with SIGABRT");
  EXPECT_GE(absl::Now() - start, absl::Seconds(build_info::IsSlow() ? 5 : 1));
}

// Whatever the host's other threads were doing when it forked.
TEST_F(HousekeepingDeathTest, ForkedProcessesExit) {
  const auto fork_while_others_lock = [] {
    atexit([] { _exit(0); });  // A leak checker would hang.
    StartHousekeeping();
    for (int i = 0; i < 4; ++i) {
      std::thread([] {
        // Where Abseil searches for deadlocks, nested locks keep that search busy, so some fork is
        // likely to leave its lock held in the child.
        absl::Mutex outer, inner;
        while (true) {
          absl::MutexLock outer_lock(&outer);
          absl::MutexLock inner_lock(&inner);
        }
      }).detach();
    }
    int status = 0;
    for (int i = 0; i < 100 && status == 0; ++i) {
      const pid_t child = fork();
      if (child == 0) {
        // Ends a child that hangs, which makes status nonzero and stops the loop.
        alarm(20);
        delete new absl::Mutex;  // As exit() ends global ones.
        exit(0);
      }
      waitpid(child, &status, 0);
    }
    _exit(status == 0 ? 0 : 1);
  };
  EXPECT_EXIT(fork_while_others_lock(), testing::ExitedWithCode(0), "");
}

TEST_F(HousekeepingDeathTest, VanishedThreadIsNoticed) {
  const auto vanish = [] {
    std::thread([] {
      RegisterLiveThread("vanishing", nullptr, 0);
      // Ends just this thread, skipping its destructors, so its record stays behind for the
      // checker to find.
      syscall(SYS_exit, 0);
    }).detach();
    StartHousekeeping();
    absl::SleepFor(absl::Minutes(1));
  };
  EXPECT_EXIT(vanish(), testing::KilledBySignal(SIGABRT),
              "Thread pthread_t=0x[0-9a-f]+ gettid=[0-9]+ is dead");
}

}  // namespace
