/*
 * Checks how ranges merge, overlap and contain each other, also where one is empty or reaches the
 * limits of int32_t.
 */
#include "korvane/base/range.h"

#include <cstdint>
#include <limits>

#include "gtest/gtest.h"

namespace base {
namespace {

Range UnionOf(Range a, const Range& b) {
  a.Union(b);
  return a;
}

TEST(RangeTest, UnionCoversBoth) {
  EXPECT_EQ(UnionOf({3, 5}, {8, 9}), (Range{3, 9}));
  EXPECT_EQ(UnionOf({8, 9}, {3, 5}), (Range{3, 9}));
  EXPECT_EQ(UnionOf({3, 5}, {}), (Range{3, 5}));
  EXPECT_EQ(UnionOf({}, {-7, -6}), (Range{-7, -6}));
}

TEST(RangeTest, EmptyRangesOverlapNothing) {
  EXPECT_TRUE((Range{0, 4}.Overlaps({4, 9})));
  EXPECT_FALSE((Range{0, 4}.Overlaps({5, 9})));
  // {3, 2} is empty, although a plain comparison of the ends would report an overlap with {0, 9}.
  EXPECT_FALSE((Range{3, 2}.Overlaps({0, 9})));
  EXPECT_FALSE((Range{0, 9}.Overlaps({3, 2})));
}

TEST(RangeTest, ContainsWhatLiesInside) {
  EXPECT_TRUE((Range{0, 9}.Contains({0, 9})));
  EXPECT_TRUE((Range{0, 9}.Contains({3, 2})));
  EXPECT_FALSE((Range{0, 9}.Contains({5, 10})));
  // An empty range does not even contain an empty one.
  EXPECT_FALSE((Range{}.Contains(Range{})));
}

TEST(RangeTest, LengthOfAllIntegersDoesNotOverflow) {
  const Range all = {std::numeric_limits<int32_t>::min(),
                     std::numeric_limits<int32_t>::max()};
  EXPECT_EQ(all.GetLength(), int64_t{1} << 32);
}

TEST(RangeDeathTest, RefusesReversedRanges) {
  // The length of {5, 3} is 3 - 5 + 1 = -1, and Union asks for it through IsEmpty.
  EXPECT_DEATH(UnionOf({5, 3}, {0, 1}), "length >= 0");
}

}  // namespace
}  // namespace base
