/*
 * Solves small symmetric systems with known answers and checks which inputs the solver turns away.
 * GridMatrix builds one triangle of a 30 by 30 matrix, Multiply makes the right-hand side from a
 * chosen solution, and ExpectSolves compares the solver's answer with that solution. Most tests
 * give one solver several matrices in turn, because the first pattern and a failed factorization
 * affect later calls.
 */
#include "solver_ext/float_sparse_cholesky.h"

#include <cmath>
#include <string>
#include <vector>

#include "gtest/gtest.h"

namespace solver_ext {
namespace {

using OrderingType = FloatSparseCholesky::OrderingType;
using Result = FloatSparseCholesky::Result;
using Storage = SymmetricSparseMatrix::Storage;

// `diagonal` on the diagonal and -1 between neighbours of a grid with 6
// columns.
SymmetricSparseMatrix GridMatrix(Storage storage, double diagonal) {
  // With 29 pairs at distance 1 and 24 at distance 6, no index has more than four neighbours. A
  // diagonal of 5 thus outweighs the -1 entries of every row, which makes the matrix positive
  // definite.
  constexpr int kSize = 30;
  SymmetricSparseMatrix matrix;
  matrix.storage = storage;
  matrix.row_starts = {0};
  for (int row = 0; row < kSize; ++row) {
    for (int column = 0; column < kSize; ++column) {
      const bool stored =
          storage == Storage::kLowerTriangular ? column <= row : column >= row;
      const int distance = std::abs(row - column);
      if (!stored || (distance != 0 && distance != 1 && distance != 6))
        continue;
      matrix.columns.push_back(column);
      matrix.values.push_back(distance == 0 ? diagonal : -1);
    }
    matrix.row_starts.push_back(matrix.columns.size());
  }
  return matrix;
}

std::vector<double> Multiply(const SymmetricSparseMatrix& matrix,
                             const std::vector<double>& x) {
  std::vector<double> product(x.size());
  for (int row = 0; row < matrix.Size(); ++row) {
    for (int i = matrix.row_starts[row]; i < matrix.row_starts[row + 1]; ++i) {
      const int column = matrix.columns[i];
      product[row] += matrix.values[i] * x[column];
      // A stored entry off the diagonal stands for its mirror image too. In the lower triangle,
      // the -1 at row 1, column 0 subtracts x[0] from product[1] and x[1] from product[0].
      if (column != row) product[column] += matrix.values[i] * x[row];
    }
  }
  return product;
}

void ExpectSolves(FloatSparseCholesky* cholesky,
                  const SymmetricSparseMatrix& matrix) {
  std::vector<double> expected;
  for (int i = 0; i < matrix.Size(); ++i) expected.push_back(i % 7 - 3);
  std::vector<double> solution(expected.size());
  std::string message;
  // The temporary right-hand side lives until the whole expression ends, so its data outlasts the
  // call. A failure here leaves only this helper; the calling test goes on.
  ASSERT_EQ(cholesky->FactorAndSolve(&matrix, Multiply(matrix, expected).data(),
                                     solution.data(), &message),
            Result::kSuccess)
      << message;
  for (size_t i = 0; i < expected.size(); ++i) {
    EXPECT_NEAR(solution[i], expected[i], 1e-5) << i;
  }
}

struct SolveCase {
  const char* name;
  OrderingType ordering;
  Storage storage;
  std::vector<int> blocks;
};

class SolveTest : public testing::TestWithParam<SolveCase> {};

TEST_P(SolveTest, FindsTheSolution) {
  FloatSparseCholesky cholesky(GetParam().ordering);
  // The same pattern with other values follows the first one's order.
  for (const double diagonal : {5.0, 9.0}) {
    SymmetricSparseMatrix matrix = GridMatrix(GetParam().storage, diagonal);
    matrix.blocks = GetParam().blocks;
    ExpectSolves(&cholesky, matrix);
  }
}

// Both orderings meet both triangles. The blocks of the last case add up to 2 + 4 + 6 + 1 + 5 + 12
// = 30, the size of the matrix.
INSTANTIATE_TEST_SUITE_P(
    FloatSparseCholesky, SolveTest,
    testing::Values(
        SolveCase{
            "Natural", OrderingType::kNatural, Storage::kUpperTriangular, {}},
        SolveCase{"NaturalLower",
                  OrderingType::kNatural,
                  Storage::kLowerTriangular,
                  {}},
        SolveCase{"Amd", OrderingType::kAmd, Storage::kLowerTriangular, {}},
        SolveCase{
            "AmdUpper", OrderingType::kAmd, Storage::kUpperTriangular, {}},
        SolveCase{"AmdInBlocks",
                  OrderingType::kAmd,
                  Storage::kLowerTriangular,
                  {2, 4, 6, 1, 5, 12}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FloatSparseCholeskyTest, RecoversFromABadMatrix) {
  FloatSparseCholesky cholesky(OrderingType::kAmd);
  std::vector<double> x(30);
  std::string message;
  // With a diagonal of 1, the all-ones vector gives 30 - 2 * 53 = -76, so the matrix is not
  // positive definite. 1e300 is finite as a double but beyond the range of a float.
  for (const double diagonal : {1.0, 0.0, std::nan(""), 1e300}) {
    const SymmetricSparseMatrix bad =
        GridMatrix(Storage::kLowerTriangular, diagonal);
    message.clear();
    EXPECT_EQ(cholesky.Factorize(&bad, &message), Result::kFailure) << diagonal;
    EXPECT_EQ(message, "CHOLMOD warning: Matrix not positive definite.");
    EXPECT_EQ(cholesky.Solve(x.data(), x.data(), &message), Result::kFailure);
    EXPECT_EQ(message,
              "cholmod_solve failed. CHOLMOD status is not CHOLMOD_OK");
  }
  ExpectSolves(&cholesky, GridMatrix(Storage::kLowerTriangular, 5));
}

TEST(FloatSparseCholeskyTest, RefusesWrongUse) {
  FloatSparseCholesky cholesky(OrderingType::kAmd);
  std::vector<double> x(30);
  std::string message;
  EXPECT_EQ(cholesky.Solve(x.data(), x.data(), &message), Result::kFatalError);
  EXPECT_EQ(message, "Solve called without a call to Factorize first.");
  EXPECT_EQ(cholesky.Factorize(nullptr, &message), Result::kFatalError);
  EXPECT_EQ(message, "Failure: Input lhs is NULL.");

  SymmetricSparseMatrix outside = GridMatrix(Storage::kLowerTriangular, 5);
  // Entry 3 is column 1 of row 2, after one entry in row 0 and two in row 1. Column 30 is one past
  // the last.
  outside.columns[3] = 30;
  EXPECT_EQ(cholesky.Factorize(&outside, &message), Result::kFatalError);
  EXPECT_EQ(message, "CHOLMOD failure: Invalid input.");

  SymmetricSparseMatrix negative = GridMatrix(Storage::kLowerTriangular, 5);
  // The sum is still 30, so the total alone does not give the negative size away.
  negative.blocks = {31, -1};
  EXPECT_EQ(cholesky.Factorize(&negative, &message), Result::kFatalError);

  // Entries in other places than before.
  ExpectSolves(&cholesky, GridMatrix(Storage::kLowerTriangular, 5));
  // Holds 83 entries like the lower triangle, so the pattern differs while the count does not.
  const SymmetricSparseMatrix upper = GridMatrix(Storage::kUpperTriangular, 5);
  EXPECT_EQ(cholesky.Factorize(&upper, &message), Result::kFatalError);
}

TEST(FloatSparseCholeskyTest, PrefersATriangleForEachOrdering) {
  EXPECT_EQ(FloatSparseCholesky(OrderingType::kNatural).StorageType(),
            Storage::kUpperTriangular);
  EXPECT_EQ(FloatSparseCholesky(OrderingType::kAmd).StorageType(),
            Storage::kLowerTriangular);
}

}  // namespace
}  // namespace solver_ext
