/*
 * Checks the choice of the boundary and the resulting columns. All regions have the same rows, so
 * that only columns differ.
 */
#include "korvane/compiler/mapping/region_splitting.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using testing::ElementsAre;

constexpr ImageRegion Columns(int64_t left, int64_t right) {
  return {left, right, 0, 9};
}

TEST(ChooseSplitBoundaryTest, LeavesSomethingForTheLastColumn) {
  // An eighth of 100 is rounded to 16, and three columns of 112 leave 64 of the 400 pixels. In 300
  // pixels they would leave none, hence the 4 below.
  EXPECT_EQ(ChooseSplitBoundary(Columns(0, 399), {4, 100, 64}), 16);
  EXPECT_EQ(ChooseSplitBoundary(Columns(0, 299), {4, 100, 64}), 4);
  EXPECT_EQ(ChooseSplitBoundary(Columns(0, 4095), {4, 1024, 64}), 64);
}

TEST(VerticallySplitRegionTest, WidensWhatIsNarrowerThanAHalo) {
  EXPECT_THAT(VerticallySplitRegion(Columns(0, 99), {3, 40, 16}, false),
              ElementsAre(Columns(0, 47), Columns(48, 95), Columns(68, 99)));
  EXPECT_THAT(VerticallySplitRegion(Columns(0, 49), {2, 24, 4}, false),
              ElementsAre(Columns(0, 23), Columns(24, 47)));
}

TEST(VerticallySplitRegionTest, RepeatsTheEndBehindTheRegion) {
  // The third column is cut as 96-99 and copied to the fourth, then both are widened to 32 pixels.
  // Without copies the fourth would start at 144, behind the end at 99.
  EXPECT_THAT(VerticallySplitRegion(Columns(0, 99), {4, 40, 16}, true),
              ElementsAre(Columns(0, 47), Columns(48, 95), Columns(68, 99),
                          Columns(68, 99)));
  EXPECT_FALSE(
      VerticallySplitRegion(Columns(0, 99), {4, 40, 16}, false)[3].IsValid());
}

}  // namespace
}  // namespace korvane::mapping
