/*
 * Runs the search on a synthetic picture whose motion is known. Level derives a previous picture,
 * a current one and its gradients from the same formula, so a correct search returns the shift it
 * was built with. The tests vary the level, the search radius, the contrast, the starting flow and
 * the finer level, and some place tiles at the frame's edges, where they are clipped or lose
 * pixels to the shift.
 */
#include "wireless/android/camera/llv/lib_align/tile_search.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using Luma = TileSearch::GaussLevel;

constexpr int kWidth = 76;  // The last tile has 12 columns.
constexpr int kHeight = 64;

// A smooth picture, seen from (left, top).
Luma MakePicture(float left, float top, float contrast) {
  Luma picture(kWidth, kHeight);
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      const float u = x + left, v = y + top;
      // The two waves add up to at most 2 in magnitude, so a contrast of 60 keeps the values
      // between 8 and 248. A contrast of 0 gives a flat 128.
      picture.At(x, y) = std::lround(
          128 + contrast * (std::sin(u / 4) + std::cos((u + 2 * v) / 7)));
    }
  }
  return picture;
}

// A level in which everything moved by (dx, dy).
class Level {
 public:
  // Pixel (x, y) of the current picture is found at (x - dx, y - dy) in the previous one, which is
  // the direction in which Compare() looks.
  Level(float dx, float dy, float contrast = 60)
      : previous_(MakePicture(dx, dy, contrast)),
        current_(MakePicture(0, 0, contrast)),
        gradient_(kWidth, kHeight),
        finer_(2 * kWidth, 2 * kHeight) {
    const auto pixel = [&](int x, int y) {
      return current_.At(std::clamp(x, 0, kWidth - 1),
                         std::clamp(y, 0, kHeight - 1));
    };
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        gradient_.At(x, y) = {
            static_cast<int16_t>(pixel(x + 1, y) - pixel(x - 1, y)),
            static_cast<int16_t>(pixel(x, y + 1) - pixel(x, y - 1))};
      }
    }
  }

  // The result refers to this object and to param, so both must outlive it. A temporary Level
  // lasts until the end of the full expression, which is enough for a chained Refine().
  TileSearch Search(const AlignParam& param, int32_t level) const {
    return TileSearch(param, level, previous_, current_, gradient_, finer_);
  }

  Luma* finer() { return &finer_; }

 private:
  Luma previous_;
  Luma current_;
  TileSearch::GradientLevel gradient_;
  Luma finer_;
};

constexpr int kCoarse = 3;  // Searches whole pixels.
constexpr int kFinest = 2;  // Searches fractions.

class TileSearchTest : public testing::Test {
 protected:
  AlignParam param_ = *AlignParam::ForDevice(k845ChromaDevice);
};

TEST_F(TileSearchTest, FindsWholePixelsInCoarseLevels) {
  const Level level(2, -1);
  // At 8, the shift by 2 leaves columns 2 to 15 with a counterpart; at 72, the tile itself ends
  // with column 75.
  for (const int centre_x : {8, 40, 72}) {
    TileFlow flow;
    EXPECT_TRUE(level.Search(param_, kCoarse).Refine(centre_x, 24, &flow));
    EXPECT_EQ(flow.dx, 2) << centre_x;
    EXPECT_EQ(flow.dy, -1) << centre_x;
    EXPECT_EQ(flow.error, 0) << centre_x;
  }
}

TEST_F(TileSearchTest, FindsFractionsInTheFinestLevel) {
  const Level level(1.25f, -0.75f);
  for (const int centre_x : {8, 40, 72}) {
    TileFlow flow = {1.0f, 0.0f, 0.0f};
    EXPECT_TRUE(level.Search(param_, kFinest).Refine(centre_x, 24, &flow));
    EXPECT_NEAR(flow.dx, 1.25f, 0.1f) << centre_x;
    EXPECT_NEAR(flow.dy, -0.75f, 0.1f) << centre_x;
    // Blending rounded pixels doesn't restore the picture exactly, so a small error is allowed.
    EXPECT_LT(flow.error, 2.0f) << centre_x;
  }
}

TEST_F(TileSearchTest, ChangesEachDirectionByLessThanTheRadius) {
  param_.ilk_search_radius[kCoarse] = 2;
  TileFlow flow;
  Level(2, -1).Search(param_, kCoarse).Refine(40, 24, &flow);
  // The change of 2 is not less than the radius, so dx keeps its start, while the change of 1 in
  // dy passes.
  EXPECT_EQ(flow.dx, 0);
  EXPECT_EQ(flow.dy, -1);
}

TEST_F(TileSearchTest, RejectsTilesWithoutStructure) {
  TileFlow flow = {3.0f, 4.0f, 5.0f};
  EXPECT_FALSE(Level(0, 0, 0).Search(param_, kCoarse).Refine(40, 24, &flow));
  EXPECT_EQ(flow.dx, 0);
  EXPECT_EQ(flow.dy, 0);
  EXPECT_EQ(flow.error, 255);
  // Of tiles that lie far apart, the last can miss the frame.
  EXPECT_FALSE(
      Level(0, 0).Search(param_, kCoarse).Refine(kWidth + 20, 24, &flow));
}

// A flow that leads out of the frame is no match at all, not a perfect one.
TEST_F(TileSearchTest, LeavingTheFrameIsTheWorstMatch) {
  const Level still(0, 0);
  for (const float far :
       {80.0f, -80.0f, 1e30f, std::numeric_limits<float>::quiet_NaN()}) {
    TileFlow flow = {far, 0.0f, 0.0f};
    // True although the flow leads nowhere, as the tile itself has structure. The same flow then
    // enters the finest level, where no motion fits exactly and replaces it.
    EXPECT_TRUE(still.Search(param_, kCoarse).Refine(40, 24, &flow));
    EXPECT_EQ(flow.error, 255) << far;
    EXPECT_TRUE(still.Search(param_, kFinest).Refine(40, 24, &flow));
    EXPECT_EQ(flow.dx, 0) << far;
    EXPECT_EQ(flow.error, 0) << far;
  }
}

TEST_F(TileSearchTest, PrefersNoMotionIfItFitsBetterAtTheEnd) {
  const Level still(0, 0);
  // No change is less than -1, so the flow stays at (6, 3) until no motion is tried.
  param_.ilk_search_radius[kFinest] = -1;
  TileFlow flow = {6.0f, 3.0f, 0.0f};
  EXPECT_TRUE(still.Search(param_, kFinest).Refine(40, 24, &flow));
  EXPECT_EQ(flow.dx, 0);
  EXPECT_EQ(flow.dy, 0);
  EXPECT_EQ(flow.error, 0);
}

TEST_F(TileSearchTest, RejectsWeakTilesWhoseDetailIsTooFine) {
  constexpr float kWeak = 8;
  Level level(0, 0, kWeak);
  const auto is_followed = [&](int last_level) {
    // The check for flat tiles runs just where the searched level equals last_process_level, so
    // this switches it on or off.
    param_.last_process_level = last_level;
    TileFlow flow;
    return level.Search(param_, kFinest).Refine(72, 56, &flow);
  };
  EXPECT_TRUE(is_followed(kFinest));
  // Stripes vary only along one axis.
  for (int y = 0; y < level.finer()->height; ++y) {
    for (int x = 0; x < level.finer()->width; ++x) {
      level.finer()->At(x, y) = x % 2 * 20;
    }
  }
  // Each row alternates between 0 and 20, a variance of 100, but each column is constant, and both
  // must vary.
  EXPECT_TRUE(is_followed(kFinest));
  for (int y = 0; y < level.finer()->height; ++y) {
    for (int x = 0; x < level.finer()->width; ++x) {
      level.finer()->At(x, y) = (x + y) % 2 * 20;
    }
  }
  // The checkerboard has a variance of 100 along both axes.
  EXPECT_FALSE(is_followed(kFinest));
  EXPECT_TRUE(is_followed(kFinest - 1));
  // The weak pixels can't outnumber the tile's pixels, so a ratio of 1 disables the check.
  param_.valid_gradient_ratio[kFinest] = 1.0f;
  EXPECT_TRUE(is_followed(kFinest));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
