/*
 * Checks the padded sizes of levels 0 to 4 along one axis.
 */
#include "wireless/android/camera/llv/lib_align/pyramid_size.h"

#include <cstdint>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using testing::ElementsAre;

std::vector<int32_t> LevelSizes(int32_t frame_size) {
  std::vector<int32_t> sizes;
  for (int32_t level = 0; level <= 4; ++level) {
    sizes.push_back(PyramidLevelSize(frame_size, level));
  }
  return sizes;
}

// For 1000, level 4 has 62.5 pixels, rounded up to 63 and padded to 64. A single pixel never
// shrinks to nothing, so it keeps one tile at every level.
TEST(PyramidSizeTest, LevelsHaveWholeTiles) {
  EXPECT_THAT(LevelSizes(1000), ElementsAre(1008, 512, 256, 128, 64));
  EXPECT_THAT(LevelSizes(1080), ElementsAre(1088, 544, 272, 144, 80));
  EXPECT_THAT(LevelSizes(1), ElementsAre(16, 16, 16, 16, 16));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
