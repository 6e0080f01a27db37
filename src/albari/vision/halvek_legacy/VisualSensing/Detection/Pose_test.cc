/*
 * Checks the pose conversions against known matrices, by round trips and by the errors they raise.
 * Most comparisons allow for rounding, but one demands equal bits, because stored poses are
 * compared that way. Matrices at the limits of the angles are written out by hand, since
 * vde_poseMat avoids them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr vde_EulerConvention kConventions[] = {vde_EULER_ZYX, vde_EULER_ZXY};

void expectNear(const ets_Float3DVec& aA, const ets_Float3DVec& bA) {
  EXPECT_NEAR(aA.x, bA.x, 1e-3);
  EXPECT_NEAR(aA.y, bA.y, 1e-3);
  EXPECT_NEAR(aA.z, bA.z, 1e-3);
}

TEST(PoseTest, TurnsAnglesIntoTheMatricesThatGraphsHold) {
  const ets_Float3DVec pose(10, 20, 30);
  const ets_Float3DMat zyx = vde_poseMat(pose, vde_EULER_ZYX);
  expectNear(zyx.row(0), {0.8138f, -0.4410f, -0.3785f});
  expectNear(vde_poseMat(pose, vde_EULER_ZXY).row(0),
             {0.7841f, -0.4924f, -0.3778f});
  // The same turn has other angles in the other convention, so angles mean little without the
  // convention they were made with.
  expectNear(vde_poseVec(zyx, vde_EULER_ZXY), {9.391f, 20.284f, 26.549f});
}

TEST(PoseTest, ComesBackFromTheMatrix) {
  for (const vde_EulerConvention convention : kConventions) {
    // Tilts and pans stay within 90 degrees and rolls within 180, where the way back finds the
    // same angles and not others for the same turn.
    for (const ets_Float3DVec& pose :
         {ets_Float3DVec(0, 0, 0), ets_Float3DVec(-70, 50, 170),
          ets_Float3DVec(80, -85, -100)}) {
      expectNear(vde_poseVec(vde_poseMat(pose, convention), convention), pose);
    }
  }
}

// Those who compare stored poses rely on the last bit.
TEST(PoseTest, RoundsOnlyTheDegrees) {
  for (int32 i = 1; i <= 20; ++i) {
    const float sine = static_cast<float>(i) / 20;
    // Not a true rotation, but the pan depends just on m[2][0] and m[2][2], here the sine and 1.
    const ets_Float3DMat panned(1, 0, 0, 0, 1, 0, sine, 0, 1);
    // With float arguments atan2 works in float, as in the tested code, and is widened afterwards.
    // A double atan2 could differ in the last bit.
    const double radians = std::atan2(sine, 1.0f);
    EXPECT_EQ(vde_poseVec(panned, vde_EULER_ZXY).y,
              static_cast<float>(radians * 180 / M_PI));
  }
}

TEST(PoseTest, GivesHalfTurnsForSingularMatrices) {
  // The z axis goes to -y or to x.
  const ets_Float3DMat tilted(1, 0, 0, 0, 0, 1, 0, -1, 0);
  // Both have 0 in m[2][2], and each has a single element of size 1 in its last row, at another
  // place. Together they reach the special cases of both conventions.
  const ets_Float3DMat panned(0, 0, -1, 0, 1, 0, 1, 0, 0);
  expectNear(vde_poseVec(tilted, vde_EULER_ZYX), {180, 0, 0});
  expectNear(vde_poseVec(panned, vde_EULER_ZYX), {0, 180, 0});
  expectNear(vde_poseVec(panned, vde_EULER_ZXY), {0, 180, 0});
  EXPECT_NEAR(vde_poseVec(tilted, vde_EULER_ZXY).x, 180, 1e-3);
}

TEST(PoseTest, CarriesAScale) {
  // The scale of 2 has to survive as the cube root of a determinant of 8.
  const ets_FloatVec rigid = floatVec({10, 20, 30, 2});
  for (const vde_EulerConvention convention : kConventions) {
    const ets_FloatVec back =
        vde_rigidVec(vde_rigidMat(rigid, convention), convention);
    ASSERT_EQ(back.size(), 4);
    for (int32 i = 0; i < 4; ++i) EXPECT_NEAR(back[i], rigid[i], 1e-4);
  }
  EXPECT_THAT(errorOf([] {
                vde_rigidMat(floatVec({1, 2, 3}), vde_EULER_ZYX);
              }),
              testing::EndsWith("rigidVecA.size() < 4"));
}

TEST(PoseTest, IsMirrored) {
  ets_Float3DMat mat = vde_poseMat({10, 20, 30}, vde_EULER_ZXY);
  vde_mirrorPose(mat, vde_EULER_ZXY);
  expectNear(vde_poseVec(mat, vde_EULER_ZXY), {10, -20, 30});
}

TEST(PoseTest, RefusesOtherConventions) {
  // The enum has a fixed underlying type, so 2 is a valid value to pass although it has no name.
  const auto other = static_cast<vde_EulerConvention>(2);
  // Has the four elements that vde_rigidMat needs, so the convention is what raises.
  const ets_FloatVec rigid = floatVec({1, 2, 3, 4});
  for (const auto& [function, error] :
       {std::pair("vde_poseMat(", errorOf([&] { vde_poseMat({}, other); })),
        std::pair("vde_poseVec(", errorOf([&] { vde_poseVec({}, other); })),
        std::pair("vde_rigidMat(",
                  errorOf([&] { vde_rigidMat(rigid, other); })),
        std::pair("vde_rigidVec(",
                  errorOf([&] { vde_rigidVec({}, other); }))}) {
    EXPECT_THAT(error, testing::HasSubstr(function));
    EXPECT_THAT(error, testing::EndsWith("unhandled convention '2'"));
  }
}

}  // namespace

FACE_NAMESPACE_END
