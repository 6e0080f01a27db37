/*
 * Runs the estimation on a rendered sequence whose true motion is known, and compares the two in
 * pixels. The same check is repeated for each kind of detector and pyramid and for several
 * threads. Further tests cover what carries over from one frame to the next: the loss of all
 * features, the renewal of features, and the fixed frame size.
 */
#include "wireless/android/camera/eis/lib_eis/fast_klt_motion_estimation.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "Eigen/Core"
#include "gtest/gtest.h"
#include "vision/evaluation/moving_texture.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using Luma = common::Plane<uint8_t, 1>;
using vision::evaluation::Map;
using vision::evaluation::MovingTexture;

constexpr int kWidth = 640, kHeight = 360, kNumFrames = 5;
constexpr float kFocalRatio = 1.4f;

// Built on first use and shared by the tests, which only read it. It is never deleted, so nothing
// depends on the order of destruction at exit.
const MovingTexture& Sequence() {
  static const auto* const sequence =
      new MovingTexture(kWidth, kHeight, kNumFrames);
  return *sequence;
}

// A copy whose rows are further apart than they are long.
Luma Frame(int index) {
  const auto& image = Sequence().frames[index];
  Luma luma;
  // Rows start 664 bytes apart. Code that took the width for the stride would read a slanted image
  // and fail the comparison with the true motion.
  EXPECT_TRUE(luma.Allocate(kWidth, kHeight, kWidth + 24));
  for (int y = 0; y < kHeight; ++y) {
    std::copy_n(image.Row(y), kWidth, luma.Row(y));
  }
  return luma;
}

// The estimate is in normalised coordinates, the true motion in pixels. The values come row by
// row, while Eigen stores by column unless told otherwise, hence the RowMajor type.
Eigen::Matrix3d InPixels(const HomographyTransform& motion) {
  Eigen::Matrix<float, 3, 3, Eigen::RowMajor> matrix;
  std::copy_n(motion.Values().begin(), matrix.size(), matrix.data());
  common::HomographyNormalizedToPixels(matrix.data(), matrix.size(), kWidth,
                                       kHeight);
  return matrix.cast<double>();
}

struct EstimationCase {
  const char* name;
  FastKLTParams params;
};

EstimationCase KltFeatures() {
  FastKLTParams params;
  params.use_fast_detector = false;
  return {"KltFeatures", params};
}

EstimationCase LaplacianPyramid() {
  FastKLTParams params;
  params.pyramid_type = 1;
  return {"LaplacianPyramid", params};
}

EstimationCase ManyThreads() {
  FastKLTParams params;
  // More than the 16 cells of the default grid, so this also covers the limit on the number of
  // threads.
  params.num_detection_threads = 50;
  params.tracker_num_threads = 3;
  return {"ManyThreads", params};
}

class FastKLTMotionEstimationTest
    : public testing::TestWithParam<EstimationCase> {};

TEST_P(FastKLTMotionEstimationTest, FindsHowTheCameraMoves) {
  FastKLTMotionEstimation estimation(kWidth, kHeight, GetParam().params);
  // There is nothing to compare the first frame with, so the motion has to be the identity and be
  // marked as not valid.
  estimation.Estimate(Frame(0), kFocalRatio);
  EXPECT_FALSE(estimation.motion_record().homography_valid);
  EXPECT_EQ(estimation.motion().Values(), HomographyTransform().Values());
  for (int i = 1; i < kNumFrames; ++i) {
    estimation.Estimate(Frame(i), kFocalRatio);
    EXPECT_TRUE(estimation.motion_record().homography_valid);
    EXPECT_TRUE(estimation.motion_record().pose_valid);
    const Eigen::Matrix3d motion = InPixels(estimation.motion());
    // Opposite corners lie far apart, so a small error in rotation or scale shows up there as a
    // large distance. Both have to land within half a pixel of the true place.
    for (const Eigen::Vector2d& corner :
         {Eigen::Vector2d(0, 0), Eigen::Vector2d(kWidth, kHeight)}) {
      // motions[i - 1] leads from frame i - 1 to frame i, as there is one motion fewer than there
      // are steps to compare from frame 0.
      EXPECT_LT(
          (Map(motion, corner) - Map(Sequence().motions[i - 1], corner)).norm(),
          0.5)
          << "to frame " << i;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Settings, FastKLTMotionEstimationTest,
                         testing::Values(EstimationCase{"Default", {}},
                                         KltFeatures(), LaplacianPyramid(),
                                         ManyThreads()),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

TEST(FastKLTMotionEstimationTest, KnowsNoMotionInTheDark) {
  FastKLTMotionEstimation estimation(kWidth, kHeight, FastKLTParams());
  const Luma dark(kWidth, kHeight);
  estimation.Estimate(Frame(0), kFocalRatio);
  estimation.Estimate(Frame(1), kFocalRatio);
  // The first dark frame loses the tracks that were being followed; the later ones start with
  // nothing to follow. Both ways have to end in the identity.
  for (int i = 0; i < 3; ++i) {
    estimation.Estimate(dark, kFocalRatio);
    EXPECT_FALSE(estimation.motion_record().homography_valid);
    EXPECT_EQ(estimation.motion().Values(), HomographyTransform().Values());
  }
  // Finds its way again.
  estimation.Estimate(Frame(0), kFocalRatio);
  // The frame before this one only supplies new features, so a motion can be known from here on at
  // the earliest.
  estimation.Estimate(Frame(1), kFocalRatio);
  EXPECT_TRUE(estimation.motion_record().homography_valid);
}

TEST(FastKLTMotionEstimationTest, SeeksNewFeaturesWhenTooManyAreLost) {
  FastKLTParams keep;
  // No count is below 0 times the last one, so only the model's minimum can still cause a new
  // search. With 1.1 below, even 160 of 160 tracks are fewer than 176, and each frame brings a new
  // search.
  keep.redetection_ratio = 0;
  FastKLTParams renew;
  renew.redetection_ratio = 1.1f;
  FastKLTMotionEstimation keeping(kWidth, kHeight, keep);
  FastKLTMotionEstimation renewing(kWidth, kHeight, renew);
  // Whatever leaves the view is missing until new features are sought.
  for (int i = 0; i < kNumFrames; ++i) {
    keeping.Estimate(Frame(i), kFocalRatio);
    renewing.Estimate(Frame(i), kFocalRatio);
  }
  EXPECT_LT(keeping.motion_record().num_correspondences,
            renewing.motion_record().num_correspondences);
}

TEST(FastKLTMotionEstimationDeathTest, TakesFramesOfOneSize) {
  FastKLTMotionEstimation estimation(kWidth, kHeight, FastKLTParams());
  // Width and height are swapped, so the number of pixels is the same and only a check of each
  // side can tell.
  EXPECT_DEATH(estimation.Estimate(Luma(kHeight, kWidth), kFocalRatio),
               "image size changed");
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
