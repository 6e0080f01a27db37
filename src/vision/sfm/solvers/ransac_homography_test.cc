/*
 * Runs RansacHomography on synthetic matches with fixed random seeds. The fixture shares one set
 * of options and fills the homography with sevens, so that tests can tell whether a call wrote it.
 * The inputs are a mixture of right and wrong matches, no matches, and matches that do not fix a
 * homography.
 */
#include "vision/sfm/solvers/ransac_homography.h"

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
using Eigen::Vector2d;
using testing::ElementsAre;
using testing::IsEmpty;

class RansacHomographyTest : public testing::Test {
 protected:
  RansacHomographyTest() {
    options_.max_iterations = 100;
    options_.min_iterations = 20;
    options_.expected_confidence = 0.999;
    options_.inlier_threshold = 0.5;
    options_.use_truncated_cost = true;
    options_.random = &random_;
  }

  StdMTRandom random_{0};
  RansacOptions options_;
  Matrix3d homography_ = Matrix3d::Constant(7);
  RansacSummary summary_;
};

TEST_F(RansacHomographyTest, FindsTheMotionBehindMostMatches) {
  const Matrix3d truth{{1.01, 0.02, 7}, {-0.01, 0.99, -5}, {1e-5, -1e-5, 1}};
  std::mt19937 random(1);
  std::uniform_real_distribution<float> x(0, 1280), y(0, 720);
  std::vector<PointMatch> matches;
  std::vector<int32_t> right;
  for (int i = 0; i < 160; ++i) {
    const Vector2d from(x(random), y(random));
    Vector2d to = (truth * from.homogeneous()).hnormalized();
    // Every fifth match gets a random end: 32 of 160 are wrong, and the other 128 are the expected
    // inliers.
    if (i % 5 == 0) {
      to = {x(random), y(random)};
    } else {
      right.push_back(i);
    }
    matches.push_back({static_cast<float>(from.x()),
                       static_cast<float>(from.y()), static_cast<float>(to.x()),
                       static_cast<float>(to.y())});
  }
  RansacHomography(options_, matches, &homography_, &summary_);
  // The indices must come in ascending order. Rounding to float moves these coordinates by less
  // than 0.0001, far too little to lose a right match.
  EXPECT_EQ(summary_.inliers, right);
  EXPECT_GT(summary_.confidence, 0.99);
  EXPECT_TRUE((homography_ / homography_(2, 2)).isApprox(truth, 1e-3))
      << homography_ / homography_(2, 2);
}

TEST_F(RansacHomographyTest, WithoutMatchesOnlyWarns) {
  base::LogCapture log;
  // A stale value, to see that the call resets the summary.
  summary_.confidence = 1;
  RansacHomography(options_, {}, &homography_, &summary_);
  EXPECT_EQ(summary_.confidence, 0);
  EXPECT_EQ(homography_, Matrix3d::Constant(7));
  EXPECT_THAT(log.Warnings(), ElementsAre("No feature match is given"));
}

TEST_F(RansacHomographyTest, PointsOnALineGiveNothing) {
  std::vector<PointMatch> matches;
  // These points lie on y = x in both images, so no four of them fix a homography and Fit yields
  // no model.
  for (float i = 0; i < 20; ++i) matches.push_back({i, i, i + 1, i + 1});
  RansacHomography(options_, matches, &homography_, &summary_);
  EXPECT_THAT(summary_.inliers, IsEmpty());
  EXPECT_EQ(homography_, Matrix3d::Constant(7));
}

}  // namespace
}  // namespace vision::sfm
