/*
 * Estimates the motion between two views by plugging the five-point solver into RansacSolver. Fit
 * solves a sample for essential matrices, splits each into its four possible motions and keeps
 * those that put the sample before both cameras. Residual repeats that depth test for a single
 * match before it measures the distance from the epipolar geometry. A model carries its motion
 * along with E, because E alone does not tell which of the four is meant.
 */
#include "vision/sfm/solvers/ransac_relative_pose.h"

#include <algorithm>
#include <array>
#include <limits>

#include "base/check.h"
#include "base/log.h"
#include "vision/sfm/solvers/five_point.h"

namespace vision::sfm {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector3d;

struct RelativePoseModel {
  Matrix3d essential;
  Matrix3d rotation;
  Vector3d center;  // Of the second camera, as the first one sees it.
  Vector3d translation;
};

Vector3d FirstRay(const PointMatch& match) { return {match.x1, match.y1, 1}; }
Vector3d SecondRay(const PointMatch& match) { return {match.x2, match.y2, 1}; }

// The rays f1 and v = R'f2, which starts at the camera centre c, come closest
// at the depths d1 and d2, up to a common positive factor.
bool IsInFrontOfBothCameras(const PointMatch& match,
                            const RelativePoseModel& model) {
  const Vector3d f1 = FirstRay(match);
  const Vector3d v = model.rotation.transpose() * SecondRay(match);
  const Vector3d& c = model.center;
  // Minimising |d1 f1 - c - d2 v|^2 gives these values divided by |f1|^2 |v|^2 - (f1.v)^2. That is
  // never negative, so the signs need no division. With c = (1, 0, 0), no rotation, f1 = (0, 0, 1)
  // and f2 = (-0.25, 0, 1), both are 0.25, and dividing by 0.0625 gives the depth 4. For parallel
  // rays both are 0 up to rounding, which does not count as in front.
  const double d1 = v.squaredNorm() * f1.dot(c) - f1.dot(v) * v.dot(c);
  const double d2 = f1.dot(v) * f1.dot(c) - f1.squaredNorm() * v.dot(c);
  return d1 > 0 && d2 > 0;
}

// (f2'E f1)^2 / (squared image gradients of f2'E f1)
double SampsonError(const Matrix3d& essential, const Vector3d& f1,
                    const Vector3d& f2) {
  const Vector3d a = essential * f1;
  const Vector3d b = essential.transpose() * f2;
  const double error = f2.dot(a);
  // For a move along x without turning this is (y1 - y2)^2 / 2.
  return error * error /
         (a.head<2>().squaredNorm() + b.head<2>().squaredNorm());
}

struct RelativePoseProblem {
  static constexpr int kSampleSize = 5;
  using Model = RelativePoseModel;

  static void Fit(const std::vector<PointMatch>& sample,
                  std::vector<Model>* models) {
    std::array<Vector3d, 5> points1, points2;
    // The arrays hold five points and the solver reads them all, so the sample must have exactly
    // kSampleSize matches.
    std::transform(sample.begin(), sample.end(), points1.begin(), &FirstRay);
    std::transform(sample.begin(), sample.end(), points2.begin(), &SecondRay);
    std::array<Matrix3d, 10> essentials;
    const int count = SolveFivePoint(points1, points2, &essentials);
    for (int i = 0; i < count; ++i) {
      Vector3d t;
      Matrix3d r1, r2;
      DecomposeEssentialMatrix(essentials[i], &t, &r1, &r2);
      for (const Matrix3d& r : {r1, r2}) {
        // Negating t negates the centre and with it both depths, so Suits accepts at most one of
        // the two directions. The explicit Vector3d gives the list a single element type.
        for (const Vector3d& direction : {t, Vector3d(-t)}) {
          // The centre c solves R c + t = 0.
          const Model model = {essentials[i], r, -r.transpose() * direction,
                               direction};
          if (Suits(sample, model)) models->push_back(model);
        }
      }
    }
  }

  static double Residual(const PointMatch& match, const Model& model) {
    if (!IsInFrontOfBothCameras(match, model)) {
      // Larger than any practical threshold, yet finite.
      return std::numeric_limits<double>::max();
    }
    return SampsonError(model.essential, FirstRay(match), SecondRay(match));
  }

 private:
  // Noise may put one far point behind a camera.
  static bool Suits(const std::vector<PointMatch>& sample, const Model& model) {
    return std::count_if(sample.begin(), sample.end(),
                         [&](const PointMatch& match) {
                           return IsInFrontOfBothCameras(match, model);
                         }) >= kSampleSize - 1;
  }
};

}  // namespace

void RansacRelativePose(const RansacOptions& options,
                        const std::vector<PointMatch>& matches,
                        Matrix3d* rotation_matrix, Vector3d* translation,
                        RansacSummary* summary) {
  CHECK(rotation_matrix != nullptr);
  CHECK(translation != nullptr);
  CHECK(summary != nullptr);
  if (matches.empty()) {
    LOG(WARNING) << "No feature match is given";
    *summary = RansacSummary();
    return;
  }
  RelativePoseModel best;
  RansacSolver<RelativePoseProblem>(options).Solve(matches, &best, summary);
  // Without inliers best may never have been set.
  if (summary->inliers.empty()) return;
  *rotation_matrix = best.rotation;
  *translation = best.translation;
}

}  // namespace vision::sfm
