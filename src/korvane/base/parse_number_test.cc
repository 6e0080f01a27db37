/*
 * Checks parsing at the edges of the integer types, the splitting of names, and that a bad text
 * ends the process in StringToInt32.
 */
#include "korvane/base/parse_number.h"

#include <limits>
#include <string_view>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace base {
namespace {

using testing::Optional;
using testing::Pair;

TEST(ParseNumberTest, TakesOnlyWholeNumbersThatFit) {
  EXPECT_THAT(ParseInteger<int32_t>(" -2147483648 ", 10),
              Optional(-2147483648));
  EXPECT_THAT(ParseInteger<int32_t>("7f", 16), Optional(127));
  EXPECT_THAT(ParseInteger<int32_t>("0x10", 0), Optional(16));
  EXPECT_THAT(ParseInteger<uint32_t>("4294967295", 10), Optional(4294967295));
  EXPECT_THAT(ParseInteger<int64_t>("-8000000000000000", 16),
              Optional(std::numeric_limits<int64_t>::min()));
  // 2147483648 is one too large for int32_t and fails only at the narrowing; the long row of nines
  // already overflows strtoll.
  for (const char* text : {"", " ", "-", "1 2", "12px", "7f", "2147483648",
                           "99999999999999999999"}) {
    EXPECT_FALSE(ParseInteger<int32_t>(text, 10).has_value()) << text;
  }
  EXPECT_FALSE(ParseInteger<uint32_t>("-1", 10).has_value());
  // The escape ends after three octal digits, so the text is '1', a zero byte and '2'. The length
  // is given because the view would otherwise end at the zero.
  EXPECT_FALSE(ParseInteger<int32_t>(std::string_view("1\0002", 3), 10));
}

TEST(ParseNumberTest, SplitsLettersFromDigits) {
  EXPECT_THAT(SplitNameAndIndex("stp12"), Optional(Pair("stp", 12)));
  EXPECT_THAT(SplitNameAndIndex("stp"), Optional(Pair("stp", 0)));
  // The last one has the right form, but its index does not fit into uint32_t.
  for (const char* text : {"s_1", "stp1x", "stp 1", "stp99999999999"}) {
    EXPECT_FALSE(SplitNameAndIndex(text).has_value()) << text;
  }
}

TEST(ParseNumberDeathTest, OwnTextsMustBeNumbers) {
  EXPECT_EQ(StringToInt32("12", 10), 12);
  EXPECT_DEATH(StringToInt32("1x", 10), "input:'1x' base:10");
}

}  // namespace
}  // namespace base
