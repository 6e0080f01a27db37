#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_LEAST_SQUARES_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_LEAST_SQUARES_H_

#include <array>
#include <initializer_list>
#include <vector>

#include "Eigen/Core"
#include "Eigen/OrderingMethods"
#include "Eigen/SparseCholesky"
#include "Eigen/SparseCore"

namespace wireless_android_camera {
namespace orthane {

// Moves many variables to where a sum of squares is smallest, all at once:
//
//   std::vector<double> v = {0, 0, 5};
//   LeastSquares solver;
//   solver.Start(&v, /*num_shared=*/1);
//   solver.AddTerm({{2, &v[0]}, {-2, &v[2]}}, 6);  // (2 v0 - 2 v2 - 6)^2
//   solver.Step(LeastSquares::kWholeStep);
//
// Most variables share terms with a few others only, like the vertices of a
// mesh. The last ones, which are shared, may meet all of them. One solver for
// many frames saves time: it remembers in which order to eliminate variables
// that meet in the same way as before.
class LeastSquares {
 public:
  // A factor and one of the variables.
  struct Part {
    double factor;
    const double* variable;
  };

  // A radius for Step that holds nothing back.
  static constexpr double kWholeStep = 1e10;

  // Forgets all terms. The caller keeps the variables.
  void Start(std::vector<double>* variables, int num_shared);

  // residual = sum of factor * variable - target. Up to 4 parts.
  void AddTerm(std::initializer_list<Part> parts, double target);

  // Half the sum of the squares.
  double Cost() const;

  // The smaller the radius, the closer the variables stay to where they are.
  // What no term decides on hardly moves. False, and no move, if the terms hold
  // impossible numbers.
  bool Step(double radius);

 private:
  // Not Eigen's usual index type: Ceres brings compiled code for that, which
  // the linker may take in place of ours though other flags made it.
  using Index = long;
  using SparseMatrix = Eigen::SparseMatrix<double, Eigen::ColMajor, Index>;

  struct Term {
    int num_parts;
    std::array<int, 4> variables;
    std::array<double, 4> factors;
    double target;
  };

  double Residual(const Term& term) const;
  void BuildEquations(double radius);
  bool Factorize();

  std::vector<double>* variables_ = nullptr;
  int num_local_ = 0;
  int num_shared_ = 0;
  std::vector<Term> terms_;

  // The normal equations: (local   meeting ) (local  part)   (slope)
  //                       (meeting shared  ) (shared part) = (slope)
  std::vector<Eigen::Triplet<double, Index>> entries_;
  SparseMatrix local_;  // Its lower triangle.
  Eigen::MatrixXd meeting_, shared_;
  Eigen::VectorXd slope_;

  // Where the last factorised matrix had entries.
  std::vector<Index> column_starts_, rows_;
  Eigen::SimplicialLDLT<SparseMatrix, Eigen::Lower, Eigen::AMDOrdering<Index>>
      factor_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_LEAST_SQUARES_H_
