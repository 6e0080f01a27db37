/*
 * Checks the logged times by parsing the lines that a short, measured sleep leaves in a
 * LogCapture. All calls go through the one scope in Sleep() and so share its totals for the life
 * of the process. The filter is also kept for that long, so each filter case runs in a child
 * process.
 */
#include "video/content_analysis/motion_stabilization/util/measure_time.h"

#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>

#include "absl/time/clock.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/measure_time_settings.h"

namespace motion_stabilization {
namespace {

using testing::IsEmpty;
using testing::SizeIs;
using wireless_android_camera::common::measure_time_enabled;
using wireless_android_camera::common::measure_time_filter;

void Sleep(int milliseconds) {
  MEASURE_TIME("Sleep()");
  absl::SleepFor(absl::Milliseconds(milliseconds));
}

struct LogLine {
  explicit LogLine(const std::string& text) {
    // sscanf returns how many numbers it filled in; fewer than three means the line has another
    // form.
    const int parsed = sscanf(
        text.c_str(), "Sleep() TIMES: [Curr: %lf ms, Avg: %lf ms, %d calls]",
        &current, &average, &count);
    EXPECT_EQ(parsed, 3) << text;
  }
  double current, average;
  int count;
};

class MeasureTimeTest : public testing::Test {
 protected:
  MeasureTimeTest() { measure_time_enabled = true; }
  ~MeasureTimeTest() override { measure_time_enabled = false; }
};

TEST_F(MeasureTimeTest, AveragesTheCallsOfAScope) {
  const base::LogCapture log;
  Sleep(10);
  // A second thread shows that the totals are not kept per thread. Joining it makes sure its line
  // is logged before the check.
  std::thread(Sleep, 20).join();
  ASSERT_THAT(log.Infos(), SizeIs(2));
  const LogLine first(log.Infos()[0]);
  EXPECT_GE(first.current, 10);
  EXPECT_EQ(first.average, first.current);
  // Holds only while no earlier test in this process has measured a Sleep().
  EXPECT_EQ(first.count, 1);
  const LogLine second(log.Infos()[1]);
  EXPECT_GE(second.current, 20);
  // The numbers were printed and read back, so rounding is allowed for: about 0.002 ms at 20 ms.
  EXPECT_NEAR(second.average, (first.current + second.current) / 2,
              1e-4 * second.current);
  EXPECT_EQ(second.count, 2);
}

TEST_F(MeasureTimeTest, SaysNothingUnlessAsked) {
  measure_time_enabled = false;
  const base::LogCapture log;
  Sleep(0);
  EXPECT_THAT(log.Infos(), IsEmpty());
}

struct FilterCase {
  const char* name;
  const char* filter;
  bool measured;
};

class MeasureTimeFilterTest : public MeasureTimeTest,
                              public testing::WithParamInterface<FilterCase> {};

// A process reads its filter once.
TEST_P(MeasureTimeFilterTest, ChoosesSourceFiles) {
  // The child reports its number of log lines as its exit code. The second Sleep() must be treated
  // like the first although the filter has changed, hence 2 or 0 and never 1.
  const auto measure_in_new_process = [] {
    measure_time_filter = GetParam().filter;
    const base::LogCapture log;
    Sleep(0);
    measure_time_filter = "other";
    Sleep(0);
    _Exit(log.Infos().size());
  };
  EXPECT_EXIT(measure_in_new_process(),
              testing::ExitedWithCode(GetParam().measured ? 2 : 0), "");
}

// One matching part is enough, and the empty part after a trailing comma matches every path.
INSTANTIATE_TEST_SUITE_P(
    MeasureTime, MeasureTimeFilterTest,
    testing::Values(FilterCase{"PartOfThePath", "x,util/measure_time", true},
                    FilterCase{"OtherFiles", "measure_space,tool/", false},
                    FilterCase{"TrailingComma", "measure_space,", true}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace motion_stabilization
