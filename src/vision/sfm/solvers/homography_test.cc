/*
 * Checks homographies on known maps, degenerate point sets, noisy points and too few points. Two
 * parameterised suites take their cases from tables: one maps points through a known H and expects
 * it back, the other compares the return value with whether the points fix H. Sets of four points
 * reach the exact solver, larger ones the least-squares solver.
 */
#include "vision/sfm/solvers/homography.h"

#include <limits>
#include <string>
#include <vector>

#include "Eigen/Geometry"
#include "gtest/gtest.h"

namespace vision::sfm {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector2d;
using Points = std::vector<Vector2d>;

struct HomographyCase {
  const char* name;
  // Its last entry must be 1, because the test scales the result that way before it compares.
  Matrix3d homography;
  Points points;
};

class ExactHomographyTest : public testing::TestWithParam<HomographyCase> {};

TEST_P(ExactHomographyTest, IsRecovered) {
  const HomographyCase& c = GetParam();
  Points matches;
  for (const Vector2d& p : c.points) {
    matches.push_back((c.homography * p.homogeneous()).hnormalized());
  }
  Matrix3d h;
  ASSERT_TRUE(
      ComputeHomography(matches.size(), c.points.data(), matches.data(), &h));
  EXPECT_TRUE((h / h(2, 2)).isApprox(c.homography, 1e-9)) << h / h(2, 2);
}

const Points kSquare = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
const Points kFrame = {{0, 0}, {1919, 0}, {0, 1079}, {1919, 1079}, {700, 300}};

// The similarity turns by 90 degrees and doubles: (1919, 0) goes to (10, 3834). In the perspective
// case the far corner is divided by 1 + 0.01919 + 0.02158 = 1.04077.
INSTANTIATE_TEST_SUITE_P(
    Homography, ExactHomographyTest,
    testing::Values(
        HomographyCase{"IdentityOfFourPoints", Matrix3d::Identity(), kSquare},
        HomographyCase{"SimilarityOfFivePoints",
                       Matrix3d{{0, -2, 10}, {2, 0, -4}, {0, 0, 1}}, kFrame},
        HomographyCase{
            "Perspective",
            Matrix3d{{1.02, 0.01, 7}, {-0.02, 0.99, -5}, {1e-5, 2e-5, 1}},
            kFrame}),
    [](const auto& info) { return std::string(info.param.name); });

struct DegenerateCase {
  const char* name;
  Points first, second;
  bool unique;
};

class DegenerateHomographyTest : public testing::TestWithParam<DegenerateCase> {
};

TEST_P(DegenerateHomographyTest, IsReported) {
  const DegenerateCase& c = GetParam();
  Matrix3d h;
  EXPECT_EQ(
      ComputeHomography(c.first.size(), c.first.data(), c.second.data(), &h),
      c.unique);
  // An invertible H keeps lines straight. When three points of a line go to three that share none,
  // what remains is an H that takes the line to zero: here (x, y, 1) goes to y (1, 1, 1), with
  // determinant 0.
  if (c.unique) {
    EXPECT_NEAR((h / h.norm()).determinant(), 0, 1e-12);
  }
}

// When these points are their own matches, p + a y (0, 1, 1) fits them for any a, not just the
// identity.
const Points kThreeOnALine = {{0, 0}, {1, 0}, {2, 0}, {0, 1}};
// Points with this coordinate have an infinite mean, and subtracting it gives NaN, which then
// reaches the solver.
constexpr double kInfinity = std::numeric_limits<double>::infinity();

INSTANTIATE_TEST_SUITE_P(
    Homography, DegenerateHomographyTest,
    testing::Values(
        DegenerateCase{"LineInBothImages", kThreeOnALine, kThreeOnALine, false},
        // Still a single answer, but one that cannot be inverted.
        DegenerateCase{"LineInOneImage", kThreeOnALine, kSquare, true},
        DegenerateCase{"AllPointsAreOne", Points(4, {3, 2}), kSquare, false},
        DegenerateCase{"Infinite", Points(5, {kInfinity, 2}), kFrame, false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(HomographyTest, LeastSquaresSpreadTheError) {
  Points first, second;
  for (int i = 0; i < 100; ++i) {
    // A 10 by 10 grid around (450, 450), shifted by 5 in x. The errors in y alternate from column
    // to column, so a fit to all points nearly cancels them at the centre.
    first.emplace_back(i % 10 * 100, i / 10 * 100);
    second.push_back(first.back() + Vector2d(5, i % 2 == 0 ? 0.1 : -0.1));
  }
  Matrix3d h;
  ASSERT_TRUE(ComputeHomography(100, first.data(), second.data(), &h));
  const Vector2d center = (h * Vector2d(450, 450).homogeneous()).hnormalized();
  EXPECT_NEAR(center.x(), 455, 0.02);
  EXPECT_NEAR(center.y(), 450, 0.02);
}

TEST(HomographyDeathTest, NeedsFourPoints) {
  Matrix3d h;
  EXPECT_DEATH(ComputeHomography(3, kSquare.data(), kSquare.data(), &h),
               "Require 4\\+ points, but only 3 are given.");
}

}  // namespace
}  // namespace vision::sfm
