/*
 * Checks how the centre of a face moves between calls: slowly behind a known face, at once to
 * where the last virtual pose shows a new one. The cameras stand still, so each expected place
 * follows from the face's position and the pose's offset alone.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/head_center.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector2_32f;

constexpr int kWidth = 640;
constexpr int kHeight = 360;

class HeadCenterTest : public testing::Test {
 protected:
  HeadCenterTest() {
    cameras_.frame_size = {kWidth, kHeight};
    // The rows and the virtual camera share these intrinsics, so a default pose maps a landmark
    // onto itself.
    cameras_.virtual_intrinsics =
        eis::MakeIntrinsicMatrix(450, cameras_.frame_size, {});
    cameras_.row_projections.assign(
        2, eis::MakeProjectionMatrix({}, cameras_.virtual_intrinsics));
  }

  // As a fraction of the frame.
  Vector2_32f Update(float face_x, bool same_face,
                     const std::optional<VirtualPose>& last_pose) {
    // The two landmarks lie evenly around (face_x, 0.5), which is therefore their mean.
    return center_.Update({{face_x - 0.1f, 0.4f, 1}, {face_x + 0.1f, 0.6f, 1}},
                          same_face, last_pose, cameras_) /
           Vector2_32f{kWidth, kHeight};
  }

  FrameCameras cameras_;
  HeadCenter center_{{}, {kWidth, kHeight}};
};

TEST_F(HeadCenterTest, FollowsSlowlyButStaysWithinTheMargin) {
  EXPECT_FLOAT_EQ(Update(0.5f, false, std::nullopt).x(), 0.5f);
  const Vector2_32f near = Update(0.55f, true, VirtualPose());
  EXPECT_NEAR(near.x(), 0.5173f, 1e-3f);
  EXPECT_NEAR(near.y(), 0.5f, 1e-3f);
}

// The solver would refuse to begin where the last frame ended.
TEST_F(HeadCenterTest, FollowsFacesThatJump) {
  Update(0.5f, false, std::nullopt);
  EXPECT_NEAR(Update(0.6f, true, VirtualPose()).x(), 0.5526f, 1e-3f);
}

TEST_F(HeadCenterTest, FindsTheFaceAgainAfterAnImpossibleLens) {
  const FrameCameras good = cameras_;
  // The first face is projected, and this lens makes its centre not finite. Follow must then drop
  // that centre and take the face's own place, or each later centre would be broken too.
  cameras_.row_projections.assign(
      2, eis::MakeProjectionMatrix(
             {}, eis::MakeIntrinsicMatrix(0, cameras_.frame_size, {})));
  Update(0.5f, false, VirtualPose());
  cameras_ = good;
  EXPECT_FLOAT_EQ(Update(0.5f, true, VirtualPose()).x(), 0.5f);
}

TEST_F(HeadCenterTest, NewFacesStayWhereTheOutputShowsThem) {
  // 64 of 640 pixels move the picture by 0.1, so a new face at 0.3 belongs at 0.4.
  const VirtualPose shifted = {{}, {64, 0}};
  EXPECT_FLOAT_EQ(Update(0.5f, false, std::nullopt).x(), 0.5f);
  EXPECT_NEAR(Update(0.3f, false, shifted).x(), 0.4f, 1e-4f);
  EXPECT_EQ(center_.Update({}, true, shifted, cameras_), Vector2_32f());
  // The call without landmarks came between, so the face counts as new despite same_face: 0.7
  // becomes 0.8.
  EXPECT_NEAR(Update(0.7f, true, shifted).x(), 0.8f, 1e-4f);
  const base::LogCapture log;
  EXPECT_EQ(ProjectLandmarkCenter({}, shifted, cameras_), Vector2_32f());
  EXPECT_THAT(log.Infos(),
              testing::ElementsAre(
                  "No landmark available for head center calculation."));
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
