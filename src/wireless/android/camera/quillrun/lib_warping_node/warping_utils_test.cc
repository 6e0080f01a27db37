#include "wireless/android/camera/quillrun/lib_warping_node/warping_utils.h"

#include <cmath>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

TEST(ForwardMeshScaleTest, GivesTheMarginThatTheScaleCutsAway) {
  EXPECT_EQ(ForwardMeshScale(1), 0);
  EXPECT_EQ(ForwardMeshScale(2), 0.25f);
  EXPECT_FLOAT_EQ(ForwardMeshScale(1 / 0.85f), 0.075f);
}

TEST(ForwardMeshScaleDeathTest, RefusesScalesThatTurnThePictureOver) {
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_DEATH(ForwardMeshScale(0), "Mesh scale should be positive.");
  EXPECT_DEATH(ForwardMeshScale(std::nanf("")), "forward_mesh_scale > 0.f");
}

TEST(DiagonalFieldOfViewTest, OpensWithTheRegion) {
  EXPECT_FLOAT_EQ(DiagonalFieldOfView(2500, {0, 0, 4000, 3000}), 90);
  EXPECT_FLOAT_EQ(DiagonalFieldOfView(2500, {10, 20, 10, 20}), 0);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
