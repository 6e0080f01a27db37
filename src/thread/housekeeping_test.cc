#include "thread/housekeeping.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <thread>

#include "absl/time/clock.h"
#include "gtest/gtest.h"
#include "thread/live_thread.h"

namespace {

class HousekeepingDeathTest : public testing::Test {
 protected:
  HousekeepingDeathTest() {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
  }
};

TEST_F(HousekeepingDeathTest, HangingExitIsEnded) {
  const auto hang_at_exit = [] {
    atexit([] { absl::SleepFor(absl::Minutes(5)); });
    FLAGS_exit_timeout_s = 1;
    StartHousekeeping();
    exit(0);
  };
  EXPECT_EXIT(hang_at_exit(), testing::KilledBySignal(SIGABRT),
              "exit\\(\\) hanging: killing process with SIGABRT");
}

TEST_F(HousekeepingDeathTest, VanishedThreadIsNoticed) {
  const auto vanish = [] {
    std::thread([] {
      RegisterLiveThread("vanishing", nullptr, 0);
      syscall(SYS_exit, 0);
    }).detach();
    StartHousekeeping();
    absl::SleepFor(absl::Minutes(1));
  };
  EXPECT_EXIT(vanish(), testing::KilledBySignal(SIGABRT),
              "Thread pthread_t=0x[0-9a-f]+ gettid=[0-9]+ is dead");
}

}  // namespace
