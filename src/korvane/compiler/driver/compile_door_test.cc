/*
 * Checks that failed checks and exceptions come back as messages with the subject in front, and
 * that returned statuses aren't altered.
 */
#include "korvane/compiler/driver/compile_door.h"

#include <stdexcept>

#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::translation {
namespace {

TEST(CompileDoorTest, AnswersWhatWouldEndTheProcess) {
  const int divisor = 0;
  EXPECT_THAT(AnswerFailures("program blur",
                             [&] {
                               // The message quotes the condition as it is written, so renaming
                               // divisor breaks the expected text. The pattern leaves the line
                               // number open.
                               CHECK_NE(divisor, 0) << "in div t0 <- t1, 0";
                               return util::OkStatus();
                             })
                  .message(),
              testing::MatchesRegex("program blur: Check failed: divisor != 0 "
                                    "\\(0 vs. 0\\) in div t0 <- t1, 0 "
                                    "\\(compile_door_test.cc:[0-9]+\\)"));
  EXPECT_EQ(AnswerFailures("program blur",
                           []() -> util::Status {
                             throw std::out_of_range("no such buffer");
                           })
                .message(),
            "program blur: no such buffer");
}

TEST(CompileDoorTest, HandsResultsOn) {
  EXPECT_TRUE(AnswerFailures("all", [] { return util::OkStatus(); }).ok());
  // Compares the whole status, since callers such as the retry in TranslateStage() depend on the
  // code as well.
  const util::Status refused = util::InvalidArgumentError("too wide");
  EXPECT_EQ(AnswerFailures("all", [&] { return refused; }), refused);
}

}  // namespace
}  // namespace korvane::translation
