/*
 * Checks the motion estimates on made-up tracks whose true motion is known. The helpers create
 * points, move them by a matrix in pixels and wrap each pair as a track; the tests feed these
 * through SetCorrespondences and compare the estimates and the record with the motion put in.
 * Wrong tracks, too few points, points on a line, strong shear and an absent focal length cover
 * the cases where an estimate must resist or refuse.
 */
#include "wireless/android/camera/eis/lib_eis/motion_model_estimation.h"

#include <cmath>
#include <cstddef>
#include <random>
#include <vector>

#include "Eigen/Core"
#include "Eigen/Geometry"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using Eigen::AngleAxisd;
using Eigen::Matrix3d;
using Eigen::Vector2d;
using Eigen::Vector3d;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using vision::tracking::KLTTrack;

constexpr int kWidth = 1280, kHeight = 720;
constexpr float kFocalRatio = 1.4f;
// 1280 / 1.4, about 914 pixels.
constexpr double kFocalLength = kWidth / kFocalRatio;

KLTTrack Track(const Vector2d& from, const Vector2d& to) {
  KLTTrack track = {};
  track.positions = {
      {-1, -1},  // Where it was earlier does not matter.
      {static_cast<float>(from.x()), static_cast<float>(from.y())},
      {static_cast<float>(to.x()), static_cast<float>(to.y())}};
  return track;
}

// The fixed seed repeats the points on each call. For one frame size a longer list starts with the
// shorter one, so the case of seventeen points below is that of sixteen plus one more.
std::vector<Vector2d> RandomPoints(int count, int width, int height) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> x(0, width), y(0, height);
  std::vector<Vector2d> points;
  for (int i = 0; i < count; ++i) points.emplace_back(x(random), y(random));
  return points;
}

std::vector<KLTTrack> MoveBy(const Matrix3d& motion,
                             const std::vector<Vector2d>& points) {
  std::vector<KLTTrack> tracks;
  for (const Vector2d& point : points) {
    // hnormalized divides by the third coordinate, so the matrix may also be a projective one.
    tracks.push_back(
        Track(point, (motion * point.homogeneous()).hnormalized()));
  }
  return tracks;
}

Matrix3d Shift(double x, double y) {
  Matrix3d shift = Matrix3d::Identity();
  shift.col(2) << x, y, 1;
  return shift;
}

// A turn of 2 degrees about the view axis through the centre of the frame.
Matrix3d SmallTurn() {
  // Moving the centre to the origin and back leaves the centre fixed under the turn, so a shift
  // applied afterwards is the whole motion of the centre.
  const Matrix3d center = Shift(kWidth / 2, kHeight / 2);
  return center * AngleAxisd(M_PI / 90, Vector3d::UnitZ()).matrix() *
         center.inverse();
}

MotionModelEstimation Estimation() {
  return MotionModelEstimation(kWidth, kHeight, MotionModelOptions());
}

// A quarter of the tracks are wrong, and the estimate has to come from the rest.
TEST(MotionModelEstimationTest, FindsTheHomographyDespiteWrongTracks) {
  std::vector<KLTTrack> tracks =
      MoveBy(Shift(12, -7) * SmallTurn(), RandomPoints(100, kWidth, kHeight));
  // Hits tracks 0, 4, up to 96, which makes 25 of 100, and moves their ends by 20 to 116 pixels.
  // All of that is far above the inlier threshold, so 75 inliers remain.
  for (size_t i = 0; i < tracks.size(); i += 4) {
    tracks[i].positions.back().x += 20 + i;
  }
  tracks.push_back(Track({0, 0}, {500, 500}));  // Beyond the active ones.
  MotionModelEstimation estimation = Estimation();
  estimation.SetCorrespondences(tracks, 100, kFocalRatio, kFocalRatio);
  const common::HomographyTransform motion = estimation.EstimateHomography();

  // In normalised coordinates, the centre moves by half sizes, and up is up.
  const common::Vector3_32f center = motion.TransformPoint({0, 0, 1});
  // 12 pixels are 12 / 640 of half the width. The shift of -7 pixels goes up in the image, so it
  // comes out as +7 / 360.
  EXPECT_NEAR(center.x() / center.z(), 12.0 / (kWidth / 2), 1e-4);
  EXPECT_NEAR(center.y() / center.z(), 7.0 / (kHeight / 2), 1e-4);
  const common::Vector3_32f right = motion.TransformPoint({1, 0, 1});
  // The point starts 640 pixels right of the centre. Turning by 2 degrees lowers it by 640 * sin(2
  // degrees), about 22.3 pixels, or 0.062 half heights, hence the minus sign.
  EXPECT_NEAR(right.y() / right.z() - center.y() / center.z(),
              -std::sin(M_PI / 90) * kWidth / kHeight, 1e-4);

  const MotionRecord& record = estimation.record();
  EXPECT_TRUE(record.homography_valid);
  EXPECT_EQ(record.num_correspondences, 100);
  EXPECT_EQ(record.num_homography_inliers, 75);
  EXPECT_GT(record.homography_confidence, 0.99f);
  // The record was reset and the pose was not asked for, so its flag must still be off.
  EXPECT_FALSE(record.pose_valid);
}

TEST(MotionModelEstimationTest, FindsHowTheCameraTurnedAndWhereItWent) {
  // Where points before the first camera are before the second one.
  const Matrix3d rotation = (AngleAxisd(0.02, Vector3d::UnitZ()) *
                             AngleAxisd(-0.03, Vector3d::UnitY()) *
                             AngleAxisd(0.01, Vector3d::UnitX()))
                                .matrix();
  const Vector3d translation(0.3, 0.1, 0.05);
  const Vector2d center(kWidth / 2, kHeight / 2);
  std::vector<KLTTrack> tracks;
  double depth = 2;
  for (const Vector2d& point : RandomPoints(100, kWidth, kHeight)) {
    // The depth steps from 2.7 to 8.3, falls back to 2 and climbs again. Points at different
    // depths shift by different amounts, which is what reveals the translation beside the
    // rotation.
    depth = depth < 8 ? depth + 0.7 : 2;
    const Vector3d before =
        depth * Vector3d(((point - center) / kFocalLength).homogeneous());
    const Vector3d after = rotation * before + translation;
    // The projection divides by depth and returns to pixels, so both ends of the track are where a
    // camera with this focal length would see the point.
    tracks.push_back(Track(point, after.hnormalized() * kFocalLength + center));
  }
  MotionModelEstimation estimation = Estimation();
  estimation.SetCorrespondences(tracks, tracks.size(), kFocalRatio,
                                kFocalRatio);
  const RelativePose pose = estimation.EstimateRelativePose();

  for (int i = 0; i < 9; ++i) {
    EXPECT_NEAR(pose.rotation[i], rotation(i / 3, i % 3), 1e-3) << i;
  }
  // The length of the translation cannot be found from images, so the unit vector is compared:
  // (0.3, 0.1, 0.05) becomes about (0.94, 0.31, 0.16).
  const Vector3d direction = translation.normalized();
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(pose.translation[i], direction[i], 0.02) << i;
  }
  const MotionRecord& record = estimation.record();
  EXPECT_TRUE(record.pose_valid);
  EXPECT_EQ(record.translation, pose.translation);
  EXPECT_GT(record.num_pose_inliers, 90);
  // The camera itself turned the other way.
  EXPECT_NEAR(record.angle_x, -0.01, 2e-3);
  // To first order, the small angles of the inverse turn are the original ones with the sign
  // changed, which the tolerance of 0.002 allows for.
  EXPECT_NEAR(record.angle_y, 0.03, 2e-3);
  EXPECT_NEAR(record.angle_z, -0.02, 2e-3);
  EXPECT_FLOAT_EQ(record.focal_length, kFocalLength);
  EXPECT_EQ(record.principal_x, kWidth / 2);
  EXPECT_EQ(record.principal_y, kHeight / 2);
}

// The name becomes part of the test name, so it may hold letters and digits but no spaces.
struct MotionCase {
  const char* name;
  std::vector<KLTTrack> tracks;
  bool valid;
};

// Tilts vertical lines, as they appear in a frame that is stretched to a
// square.
Matrix3d Shear(double degrees) {
  Matrix3d shear = Matrix3d::Identity();
  // Stretching the frame to a square scales a slant by height / width, so the pixel shear is
  // enlarged by the inverse. For 3 degrees it is 0.0524 * 1280 / 720 = 0.093, and the corners end
  // up at 87 and 93 degrees.
  shear(0, 1) = std::tan(degrees * M_PI / 180) * kWidth / kHeight;
  return shear;
}

// 40 points from (100, 50) to (490, 245). They are more than enough in number, so a refusal must
// come from their position.
std::vector<Vector2d> PointsOnLine() {
  std::vector<Vector2d> points;
  for (int i = 0; i < 40; ++i) points.emplace_back(100 + 10 * i, 50 + 5 * i);
  return points;
}

class MotionValidityTest : public testing::TestWithParam<MotionCase> {};

TEST_P(MotionValidityTest, AcceptsOnlyWhatACameraDoes) {
  const MotionCase& c = GetParam();
  MotionModelEstimation estimation = Estimation();
  estimation.SetCorrespondences(c.tracks, c.tracks.size(), kFocalRatio,
                                kFocalRatio);
  const common::HomographyTransform motion = estimation.EstimateHomography();
  EXPECT_EQ(estimation.record().homography_valid, c.valid);
  // None of the cases has the identity as its true motion, so getting the identity means that the
  // estimate was rejected.
  EXPECT_EQ(motion.Values() == common::HomographyTransform().Values(),
            !c.valid);
}

// The pairs straddle the default limits: 16 against 17 points for the minimum count, and 3 against
// 5 degrees of shear for the corner limit of 4.
INSTANTIATE_TEST_SUITE_P(
    MotionModelEstimation, MotionValidityTest,
    testing::Values(
        MotionCase{"SixteenPoints",
                   MoveBy(Shift(5, 0), RandomPoints(16, kWidth, kHeight)),
                   false},
        MotionCase{"SeventeenPoints",
                   MoveBy(Shift(5, 0), RandomPoints(17, kWidth, kHeight)),
                   true},
        MotionCase{"PointsOnALine", MoveBy(Shift(5, 0), PointsOnLine()), false},
        MotionCase{"LittleShear",
                   MoveBy(Shear(3), RandomPoints(50, kWidth, kHeight)), true},
        MotionCase{"StrongShear",
                   MoveBy(Shear(5), RandomPoints(50, kWidth, kHeight)), false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(MotionModelEstimationTest, DescribesWhereTheInliersAre) {
  constexpr int kSize = 1000, kStep = 50;
  std::vector<Vector2d> points;
  // The grid runs from 25 to 975 on both axes, 400 points with their mean exactly at the centre of
  // the frame.
  for (int y = kStep / 2; y < kSize; y += kStep) {
    for (int x = kStep / 2; x < kSize; x += kStep) points.emplace_back(x, y);
  }
  MotionModelEstimation estimation(kSize, kSize, MotionModelOptions());
  const std::vector<KLTTrack> tracks = MoveBy(Shift(50, -20), points);
  estimation.SetCorrespondences(tracks, tracks.size(), kFocalRatio,
                                kFocalRatio);
  estimation.EstimateHomography();
  // The variance of an even spread over the frame.
  EXPECT_NEAR(estimation.record().spread_major, 1.0 / 12, 1e-3);
  // The grid itself has a variance of 0.0831 against 1 / 12 = 0.0833, well within the tolerance.
  EXPECT_NEAR(estimation.record().spread_minor, 1.0 / 12, 1e-3);
  // The centre is measured in the current frame, after the shift: 50 / 1000 and -20 / 1000. Here y
  // keeps the downward direction of pixels, unlike in the homography.
  EXPECT_NEAR(estimation.record().center_x, 0.05, 1e-5);
  EXPECT_NEAR(estimation.record().center_y, -0.02, 1e-5);
}

TEST(MotionModelEstimationTest, KnowsNoPoseWithoutFocalLengths) {
  base::LogCapture log;
  const auto tracks = MoveBy(SmallTurn(), RandomPoints(50, kWidth, kHeight));
  MotionModelEstimation estimation = Estimation();
  // The 50 tracks pass the minimum count, so the zero ratio of the previous frame is what stops
  // the pose. Exactly one error must be logged.
  estimation.SetCorrespondences(tracks, tracks.size(), 0, kFocalRatio);
  estimation.EstimateRelativePose();
  EXPECT_FALSE(estimation.record().pose_valid);
  EXPECT_THAT(log.Errors(), ElementsAre(HasSubstr("without focal lengths")));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
