/*
 * Checks the five-point solver and the splitting of essential matrices on synthetic scenes whose
 * motion is known. Scene draws points before the first camera, moves them into the second and
 * builds the true E from the same rotation and translation. FindsTrueMotion looks for that E among
 * the solver's answers, using Distance to ignore scale and sign. The tests on valid motions count
 * hits over many seeded scenes and tolerate a few misses.
 */
#include "vision/sfm/solvers/five_point.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

#include "Eigen/Geometry"
#include "gtest/gtest.h"

namespace vision::sfm {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector3d;

// Normalises a point of a cube, so directions towards its corners come up more often than those
// along the axes.
Vector3d RandomDirection(std::mt19937* random) {
  std::uniform_real_distribution<double> side(-1, 1);
  return Vector3d(side(*random), side(*random), side(*random)).normalized();
}

// Two views of five points that are 3 to 10 times as far as the camera moved.
struct Scene {
  Scene(const Matrix3d& rotation, const Vector3d& translation,
        std::mt19937* random)
      : rotation(rotation), translation(translation) {
    std::uniform_real_distribution<double> side(-0.5, 0.5), depth(3, 10);
    for (int i = 0; i < 5; ++i) {
      points1[i] = {side(*random), side(*random), 1};
      // The drawn depth turns the image point into a point in space. The translation has unit
      // length, so depths count in camera movements.
      points2[i] = rotation * (depth(*random) * points1[i]) + translation;
      points2[i] /= points2[i].z();
    }
    // Column i of [t]x R is t x r_i. Moving along x without turning gives the rows (0, 0, 0), (0,
    // 0, -1) and (0, 1, 0).
    for (int i = 0; i < 3; ++i) {
      essential.col(i) = translation.cross(rotation.col(i));
    }
  }
  explicit Scene(std::mt19937* random)
      : Scene(Eigen::AngleAxisd(
                  std::uniform_real_distribution<double>(0, 0.3)(*random),
                  RandomDirection(random))
                  .matrix(),
              RandomDirection(random), random) {}

  Matrix3d rotation, essential;
  Vector3d translation;
  std::array<Vector3d, 5> points1, points2;
};

// Up to scale and sign.
double Distance(const Matrix3d& a, const Matrix3d& b) {
  // For b = -2a the first norm is 2 and the second 0, so the distance is 0.
  return std::min((a.normalized() - b.normalized()).norm(),
                  (a.normalized() + b.normalized()).norm());
}

bool FindsTrueMotion(const Scene& scene) {
  std::array<Matrix3d, 10> essentials;
  const int count = SolveFivePoint(scene.points1, scene.points2, &essentials);
  // Entries from count on are not solutions. A count of 0 gives false.
  return std::any_of(essentials.begin(), essentials.begin() + count,
                     [&](const Matrix3d& essential) {
                       return Distance(essential, scene.essential) < 1e-4;
                     });
}

TEST(FivePointTest, FindsTheTrueMotionAmongItsSolutions) {
  std::mt19937 random(1);
  int found = 0;
  for (int i = 0; i < 2000; ++i) found += FindsTrueMotion(Scene(&random));
  EXPECT_GE(found, 1980);
}

TEST(FivePointTest, MotionMayFollowAnAxis) {
  // Such motions leave many zeros in E, where a solver that divides by a fixed entry would fail
  // although random scenes pass.
  const Matrix3d rotations[] = {
      Matrix3d::Identity(),
      Eigen::AngleAxisd(0.1, Vector3d::UnitX()).matrix(),
      Eigen::AngleAxisd(0.1, Vector3d::UnitY()).matrix(),
      Eigen::AngleAxisd(0.1, Vector3d::UnitZ()).matrix(),
  };
  std::mt19937 random(5);
  for (const Matrix3d& rotation : rotations) {
    for (int axis = 0; axis < 3; ++axis) {
      int found = 0;
      for (int i = 0; i < 100; ++i) {
        found +=
            FindsTrueMotion(Scene(rotation, Vector3d::Unit(axis), &random));
      }
      EXPECT_GE(found, 98) << "along axis " << axis << " turned by\n"
                           << rotation;
    }
  }
}

TEST(FivePointTest, RepeatedMatchLeavesTooMuchOpen) {
  std::mt19937 random(2);
  Scene scene(&random);
  // Five matches give five linear equations for the nine entries of E. A copy leaves four distinct
  // ones, too few for a finite set of solutions.
  scene.points1[4] = scene.points1[0];
  scene.points2[4] = scene.points2[0];
  std::array<Matrix3d, 10> essentials;
  EXPECT_EQ(SolveFivePoint(scene.points1, scene.points2, &essentials), 0);
}

TEST(FivePointTest, InfinitePointsHaveNoSolution) {
  std::mt19937 random(3);
  Scene scene(&random);
  scene.points1[2].x() = INFINITY;
  std::array<Matrix3d, 10> essentials;
  EXPECT_EQ(SolveFivePoint(scene.points1, scene.points2, &essentials), 0);
}

TEST(FivePointTest, DecompositionGivesBackTheMotionWhateverTheScale) {
  std::mt19937 random(4);
  for (const double scale : {1.0, -1.0, 1e-6, -250.0}) {
    const Scene scene(&random);
    Vector3d t;
    Matrix3d r1, r2;
    DecomposeEssentialMatrix(scale * scene.essential, &t, &r1, &r2);
    // The sign of t is open, hence the absolute value. Either rotation may be the true one, hence
    // the minimum below.
    EXPECT_NEAR(std::abs(t.dot(scene.translation)), 1, 1e-9);
    EXPECT_NEAR(t.norm(), 1, 1e-9);
    EXPECT_NEAR(r1.determinant(), 1, 1e-9);
    EXPECT_NEAR(r2.determinant(), 1, 1e-9);
    EXPECT_LT(
        std::min((r1 - scene.rotation).norm(), (r2 - scene.rotation).norm()),
        1e-9);
  }
}

}  // namespace
}  // namespace vision::sfm
