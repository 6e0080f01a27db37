/*
 * Checks the angle in degrees: a 4000 by 3000 picture has diagonal 5000, so 2 * atan(2500 / 2500)
 * gives 90.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/warping_utils.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

TEST(DiagonalFieldOfViewTest, OpensWithTheSize) {
  EXPECT_FLOAT_EQ(DiagonalFieldOfView(2500, {4000, 3000}), 90);
  EXPECT_FLOAT_EQ(DiagonalFieldOfView(2500, {0, 0}), 0);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
