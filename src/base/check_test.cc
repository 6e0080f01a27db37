/*
 * Pins down what the CHECK macros do when they pass, how their failures read, and how a failure
 * leaves: as an exception where a ThrowingFatalMessages scope is in force, otherwise as the end of
 * the process. ThrownBy opens such a scope and hands the message back as text, so its callers can
 * look at failures within one process. The CheckDeathTest cases match what a dying child process
 * writes to stderr.
 */
#include "base/check.h"

#include <memory>
#include <string>
#include <thread>

#include "base/comma_locale.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

// The "threadsafe" style starts the test binary anew for each death test, so the child does not
// depend on threads that a plain fork would lose.
class CheckDeathTest : public testing::Test {
 protected:
  CheckDeathTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

TEST(CheckTest, PassingChecksEvaluateOperandsOnceAndNoInsertions) {
  int a = 0, b = 0, streamed = 0;
  CHECK_EQ(++a, 1) << ++streamed;
  CHECK_LE(0, ++b) << ++streamed;
  CHECK(a == b) << ++streamed;
  EXPECT_EQ(a, 1);
  EXPECT_EQ(b, 1);
  EXPECT_EQ(streamed, 0);
}

// If a macro expanded to a bare if, the else would bind to it: reached_else would stay false and
// CHECK_EQ(1, 2) would fail.
TEST(CheckTest, ChecksStandBehindIfAndElse) {
  bool reached_else = false;
  if (reached_else)
    CHECK(false);
  else
    reached_else = true;
  if (!reached_else)
    CHECK_EQ(1, 2);
  else
    CHECK_NE(1, 2);
}

TEST(CheckTest, NotNullHandsThePointerOn) {
  int value = 1;
  int* pointer = &value;
  // Assigning through the result shows that it is the caller's own pointer; the temporary below
  // has to be moved through.
  CHECK_NOTNULL(pointer) = nullptr;
  EXPECT_EQ(pointer, nullptr);
  const std::unique_ptr<int> owner = CHECK_NOTNULL(std::make_unique<int>(5));
  EXPECT_EQ(*owner, 5);
}

// Runs `fail` and returns what it throws.
template <typename Fail>
std::string ThrownBy(const Fail& fail) {
  // Ends on either return, so a failure after this call is fatal again.
  const base_logging::ThrowingFatalMessages throwing;
  try {
    fail();
  } catch (const base_logging::FatalError& error) {
    return error.place + " " + error.what();
  }
  return "nothing";
}

TEST(CheckTest, FailuresThrowWhereTheyAreAskedTo) {
  const int x = 4;
  int* const engine = nullptr;
  // MatchesRegex covers the full text, so the place must begin with the bare file name.
  EXPECT_THAT(ThrownBy([&] { CHECK(x == 3) << "for frame " << 7; }),
              testing::MatchesRegex(
                  "check_test.cc:[0-9]+ Check failed: x == 3 for frame 7"));
  EXPECT_THAT(ThrownBy([&] { CHECK_EQ(x, 3) << "!"; }),
              testing::HasSubstr(" Check failed: x == 3 (4 vs. 3) !"));
  EXPECT_THAT(ThrownBy([&] { CHECK_NOTNULL(engine); }),
              testing::HasSubstr("'engine' Must be non-null"));
  EXPECT_THAT(ThrownBy([] { LOG(FATAL) << "No way on."; }),
              testing::HasSubstr(" No way on."));
  EXPECT_EQ(ThrownBy([] { LOG(INFO) << "All is well."; }), "nothing");
}

// CommaLocale groups digits by three with dots, so a plain stream would write 1.080 here.
TEST(CheckTest, ValuesAreTheSameInAnyLanguage) {
  const base::CommaLocale language;
  EXPECT_THAT(ThrownBy([] { CHECK_EQ(1080, 1920); }),
              testing::HasSubstr("(1080 vs. 1920)"));
}

TEST_F(CheckDeathTest, FailuresEndTheProcessBehindAndBesideThrowingScopes) {
  EXPECT_DEATH(
      {
        ThrownBy([] { CHECK(false); });
        CHECK(false) << "behind";
      },
      "Check failed: false behind");
  EXPECT_DEATH(
      {
        const base_logging::ThrowingFatalMessages throwing;
        std::thread([] { CHECK(false) << "beside"; }).join();
      },
      "Check failed: false beside");
}

TEST_F(CheckDeathTest, ConditionAndTextOfTheCallerAreLogged) {
  const int x = 4;
  EXPECT_DEATH(CHECK(x == 3) << "for frame " << 7,
               "native : check_test.cc:[0-9]+ "
               "Check failed: x == 3 for frame 7\n");
}

// x is 4, and each bound is the nearest one that fails.
TEST_F(CheckDeathTest, ComparisonsShowBothValues) {
  const int x = 4;
  EXPECT_DEATH(CHECK_EQ(x, 3) << "!", "Check failed: x == 3 \\(4 vs. 3\\) !\n");
  EXPECT_DEATH(CHECK_NE(x, 4), "Check failed: x != 4 \\(4 vs. 4\\) \n");
  EXPECT_DEATH(CHECK_LT(x, 4), "Check failed: x < 4 \\(4 vs. 4\\) \n");
  EXPECT_DEATH(CHECK_LE(x, 3), "Check failed: x <= 3 \\(4 vs. 3\\) \n");
  EXPECT_DEATH(CHECK_GT(x, 4), "Check failed: x > 4 \\(4 vs. 4\\) \n");
  EXPECT_DEATH(CHECK_GE(x, 5), "Check failed: x >= 5 \\(4 vs. 5\\) \n");
}

// For the comparison -1 converts to 4294967295, yet it prints as the int it was.
TEST_F(CheckDeathTest, NegativeNumbersAreAboveUnsignedOnes) {
  EXPECT_DEATH(CHECK_LT(-1, 5u), "Check failed: -1 < 5u \\(-1 vs. 5\\) ");
}

TEST_F(CheckDeathTest, ValuesPrintInTheirOwnType) {
  const int* const pointer = nullptr;
  const char* const text = nullptr;
  EXPECT_DEATH(CHECK_NE(pointer, nullptr), "\\(0 vs. nullptr\\) ");
  EXPECT_DEATH(CHECK_EQ(true, false), "\\(1 vs. 0\\) ");
  EXPECT_DEATH(CHECK_EQ(std::string(), std::string("a b")), "\\( vs. a b\\) ");
  // Streaming a null char pointer is undefined, so the message needs a text of its own for it.
  EXPECT_DEATH(CHECK_NE(text, text), "\\(\\(null\\) vs. \\(null\\)\\) ");
}

TEST_F(CheckDeathTest, NotNullNamesTheCallersPlace) {
  int* const engine = nullptr;
  EXPECT_DEATH(CHECK_NOTNULL(engine),
               "native : check_test.cc:[0-9]+ "
               "Check failed: 'engine' Must be non-null\n");
}

}  // namespace
