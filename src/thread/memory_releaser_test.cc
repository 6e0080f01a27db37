/*
 * Checks that the releasing thread appears only when the rate allows it and its initialiser is
 * required. The live thread registry serves as the witness.
 */
#include "thread/memory_releaser.h"

#include <cstdint>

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

// The slash ends the prefix, so a longer name that merely begins alike does not match.
bool Runs() {
  bool found = false;
  VisitLiveThreads(WhenBusy::kWait, [&found](const LiveThread& thread) {
    found = found || absl::StartsWith(thread.name, "MemoryReleaser/");
    return true;
  });
  return found;
}

TEST(MemoryReleaserTest, ZeroRateNeedsNoThread) {
  const int64_t rate = FLAGS_memory_release_rate;
  FLAGS_memory_release_rate = 0;
  StartMemoryReleaser();
  // A new thread lists itself, so one started by mistake needs a moment to show up.
  absl::SleepFor(absl::Milliseconds(50));
  EXPECT_FALSE(Runs());
  FLAGS_memory_release_rate = rate;
}

TEST(MemoryReleaserTest, RunsOnceItIsRequired) {
  doing_command_line_flags_parsing =
      false;  // Brings the other initialisers in.
  EXPECT_THAT(ZenvoInitializer::Names("module"),
              testing::ElementsAre("command_line_flags_parsed",
                                   "command_line_flags_parsing", "logging",
                                   "malloc_memory_release_thread"));
  // Registered does not mean run: nothing has required an initialiser yet.
  EXPECT_FALSE(ZenvoInitializer::HasAnyRun("module"));
  EXPECT_FALSE(Runs());
  // This may return before the thread has listed itself, hence the polling.
  REQUIRE_MODULE_INITIALIZED(malloc_memory_release_thread);
  while (!Runs()) absl::SleepFor(absl::Milliseconds(1));
}

}  // namespace
