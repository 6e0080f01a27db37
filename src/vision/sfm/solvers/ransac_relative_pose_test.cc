/*
 * Runs RansacRelativePose on synthetic matches with fixed random seeds. The fixture fills both
 * outputs with sevens, which no rotation or unit vector contains, so that a test can see whether
 * they were written. One test recovers a known motion despite wrong matches, one passes no
 * matches, and one checks that points behind the cameras are turned down.
 */
#include "vision/sfm/solvers/ransac_relative_pose.h"

#include <cmath>
#include <random>
#include <vector>

#include "Eigen/Geometry"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/sfm/numeric/std_mt_random.h"

namespace vision::sfm {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector3d;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr double kDegree = M_PI / 180;

class RansacRelativePoseTest : public testing::Test {
 protected:
  RansacRelativePoseTest() {
    options_.max_iterations = 500;
    options_.min_iterations = 4;
    options_.expected_confidence = 0.999;
    options_.inlier_threshold = 1e-7;
    options_.use_truncated_cost = true;
    options_.random = &random_;
  }

  StdMTRandom random_{0};
  RansacOptions options_;
  Matrix3d rotation_ = Matrix3d::Constant(7);
  Vector3d translation_ = Vector3d::Constant(7);
  RansacSummary summary_;
};

TEST_F(RansacRelativePoseTest, FindsTheMotionBehindMostMatches) {
  const Matrix3d rotation =
      Eigen::AngleAxisd(0.1, Vector3d(1, 2, -1).normalized()).matrix();
  // Unit length, like the result it is compared with.
  const Vector3d translation = Vector3d(1, -0.2, 0.3).normalized();
  std::mt19937 random(1);
  std::uniform_real_distribution<float> side(-0.6f, 0.6f), depth(3, 10);
  std::vector<PointMatch> matches;
  for (int i = 0; i < 100; ++i) {
    const Vector3d from(side(random), side(random), 1);
    // Still a point in space; the division by its depth follows below. The random replacement has
    // z = 1 and passes that division unchanged.
    Vector3d to = rotation * (depth(random) * from) + translation;
    if (i % 5 == 0) to = {side(random), side(random), 1};
    matches.push_back({static_cast<float>(from.x()),
                       static_cast<float>(from.y()),
                       static_cast<float>(to.x() / to.z()),
                       static_cast<float>(to.y() / to.z())});
  }
  RansacRelativePose(options_, matches, &rotation_, &translation_, &summary_);
  EXPECT_GE(summary_.inliers.size(), 80u);
  EXPECT_LE(summary_.inliers.size(), 82u);  // A wrong one may fit by chance.
  EXPECT_NEAR(translation_.norm(), 1, 1e-9);
  EXPECT_NEAR(rotation_.determinant(), 1, 1e-9);
  // For a perfect estimate this product is the identity, so its angle is the error of the
  // rotation.
  EXPECT_LT(Eigen::AngleAxisd(rotation_.transpose() * rotation).angle(),
            0.05 * kDegree);
  // The reversed direction would be 180 degrees off, so this checks the sign too.
  EXPECT_LT(std::acos(translation_.dot(translation)), 0.05 * kDegree);
}

TEST_F(RansacRelativePoseTest, WithoutMatchesOnlyWarns) {
  base::LogCapture log;
  RansacRelativePose(options_, {}, &rotation_, &translation_, &summary_);
  EXPECT_THAT(summary_.inliers, IsEmpty());
  EXPECT_EQ(rotation_, Matrix3d::Constant(7));
  EXPECT_EQ(translation_, Vector3d::Constant(7));
  EXPECT_THAT(log.Warnings(), ElementsAre("No feature match is given"));
}

TEST_F(RansacRelativePoseTest, PointsBehindTheCamerasAreNoInliers) {
  // Epipolar geometry alone would accept all of these: the first half lies
  // before the cameras, the others behind them.
  const Vector3d translation(1, 0, 0);
  std::vector<PointMatch> matches;
  std::mt19937 random(3);
  std::uniform_real_distribution<float> side(-0.6f, 0.6f), depth(3, 10);
  for (int i = 0; i < 60; ++i) {
    const float x = side(random), y = side(random);
    // When the camera does not turn and the translation is (1, 0, 0), a point at depth z shifts by
    // 1 / z, such as 0.25 at depth 4. A negative shift means a negative depth. y stays the same,
    // so the Sampson error is 0 either way.
    const float disparity = (i < 40 ? 1 : -1) / depth(random);
    matches.push_back({x, y, x + disparity, y});
  }
  RansacRelativePose(options_, matches, &rotation_, &translation_, &summary_);
  // The opposite translation would put the last 20 points in front instead, so the larger group
  // has to win.
  EXPECT_EQ(summary_.inliers.size(), 40u);
  EXPECT_EQ(summary_.inliers.back(), 39);
}

}  // namespace
}  // namespace vision::sfm
