#include "vision/sfm/solvers/five_point.h"

#include "Eigen/Eigenvalues"
#include "Eigen/LU"
#include "Eigen/SVD"

namespace vision::sfm {
namespace {

using Eigen::Matrix;
using Eigen::Matrix3d;
using Eigen::Vector3d;

// Polynomials in x, y and z, as coefficients of these monomials:
using Linear = Matrix<double, 4, 1>;      // x y z 1
using Quadratic = Matrix<double, 10, 1>;  // x2 xy xz x y2 yz y z2 z 1
using Cubic = Matrix<double, 20, 1>;  // x3 x2y xy2 y3 x2z xyz y2z xz2 yz2 z3
                                      // x2 xy y2 xz yz z2 x y z 1

Quadratic MultiplyLinear(const Linear& a, const Linear& b) {
  constexpr int kMonomial[4][4] = {
      {0, 1, 2, 3}, {1, 4, 5, 6}, {2, 5, 7, 8}, {3, 6, 8, 9}};
  Quadratic product = Quadratic::Zero();
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) product[kMonomial[i][j]] += a[i] * b[j];
  }
  return product;
}

Cubic MultiplyQuadraticLinear(const Quadratic& a, const Linear& b) {
  constexpr int kMonomial[10][4] = {
      {0, 1, 4, 10},    {1, 2, 5, 11},   {4, 5, 7, 13},    {10, 11, 13, 16},
      {2, 3, 6, 12},    {5, 6, 8, 14},   {11, 12, 14, 17}, {7, 8, 9, 15},
      {13, 14, 15, 18}, {16, 17, 18, 19}};
  Cubic product = Cubic::Zero();
  for (int i = 0; i < 10; ++i) {
    for (int j = 0; j < 4; ++j) product[kMonomial[i][j]] += a[i] * b[j];
  }
  return product;
}

using LinearMatrix = std::array<std::array<Linear, 3>, 3>;

// What makes E an essential matrix: 2 E E'E = trace(E'E) E, and det(E) = 0.
Matrix<double, 10, 20> EssentialConstraints(const LinearMatrix& e) {
  Quadratic gram[3][3];  // E'E
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      gram[i][j] = MultiplyLinear(e[0][i], e[0][j]) +
                   MultiplyLinear(e[1][i], e[1][j]) +
                   MultiplyLinear(e[2][i], e[2][j]);
    }
  }
  const Quadratic trace = gram[0][0] + gram[1][1] + gram[2][2];

  Matrix<double, 10, 20> constraints;
  for (int r = 0; r < 3; ++r) {
    for (int c = 0; c < 3; ++c) {
      Cubic constraint = -MultiplyQuadraticLinear(trace, e[r][c]);
      for (int k = 0; k < 3; ++k) {
        constraint += 2 * MultiplyQuadraticLinear(gram[k][c], e[r][k]);
      }
      constraints.row(3 * r + c) = constraint;
    }
  }
  const auto minor = [&e](int i, int j) -> Quadratic {
    return MultiplyLinear(e[i][1], e[j][2]) - MultiplyLinear(e[j][1], e[i][2]);
  };
  constraints.row(9) = MultiplyQuadraticLinear(minor(1, 2), e[0][0]) +
                       MultiplyQuadraticLinear(minor(2, 0), e[1][0]) +
                       MultiplyQuadraticLinear(minor(0, 1), e[2][0]);
  return constraints;
}

// A matrix T with T m = -x m for the monomials m = (x2 xy y2 xz yz z2 x y z 1)
// of every solution.
Matrix<double, 10, 10> ActionMatrix(const Matrix<double, 10, 20>& constraints) {
  const Matrix<double, 10, 10> cubic = constraints.leftCols<10>();
  const Matrix<double, 10, 10> rest = constraints.rightCols<10>();
  const Matrix<double, 10, 10> reduced = cubic.fullPivLu().solve(rest);

  Matrix<double, 10, 10> action = Matrix<double, 10, 10>::Zero();
  // x times x2, xy, y2, xz, yz and z2 are the cubic monomials 0, 1, 2, 4, 5, 7.
  constexpr int kReducedRow[6] = {0, 1, 2, 4, 5, 7};
  for (int i = 0; i < 6; ++i) action.row(i) = reduced.row(kReducedRow[i]);
  // x times x, y, z and 1 are x2, xy, xz and x.
  action(6, 0) = action(7, 1) = action(8, 3) = action(9, 6) = -1;
  return action;
}

// A reflection that leaves no axis near another. The elimination fails where E
// has no share of the basis' last vector; with the kernel's own vectors, which
// hold many zeros, that happens whenever the camera moves sideways or does not
// turn.
Eigen::Matrix4d MixingMatrix() {
  const Eigen::Vector4d axis = Eigen::Vector4d(31, 47, 59, -38).normalized();
  return Eigen::Matrix4d::Identity() - 2 * axis * axis.transpose();
}

}  // namespace

int SolveFivePoint(const std::array<Vector3d, 5>& points1,
                   const std::array<Vector3d, 5>& points2,
                   std::array<Matrix3d, 10>* essentials) {
  // Each match is one linear equation in E's columns, one below the other.
  Matrix<double, 5, 9> epipolar;
  for (int i = 0; i < 5; ++i) {
    const Matrix3d products = points2[i] * points1[i].transpose();
    epipolar.row(i) = products.reshaped().transpose();
  }
  const Eigen::FullPivLU<Matrix<double, 5, 9>> lu(epipolar);
  if (lu.dimensionOfKernel() != 4) return 0;
  const Matrix<double, 9, 4> basis = lu.kernel() * MixingMatrix();

  // So E is x, y, z and 1 times the basis.
  LinearMatrix e;
  for (int r = 0; r < 3; ++r) {
    for (int c = 0; c < 3; ++c) e[r][c] = basis.row(r + 3 * c);
  }
  const Eigen::EigenSolver<Matrix<double, 10, 10>> solver(
      ActionMatrix(EssentialConstraints(e)));
  if (solver.info() != Eigen::Success) return 0;

  int count = 0;
  for (int i = 0; i < 10; ++i) {
    if (solver.eigenvalues()[i].imag() != 0) continue;
    const Linear solution = solver.pseudoEigenvectors().col(i).tail<4>();
    const Matrix<double, 9, 1> essential = basis * solution;
    (*essentials)[count++] = essential.reshaped(3, 3);
  }
  return count;
}

void DecomposeEssentialMatrix(const Matrix3d& essential, Vector3d* translation,
                              Matrix3d* rotation1, Matrix3d* rotation2) {
  const Eigen::JacobiSVD<Matrix3d> svd(
      essential, Eigen::ComputeFullU | Eigen::ComputeFullV);
  const Matrix3d w{{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}};
  *translation = svd.matrixU().col(2);
  *rotation1 = svd.matrixU() * w * svd.matrixV().transpose();
  *rotation2 = svd.matrixU() * w.transpose() * svd.matrixV().transpose();
  if (rotation1->determinant() < 0) *rotation1 = -*rotation1;
  if (rotation2->determinant() < 0) *rotation2 = -*rotation2;
}

}  // namespace vision::sfm
