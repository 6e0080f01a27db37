#include "thread/memory_releaser.h"

#include <cstdlib>

#include "absl/strings/match.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/init_zenvo.h"
#include "base/zenvoinit.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "thread/housekeeping.h"
#include "thread/live_thread.h"

namespace {

bool Runs() {
  bool found = false;
  VisitLiveThreads(WhenBusy::kWait, [&found](const LiveThread& thread) {
    found = found || absl::StartsWith(thread.name, "MemoryReleaser/");
    return true;
  });
  return found;
}

TEST(MemoryReleaserDeathTest, ZeroRateNeedsNoThread) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto start = [] {
    FLAGS_memory_release_rate = 0;
    REQUIRE_MODULE_INITIALIZED(malloc_memory_release_thread);
    absl::SleepFor(absl::Milliseconds(50));
    _Exit(Runs() ? 1 : 0);
  };
  EXPECT_EXIT(start(), testing::ExitedWithCode(0), "");
}

TEST(MemoryReleaserTest, RunsOnceItIsRequired) {
  doing_command_line_flags_parsing =
      false;  // Brings the other initialisers in.
  EXPECT_THAT(ZenvoInitializer::Names("module"),
              testing::ElementsAre("command_line_flags_parsed",
                                   "command_line_flags_parsing", "logging",
                                   "malloc_memory_release_thread"));
  EXPECT_FALSE(ZenvoInitializer::HasAnyRun("module"));
  EXPECT_FALSE(Runs());
  REQUIRE_MODULE_INITIALIZED(malloc_memory_release_thread);
  while (!Runs()) absl::SleepFor(absl::Milliseconds(1));
}

}  // namespace
