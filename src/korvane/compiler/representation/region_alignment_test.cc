/*
 * Checks that starts move back and ends move out to the grid, with regions given as left, right,
 * top, bottom.
 */
#include "korvane/compiler/representation/region_alignment.h"

#include "gtest/gtest.h"

namespace korvane {
namespace {

using base::ImageRegion;

TEST(RegionAlignmentTest, StartsMoveBack) {
  const RegionAlignment alignment = {4, 2, 1, 0};
  const ImageRegion region = {6, 20, 3, 9};
  EXPECT_FALSE(IsRegionAligned(alignment, region));
  const ImageRegion aligned = AlignRegionStart(alignment, region);
  EXPECT_EQ(aligned, (ImageRegion{5, 20, 2, 9}));
  EXPECT_TRUE(IsRegionAligned(alignment, aligned));
  // Rounding goes down below zero as well: -3 is the nearest column before -1 that is 1 more than
  // a multiple of 4.
  EXPECT_EQ(AlignRegionStart(alignment, {-1, 0, -1, 0}),
            (ImageRegion{-3, 0, -2, 0}));
}

TEST(RegionAlignmentTest, SizesGrow) {
  EXPECT_EQ(AlignRegionSize(8, 1, {5, 14, 0, 6}), (ImageRegion{5, 20, 0, 6}));
}

}  // namespace
}  // namespace korvane
