#ifndef SOLVER_EXT_FLOAT_SPARSE_CHOLESKY_H_
#define SOLVER_EXT_FLOAT_SPARSE_CHOLESKY_H_

#include <string>
#include <vector>

#include "Eigen/SparseCholesky"
#include "Eigen/SparseCore"

namespace solver_ext {

// One triangle of a symmetric matrix, row by row.
struct SymmetricSparseMatrix {
  enum class Storage { kLowerTriangular, kUpperTriangular };

  int Size() const { return static_cast<int>(row_starts.size()) - 1; }

  Storage storage;
  // The entries of row i are row_starts[i] ... row_starts[i + 1] - 1.
  std::vector<int> row_starts;
  std::vector<int> columns;
  std::vector<double> values;
  // The sizes of the groups of rows that belong together, such as the
  // coordinates of a point. May be empty.
  std::vector<int> blocks;
};

// Solves sparse normal equations in single precision, which takes half the
// memory. Refine the solution if that is not enough.
//
//   FloatSparseCholesky cholesky(FloatSparseCholesky::OrderingType::kAmd);
//   std::string message;
//   if (cholesky.FactorAndSolve(&lhs, rhs.data(), x.data(), &message) !=
//       FloatSparseCholesky::Result::kSuccess) {
//     LOG(WARNING) << message;
//   }
//
// The first matrix decides the order of elimination, so all must have entries
// in the same places. Nothing solves its equations with it yet.
class FloatSparseCholesky {
 public:
  enum class OrderingType {
    kNatural = 0,
    kAmd = 1,  // Approximate minimum degree, for few new entries.
  };

  enum class Result {
    kSuccess = 0,
    kFailure = 2,     // Of these numbers; others may do.
    kFatalError = 3,  // Of this use.
  };

  explicit FloatSparseCholesky(OrderingType ordering_type)
      : ordering_type_(ordering_type) {}

  // The triangle that suits the ordering. The other one works too.
  SymmetricSparseMatrix::Storage StorageType() const;

  // Everything but kSuccess comes with a message.
  Result Factorize(const SymmetricSparseMatrix* lhs, std::string* message);
  Result Solve(const double* rhs, double* solution, std::string* message) const;
  Result FactorAndSolve(const SymmetricSparseMatrix* lhs, const double* rhs,
                        double* solution, std::string* message);

 private:
  using Matrix = Eigen::SparseMatrix<float>;
  using Permutation = Eigen::PermutationMatrix<Eigen::Dynamic, Eigen::Dynamic>;

  void Analyze(const SymmetricSparseMatrix& lhs);

  const OrderingType ordering_type_;

  // Of the first matrix; empty until then.
  std::vector<int> row_starts_;
  std::vector<int> columns_;
  Permutation permutation_;

  Eigen::SimplicialLDLT<Matrix, Eigen::Lower, Eigen::NaturalOrdering<int>>
      factor_;
  bool factorized_ = false;
};

}  // namespace solver_ext

#endif  // SOLVER_EXT_FLOAT_SPARSE_CHOLESKY_H_
