/*
 * Includes Ceres through our header and then uses the log and check macros, whose names Ceres
 * defines as well, to see that ours are back. A small problem shows that the solver itself works.
 */
#include "base/ceres.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace {

TEST(CeresTest, StatementsStillReachOurLog) {
  std::vector<std::string> texts;
  // Each statement adds one text to the vector. The limited ones let their first pass through, so
  // all five arrive.
  LOG(INFO).CaptureInto(&texts) << 1;
  PLOG(ERROR).CaptureInto(&texts) << 2;
  LOG_FIRST_N(WARNING, 1).CaptureInto(&texts) << 3;
  LOG_EVERY_POW_2(WARNING).CaptureInto(&texts) << 4;
  VLOG(0).CaptureInto(&texts) << 5;
  EXPECT_EQ(texts.size(), 5);
}

TEST(CeresDeathTest, ChecksStillReachOurLog) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  int* const null = nullptr;
  EXPECT_DEATH(CHECK(null), "native : ceres_test.cc");
  EXPECT_DEATH(CHECK_EQ(1, 2), "native : ceres_test.cc");
  EXPECT_DEATH(CHECK_NE(1, 1), "native : ceres_test.cc");
  // Equal operands are the closest case in which < and > fail; <= and >= need a difference of one.
  EXPECT_DEATH(CHECK_LT(1, 1), "native : ceres_test.cc");
  EXPECT_DEATH(CHECK_LE(2, 1), "native : ceres_test.cc");
  EXPECT_DEATH(CHECK_GT(1, 1), "native : ceres_test.cc");
  EXPECT_DEATH(CHECK_GE(1, 2), "native : ceres_test.cc");
  EXPECT_DEATH(CHECK_NOTNULL(null), "native : ceres_test.cc");
}

// residual = x - 3
struct DistanceFromThree {
  // A template because Ceres calls it with double for values and with its Jet type for
  // derivatives.
  template <typename T>
  bool operator()(const T* x, T* residual) const {
    residual[0] = x[0] - 3.0;
    return true;
  }
};

TEST(CeresTest, Solves) {
  double x = 0;
  ceres::Problem problem;
  // The problem owns the cost function, which owns the functor, so neither is deleted here. The
  // sizes mean one residual and one parameter, and the null is for no loss function.
  problem.AddResidualBlock(
      new ceres::AutoDiffCostFunction<DistanceFromThree, 1, 1>(
          new DistanceFromThree),
      nullptr, &x);
  ceres::Solver::Summary summary;
  ceres::Solve({}, &problem, &summary);
  // The residual is 0 at x = 3, reached from 0 with default options.
  EXPECT_NEAR(x, 3, 1e-6);
}

}  // namespace
