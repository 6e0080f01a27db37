/*
 * Checks the head pose estimator against landmarks made from a known pose. Project places a small
 * model of the face in a 640 by 480 image, the tests hand its points to
 * InitializeHeadScaleAndTranslation or EstimateHeadPose, and ExpectNear compares the result with
 * the pose they began with. Other tests spoil or remove landmarks and look for the right error, or
 * convert between rotation vectors and angles in degrees.
 */
#include "wireless/android/camera/lib_face/head_pose.h"

#include "Eigen/Geometry"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

constexpr int kWidth = 640;
constexpr int kHeight = 480;

HeadPoseOptions LandmarksOnly() {
  HeadPoseOptions options;
  options.rotation_smoothness_weight = 0;
  options.max_num_iterations = 50;
  options.image_width = kWidth;
  options.image_height = kHeight;
  return options;
}

// Where the corners of the eyes, the nose and the corners of the mouth appear.
LandmarksById Project(const HeadPose& pose) {
  const std::map<int32_t, Eigen::Vector3f> model = {
      {223, {-1.39f, -0.94f, 0.01f}}, {221, {-0.60f, -0.92f, -0.15f}},
      {227, {0.60f, -0.92f, -0.15f}}, {225, {1.39f, -0.94f, 0.01f}},
      {9, {0, 0.18f, -1.26f}},        {43, {0.57f, 0.35f, -0.36f}},
      {44, {-0.57f, 0.35f, -0.36f}}};
  const Eigen::Vector3f center(0, -0.36487806f, 2.5197561f);
  const Eigen::Vector3f omega(pose.rotation.values);
  const float angle = omega.norm();
  // The angle is negated, so the model turns by the inverse of the pose's rotation. A zero
  // rotation has no axis, and dividing by its length would give NaN, hence the separate case.
  const Eigen::Matrix3f rotation =
      angle == 0 ? Eigen::Matrix3f::Identity()
                 : Eigen::AngleAxisf(-angle, omega / angle).matrix();
  LandmarksById landmarks;
  for (const auto& [id, point] : model) {
    // Depth is dropped after the turn, so distance does not change the size. For landmark 9 with
    // no rotation, scale 50 and centre (300, 200), y is (0.18 + 0.365) * 50 + 200 = 227.2 pixels,
    // or 0.473 of the height.
    const Eigen::Vector3f p = rotation * (point - center) * pose.scale;
    landmarks[id] = {(p.x() + pose.center.x()) / kWidth,
                     (p.y() + pose.center.y()) / kHeight, 1};
  }
  return landmarks;
}

void ExpectNear(const HeadPose& a, const HeadPose& b) {
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(a.rotation[i], b.rotation[i], 1e-3f);
  }
  EXPECT_NEAR(a.center.x(), b.center.x(), 0.1f);
  EXPECT_NEAR(a.center.y(), b.center.y(), 0.1f);
  EXPECT_NEAR(a.scale, b.scale, 0.05f);
}

TEST(HeadPoseTest, FindsScaleAndPlaceOfAKnownRotation) {
  for (const common::Vector3_32f& rotation :
       {common::Vector3_32f{}, {0.2f, -0.1f, 0.3f}}) {
    const HeadPose truth = {rotation, {300, 200}, 50};
    // The rotation is given here, while centre and scale start at zero and are to be found.
    HeadPose pose = {rotation, {}, 0};
    ASSERT_TRUE(InitializeHeadScaleAndTranslation(Project(truth), kWidth,
                                                  kHeight, &pose)
                    .ok());
    ExpectNear(pose, truth);
  }
}

TEST(HeadPoseTest, FindsTheWholePose) {
  const HeadPose truth = {{0.2f, -0.1f, 0.3f}, {300, 200}, 50};
  const LandmarksById landmarks = Project(truth);
  HeadPose start;
  ASSERT_TRUE(
      InitializeHeadScaleAndTranslation(landmarks, kWidth, kHeight, &start)
          .ok());
  const util::StatusOr<HeadPose> pose =
      EstimateHeadPose(landmarks, start, start, LandmarksOnly());
  ASSERT_TRUE(pose.ok());
  ExpectNear(*pose, truth);
}

TEST(HeadPoseTest, StaysNearTheLastPose) {
  const HeadPose truth = {{0, 0, 0.3f}, {300, 200}, 50};
  const HeadPose last = {{}, {290, 200}, 50};
  HeadPoseOptions options = LandmarksOnly();
  // Weights this large outdo the landmarks: x stays at 290 although both the landmarks and the
  // start pose say 300.
  options.rotation_smoothness_weight = 1e9f;
  options.translation_smoothness_weight = 1e9f;
  const HeadPose pose = *EstimateHeadPose(Project(truth), last, truth, options);
  EXPECT_NEAR(pose.rotation.z(), 0, 1e-2f);
  EXPECT_NEAR(pose.center.x(), 290, 0.1f);
}

TEST(HeadPoseTest, NeedsVisibleKnownLandmarks) {
  const HeadPose truth = {{}, {300, 200}, 50};
  LandmarksById landmarks = Project(truth);
  landmarks[9].z() = 0;
  // Values unlike the truth, to show that a failure leaves the pose as it was.
  HeadPose pose = {{}, {1, 2}, 3};
  const util::Status status =
      InitializeHeadScaleAndTranslation(landmarks, kWidth, kHeight, &pose);
  EXPECT_EQ(status.CanonicalCode(), util::error::ABORTED);
  EXPECT_EQ(pose.center.x(), 1);
  EXPECT_EQ(pose.scale, 3);

  landmarks[9] = {std::nanf(""), 0.5f, 1};
  EXPECT_FALSE(
      InitializeHeadScaleAndTranslation(landmarks, kWidth, kHeight, &pose)
          .ok());

  landmarks = Project(truth);
  while (landmarks.size() > 2) landmarks.erase(landmarks.begin());
  // Two landmarks of the model are left, and an unknown id does not count as a third.
  landmarks[1000] = {0.5f, 0.5f, 1};
  EXPECT_EQ(EstimateHeadPose(landmarks, truth, truth, LandmarksOnly())
                .status()
                .CanonicalCode(),
            util::error::ABORTED);

  landmarks = Project(truth);
  // Finite as a float, but times the width of 640 it exceeds the largest float, about 3.4e38.
  landmarks[9].x() = 3e38f;
  EXPECT_EQ(EstimateHeadPose(landmarks, truth, truth, LandmarksOnly())
                .status()
                .CanonicalCode(),
            util::error::ABORTED);

  HeadPoseOptions options = LandmarksOnly();
  // With the rotation weight zero as well, nothing determines the rotation. That is an error of
  // the options, so the code differs from that for bad landmarks.
  options.landmark_weight = 0;
  EXPECT_EQ(EstimateHeadPose(Project(truth), truth, truth, options)
                .status()
                .CanonicalCode(),
            util::error::FAILED_PRECONDITION);
}

TEST(LandmarksByIdTest, HoldOnlyWhatWasFound) {
  const common::Vector3_32f eye = {0.4f, 0.3f, 1};
  // Id 1 has zero visibility and id 9 lies past the end of the two landmarks, so both are left
  // out.
  EXPECT_THAT(MakeLandmarksById({0, 1, 9}, {eye, {}}),
              testing::ElementsAre(testing::Pair(0, eye)));
}

TEST(HeadPoseTest, GivesAnglesInDegrees) {
  const common::Vector3_32f angles =
      HeadPoseToAngles({{0.2f, -0.1f, 0.3f}, {}, 1});
  EXPECT_NEAR(angles[0], 12.162f, 1e-3f);
  EXPECT_NEAR(angles[1], -3.901f, 1e-3f);
  EXPECT_NEAR(angles[2], -17.676f, 1e-3f);
  // A turn about z changes its sign: 0.1 radians are 5.73 degrees and come out as -5.73.
  EXPECT_NEAR(HeadPoseToAngles({{0, 0, 0.1f}, {}, 1})[2], -5.73f, 1e-2f);

  const common::Vector3_32f rotation = AnglesToHeadRotation(angles);
  EXPECT_NEAR(rotation.x(), 0.2f, 1e-5f);
  EXPECT_NEAR(rotation.y(), -0.1f, 1e-5f);
  EXPECT_NEAR(rotation.z(), 0.3f, 1e-5f);
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
