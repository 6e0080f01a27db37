/*
 * Checks the arithmetic of a summary on entries filled by hand, and the rest through sets of its
 * own, not the process's. Reports are mostly matched by pattern, since the times vary, and the
 * spaces before a name show the depth at its first start. Misuse is checked by the exact errors in
 * the log.
 */
#include "wireless/android/camera/common/named_timers.h"

#include <unistd.h>

#include <cstdint>
#include <fstream>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/cycle_clock.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;
using ::testing::MatchesRegex;

constexpr char kLine[] = " total: [0-9.]+ ms, average: [0-9.]+ ms\n";

TEST(TimerEntryTest, SummaryGivesTotalAndAverageInMilliseconds) {
  const int64_t ms = int64_t{1000} * CycleTimerInit().cycles_per_microsecond;
  TimerEntry entry;
  entry.name = "a";
  entry.count = 2;
  // 6 ms over 2 intervals average 3 ms, and level 1 indents by two spaces.
  entry.total = 6 * ms;
  entry.level = 1;
  EXPECT_EQ(entry.Summary(), "  a total: 6.000000 ms, average: 3.000000 ms\n");
}

TEST(TimerEntryTest, SummaryIncludesTheRunningInterval) {
  const int64_t ms = int64_t{1000} * CycleTimerInit().cycles_per_microsecond;
  TimerEntry entry;
  entry.name = "a";
  entry.count = 1;
  // One hour, or 3600000 ms, so the prefix 36000 leaves 100 ms of slack. In microseconds it is 3.6
  // billion, more than 32 bits signed can hold.
  entry.start = CycleClock::Now() - 3600 * 1000 * ms;
  EXPECT_THAT(entry.Summary(), HasSubstr("a total: 36000"));
}

TEST(NamedTimersTest, MeasuresTheTimeBetweenStartAndStop) {
  NamedTimers timers;
  const int64_t before = CycleClock::Now();
  for (int i = 0; i < 2; ++i) {
    ScopedTimer timer("a", &timers);
    usleep(2000);
  }
  const double elapsed_ms =
      (CycleClock::Now() - before) * CycleTimerInit().milliseconds_per_cycle;
  double total_ms = 0, average_ms = 0;
  ASSERT_EQ(
      sscanf(timers.Report().c_str(), "a total: %lf ms, average: %lf ms\n",
             &total_ms, &average_ms),
      2);
  // Two sleeps of at least 2 ms make 4 ms; the limit leaves a little for rounding.
  EXPECT_GE(total_ms, 3.9);
  EXPECT_LE(total_ms, 1.01 * elapsed_ms);  // The report rounds the frequency.
  EXPECT_NEAR(average_ms, total_ms / 2, 1e-6);
}

TEST(NamedTimersTest, ReportIndentsWhatRanInside) {
  NamedTimers timers;
  // inner is destroyed first, so the depth is back at 0 after each round. The second round adds to
  // the same entries and no lines.
  for (int i = 0; i < 2; ++i) {
    ScopedTimer outer("outer", &timers);
    ScopedTimer inner("inner", &timers);
  }
  { ScopedTimer next("next", &timers); }
  EXPECT_THAT(timers.Report(),
              MatchesRegex(absl::StrCat("outer", kLine, "  inner", kLine,
                                        "next", kLine)));
}

TEST(NamedTimersTest, MisuseIsLoggedAndHarmless) {
  NamedTimers timers;
  base::LogCapture log;
  timers.Stop("a");
  timers.Start("a");
  timers.Start("a");
  // No interval is complete, so the entry gives no line and logs the first "is not running!" of
  // the list.
  EXPECT_EQ(timers.Report(), "");
  timers.Stop("a");
  timers.Stop("a");
  // The depth went to 1 and 2 with the two starts and to 1, 0 and -1 with the three stops; the
  // stop of the unknown name did not count.
  timers.Stop("a");
  EXPECT_THAT(log.Errors(), ElementsAre("The timer for a  is not running yet.",
                                        "Timer for a is already running!\n",
                                        "Timer for a is not running!\n",
                                        "Timer for a is not running!\n",
                                        "Timer for a is not running!\n"));
  // One stop too many leaves the next timer at the left edge.
  { ScopedTimer b("b", &timers); }
  EXPECT_THAT(timers.Report(),
              MatchesRegex(absl::StrCat("a", kLine, "b", kLine)));
}

TEST(NamedTimersTest, RefusedStartCountsAsNesting) {
  NamedTimers timers;
  timers.Start("a");
  // Raises the depth to 2, so b is indented by four spaces.
  timers.Start("a");
  { ScopedTimer b("b", &timers); }
  timers.Stop("a");
  EXPECT_THAT(timers.Report(),
              MatchesRegex(absl::StrCat("a", kLine, "    b", kLine)));
}

TEST(NamedTimersTest, DisabledTimersDoNothing) {
  NamedTimers timers(/*enabled=*/false);
  base::LogCapture log;
  timers.Start("a");
  timers.Stop("a");
  timers.Stop("b");
  EXPECT_EQ(timers.Report(), "");
  EXPECT_THAT(log.Errors(), IsEmpty());
}

TEST(NamedTimersTest, SaveLogWritesTheReport) {
  NamedTimers timers;
  const std::string path = testing::TempDir() + "/named_timers_test.log";
  // The temporary closes the file at the end of the statement. Leftovers of the longer text would
  // show if SaveLog did not truncate.
  std::ofstream(path) << "something old and much longer than the report, "
                         "something old and much longer than the report";
  { ScopedTimer timer("a", &timers); }
  base::LogCapture log;
  timers.SaveLog(path);
  std::ifstream file(path);
  const std::string text((std::istreambuf_iterator<char>(file)),
                         std::istreambuf_iterator<char>());
  EXPECT_EQ(text, timers.Report());
  // Logs again but writes no file, hence the second entry below.
  timers.SaveLog("");
  EXPECT_THAT(log.Infos(), ElementsAre(text, text));
  unlink(path.c_str());
}

TEST(NamedTimersTest, SaveLogReportsWhatItCannotWrite) {
  NamedTimers timers;
  { ScopedTimer timer("a", &timers); }
  base::LogCapture log;
  timers.SaveLog("/nowhere/timers.log");
  // Opens, but refuses the data, so the failure appears when the stream is flushed.
  timers.SaveLog("/dev/full");
  EXPECT_THAT(log.Errors(),
              ElementsAre("Cannot save log file to path /nowhere/timers.log",
                          "Cannot save log file to path /dev/full"));
}

TEST(NamedTimersTest, ThreadsShareTheSet) {
  NamedTimers timers;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&timers, i] {
      for (int j = 0; j < 100; ++j) {
        // Threads may overlap, so the indents vary, and the checks below look for the name within
        // the report.
        ScopedTimer timer(absl::StrCat("thread ", i), &timers);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (int i = 0; i < 4; ++i) {
    EXPECT_THAT(timers.Report(), HasSubstr(absl::StrCat("thread ", i, " t")));
  }
}

TEST(NamedTimersTest, AnotherThreadMayStopATimer) {
  NamedTimers timers;
  const base::LogCapture log;
  timers.Start("frame");
  std::thread([&timers] { timers.Stop("frame"); }).join();
  // Works because the other thread's Stop ended the first interval and brought the depth back to
  // 0.
  timers.Start("frame");
  timers.Stop("frame");
  EXPECT_THAT(timers.Report(), MatchesRegex(absl::StrCat("frame", kLine)));
  EXPECT_THAT(log.Errors(), IsEmpty());
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
