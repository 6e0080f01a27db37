/*
 * Takes the build time apart and holds its two halves, the date and the seconds, against each
 * other.
 */
#include "base/build_info.h"

#include <ctime>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

TEST(BuildInfoTest, BuildTimeIsInThePastAndCountsTheSameSeconds) {
  const std::string text = build_info::BuildTime();
  ASSERT_THAT(text,
              testing::MatchesRegex("Built on [A-Z][a-z]{2} [ 0-9]{2} [0-9]{4} "
                                    "[0-9]{2}:[0-9]{2}:[0-9]{2} \\([0-9]+\\)"));
  // Starts behind the parenthesis, which the assertion above guarantees; atoll stops at the
  // closing one.
  const time_t seconds = atoll(text.c_str() + text.find('(') + 1);
  EXPECT_LE(seconds, time(nullptr));
  char date[30];
  // %e pads a day below 10 with a space, as __DATE__ does.
  strftime(date, sizeof(date), "%b %e %Y %H:%M:%S", gmtime(&seconds));
  EXPECT_THAT(text, testing::HasSubstr(date));
}

}  // namespace
