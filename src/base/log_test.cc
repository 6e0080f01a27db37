/*
 * Checks log statements by what comes out of them. LogTest hooks the Android log, and Remember
 * joins the priority, tag and text of each call into a string in lines_, so "4 native ..." means
 * priority 4 and tag native. Tests capture standard error or register sinks where they need them,
 * and fatal messages run in the child processes of death tests.
 */
#include "base/log.h"

#include <atomic>
#include <cerrno>
#include <cstring>
#include <string>
#include <thread>
#include <vector>

#include "absl/base/internal/raw_logging.h"
#include "absl/strings/str_cat.h"
#include "absl/time/clock.h"
#include "base/comma_locale.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/android_log.h"

namespace base_logging {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;

// Remember is a plain function without access to the fixture, so it finds the lines of the running
// test here. SetUp points this at lines_ before it installs the hook.
std::vector<std::string>* android_lines;

void Remember(int priority, const char* tag, const char* text) {
  android_lines->push_back(absl::StrCat(priority, " ", tag, " ", text));
}

class LogTest : public testing::Test {
 protected:
  void SetUp() override {
    android_lines = &lines_;
    platform::SetAndroidLogSink(&Remember);
  }
  void TearDown() override { platform::SetAndroidLogSink(nullptr); }

  std::vector<std::string> lines_;
};

TEST_F(LogTest, LineCarriesBaseNameAndLineToBothOutputs) {
  testing::internal::CaptureStderr();
  LogMessage("a/b/c.cc", 12) << "hi";
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "native : c.cc:12 hi\n");
  EXPECT_THAT(lines_, ElementsAre("4 native c.cc:12 hi\n"));
}

TEST_F(LogTest, TextIsLeftAsItIs) {
  LogMessage("c.cc", 1);
  LogMessage("c.cc", 2) << "a\nb" << std::endl;
  // std::hex also reaches true, which the stream prints as the integer 1, but not 2.5. The 0x
  // comes from a stream that shows the base.
  LogMessage("c.cc", 3) << std::hex << 255 << ' ' << 2.5 << ' ' << true;
  LogMessage("c.cc", 4) << static_cast<const char*>(nullptr) << " still here";
  LogMessage("c.cc", 5) << std::string(100000, 'x');
  EXPECT_THAT(
      lines_,
      ElementsAre("4 native c.cc:1 \n", "4 native c.cc:2 a\nb\n\n",
                  "4 native c.cc:3 0xff 2.5 0x1\n",
                  "4 native c.cc:4 (null) still here\n",
                  "4 native c.cc:5 " + std::string(100000, 'x') + "\n"));
}

// Tools look for them.
TEST_F(LogTest, NumbersAreTheSameInAnyLanguage) {
  const base::CommaLocale language;
  LogMessage("c.cc", 1) << 1234567 << ' ' << 2.5;
  EXPECT_THAT(lines_, ElementsAre("4 native c.cc:1 1234567 2.5\n"));
}

struct PriorityCase {
  const char* name;
  int severity;
  int verbosity;  // -1: an ordinary message.
  char priority;
};

class LogPriorityTest : public LogTest,
                        public testing::WithParamInterface<PriorityCase> {};

TEST_P(LogPriorityTest, FollowsSeverityThenVerbosity) {
  const PriorityCase& c = GetParam();
  {
    // The message is written by its destructor, so the inner block has to end before lines_ is
    // looked at.
    LogMessage message("c.cc", 1, c.severity);
    if (c.verbosity >= 0) message.WithVerbosity(c.verbosity);
  }
  ASSERT_EQ(lines_.size(), 1);
  EXPECT_EQ(lines_[0][0], c.priority);
}

// A verbosity lowers the priority of INFO messages: 1 gives '3', and both 2 and 5 give '2'. A
// WARNING with verbosity 3 stays at '5'.
INSTANTIATE_TEST_SUITE_P(
    Log, LogPriorityTest,
    testing::Values(PriorityCase{"Info", INFO, -1, '4'},
                    PriorityCase{"Warning", WARNING, -1, '5'},
                    PriorityCase{"Error", ERROR, -1, '6'},
                    PriorityCase{"NegativeIsInfo", -1, -1, '4'},
                    PriorityCase{"UnknownIsError", 7, -1, '6'},
                    PriorityCase{"Verbose0", INFO, 0, '4'},
                    PriorityCase{"Verbose1", INFO, 1, '3'},
                    PriorityCase{"Verbose2", INFO, 2, '2'},
                    PriorityCase{"Verbose5", INFO, 5, '2'},
                    PriorityCase{"VerboseWarning", WARNING, 3, '5'}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(LogTest, ErrnoIsTheOneOfTheStartAndSurvives) {
  errno = ENOENT;
  // C++17 evaluates the left side of << first, so the constructor has stored ENOENT before the
  // lambda sets EINVAL. The text and the final errno must both show the stored value.
  PLOG(ERROR) << "open" << [] {
    errno = EINVAL;
    return "";
  }();
  EXPECT_EQ(errno, ENOENT);
  ASSERT_EQ(lines_.size(), 1);
  EXPECT_THAT(lines_[0],
              HasSubstr(absl::StrCat(" open: ", strerror(ENOENT), " [2]\n")));
}

TEST_F(LogTest, CapturedTextIsNotLoggedAndCopiedTextIs) {
  std::vector<std::string> list;
  std::string copy;
  LogMessage("c.cc", 1).CaptureInto(&list) << "kept";
  EXPECT_THAT(list, ElementsAre("kept"));
  EXPECT_THAT(lines_, IsEmpty());
  LogMessage("c.cc", 1).CopyInto(&copy) << "both";
  EXPECT_EQ(copy, "both");
  EXPECT_THAT(lines_, ElementsAre("4 native c.cc:1 both\n"));
}

TEST_F(LogTest, OccasionalStatementsCount) {
  std::string first, powers;
  for (int i = 1; i <= 9; ++i) {
    // The macros keep the operands behind a ?:, so a string grows only in rounds that log: 1 to 4
    // here, and 1, 2, 4 and 8 below.
    LOG_FIRST_N(INFO, 4) << (first += std::to_string(i));
    LOG_EVERY_POW_2(INFO) << (powers += std::to_string(i));
  }
  EXPECT_EQ(first, "1234");
  EXPECT_EQ(powers, "1248");
}

// Logs itself whenever it receives a message.
class TalkativeSink : public LogSink {
 public:
  void Send(const LogMessageRecord& record) override {
    received.push_back(absl::StrCat(record.full_path, " ", record.base_name,
                                    ":", record.line, " ", record.severity, " ",
                                    record.verbosity, " ", record.message));
    LOG(INFO) << "from the sink";
  }
  void WaitUntilSent() override { ++waits; }

  // Needs no lock because calls of Send never overlap. waits is atomic because WaitUntilSent may
  // run while other threads are busy with the sink.
  std::vector<std::string> received;
  std::atomic<int> waits{0};
};

TEST_F(LogTest, SinksReceiveRecordsButNotTheirOwnMessages) {
  TalkativeSink sink;
  AddLogSink(&sink);
  // The Android log gets this line before the one from the sink. The nested message reaches no
  // sink and so adds nothing to waits.
  LogMessage("a/c.cc", 3, WARNING).WithVerbosity(1) << "text";
  RemoveLogSink(&sink);
  LOG(INFO) << "too late";
  EXPECT_THAT(sink.received, ElementsAre("a/c.cc c.cc:3 1 1 text"));
  EXPECT_EQ(sink.waits, 1);
  EXPECT_THAT(lines_, ElementsAre(HasSubstr("text"), HasSubstr("from the sink"),
                                  HasSubstr("too late")));
}

TEST_F(LogTest, SinksServeOneThreadAtATime) {
  TalkativeSink sink;
  // Remember appends to a vector without a lock, which four threads must not do at once.
  platform::SetAndroidLogSink([](int, const char*, const char*) {});
  AddLogSink(&sink);
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([] {
      for (int i = 0; i < 50; ++i) LOG(INFO) << i;
    });
  }
  for (std::thread& thread : threads) thread.join();
  RemoveLogSink(&sink);
  EXPECT_EQ(sink.received.size(), 200);
}

TEST_F(LogTest, AbseilReportsLikeEverybodyElse) {
  ABSL_INTERNAL_LOG(WARNING, "deadlock");
  ASSERT_EQ(lines_.size(), 1);
  EXPECT_THAT(lines_[0],
              MatchesRegex("5 native log_test.cc:[0-9]+ deadlock\n"));
}

TEST_F(LogTest, RawPrefixShowsTheTimeOfItsZone) {
  testing::internal::CaptureStderr();
  // Without a zone, month, day, hour and minute are zeros and the seconds since 1970 take ten
  // digits.
  ABSL_RAW_LOG(WARNING, "%d", 1);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              MatchesRegex("W0000 00:00:[0-9]{10}\\.[0-9]{6} [ 0-9]{7} "
                           "log_test.cc:[0-9]+\\] RAW: 1\n"));
  static const absl::TimeZone zone = absl::UTCTimeZone();
  SetRawLogTimeZone(&zone);
  testing::internal::CaptureStderr();
  const std::string date = absl::FormatTime("%m%d", absl::Now(), zone);
  ABSL_RAW_LOG(ERROR, "%d", 2);
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              MatchesRegex("E" + date +
                           " [0-9]{2}:[0-9]{2}:[0-9]{2}\\.[0-9]{6} [ 0-9]{7} "
                           "log_test.cc:[0-9]+\\] RAW: 2\n"));
  SetRawLogTimeZone(nullptr);
}

TEST_F(LogTest, RawPrefixWithoutRoomLeavesTheLineWhole) {
  testing::internal::CaptureStderr();
  // A file name of 4000 characters makes the prefix too long, and it is left out whole instead of
  // being cut.
  absl::raw_logging_internal::RawLog(absl::LogSeverity::kError,
                                     std::string(4000, 'f').c_str(), 1, "%s",
                                     "text");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "text\n");
}

class LogDeathTest : public testing::Test {
 protected:
  // This style runs the test program anew for each death statement instead of only forking, which
  // keeps threads of the parent from disturbing the child.
  LogDeathTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

TEST_F(LogDeathTest, FatalMessagesSayTheyTerminate) {
  // EXPECT_DEATH looks at the standard error of the child, so the hook prints the Android lines
  // there, in angle brackets to tell them apart.
  platform::SetAndroidLogSink([](int priority, const char*, const char* text) {
    fprintf(stderr, "<%d %s>", priority, text);
  });
  // The order counts: Android log, standard error, then a last line for the Android log alone. The
  // $ lets nothing follow it.
  EXPECT_DEATH(LOG(FATAL) << "no way on",
               "<7 log_test.cc:[0-9]+ no way on\n>"
               "native : log_test.cc:[0-9]+ no way on\n<7 terminating.\n>$");
  EXPECT_DEATH(LogMessage("c.cc", 1, FATAL) << "same",
               "native : c.cc:1 same\n<7 terminating.\n>$");
}

TEST_F(LogDeathTest, RawFatalLinesAreFollowedByTheStack) {
  EXPECT_DEATH(ABSL_RAW_LOG(FATAL, "broken"), "RAW: broken\n    @ 0x");
}

}  // namespace
}  // namespace base_logging
