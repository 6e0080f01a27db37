/*
 * Checks TransformLandmarks with one region, upright and turned about its centre, in an image of
 * 640 by 480. Each case pairs a point in the network's input with the pixel where it must land.
 */
#include "wireless/android/camera/lib_face/face_region.h"

#include <cmath>
#include <string>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

constexpr float kQuarterTurn = M_PI / 2;

struct LandmarkCase {
  const char* name;
  float angle;
  common::Vector2_32f in_network;
  common::Vector2_32f in_image;  // In pixels.
};

class TransformLandmarksTest : public testing::TestWithParam<LandmarkCase> {};

TEST_P(TransformLandmarksTest, MapsWhatTheNetworkSawIntoTheImage) {
  const LandmarkCase& c = GetParam();
  std::vector<common::Vector3_32f> landmarks = {
      {c.in_network.x(), c.in_network.y(), 0.5f}};
  // The region is 192 wide and 96 high but the input is square, so 96 input rows cover 48 image
  // rows.
  TransformLandmarks({640, 480}, {192, 192}, {c.angle, 100, 292, 50, 146},
                     &landmarks);
  EXPECT_NEAR(landmarks[0].x() * 640, c.in_image.x(), 1e-3);
  EXPECT_NEAR(landmarks[0].y() * 480, c.in_image.y(), 1e-3);
  EXPECT_EQ(landmarks[0].z(), 0.5f);
}

// For the turned corner the sides become (0, 192) and (-96, 0), so the region begins at (196, 98)
// - (0, 96) + (48, 0) = (244, 2).
INSTANTIATE_TEST_SUITE_P(
    FaceRegion, TransformLandmarksTest,
    testing::Values(
        LandmarkCase{"Corner", 0, {0, 0}, {100, 50}},
        LandmarkCase{"Center", 0, {96, 96}, {196, 98}},
        LandmarkCase{"CenterOfTilted", 1, {96, 96}, {196, 98}},
        // The centre, half the height to the right, half the width up.
        LandmarkCase{"TurnedCorner", kQuarterTurn, {0, 0}, {244, 2}},
        LandmarkCase{"TurnedRight", kQuarterTurn, {192, 0}, {244, 194}}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
