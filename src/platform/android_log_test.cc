/*
 * Routes log lines through a sink into a string of the fixture and compares them there as
 * priority, tag and text.
 */
#include "platform/android_log.h"

#include <string>

#include "gtest/gtest.h"

namespace platform {
namespace {

// A sink is a plain function pointer and can capture nothing, so it finds its string through this
// global.
std::string* last_line;

void Remember(int priority, const char* tag, const char* text) {
  *last_line = std::to_string(priority) + " " + tag + " " + text;
}

class AndroidLogTest : public testing::Test {
 protected:
  void SetUp() override { last_line = &line_; }
  // Keeps the sink from outliving line_, which it writes to.
  void TearDown() override { SetAndroidLogSink(nullptr); }

  std::string line_;
};

TEST_F(AndroidLogTest, SinkReceivesWrittenAndFormattedLines) {
  EXPECT_EQ(SetAndroidLogSink(&Remember), nullptr);
  // Written text is no format: the percent sign comes through as it is.
  AndroidLogWrite(kAndroidLogInfo, "native", "100% plain");
  EXPECT_EQ(line_, "4 native 100% plain");
  AndroidLogPrint(kAndroidLogError, "libpellux", "%s:%d", "file", 12);
  EXPECT_EQ(line_, "6 libpellux file:12");
}

TEST_F(AndroidLogTest, LongLinesAreCut) {
  SetAndroidLogSink(&Remember);
  AndroidLogPrint(kAndroidLogInfo, "t", "%s", std::string(5000, 'x').c_str());
  EXPECT_EQ(line_, "4 t " + std::string(1023, 'x'));
}

TEST_F(AndroidLogTest, WithoutSinkOrSystemLogLinesVanish) {
  EXPECT_EQ(SetAndroidLogSink(&Remember), nullptr);
  EXPECT_EQ(SetAndroidLogSink(nullptr), &Remember);
  AndroidLogWrite(kAndroidLogInfo, "native", "gone");
  EXPECT_EQ(line_, "");
}

}  // namespace
}  // namespace platform
