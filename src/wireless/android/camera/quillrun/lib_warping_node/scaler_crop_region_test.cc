/*
 * Checks the region left by stabilisation against numbers worked out by hand. The parameterised
 * cases combine margins, frame shapes and homographies; separate tests cover the largest array and
 * the inputs for which the region must not change. All of them pass sizes and a row-major
 * homography to StabilizeCropRegion and compare the four numbers it leaves in the region.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/scaler_crop_region.h"

#include <limits>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::Vector2_32i;
using testing::ElementsAre;
using testing::ElementsAreArray;

const std::vector<float> kIdentity = {1, 0, 0, 0, 1, 0, 0, 0, 1};

// One call and its outcome. The refusal test leaves `expected` empty and compares with the input
// instead.
struct RegionCase {
  const char* name;
  Vector2_32i array, frame;
  std::vector<float> compensation;
  Vector2_32i crop;
  std::vector<int> expected;
};

class StabilizeCropRegionTest : public testing::TestWithParam<RegionCase> {};

TEST_P(StabilizeCropRegionTest, ShowsWhatStabilisationLeaves) {
  const RegionCase& c = GetParam();
  // The position 7, 7 is arbitrary and must not influence the result, as regions count as centred.
  int32_t region[4] = {7, 7, c.crop.x(), c.crop.y()};
  StabilizeCropRegion(c.array, c.frame, 0.075f, c.compensation, &region);
  EXPECT_THAT(region, ElementsAreArray(c.expected));
}

// A margin of 0.075 on both sides leaves 0.85 of the size: 4000 becomes 3400, starting at 300. In
// the enlarged case 2000 * 0.85 / 2 = 850 remains, centred at 2000 and so starting at 1575. The
// picture moved right by 2000 pixels shows -1700 to 1700, of which 0 to 1700 lies in the array.
INSTANTIATE_TEST_SUITE_P(
    , StabilizeCropRegionTest,
    testing::Values(RegionCase{"TakesTheMargin",
                               {4000, 3000},
                               {4000, 3000},
                               kIdentity,
                               {4000, 3000},
                               {300, 225, 3400, 2550}},
                    RegionCase{"WideFrame",
                               {4000, 3000},
                               {1920, 1080},
                               kIdentity,
                               {4000, 2250},
                               {300, 543, 3400, 1913}},
                    // Half the width, which is 2 in normalised coordinates.
                    RegionCase{"PictureMovedRight",
                               {4000, 3000},
                               {4000, 3000},
                               {1, 0, 1, 0, 1, 0, 0, 0, 1},
                               {4000, 3000},
                               {0, 225, 1700, 2550}},
                    RegionCase{"ZoomedPictureEnlarged",
                               {4000, 3000},
                               {4000, 3000},
                               {2, 0, 0, 0, 2, 0, 0, 0, 1},
                               {2000, 1500},
                               {1575, 1181, 850, 637}},
                    RegionCase{"PictureMovedAway",
                               {4000, 3000},
                               {4000, 3000},
                               {1, 0, 2, 0, 1, 0, 0, 0, 1},
                               {4000, 3000},
                               {0, 225, 0, 2550}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(StabilizeCropRegionLimitTest, LiesInTheLargestArray) {
  constexpr int32_t kMax = std::numeric_limits<int32_t>::max();
  int32_t region[4] = {0, 0, kMax, kMax};
  StabilizeCropRegion({kMax, kMax}, {640, 640}, 0, kIdentity, &region);
  // As a float, 2147483647 rounds up to 2147483648, which no int32_t holds. The result stops at
  // 2147483520, the next smaller float.
  EXPECT_THAT(region, ElementsAre(0, 0, 2147483520, 2147483520));
}

TEST(StabilizeCropRegionRefusalTest, LeavesTheRegionAlone) {
  const Vector2_32i size = {4000, 3000};
  const std::vector<float> singular(9, 0);
  std::vector<float> endless = kIdentity;
  endless[2] = std::numeric_limits<float>::infinity();
  // The first three lack a size, the fourth has too few values for a homography, and the last two
  // have no finite way back.
  const RegionCase cases[] = {
      {"NoArray", {0, 3000}, size, kIdentity, size, {}},
      {"NoFrame", size, {0, 0}, kIdentity, size, {}},
      {"NoRegion", size, size, kIdentity, {4000, 0}, {}},
      {"NoTransform", size, size, {}, size, {}},
      {"Singular", size, size, singular, size, {}},
      {"Endless", size, size, endless, size, {}}};
  for (const RegionCase& c : cases) {
    int32_t region[4] = {7, 7, c.crop.x(), c.crop.y()};
    StabilizeCropRegion(c.array, c.frame, 0.075f, c.compensation, &region);
    // The starting position 7, 7 would be lost if the region were written at all, even with an
    // unchanged size.
    EXPECT_THAT(region, ElementsAre(7, 7, c.crop.x(), c.crop.y())) << c.name;
  }
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
