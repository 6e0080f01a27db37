/*
 * Runs the solver on a toy problem whose models are plain numbers set by each test, so that costs
 * and iteration counts can be worked out by hand. The random samples have no influence, since Fit
 * ignores them: every iteration offers the same candidates, and after the first one none is
 * cheaper than the best. The tests cover the iteration limit, the confidence, the choice between
 * models and bad input.
 */
#include "vision/sfm/ransac_solver.h"

#include <cmath>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace vision::sfm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Every sample yields the same models: numbers that x1 should equal.
struct NumberProblem {
  // Enters the iteration counts as the exponent of the inlier ratio, and is the least number of
  // inliers a model needs.
  static constexpr int kSampleSize = 4;
  using Model = float;

  // Assigning rather than appending is enough here, as the solver clears the vector before each
  // call.
  static void Fit(const std::vector<PointMatch>&, std::vector<float>* models) {
    *models = candidates;
  }
  static double Residual(const PointMatch& match, float model) {
    return std::abs(match.x1 - model);
  }

  // Static because Fit is, so it outlasts a test: each test that gets as far as fitting sets it
  // first.
  static std::vector<float> candidates;
};
std::vector<float> NumberProblem::candidates;

RansacOptions Options() {
  RansacOptions options;
  options.max_iterations = 1000;
  options.expected_confidence = 0.999;
  options.inlier_threshold = 1;
  options.use_truncated_cost = true;
  return options;
}

// Of ten matches, the first `num_inliers` are 0, the others 50.
std::vector<PointMatch> Matches(int num_inliers) {
  // 50 is far beyond the threshold of 1 from the model 0, so these matches are clear outliers.
  std::vector<PointMatch> matches(10, {50, 0, 0, 0});
  for (int i = 0; i < num_inliers; ++i) matches[i].x1 = 0;
  return matches;
}

struct IterationsCase {
  const char* name;
  int num_inliers, min_iterations, max_iterations, expected_min_inliers;
  int num_iterations;
};

class RansacIterationsTest : public testing::TestWithParam<IterationsCase> {};

// The only model is 0, so the inlier ratio is num_inliers / 10 from the first iteration on, and
// the limit is lowered at most once after the first guess.
TEST_P(RansacIterationsTest, FollowTheInlierRatioWithinTheLimits) {
  const IterationsCase& c = GetParam();
  RansacOptions options = Options();
  options.min_iterations = c.min_iterations;
  options.max_iterations = c.max_iterations;
  options.expected_min_inliers = c.expected_min_inliers;
  NumberProblem::candidates = {0};
  float model;
  RansacSummary summary;
  RansacSolver<NumberProblem>(options).Solve(Matches(c.num_inliers), &model,
                                             &summary);
  EXPECT_EQ(summary.num_iterations, c.num_iterations);
  // In these cases a count of 0 goes with finding no model, which leaves the summary empty.
  EXPECT_EQ(summary.inliers.size(), c.num_iterations == 0 ? 0 : c.num_inliers);
}

// Half of the matches give good samples with probability 0.5^4 = 0.0625, and log(0.001) /
// log(0.9375) = 107.03 rounds up to 108; the next two cases clamp this to 100 and 200. A guess of
// 8 inliers gives 0.8^4 = 0.4096 and 14 iterations, which the later 108 cannot raise. A guess of
// 10 means a ratio of 1 and so the minimum, here 0: the loop never runs. Three inliers are fewer
// than a sample, so the model is passed over.
INSTANTIATE_TEST_SUITE_P(
    Ransac, RansacIterationsTest,
    testing::Values(IterationsCase{"Half", 5, 4, 1000, 0, 108},
                    IterationsCase{"AboveMaximum", 5, 4, 100, 0, 100},
                    IterationsCase{"BelowMinimum", 5, 200, 1000, 0, 200},
                    IterationsCase{"AllAreInliers", 10, 4, 1000, 0, 4},
                    IterationsCase{"FirstGuess", 5, 4, 1000, 8, 14},
                    IterationsCase{"GuessLeavesNoIteration", 5, 0, 1000, 10, 0},
                    IterationsCase{"FewerInliersThanASample", 3, 4, 50, 0, 0}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(RansacSolverTest, ConfidenceIsThatOfHavingDrawnAGoodSample) {
  RansacOptions options = Options();
  options.max_iterations = 20;
  NumberProblem::candidates = {0};
  float model;
  RansacSummary summary;
  RansacSolver<NumberProblem>(options).Solve(Matches(5), &model, &summary);
  // The 108 iterations required exceed the maximum, so the limit stays 20.
  EXPECT_NEAR(summary.confidence, 1 - std::pow(1 - 0.0625, 20), 1e-12);
  RansacSolver<NumberProblem>(options).Solve(Matches(10), &model, &summary);
  // With inliers only, the limit drops to the minimum of 0, but the confidence is 1 without regard
  // to it.
  EXPECT_EQ(summary.confidence, 1);
}

TEST(RansacSolverTest, WorseModelsChangeNothing) {
  // The model 0 has 6 inliers and costs 4; 50 has 4 inliers and costs 6. 1000 and NAN have no
  // inliers, as a comparison with NaN is false.
  NumberProblem::candidates = {1000, 0, 50, 1000, NAN};
  float model;
  RansacSummary summary;
  // The solver keeps a reference to the options; the temporary lives until the end of this
  // statement, and so does the solver.
  RansacSolver<NumberProblem>(Options()).Solve(Matches(6), &model, &summary);
  EXPECT_EQ(model, 0);
  EXPECT_THAT(summary.inliers, ElementsAre(0, 1, 2, 3, 4, 5));
}

TEST(RansacSolverTest, OnlyTruncatedCostTellsInliersApart) {
  RansacOptions options = Options();
  NumberProblem::candidates = {0.5f, 0.25f};
  float model;
  RansacSummary summary;
  RansacSolver<NumberProblem>(options).Solve(Matches(6), &model, &summary);
  // Six residuals and four outliers cost 6 * 0.5 + 4 = 7 for the first model and 6 * 0.25 + 4 =
  // 5.5 for the second.
  EXPECT_EQ(model, 0.25f);
  options.use_truncated_cost = false;
  RansacSolver<NumberProblem>(options).Solve(Matches(6), &model, &summary);
  // Now both cost 4, and a model must be strictly cheaper to replace the best, so the first one
  // stays.
  EXPECT_EQ(model, 0.5f);
}

TEST(RansacSolverTest, TooFewMatchesAreAnError) {
  base::LogCapture log;
  RansacSummary summary;
  // A leftover from an earlier run, which Solve must clear even when it gives up.
  summary.inliers = {1};
  float model = 7;
  RansacSolver<NumberProblem>(Options()).Solve({3, {0, 0, 0, 0}}, &model,
                                               &summary);
  EXPECT_THAT(summary.inliers, IsEmpty());
  EXPECT_EQ(model, 7);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Too few data points (3 < 4) for RANSAC"));
}

TEST(RansacSolverDeathTest, ConfidenceLiesBetweenZeroAndOne) {
  RansacOptions options = Options();
  // The bounds are exclusive: at 1 the required iterations would need the logarithm of 0.
  options.expected_confidence = 1;
  EXPECT_DEATH(RansacSolver<NumberProblem>{options},
               "options.expected_confidence < 1.0");
}

}  // namespace
}  // namespace vision::sfm
