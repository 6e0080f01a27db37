#include "wireless/android/camera/quillrun/lib_warping_node/warping_utils.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

TEST(DiagonalFieldOfViewTest, OpensWithTheRegion) {
  EXPECT_FLOAT_EQ(DiagonalFieldOfView(2500, {0, 0, 4000, 3000}), 90);
  EXPECT_FLOAT_EQ(DiagonalFieldOfView(2500, {10, 20, 10, 20}), 0);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
