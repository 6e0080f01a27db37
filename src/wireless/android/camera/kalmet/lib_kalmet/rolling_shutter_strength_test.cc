#include "wireless/android/camera/kalmet/lib_kalmet/rolling_shutter_strength.h"

#include <cmath>

#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using eis::Quaternion;

constexpr int kWidth = 640;
constexpr int kHeight = 360;

// Eyes above the nose, in the upper half of the picture.
const lib_face::LandmarksById kUprightFace = {
    {0, {0.45f, 0.3f, 1}}, {1, {0.55f, 0.3f, 1}}, {9, {0.5f, 0.5f, 1}}};
// The same, turned by a quarter.
const lib_face::LandmarksById kTiltedFace = {
    {0, {0.4f, 0.4f, 1}}, {1, {0.4f, 0.6f, 1}}, {9, {0.5f, 0.5f, 1}}};

class RollingShutterStrengthTest : public testing::Test {
 protected:
  // The strength after a frame in which the camera turns about an axis, by an
  // angle from the first row to the last.
  float Turn(const common::Vector3_32f& axis, float angle,
             const lib_face::LandmarksById& landmarks,
             float gyro_rotating_probability, float stabilization_ratio) {
    rows_.resize(5);
    for (int row = 0; row < 5; ++row) {
      eis::AxisAngleToQuaternion(
          axis, angle * (static_cast<float>(row) / 4 - 0.5f), &rows_[row]);
    }
    strength_.Apply(
        {{kWidth, kHeight},
         intrinsics_,
         Quaternion(),
         landmarks,
         gyro_rotating_probability,
         {stabilization_ratio, stabilization_ratio, stabilization_ratio}},
        &rows_);
    return strength_.strength();
  }

  common::HomographyTransform intrinsics_ =
      eis::MakeIntrinsicMatrix(450, {kWidth, kHeight}, {});
  RollingShutterStrength strength_{{}};
  std::vector<Quaternion> rows_;
};

constexpr common::Vector3_32f kX = {1, 0, 0};
constexpr common::Vector3_32f kY = {0, 1, 0};

TEST_F(RollingShutterStrengthTest, WithoutAFaceEachRowKeepsItsRotation) {
  EXPECT_EQ(Turn(kY, 0.1f, {}, 1, 1), 0);
  EXPECT_NEAR(rows_[0].y, std::sin(-0.025f), 1e-6f);
}

TEST_F(RollingShutterStrengthTest, SteadyPansKeepTheFaceAsItIs) {
  EXPECT_EQ(Turn(kY, 0.1f, kUprightFace, 1, 0), 1);
  EXPECT_NEAR(rows_[0].y, 0, 1e-6f);
  EXPECT_NEAR(rows_[4].y, 0, 1e-6f);
}

TEST_F(RollingShutterStrengthTest, OnlyTurnsAlongTheFaceCount) {
  // The rows turn by 0.05 at most, the threshold is 0.01.
  EXPECT_NEAR(Turn(kY, 0.1f, kUprightFace, 0.1f, 1), 1, 1e-3f);
  EXPECT_NEAR(Turn(kX, 0.1f, kTiltedFace, 0.1f, 1), 1, 1e-3f);
}

TEST_F(RollingShutterStrengthTest, FallsSlowlyAndToZeroInTheEnd) {
  EXPECT_EQ(Turn(kY, 0.1f, kUprightFace, 1, 0), 1);
  // Half of the last strength stays while the face is upright.
  EXPECT_NEAR(Turn(kY, 0, kUprightFace, 0, 0), 0.5f, 1e-3f);
  EXPECT_NEAR(Turn(kY, 0, kUprightFace, 0, 0), 0.25f, 1e-3f);
  for (int frame = 0; frame < 10; ++frame) Turn(kY, 0, kUprightFace, 0, 0);
  EXPECT_EQ(strength_.strength(), 0);
}

TEST_F(RollingShutterStrengthTest, HardlyChangesWhenAFaceIsLostForAMoment) {
  EXPECT_EQ(Turn(kY, 0.1f, kUprightFace, 1, 0), 1);
  EXPECT_NEAR(Turn(kY, 0.1f, {}, 1, 0), 0.95f, 1e-3f);
  EXPECT_EQ(Turn(kY, 0.1f, kUprightFace, 1, 0), 1);
  for (int frame = 0; frame < 110; ++frame) Turn(kY, 0.1f, {}, 1, 0);
  EXPECT_EQ(strength_.strength(), 0);
}

TEST_F(RollingShutterStrengthTest, CorrectsWhatHardlyChangesTheFace) {
  // A small face is exposed as if at once.
  EXPECT_EQ(Turn(kY, 0.1f, kUprightFace, 0, 1), 0);
  // Eyes and nose of a large one move apart. The strength rises halfway.
  const lib_face::LandmarksById large_face = {
      {0, {0.3f, 0.1f, 1}}, {1, {0.7f, 0.1f, 1}}, {9, {0.5f, 0.9f, 1}}};
  EXPECT_NEAR(Turn(kY, 0.1f, large_face, 0, 1), 0.5f, 1e-3f);
  EXPECT_NEAR(Turn(kY, 0.1f, large_face, 0, 1), 0.75f, 1e-3f);
}

TEST_F(RollingShutterStrengthTest, MeasuresTheWidthAtTheCornersOfTheEyes) {
  lib_face::LandmarksById face = {
      {0, {0.4f, 0.45f, 1}}, {1, {0.4f, 0.49f, 1}}, {9, {0.6f, 0.47f, 1}}};
  EXPECT_EQ(Turn(kX, 0.1f, face, 0, 1), 0);
  face[223] = {0.4f, 0.1f, 1};
  face[225] = {0.4f, 0.9f, 1};
  EXPECT_NEAR(Turn(kX, 0.1f, face, 0, 1), 0.5f, 1e-3f);
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
