/*
 * Checks the cost terms on plain doubles against numbers that can be worked out by hand. MakePose
 * packs a rotation and an offset in the order the terms read them, and Residual runs a term on
 * such a pose. One test goes through automatic differentiation instead, to look at the
 * derivatives. The protrusion is compared with what eis::CropProtrusion finds for the same cameras
 * and boxes, and a last test covers the row lookup of virtual poses.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/cost_terms.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"
#include "wireless/android/camera/eis/lib_eis/crop_protrusion.h"
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_pose.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::Pointwise;

constexpr int kWidth = 640;
constexpr int kHeight = 360;
constexpr double kFocalLength = 450;

using Pose = std::array<double, kNumPoseParameters>;

// The offset comes first and then w, x, y, z, as PoseRotation reads them. Eigen's own coeffs()
// puts w last, so it cannot be copied here as it is.
Pose MakePose(const Eigen::Quaterniond& rotation, double offset_x = 0,
              double offset_y = 0) {
  return {offset_x,     offset_y,     rotation.w(),
          rotation.x(), rotation.y(), rotation.z()};
}

// The direction of the vector is the axis and its length the angle in radians: Turn(0, 0.1, 0)
// turns by 0.1 about y.
Eigen::Quaterniond Turn(double x, double y, double z) {
  const Eigen::Vector3d axis(x, y, z);
  return Eigen::Quaterniond(
      Eigen::AngleAxisd(axis.norm(), axis.stableNormalized()));
}

const Eigen::Quaterniond kTurn = Turn(0.1, -0.2, 0.05);

Eigen::Matrix3d Intrinsics() {
  Eigen::Matrix3d k;
  // Dividing by 2.0 keeps the half pixel: 639 / 2.0 = 319.5, where whole numbers would give 319.
  k << kFocalLength, 0, (kWidth - 1) / 2.0,  //
      0, kFocalLength, (kHeight - 1) / 2.0,  //
      0, 0, 1;
  return k;
}

// The term writes through a bare pointer, so kNumResiduals must be at least the number of values
// it writes: 4 for rotations, 2 for offsets and landmarks, 1 for angles and protrusions.
template <int kNumResiduals, typename Error>
std::array<double, kNumResiduals> Residual(const Error& error,
                                           const Pose& pose) {
  std::array<double, kNumResiduals> residual;
  EXPECT_TRUE(error(pose.data(), residual.data()));
  return residual;
}

TEST(CostTermsTest, RotationsWantTheirTargetWithItsSign) {
  const RotationSmoothnessError follow = {kTurn};
  Pose pose = MakePose(kTurn);
  EXPECT_THAT(Residual<4>(follow, pose), Each(DoubleNear(0, 1e-12)));
  // Starts at 2 to leave the offset alone. The term normalizes the rotation, so tripling it
  // changes nothing.
  for (int i = 2; i < kNumPoseParameters; ++i) pose[i] *= 3;
  EXPECT_THAT(Residual<4>(follow, pose), Each(DoubleNear(0, 1e-12)));
  for (int i = 2; i < kNumPoseParameters; ++i) pose[i] *= -1;
  // Index 3 is w, because coeffs() runs x, y, z, w. The negated quaternion is the same rotation,
  // yet the residual is -w - w = -2w.
  EXPECT_NEAR(Residual<4>(follow, pose)[3], -2 * kTurn.w(), 1e-12);
}

TEST(CostTermsTest, RotationsAndOffsetsWantToGoOnAsBefore) {
  const Eigen::Quaterniond previous = Turn(0.3, 0, 0.1);
  const RotationC1SmoothnessError turning = {kTurn, previous.inverse()};
  // The term multiplies by the inverse of the previous rotation from the right: kTurn * previous *
  // previous^-1 = kTurn, which is the previous change.
  EXPECT_THAT(Residual<4>(turning, MakePose(kTurn * previous)),
              Each(DoubleNear(0, 1e-12)));
  // The order of turns matters.
  EXPECT_GT(std::abs(Residual<4>(turning, MakePose(previous * kTurn))[0]),
            1e-3);

  const Pose pose = MakePose(kTurn, 0.03, 0.05);
  // 0.03 - 0.02 = 0.01 and 0.05 - 0.01 = 0.04.
  EXPECT_THAT(Residual<2>(OffsetSmoothnessError{{0.02, 0.01}}, pose),
              ElementsAre(DoubleNear(0.01, 1e-12), DoubleNear(0.04, 1e-12)));
  // Going on evenly from 0.01 over 0.02 leads to 0.03, so x costs nothing: 0.03 + 0.01 - 2 * 0.02
  // = 0. For y it is 0.05 + 0.02 - 2 * 0.01 = 0.05.
  EXPECT_THAT(
      Residual<2>(OffsetC1SmoothnessError{{0.02, 0.01}, {0.01, 0.02}}, pose),
      ElementsAre(DoubleNear(0, 1e-12), DoubleNear(0.05, 1e-12)));
}

TEST(CostTermsTest, SmallAnglesCostLittle) {
  const SphericalAngleError error = {kTurn.inverse(), 0.08727, 100};
  // Exactly 0 needs the early return of the term; an acos just below 1 would leave a tiny angle.
  EXPECT_EQ(Residual<1>(error, MakePose(kTurn))[0], 0);
  // 0.1 / (1 + exp(-100 * (0.1 - 0.08727))) = 0.1 / 1.28. Below the threshold, an angle of 0.01
  // gives 0.01 / (1 + exp(7.727)), about 4.4e-6.
  EXPECT_NEAR(Residual<1>(error, MakePose(Turn(0, 0.1, 0) * kTurn))[0],
              0.078126, 1e-6);
  EXPECT_LT(Residual<1>(error, MakePose(Turn(0, 0.01, 0) * kTurn))[0], 1e-5);
}

// The solver starts there in every first frame.
TEST(CostTermsTest, NoAngleHasNoDerivative) {
  ceres::AutoDiffCostFunction<SphericalAngleError, 1, kNumPoseParameters> cost(
      new SphericalAngleError{kTurn.inverse(), 0.08727, 100});
  const Pose pose = MakePose(kTurn);
  const double* parameters = pose.data();
  double residual, derivatives[kNumPoseParameters];
  double* jacobian = derivatives;
  ASSERT_TRUE(cost.Evaluate(&parameters, &residual, &jacobian));
  EXPECT_EQ(residual, 0);
  // The derivative of acos is infinite at 1. The term returns a constant 0 there, whose
  // derivatives are 0 rather than infinite or NaN.
  EXPECT_THAT(derivatives, Each(0));
}

TEST(CostTermsTest, LandmarksWantToStayInTheSteadyPicture) {
  // A landmark in the middle of the right edge, seen by a camera that looks
  // along the z axis.
  const Eigen::Vector3d ray =
      Intrinsics().inverse() * Eigen::Vector3d(kWidth, kHeight / 2, 1);
  // The ray falls on pixel (640, 180), which is (1, 0.28125) in picture widths. The target's y is
  // 0.5 * 360 / 640 = 0.28125 as well, so only 1 - 0.9 = 0.1 remains.
  const FaceStablenessError error = {
      ray, {0.9, 0.5 * kHeight / kWidth}, Intrinsics(), kWidth};
  EXPECT_THAT(Residual<2>(error, MakePose(Eigen::Quaterniond::Identity())),
              ElementsAre(DoubleNear(0.1, 1e-12), DoubleNear(0, 1e-12)));
  // Offsets add directly to the place: 0.1 - 0.1 = 0 and 0 + 0.2 = 0.2. The vertical one counts in
  // widths too, not in heights.
  EXPECT_THAT(
      Residual<2>(error, MakePose(Eigen::Quaterniond::Identity(), -0.1, 0.2)),
      ElementsAre(DoubleNear(0, 1e-12), DoubleNear(0.2, 1e-12)));
}

TEST(CostTermsTest, HeadCentresWantToStayAndToFollowTheFace) {
  const double center[] = {0.5, 0.45};
  double residual[2];
  EXPECT_TRUE((HeadCenterSmoothnessError{{0.4, 0.5}})(center, residual));
  EXPECT_THAT(residual,
              ElementsAre(DoubleNear(0.1, 1e-12), DoubleNear(-0.05, 1e-12)));
  // The distances are 0.03 along x and 0.06 along y. The farther one counts: (0.06 / 0.03) ^ 2 =
  // 4.
  EXPECT_TRUE(
      (HeadCenterProtrusionError{{0.47, 0.51}, 0.03, 2})(center, residual));
  EXPECT_NEAR(residual[0], 4, 1e-9);
}

struct ProtrusionCase {
  const char* name;
  Eigen::Quaterniond top, bottom;  // The real camera, row by row.
  Pose virtual_pose;
};

// Describes the same two real cameras twice: as inverse matrices in double for
// PoseProtrusionError, and as forward projections in float for eis::CropProtrusion. Both lists run
// from top to bottom.
class ProtrusionTest : public testing::TestWithParam<ProtrusionCase> {
 protected:
  ProtrusionTest() {
    for (const Eigen::Quaterniond& q : {GetParam().top, GetParam().bottom}) {
      // The number of projections so far serves as the index, 0 and then 1, so this must come
      // before the push_back below.
      inverse_projections_[projections_.size()] =
          (Intrinsics() * q.toRotationMatrix()).inverse();
      const Eigen::Quaternionf f = q.cast<float>();
      projections_.push_back(
          eis::MakeProjectionMatrix({f.x(), f.y(), f.z(), f.w()}, intrinsics_));
    }
  }

  PoseProtrusionError::Boxes boxes_ = {{kWidth, kHeight, 0},
                                       {kWidth, kHeight, 0.075f},
                                       {kWidth, kHeight, 0.02f}};
  common::HomographyTransform intrinsics_ =
      eis::MakeIntrinsicMatrix(kFocalLength, {kWidth, kHeight}, {});
  std::array<Eigen::Matrix3d, 2> inverse_projections_;
  std::vector<common::HomographyTransform> projections_;
};

TEST_P(ProtrusionTest, IsThatOfTheFinalPicture) {
  const Pose& pose = GetParam().virtual_pose;
  const PoseProtrusionError error(boxes_, inverse_projections_, Intrinsics(),
                                  {kWidth, kHeight}, 0.2);
  const Eigen::Quaternionf q = PoseRotation(pose.data()).cast<float>();
  // Pixels are wanted here, and both components of the offset are in widths, so y is multiplied by
  // kWidth too.
  const VirtualPose virtual_pose = {
      {q.x(), q.y(), q.z(), q.w()},
      common::Vector<double, 2>{pose[0] * kWidth, pose[1] * kWidth}
          .Cast<float>()};
  const float expected =
      eis::CropProtrusion({kWidth, kHeight},
                          {boxes_.source, boxes_.output, boxes_.allowed},
                          projections_)
          .ComputeMaxProtrusion(
              MakeVirtualProjection(virtual_pose, intrinsics_));
  // The expected value is computed in float, hence the wide tolerance. Dividing by the scale of
  // 0.2 turns an error of 1e-4 into 5e-4, so the residual below gets 1e-3.
  EXPECT_NEAR(error.ComputeProtrusion(pose.data()), expected, 1e-4);
  EXPECT_NEAR(Residual<1>(error, pose)[0], std::max(expected, 0.0f) / 0.2,
              1e-3);
}

// In the first case the virtual camera equals the real one, so the steady picture and the source
// coincide. The last one has different rotations at the top and the bottom, and an offset.
INSTANTIATE_TEST_SUITE_P(
    CostTerms, ProtrusionTest,
    testing::Values(
        ProtrusionCase{"Inside", kTurn, kTurn, MakePose(kTurn)},
        ProtrusionCase{"Outside", kTurn, kTurn,
                       MakePose(Turn(0.1, 0.2, 0.1) * kTurn)},
        ProtrusionCase{"RollingShutter", Turn(0, 0.1, 0.05), Turn(0.1, 0.12, 0),
                       MakePose(Turn(0.05, 0.11, 0.02), 0.05, -0.03)}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(VirtualPoseTest, RowsReachDownToTheNext) {
  const std::vector<float> heights = {-1, 0, 0.1f, 0.25f, 0.26f, 0.99f, 1, 2};
  std::vector<int> rows;
  for (const float y : heights) rows.push_back(FindRowAbove(y, 5));
  // A height of exactly 0.25 still belongs to row 0, and 0.26 to row 1. Heights outside 0 to 1 get
  // the first or the last row, and 1 itself gets the last.
  EXPECT_THAT(rows, ElementsAre(0, 0, 0, 0, 1, 3, 4, 4));
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
