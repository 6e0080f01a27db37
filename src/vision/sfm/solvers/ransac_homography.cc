/*
 * Plugs the four-point homography solver into the generic RansacSolver. HomographyProblem supplies
 * the sample size, Fit, which turns a sample into at most one model, and Residual, which scores a
 * match against it. RansacHomography handles empty input itself and copies the best model out.
 */
#include "vision/sfm/solvers/ransac_homography.h"

#include "Eigen/Geometry"
#include "Eigen/LU"
#include "base/check.h"
#include "base/log.h"
#include "vision/sfm/solvers/homography.h"

namespace vision::sfm {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector2d;

struct HomographyModel {
  Matrix3d homography;
  // Computed once in Fit, because Residual needs it for each match.
  Matrix3d inverse;
};

struct HomographyProblem {
  static constexpr int kSampleSize = 4;
  using Model = HomographyModel;

  static void Fit(const std::vector<PointMatch>& sample,
                  std::vector<Model>* models) {
    Vector2d x1[kSampleSize], x2[kSampleSize];
    for (int i = 0; i < kSampleSize; ++i) {
      x1[i] = {sample[i].x1, sample[i].y1};
      x2[i] = {sample[i].x2, sample[i].y2};
    }
    Matrix3d homography;
    if (ComputeHomography(kSampleSize, x1, x2, &homography)) {
      // A singular one has no finite inverse, and so no inliers.
      models->push_back({homography, homography.inverse()});
    }
  }

  static double Residual(const PointMatch& match, const Model& model) {
    const Vector2d p1(match.x1, match.y1), p2(match.x2, match.y2);
    // Under a pure shift both terms are equal: a match that is 0.5 off has the residual 0.25 +
    // 0.25 = 0.5.
    return (p2 - Map(model.homography, p1)).squaredNorm() +
           (p1 - Map(model.inverse, p2)).squaredNorm();
  }

  static Vector2d Map(const Matrix3d& homography, const Vector2d& point) {
    return (homography * point.homogeneous()).hnormalized();
  }
};

}  // namespace

void RansacHomography(const RansacOptions& options,
                      const std::vector<PointMatch>& matches,
                      Matrix3d* homography, RansacSummary* summary) {
  CHECK(homography != nullptr);
  CHECK(summary != nullptr);
  if (matches.empty()) {
    LOG(WARNING) << "No feature match is given";
    *summary = RansacSummary();
    return;
  }
  HomographyModel best;
  RansacSolver<HomographyProblem>(options).Solve(matches, &best, summary);
  // Without inliers best may never have been set, and copying it would overwrite the caller's
  // matrix with garbage.
  if (!summary->inliers.empty()) *homography = best.homography;
}

}  // namespace vision::sfm
