/*
 * Tests ImageRegion on a frame of 10 x 8 pixels, mostly at its last column and row, where
 * inclusive bounds are easily off by one.
 */
#include "korvane/base/image_region.h"

#include <sstream>

#include "gtest/gtest.h"

namespace base {
namespace {

constexpr ImageRegion kFrame = {0, 9, 0, 7};

TEST(ImageRegionTest, HoldsItsLastColumnAndRow) {
  EXPECT_TRUE(kFrame.IsValid());
  EXPECT_EQ(kFrame.GetWidth(), 10);
  EXPECT_EQ(kFrame.RowRange(), (Range{0, 7}));
  EXPECT_TRUE(kFrame.DoesInclude({9, 9, 7, 7}));
  // Column 10 is the first one outside.
  EXPECT_FALSE(kFrame.DoesInclude({9, 10, 7, 7}));
  EXPECT_FALSE(ImageRegion().IsValid());
}

TEST(ImageRegionTest, IntersectionEmptiesOnlyAxesWithoutOverlap) {
  EXPECT_EQ(kFrame.Intersect({-2, 4, 6, 20}), (ImageRegion{0, 4, 6, 7}));
  // Column 10 directly follows the frame's last. The rows do overlap and keep their shared part.
  EXPECT_EQ(kFrame.Intersect({10, 12, 6, 20}), (ImageRegion{0, -1, 6, 7}));
}

TEST(ImageRegionTest, UnionFillsTheGap) {
  // Columns 10 to 19 belong to neither region.
  EXPECT_EQ(kFrame.Union({20, 21, -3, -1}), (ImageRegion{0, 21, -3, 7}));
}

TEST(ImageRegionTest, PrintsColumnsThenRows) {
  std::ostringstream text;
  text << kFrame;
  EXPECT_EQ(text.str(), "(0,9:0,7)");
}

TEST(ImageRegionDeathTest, RefusesReversedColumnsAndWidePositions) {
  EXPECT_DEATH(ImageRegion({5, 3, 0, 1}).ColumnRange(), "left <= right");
  // 2^31 is one more than 32 bits with a sign can hold.
  EXPECT_DEATH(ImageRegion({0, int64_t{1} << 31, 0, 1}).ColumnRange(),
               "2147483648");
}

}  // namespace
}  // namespace base
