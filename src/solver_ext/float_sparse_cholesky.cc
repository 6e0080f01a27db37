/*
 * Factorizes a symmetric sparse matrix, given as one triangle in doubles, and solves with it in
 * floats. The first valid call of Factorize chooses the order of elimination and keeps it with the
 * structure; later calls must bring the same structure and renew only the numbers. An empty
 * row_starts_ means that no matrix was accepted yet, and factorized_ tells whether the latest call
 * left a factor that Solve can use.
 */
#include "solver_ext/float_sparse_cholesky.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <numeric>

#include "Eigen/OrderingMethods"

namespace solver_ext {
namespace {

using Storage = SymmetricSparseMatrix::Storage;

// Whether the triangle can be read at all.
bool IsConsistent(const SymmetricSparseMatrix& matrix) {
  // Size() is -1 without any row starts, so testing it first keeps front() away from an empty
  // vector. Sorted starts from 0 to the number of columns keep every row inside the arrays.
  const std::vector<int>& starts = matrix.row_starts;
  const int size = matrix.Size();
  return size > 0 && starts.front() == 0 &&
         std::is_sorted(starts.begin(), starts.end()) &&
         static_cast<size_t>(starts.back()) == matrix.columns.size() &&
         std::all_of(
             matrix.columns.begin(), matrix.columns.end(),
             [=](int column) { return column >= 0 && column < size; }) &&
         (matrix.blocks.empty() ||
          (std::all_of(matrix.blocks.begin(), matrix.blocks.end(),
                       [](int block) { return block > 0; }) &&
           std::accumulate(matrix.blocks.begin(), matrix.blocks.end(),
                           int64_t{0}) == size));
}

// The rows in the order in which to eliminate them. Blocks stay together, which
// is faster than looking at each row.
std::vector<int> MinimumDegreeOrder(const SymmetricSparseMatrix& matrix) {
  // With blocks {2, 1}, block_of_row is {0, 0, 1} and first_row is {0, 2}. If the ordering puts
  // block 1 first, the rows come out as 2, 0, 1.
  std::vector<int> blocks = matrix.blocks;
  if (blocks.empty()) blocks.assign(matrix.Size(), 1);
  std::vector<int> block_of_row;
  std::vector<int> first_row;
  for (size_t block = 0; block < blocks.size(); ++block) {
    first_row.push_back(block_of_row.size());
    block_of_row.insert(block_of_row.end(), blocks[block], block);
  }

  std::vector<Eigen::Triplet<float>> entries;
  for (int row = 0; row < matrix.Size(); ++row) {
    for (int i = matrix.row_starts[row]; i < matrix.row_starts[row + 1]; ++i) {
      entries.emplace_back(block_of_row[row], block_of_row[matrix.columns[i]],
                           1);
    }
  }
  Eigen::SparseMatrix<float> pattern(blocks.size(), blocks.size());
  pattern.setFromTriplets(entries.begin(), entries.end());
  Eigen::AMDOrdering<int>::PermutationType block_order;
  Eigen::AMDOrdering<int>()(pattern, block_order);

  std::vector<int> order;
  for (size_t i = 0; i < blocks.size(); ++i) {
    const int block = block_order.indices()[i];
    for (int k = 0; k < blocks[block]; ++k)
      order.push_back(first_row[block] + k);
  }
  return order;
}

}  // namespace

// An upper triangle stored by rows has the same layout as a lower one stored by columns, which is
// what the factor reads, so the natural order needs no rearranging.
Storage FloatSparseCholesky::StorageType() const {
  return ordering_type_ == OrderingType::kNatural ? Storage::kUpperTriangular
                                                  : Storage::kLowerTriangular;
}

void FloatSparseCholesky::Analyze(const SymmetricSparseMatrix& lhs) {
  row_starts_ = lhs.row_starts;
  columns_ = lhs.columns;
  // The permutation tells where each row goes.
  permutation_.setIdentity(lhs.Size());
  if (ordering_type_ == OrderingType::kAmd) {
    const std::vector<int> order = MinimumDegreeOrder(lhs);
    // Inverts the list, which gives the row at each position, while the permutation needs the
    // position of each row: {2, 0, 1} becomes {1, 2, 0}.
    for (int i = 0; i < lhs.Size(); ++i) permutation_.indices()[order[i]] = i;
  }
}

FloatSparseCholesky::Result FloatSparseCholesky::Factorize(
    const SymmetricSparseMatrix* lhs, std::string* message) {
  // Cleared first, so that a call that fails cannot leave Solve with the factor of an older
  // matrix.
  factorized_ = false;
  if (lhs == nullptr) {
    *message = "Failure: Input lhs is NULL.";
    return Result::kFatalError;
  }
  const bool first = row_starts_.empty();
  const bool valid =
      first ? IsConsistent(*lhs)
            : lhs->row_starts == row_starts_ && lhs->columns == columns_;
  if (!valid || lhs->values.size() != lhs->columns.size()) {
    *message = "CHOLMOD failure: Invalid input.";
    return Result::kFatalError;
  }
  if (first) Analyze(*lhs);

  const std::vector<float> values(lhs->values.begin(), lhs->values.end());
  const Eigen::Map<const Eigen::SparseMatrix<float, Eigen::RowMajor>> triangle(
      lhs->Size(), lhs->Size(), values.size(), row_starts_.data(),
      columns_.data(), values.data());
  Matrix permuted(lhs->Size(), lhs->Size());
  // A permutation can move entries across the diagonal, so the triangle is permuted as a full
  // symmetric matrix. Both branches fill the lower half, the one that factor_ reads.
  if (lhs->storage == Storage::kLowerTriangular) {
    permuted.selfadjointView<Eigen::Lower>() =
        triangle.selfadjointView<Eigen::Lower>().twistedBy(permutation_);
  } else {
    permuted.selfadjointView<Eigen::Lower>() =
        triangle.selfadjointView<Eigen::Upper>().twistedBy(permutation_);
  }
  if (first) factor_.analyzePattern(permuted);
  factor_.factorize(permuted);
  // LDLT also succeeds with negative pivots: a diagonal matrix of 1 and -1 gives just these as D.
  // Only the check of the signs finds that it is not positive definite.
  factorized_ = factor_.info() == Eigen::Success &&
                factor_.vectorD().allFinite() &&
                factor_.vectorD().minCoeff() > 0;
  if (!factorized_) {
    *message = "CHOLMOD warning: Matrix not positive definite.";
    return Result::kFailure;
  }
  return Result::kSuccess;
}

FloatSparseCholesky::Result FloatSparseCholesky::Solve(
    const double* rhs, double* solution, std::string* message) const {
  if (row_starts_.empty()) {
    *message = "Solve called without a call to Factorize first.";
    return Result::kFatalError;
  }
  if (!factorized_) {
    *message = "cholmod_solve failed. CHOLMOD status is not CHOLMOD_OK";
    return Result::kFailure;
  }
  const Eigen::Index size = permutation_.size();
  const Eigen::VectorXf b =
      Eigen::Map<const Eigen::VectorXd>(rhs, size).cast<float>();
  // The factor belongs to the permuted matrix, so the right side is permuted too and the result is
  // turned back. As b is a copy, rhs and solution may be the same array.
  const Eigen::VectorXf permuted = factor_.solve(permutation_ * b);
  Eigen::Map<Eigen::VectorXd>(solution, size) =
      (permutation_.inverse() * permuted).cast<double>();
  return Result::kSuccess;
}

FloatSparseCholesky::Result FloatSparseCholesky::FactorAndSolve(
    const SymmetricSparseMatrix* lhs, const double* rhs, double* solution,
    std::string* message) {
  const Result result = Factorize(lhs, message);
  return result == Result::kSuccess ? Solve(rhs, solution, message) : result;
}

}  // namespace solver_ext
