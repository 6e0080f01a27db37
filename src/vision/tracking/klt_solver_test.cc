/*
 * Tracks points on smooth waves whose shift is known exactly, so results can be compared with
 * numbers. Waves draws the pattern and builds its pyramid; most tests then track from a still
 * picture to a shifted one. Two parameterised suites cover how a point gets lost: one tightens a
 * single option per case, the other moves the window over the image's edges.
 */
#include "vision/tracking/klt_solver.h"

#include <cmath>
#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "vision/image/test_util.h"
#include "vision/tracking/gaussian_pyramid.h"

namespace vision::tracking {
namespace {

constexpr ImagePoint kPoint = {30, 33};
constexpr ImagePoint kMotion = {1.6f, -1.2f};

// Waves that moved by the given distance.
std::unique_ptr<KLTPyramid> Waves(ImagePoint motion, int num_levels = 1,
                                  int width = 64, int height = 64) {
  WImageBufferC<uint8_t, 1> image(width, height);
  image::FillImage(
      [&](int x, int y) {
        // One wave is 24 pixels wide and the other 20 high, so there are gradients in both
        // directions. Values stay between 28 and 228, within a byte. Subtracting the motion moves
        // the pattern by it: what was at x is now at x + motion.x.
        return std::lround(128 + 50 * std::sin(2 * M_PI * (x - motion.x) / 24) +
                           50 * std::sin(2 * M_PI * (y - motion.y) / 20));
      },
      &image);
  auto pyramid = GaussianPyramidFactory({0, num_levels}).Create();
  pyramid->Compute(image);
  return pyramid;
}

TEST(KLTSolverTest, OneStepGoesHalfTheWay) {
  KLTSolverOptions options;
  // Room for a single step, which ends the search because it is shorter than the threshold of 5.
  // On an even slope it would cover 0.8 and -0.6, half of the motion; the curve of the waves makes
  // it slightly more.
  options.max_iterations = 0;
  options.convergence_threshold = 5;
  ImagePoint result;
  ASSERT_TRUE(KLTSolver(options).Track(*Waves({0, 0}), *Waves(kMotion), kPoint,
                                       kPoint, &result, nullptr));
  EXPECT_NEAR(result.x - kPoint.x, 0.825, 0.002);
  EXPECT_NEAR(result.y - kPoint.y, -0.616, 0.002);
}

TEST(KLTSolverTest, LevelsFollowFarMotion) {
  // Further than the window reaches, which is 3 pixels to each side. On the smallest of three
  // levels about a quarter remains, 1.6 and -1.3.
  const ImagePoint motion = {6.4f, -5.3f};
  ImagePoint result;
  float residual;
  KLTSolver solver(KLTSolverOptions{});
  ASSERT_TRUE(solver.Track(*Waves({0, 0}, 3), *Waves(motion, 3), kPoint, kPoint,
                           &result, &residual));
  EXPECT_NEAR(result.x - kPoint.x, motion.x, 0.05);
  EXPECT_NEAR(result.y - kPoint.y, motion.y, 0.05);
  EXPECT_LT(residual, 1);
}

TEST(KLTSolverTest, PredictionSavesTheSearch) {
  KLTSolverOptions options;
  // The one step allowed must be below 0.05. From the right place it is; from kPoint it would be
  // about 0.8, and the point would be lost.
  options.max_iterations = 0;
  ImagePoint result;
  EXPECT_TRUE(KLTSolver(options).Track(
      *Waves({0, 0}), *Waves(kMotion), kPoint,
      {kPoint.x + kMotion.x, kPoint.y + kMotion.y}, &result, nullptr));
}

struct LossCase {
  const char* name;
  KLTSolverOptions options;
};

class KLTLossTest : public testing::TestWithParam<LossCase> {};

TEST_P(KLTLossTest, PointIsLost) {
  ImagePoint result;
  const auto previous = Waves({0, 0}), current = Waves(kMotion);
  // The default options must succeed on the same images, so that the failure below is due to the
  // option that the case changes.
  ASSERT_TRUE(
      KLTSolver(KLTSolverOptions{})
          .Track(*previous, *current, kPoint, kPoint, &result, nullptr));
  EXPECT_FALSE(
      KLTSolver(GetParam().options)
          .Track(*previous, *current, kPoint, kPoint, &result, nullptr));
}

// Values are in the order of the fields of KLTSolverOptions, with one changed in each case. The
// first step of about 0.8 exceeds a max_step of 0.5. With max_iterations 3 there are four steps of
// roughly 0.8, 0.4, 0.2 and 0.1, and the last is still too long to end the search.
INSTANTIATE_TEST_SUITE_P(
    KLTSolver, KLTLossTest,
    testing::Values(LossCase{"TooLittleTexture", {7, 1e12f, 10, 10, 15, 0.05f}},
                    LossCase{"StepTooLong", {7, 0.01f, 0.5f, 10, 15, 0.05f}},
                    LossCase{"TooDifferent", {7, 0.01f, 10, 0.01f, 15, 0.05f}},
                    LossCase{"TooManySteps", {7, 0.01f, 10, 10, 3, 0.05f}}),
    [](const auto& info) { return std::string(info.param.name); });

struct EdgeCase {
  const char* name;
  int width, height;
  ImagePoint point;
  bool tracked;
};

class KLTEdgeTest : public testing::TestWithParam<EdgeCase> {};

TEST_P(KLTEdgeTest, HalfTheWindowMustBeInside) {
  const EdgeCase& c = GetParam();
  const auto pyramid = Waves({0, 0}, 1, c.width, c.height);
  ImagePoint result;
  // Both images are the same and the guess is the point itself, so there is nothing to search for
  // and the window's size decides.
  EXPECT_EQ(KLTSolver(KLTSolverOptions{})
                .Track(*pyramid, *pyramid, c.point, c.point, &result, nullptr),
            c.tracked);
}

INSTANTIATE_TEST_SUITE_P(
    KLTSolver, KLTEdgeTest,
    testing::Values(EdgeCase{"OnTheLeftEdge", 64, 64, {0, 33}, true},
                    EdgeCase{"OnTheRightEdge", 64, 64, {63, 33}, true},
                    EdgeCase{"BetweenTheLastPixels", 64, 64, {62.5f, 33}, true},
                    EdgeCase{"BeyondTheEdge", 64, 64, {-0.5f, 33}, false},
                    EdgeCase{"InTheCorner", 64, 64, {0, 0}, false},
                    EdgeCase{"FarOutside", 64, 64, {1e20f, -1e20f}, false},
                    EdgeCase{"NoNumber", 64, 64, {NAN, 33}, false},
                    // All four columns fit the window only on a pixel's centre.
                    EdgeCase{"ThinImage", 4, 64, {0, 33}, true},
                    EdgeCase{"JustOffThePixel", 4, 64, {1e-9f, 33}, false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(KLTSolverDeathTest, WindowHasAMiddle) {
  KLTSolverOptions options;
  options.window_size = 8;
  // The braces matter: with parentheses the statement would declare a variable called options.
  EXPECT_DEATH(KLTSolver{options}, "Window size must be odd");
}

}  // namespace
}  // namespace vision::tracking
