/*
 * Checks the solver against a dense QR decomposition from Eigen and against small problems that
 * can be solved by hand. Each test calls Start, adds its terms and then takes a Step, which moves
 * the caller's vector in place, so the results are read from that vector. Solvers are reused
 * within a test, so that anything left over from an earlier Start or Step would show up in the
 * numbers.
 */
#include "wireless/android/camera/orthane/modules/least_squares.h"

#include <limits>
#include <random>
#include <vector>

#include "Eigen/QR"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

struct ProblemCase {
  const char* name;
  int num_local, num_shared;
  int distance;  // Between local variables that meet.
};

class ProblemTest : public testing::TestWithParam<ProblemCase> {};

// A chain of local variables, each tied to one or two shared ones.
TEST_P(ProblemTest, IsSolvedLikeADenseOne) {
  const ProblemCase& c = GetParam();
  const int size = c.num_local + c.num_shared;
  std::mt19937 random(5);
  std::uniform_real_distribution<double> number(-3, 3);
  std::vector<double> variables(size);
  LeastSquares solver;
  // Another pattern before must not matter, nor must the same one.
  for (const int distance : {3, c.distance, c.distance}) {
    // Two rows for each local variable give more equations than unknowns, 80 against 48 in
    // ManyShared, so that Cost has a remainder to report.
    Eigen::MatrixXd factors = Eigen::MatrixXd::Zero(2 * c.num_local, size);
    Eigen::VectorXd targets(2 * c.num_local);
    solver.Start(&variables, c.num_shared);
    for (int row = 0; row < 2 * c.num_local; ++row) {
      // In ManyShared, row 5 joins local variables 2 and 9 and shared variable 40 + 5 = 45. The
      // remainder closes the chain to a ring: row 79 joins 39 and 6.
      std::vector<int> parts = {row / 2, (row / 2 + distance) % c.num_local};
      if (c.num_shared > 0) parts.push_back(c.num_local + row % c.num_shared);
      for (const int part : parts) factors(row, part) = number(random);
      targets[row] = number(random);
      // A part names its variable by address, so the vector must keep its size while the solver
      // has terms.
      const auto part = [&](int i) -> LeastSquares::Part {
        return {factors(row, parts[i]), &variables[parts[i]]};
      };
      if (c.num_shared > 0) {
        solver.AddTerm({part(0), part(1), part(2)}, targets[row]);
      } else {
        solver.AddTerm({part(0), part(1)}, targets[row]);
      }
    }
    ASSERT_TRUE(solver.Step(LeastSquares::kWholeStep));
    const Eigen::VectorXd expected =
        factors.colPivHouseholderQr().solve(targets);
    // From the second pass on, the variables start at the previous solution. A whole step must
    // reach the minimum from there as well.
    EXPECT_THAT(variables,
                Pointwise(DoubleNear(1e-6),
                          std::vector<double>(expected.data(),
                                              expected.data() + size)));
    EXPECT_NEAR(solver.Cost(), (factors * expected - targets).squaredNorm() / 2,
                1e-6);
  }
}

INSTANTIATE_TEST_SUITE_P(LeastSquares, ProblemTest,
                         testing::Values(ProblemCase{"LocalOnly", 30, 0, 1},
                                         ProblemCase{"OneShared", 30, 1, 1},
                                         ProblemCase{"ManyShared", 40, 8, 7}),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

TEST(LeastSquaresTest, LeavesWhatNoTermDecidesOn) {
  // Only the difference of the first two counts, and both shared ones say the
  // same about the last.
  std::vector<double> v = {1, 2, 7, 0, 0, 0};
  LeastSquares solver;
  solver.Start(&v, 2);
  // Both variables move equally far in opposite directions, from 1 and 2 to -1 and 4. That makes
  // the difference 5 and keeps the sum at 3.
  solver.AddTerm({{1, &v[1]}, {-1, &v[0]}}, 5);
  solver.AddTerm({{2, &v[3]}, {-2, &v[4]}, {-2, &v[5]}}, 0);
  solver.AddTerm({{1, &v[3]}}, 4);
  ASSERT_TRUE(solver.Step(LeastSquares::kWholeStep));
  EXPECT_NEAR(v[1] - v[0], 5, 1e-6);
  EXPECT_NEAR(v[0] + v[1], 3, 1e-3);
  // This variable is in no term at all, so nothing may pull it from its place.
  EXPECT_NEAR(v[2], 7, 1e-9);
  EXPECT_NEAR(v[3], 4, 1e-6);
  EXPECT_NEAR(v[4] + v[5], 4, 1e-6);
  EXPECT_NEAR(solver.Cost(), 0, 1e-9);
}

TEST(LeastSquaresTest, MovesLessWithinASmallRadius) {
  std::vector<double> v = {0};
  LeastSquares solver;
  solver.Start(&v, 0);
  solver.AddTerm({{3, &v[0]}}, 12);
  // The minimum is at 12 / 3 = 4. With radius 1 each step covers half of what remains, first from
  // 0 to 2 and then from 2 to 3.
  ASSERT_TRUE(solver.Step(1));
  EXPECT_NEAR(v[0], 2, 1e-9);
  ASSERT_TRUE(solver.Step(1));
  EXPECT_NEAR(v[0], 3, 1e-9);
}

TEST(LeastSquaresTest, ImpossibleNumbersMoveNothing) {
  std::vector<double> v = {1, 2};
  LeastSquares solver;
  for (const double bad : {std::numeric_limits<double>::quiet_NaN(),
                           std::numeric_limits<double>::infinity()}) {
    solver.Start(&v, 1);
    solver.AddTerm({{1, &v[0]}, {1, &v[1]}}, bad);
    EXPECT_FALSE(solver.Step(LeastSquares::kWholeStep));
    // Start drops the bad target, so that this time only the factor can make Step fail.
    solver.Start(&v, 1);
    solver.AddTerm({{bad, &v[0]}, {1, &v[1]}}, 0);
    EXPECT_FALSE(solver.Step(LeastSquares::kWholeStep));
    EXPECT_THAT(v, ElementsAre(1, 2));
  }
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
