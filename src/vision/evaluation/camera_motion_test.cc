/*
 * Runs the whole chain from frames to homographies on a rendered sequence whose motions are known.
 * The corners of the first frame are tracked through all later ones, and each step gives a
 * homography that is compared with the true one at the frame's corners. The tests vary the
 * pyramids and the number of threads but share the frames.
 */
#include "vision/evaluation/camera_motion.h"

#include <vector>

#include "Eigen/Core"
#include "gtest/gtest.h"
#include "vision/evaluation/moving_texture.h"
#include "vision/tracking/gaussian_pyramid.h"
#include "vision/tracking/laplacian_pyramid.h"

namespace vision::evaluation {
namespace {

using Eigen::Matrix3d;

constexpr int kWidth = 640, kHeight = 360;

const MovingTexture& Sequence() {
  // Rendered at the first call and never deleted, so the tests pay for it once.
  static const auto* const sequence = new MovingTexture(kWidth, kHeight, 5);
  return *sequence;
}

std::vector<Matrix3d> EstimateMotions(tracking::KLTPyramidFactory* factory,
                                      int num_threads) {
  tracking::KLTTrackerOptions options = TrackerOptions();
  options.num_threads = num_threads;
  tracking::KLTTracker tracker(options, factory);
  const auto& frames = Sequence().frames;
  tracker.Initialize(frames[0], DetectFeatures(frames[0]));
  std::vector<Matrix3d> motions;
  for (size_t i = 1; i < frames.size(); ++i) {
    tracker.TrackImage(frames[i]);
    // Entry i - 1 belongs to the step from frame i - 1 to i, as in Sequence().motions.
    motions.push_back(EstimateHomography(LastMatches(tracker)));
  }
  return motions;
}

void ExpectTrueMotions(const std::vector<Matrix3d>& motions) {
  for (size_t i = 0; i < motions.size(); ++i) {
    EXPECT_LT(
        CornerDistance(motions[i], Sequence().motions[i], kWidth, kHeight), 0.5)
        << "from frame " << i;
  }
}

TEST(CameraMotionTest, IsFoundOverGaussianPyramids) {
  tracking::GaussianPyramidFactory factory(PyramidOptions());
  ExpectTrueMotions(EstimateMotions(&factory, 1));
}

TEST(CameraMotionTest, IsFoundOverLaplacianPyramids) {
  tracking::LaplacianPyramidFactory factory(PyramidOptions());
  ExpectTrueMotions(EstimateMotions(&factory, 1));
}

TEST(CameraMotionTest, IsTheSameInEveryRunWithAnyNumberOfThreads) {
  tracking::GaussianPyramidFactory factory(PyramidOptions());
  const std::vector<Matrix3d> motions = EstimateMotions(&factory, 1);
  // Compares the matrices exactly, without a tolerance.
  EXPECT_EQ(EstimateMotions(&factory, 1), motions);
  EXPECT_EQ(EstimateMotions(&factory, 4), motions);
}

}  // namespace
}  // namespace vision::evaluation
