/*
 * Tests the virtual camera one aim at a time: a test switches the weights off and sets those it is
 * about. MoveTo and JumpTo give camera_ a history, and Choose then solves for a single frame.
 * Rotations are about the y axis, so that one angle describes a pose. The expected limits of the
 * offset, 48 and 27 pixels, follow from the default crop margin, which NoWeights leaves alone.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_camera.h"

#include <cmath>

#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector2_32f;
using common::Vector3_32f;
using eis::Quaternion;

constexpr int kWidth = 640;
constexpr int kHeight = 360;

Quaternion Turn(float angle) {
  Quaternion rotation;
  eis::AxisAngleToQuaternion({0, 1, 0}, angle, &rotation);
  return rotation;
}

// Undoes Turn: y is the sine and w the cosine of half the angle. It holds for turns about the y
// axis alone.
float AngleOf(const Quaternion& rotation) {
  return 2 * std::atan2(rotation.y, rotation.w);
}

KalmetOptimizationOptions NoWeights() {
  KalmetOptimizationOptions options;
  options.set_pose_protrusion_weight(0);
  options.set_rotation_smoothness_weight(0);
  options.set_rotation_c1_smoothness_weight(0);
  options.set_rotation_following_weight(0);
  options.set_spherical_angle_weight(0);
  options.set_offset_smoothness_weight(0);
  options.set_offset_c1_smoothness_weight(0);
  options.set_face_stableness_weight(0);
  return options;
}

// GoogleTest makes a new fixture for each test, so camera_ starts without a pose and the
// smoothness terms stay out until a test calls MoveTo.
class VirtualCameraTest : public testing::Test {
 protected:
  // The real camera has turned by an angle.
  VirtualPose Choose(const VirtualPose& start, float real_angle,
                     const KalmetOptimizationOptions& options,
                     const std::vector<Vector3_32f>& landmarks = {},
                     const Vector2_32f& head_center = {},
                     double interval_ratio = 1) {
    FrameCameras cameras;
    cameras.frame_size = {kWidth, kHeight};
    cameras.virtual_intrinsics =
        eis::MakeIntrinsicMatrix(450, cameras.frame_size, {});
    // The same projection for each of the rows, as if the real camera stood still while the frame
    // was read out.
    cameras.row_projections.assign(
        12, eis::MakeProjectionMatrix(Turn(real_angle),
                                      cameras.virtual_intrinsics));
    // Frame refers to cameras and landmarks, which both outlive this call. The step size stays 1,
    // so the smoothness weights are used unscaled.
    return camera_.ChoosePose(
        start,
        {cameras, Turn(real_angle), landmarks, head_center, interval_ratio},
        options);
  }

  VirtualCamera camera_;
};

// The start lies within the bounds, so it comes back as it was but for rounding between pixels and
// frame widths.
TEST_F(VirtualCameraTest, StaysAtTheStartWithoutAims) {
  const VirtualPose pose = Choose({Turn(0.2f), {3, 4}}, 0.1f, NoWeights());
  EXPECT_NEAR(AngleOf(pose.rotation), 0.2f, 1e-5f);
  EXPECT_NEAR(pose.offset.x(), 3, 1e-3f);
  EXPECT_NEAR(pose.offset.y(), 4, 1e-3f);
}

// Without landmarks the offset is held, so it stays at 3 while the rotation goes to the real
// camera's.
TEST_F(VirtualCameraTest, FollowsTheRealCameraWithoutOtherAims) {
  KalmetOptimizationOptions options = NoWeights();
  options.set_rotation_following_weight(1);
  const VirtualPose pose = Choose({Turn(0.2f), {3, 4}}, 0.1f, options);
  EXPECT_NEAR(AngleOf(pose.rotation), 0.1f, 1e-3f);
  EXPECT_NEAR(pose.offset.x(), 3, 1e-3f);
}

TEST_F(VirtualCameraTest, GoesOnAsItMoved) {
  KalmetOptimizationOptions options = NoWeights();
  options.set_rotation_c1_smoothness_weight(1);
  options.set_offset_c1_smoothness_weight(1);
  camera_.MoveTo({Turn(0.1f), {1, 2}}, {});
  camera_.MoveTo({Turn(0.12f), {3, 5}}, {});
  // The face has no weight here, but without a landmark the offset would be held at (3, 5).
  const std::vector<Vector3_32f> face = {{0.5f, 0.5f, 1}};
  const VirtualPose pose = Choose({Turn(0.12f), {3, 5}}, 0, options, face);
  EXPECT_NEAR(AngleOf(pose.rotation), 0.14f, 1e-4f);
  EXPECT_NEAR(pose.offset.x(), 5, 0.01f);
  EXPECT_NEAR(pose.offset.y(), 8, 0.01f);
  // A lost frame leaves it twice the time.
  const VirtualPose late = Choose({Turn(0.12f), {3, 5}}, 0, options, {}, {}, 2);
  EXPECT_NEAR(AngleOf(late.rotation), 0.16f, 1e-4f);
}

TEST_F(VirtualCameraTest, IsCarriedAlongByTheRealCamera) {
  // Before any move, the whole real rotation counts as the turn.
  EXPECT_NEAR(AngleOf(camera_.CarryAlong(Turn(0.3f)).rotation), 0.3f, 1e-5f);
  // The real camera then turns from 0.2 to 0.25, which takes the virtual one from 0.1 to 0.15.
  camera_.MoveTo({Turn(0.1f), {3, 4}}, Turn(0.2f));
  const VirtualPose pose = camera_.CarryAlong(Turn(0.25f));
  EXPECT_NEAR(AngleOf(pose.rotation), 0.15f, 1e-5f);
  EXPECT_EQ(pose.offset.x(), 3);
  // Each turn counts once.
  camera_.JumpTo(pose, Turn(0.25f));
  // JumpTo stored 0.25 as the real angle, so only the 0.05 since then are added to 0.15.
  EXPECT_NEAR(AngleOf(camera_.CarryAlong(Turn(0.3f)).rotation), 0.2f, 1e-5f);
}

TEST_F(VirtualCameraTest, ShiftsThePictureToHoldTheFace) {
  KalmetOptimizationOptions options = NoWeights();
  options.set_face_stableness_weight(1);
  // Makes turning expensive, so that the face is moved by the offset and not by a rotation.
  options.set_rotation_following_weight(1000);
  // In the middle of the frame, it shall be 30 pixels to the right.
  const std::vector<Vector3_32f> landmarks = {{0.45f, 0.5f, 1},
                                              {0.55f, 0.5f, 1}};
  // The landmarks' middle is at 0.5 * 640 = 320 pixels and shall be at 350, which takes an offset
  // of 30.
  const VirtualPose pose =
      Choose({}, 0, options, landmarks, {kWidth / 2 + 30, kHeight / 2});
  EXPECT_NEAR(pose.offset.x(), 30, 1);
  EXPECT_NEAR(pose.offset.y(), 0, 1);
  // Not beyond the margin.
  const VirtualPose far =
      Choose({}, 0, options, landmarks, {kWidth / 2 + 90, kHeight / 2 - 90});
  // The wish of 90 pixels exceeds both bounds. 48 of 640 pixels is a share of 0.075, and the same
  // share of 360 is 27.
  EXPECT_NEAR(far.offset.x(), 48, 0.1f);
  EXPECT_NEAR(far.offset.y(), -27, 0.1f);
}

// The solver refuses to start there.
TEST_F(VirtualCameraTest, ComesBackFromOffsetsBeyondTheMargin) {
  // The start of 50 pixels is clamped to 48 and, without a face, held there. The rotation must
  // still be solved for.
  KalmetOptimizationOptions options = NoWeights();
  options.set_rotation_following_weight(1);
  const VirtualPose pose = Choose({Turn(0.2f), {50, 0}}, 0.1f, options);
  EXPECT_NEAR(AngleOf(pose.rotation), 0.1f, 1e-3f);
  EXPECT_NEAR(pose.offset.x(), 48, 0.01f);
}

TEST_F(VirtualCameraTest, TurnsBackBeforeTheBorderShows) {
  KalmetOptimizationOptions options = NoWeights();
  options.set_pose_protrusion_weight(1);
  // Pulls weakly towards the last angle of 0.3, so that the border term can win.
  options.set_rotation_smoothness_weight(1e-3f);
  camera_.MoveTo({Turn(0.3f), {}}, {});
  // The free margin is worth 0.08 radians, the largest offset 0.11.
  EXPECT_LT(AngleOf(Choose({Turn(0.3f), {}}, 0, options).rotation), 0.2f);
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
