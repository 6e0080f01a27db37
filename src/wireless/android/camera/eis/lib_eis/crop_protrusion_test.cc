/*
 * Tests the crop check with a real camera that rests or swings and a virtual camera turned by
 * known angles. At a focal length of 1000 px, an edge d pixels from the centre lies at atan(d /
 * 1000), so the yaw limits follow from the box margins. Still builds the checker for a phone at
 * rest; the last test gives each row a projection of its own.
 */
#include "wireless/android/camera/eis/lib_eis/crop_protrusion.h"

#include <cmath>
#include <vector>

#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Rectangle;

constexpr float kWidth = 1000;
constexpr float kHeight = 800;
constexpr float kFocalLength = 1000;

Quaternion Yaw(float radians) {
  Quaternion rotation;
  AxisAngleToQuaternion({0, 1, 0}, radians, &rotation);
  return rotation;
}

class CropProtrusionTest : public testing::Test {
 protected:
  CropProtrusion Still(int num_projections, float allowed_margin) {
    return CropProtrusion(
        {1000, 800},
        {Rectangle(kWidth, kHeight, 0), Rectangle(kWidth, kHeight, 0.1f),
         Rectangle(kWidth, kHeight, allowed_margin)},
        std::vector<HomographyTransform>(
            num_projections, MakeProjectionMatrix(Quaternion(), intrinsics_)));
  }

  const HomographyTransform intrinsics_ =
      MakeIntrinsicMatrix(kFocalLength, {1000, 800}, CameraInfo());
};

TEST_F(CropProtrusionTest, AStillCameraKeepsTheGapBetweenTheBoxes) {
  for (const int num_projections : {2, 12}) {
    // On the left the output begins at 100 px and the allowed box at 50 px. The gap is 50 / 1000 =
    // 0.05, negative because the output lies inside, whether there is one strip or eleven.
    EXPECT_NEAR(Still(num_projections, 0.05f)
                    .ComputeMaxProtrusion(
                        MakeProjectionMatrix(Quaternion(), intrinsics_)),
                -0.05f, 1e-4);
  }
}

TEST_F(CropProtrusionTest, FindsTheLeastWayBackToTheRealOrientation) {
  // The output's edge, 400 px from the centre, may shift by 100 px.
  const CropProtrusion protrusion = Still(12, 0);
  const auto safe = [&](float from, float to) {
    return protrusion.FindSafeSlerpFraction(Yaw(from), Yaw(to), intrinsics_,
                                            intrinsics_);
  };
  // The limit is about 0.083 rad. A yaw of 0.05 is inside already, while 0.25 is still outside at
  // the end of the way.
  EXPECT_EQ(safe(0.05f, 0), 0);
  EXPECT_EQ(safe(0.3f, 0.25f), 1.1f);
  // This is about 0.464 - 0.381 = 0.083, so the least fraction is near 1 - 0.083 / 0.2 = 0.58.
  const float limit = std::atan(0.5f) - std::atan(0.4f);
  const float fraction = safe(0.2f, 0);
  EXPECT_GE(fraction, 1 - limit / 0.2f - 0.02f);
  EXPECT_LE(fraction, 1 - limit / 0.2f + 0.15f);
  EXPECT_LE(protrusion.ComputeMaxProtrusion(
                MakeProjectionMatrix(Yaw(0.2f * (1 - fraction)), intrinsics_)),
            1e-3f);
}

TEST_F(CropProtrusionTest, KeepsAllStripsInside) {
  // The phone swings, so each row has another place.
  std::vector<HomographyTransform> rows;
  for (int row = 0; row < 12; ++row) {
    rows.push_back(
        MakeProjectionMatrix(Yaw(0.01f * (row - 5.5f)), intrinsics_));
  }
  const CropProtrusion protrusion(
      {1000, 800},
      {Rectangle(kWidth, kHeight, 0), Rectangle(kWidth, kHeight, 0.1f),
       Rectangle(kWidth, kHeight, 0)},
      rows);
  Quaternion tilt;
  AxisAngleToQuaternion({0, 0, 1}, -0.3f, &tilt);
  const Quaternion from = QuaternionMultiply(tilt, Yaw(0.2f));
  const float fraction = protrusion.FindSafeSlerpFraction(
      from, Quaternion(), intrinsics_, intrinsics_);
  // A result of 1.1 would mean that the search had failed. The check below has no tolerance, since
  // the search judges all strips at the fraction it returns.
  EXPECT_LT(fraction, 1);
  EXPECT_LE(protrusion.ComputeMaxProtrusion(MakeProjectionMatrix(
                Slerp(from, Quaternion(), fraction), intrinsics_)),
            0);
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
