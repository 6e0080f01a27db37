/*
 * Solves x2 ~ H x1 as a homogeneous linear system in the nine entries of H. ComputeHomography
 * normalises both point sets, hands them to ComputeHomographyHomogeneous and undoes the
 * normalisation in the result. Four points go through the kernel of an LU decomposition, more
 * through a singular value decomposition; both build their system with FillEquations.
 */
#include "vision/sfm/solvers/homography.h"

#include <vector>

#include "Eigen/Geometry"
#include "Eigen/LU"
#include "Eigen/SVD"
#include "base/check.h"

namespace vision::sfm {
namespace {

using Eigen::Matrix3d;
using Eigen::Vector2d;
using Eigen::Vector3d;

// Two of the three equations x2 x (H x1) = 0 for each match. The unknowns are
// H's columns, one below the other.
template <typename Matrix>
void FillEquations(const Vector3d* x1, const Vector3d* x2, Matrix* a) {
  // A row uses six of the nine unknowns, so the others must be zero beforehand. For x2 = (u, v, w)
  // the rows say w (H x1)_y = v (H x1)_z and w (H x1)_x = u (H x1)_z. The third equation follows
  // from them when w is not zero.
  a->setZero();
  for (int i = 0; i < a->rows() / 2; ++i) {
    for (int k = 0; k < 3; ++k) {
      (*a)(2 * i, 3 * k + 1) = x2[i].z() * x1[i][k];
      (*a)(2 * i, 3 * k + 2) = -x2[i].y() * x1[i][k];
      (*a)(2 * i + 1, 3 * k) = x2[i].z() * x1[i][k];
      (*a)(2 * i + 1, 3 * k + 2) = -x2[i].x() * x1[i][k];
    }
  }
}

bool SolveFourPoints(const Vector3d* x1, const Vector3d* x2,
                     Matrix3d* hmatrix) {
  Eigen::Matrix<double, 8, 9> a;
  FillEquations(x1, x2, &a);
  const Eigen::FullPivLU<Eigen::Matrix<double, 8, 9>> lu(a);
  // Eight equations leave at least one free direction among nine unknowns; a second one means that
  // several homographies fit. reshaped reads column by column, just as FillEquations numbers the
  // unknowns.
  const Eigen::Matrix<double, 9, 1> h = lu.kernel().col(0);
  *hmatrix = h.reshaped(3, 3);
  return lu.dimensionOfKernel() == 1;
}

bool SolveLeastSquares(int n, const Vector3d* x1, const Vector3d* x2,
                       Matrix3d* hmatrix) {
  Eigen::Matrix<double, Eigen::Dynamic, 9> a(2 * n, 9);
  FillEquations(x1, x2, &a);
  // The singular values come in descending order, so the last column of V is the unit vector h
  // that makes |a h| smallest.
  const Eigen::JacobiSVD<decltype(a)> svd(a, Eigen::ComputeFullV);
  if (svd.info() != Eigen::Success) {  // Infinite or NaN coordinates.
    // ComputeHomography multiplies this matrix even after a failure, so it must hold defined
    // numbers.
    hmatrix->setZero();
    return false;
  }
  *hmatrix = svd.matrixV().col(8).reshaped(3, 3);
  return svd.nonzeroSingularValues() > 7;
}

// Moves points so that their mean is the origin and their mean distance from it
// is 1.
struct Normalization {
  Normalization(int n, const Vector2d* points) {
    for (int i = 0; i < n; ++i) center += points[i];
    center /= n;
    // Needs the finished centre. Points (0, 0) and (4, 0) give centre (2, 0) and scale 2, and
    // become (-1, 0) and (1, 0).
    for (int i = 0; i < n; ++i) scale += (points[i] - center).norm();
    scale /= n;
  }

  std::vector<Vector3d> Apply(int n, const Vector2d* points) const {
    std::vector<Vector3d> result(n);
    for (int i = 0; i < n; ++i) {
      result[i] = ((points[i] - center) / scale).homogeneous();
    }
    return result;
  }

  // Up to a factor.
  Matrix3d Forward() const {
    return Matrix3d{{1, 0, -center.x()}, {0, 1, -center.y()}, {0, 0, scale}};
  }
  Matrix3d Backward() const {
    return Matrix3d{{scale, 0, center.x()}, {0, scale, center.y()}, {0, 0, 1}};
  }

  Vector2d center = Vector2d::Zero();
  double scale = 0;
};

template <typename Point>
void CheckArguments(int n, const Point* x1, const Point* x2,
                    const Matrix3d* hmatrix) {
  CHECK(x1 != nullptr);
  CHECK(x2 != nullptr);
  CHECK(hmatrix != nullptr);
  CHECK_GE(n, 4) << "Require 4+ points, but only " << n << " are given.";
}

}  // namespace

bool ComputeHomography(int n, const Vector2d* x1, const Vector2d* x2,
                       Matrix3d* hmatrix) {
  CheckArguments(n, x1, x2, hmatrix);
  Normalization first(n, x1), second(n, x2);
  // Apply divides by the scale, so it must not be 0. Centre 0 and scale 1 leave both sets as they
  // are.
  if (first.scale == 0 || second.scale == 0) {  // All points are the same.
    first.center = second.center = Vector2d::Zero();
    first.scale = second.scale = 1;
  }
  // The vectors that Apply returns live until the end of this statement, long enough for the
  // pointers into them. The product below then normalises a point, maps it and moves it back.
  const bool unique = ComputeHomographyHomogeneous(
      n, first.Apply(n, x1).data(), second.Apply(n, x2).data(), hmatrix);
  *hmatrix = second.Backward() * *hmatrix * first.Forward();
  return unique;
}

bool ComputeHomographyHomogeneous(int n, const Vector3d* x1, const Vector3d* x2,
                                  Matrix3d* hmatrix) {
  CheckArguments(n, x1, x2, hmatrix);
  return n == 4 ? SolveFourPoints(x1, x2, hmatrix)
                : SolveLeastSquares(n, x1, x2, hmatrix);
}

}  // namespace vision::sfm
