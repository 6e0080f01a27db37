/*
 * Checks both functions on patches of 32 x 32 pixels whose left and right halves have one value
 * each, so that mean and deviation are easy to tell: 100 and 200 give 150 and 50.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/NormalizePatch.h"

#include <gtest/gtest.h>

FACE_NAMESPACE_BEGIN

namespace {

eim_FloatImage patchOf(float leftA, float rightA) {
  eim_FloatImage patch;
  patch.size(32, 32);
  for (int32 i = 0; i < patch.pixelCount(); ++i) {
    patch.data[i] = i % 32 < 16 ? leftA : rightA;
  }
  return patch;
}

TEST(NormalizePatchTest, FadesPatchesToTheirMean) {
  eim_FloatImage patch = patchOf(100, 200);
  vfr_fadeToMean(patch);
  // The corner is 22.6 pixels from the centre, where a weight of 0.005 leaves 149.75.
  EXPECT_NEAR(patch.pixel(0, 0), 150, 0.5);
  // At 12 pixels from the centre the weight is 0.5, halfway between 100 and 150.
  EXPECT_NEAR(patch.pixel(4, 16), 125, 0.01);  // Half way.
  EXPECT_NEAR(patch.pixel(15, 16), 100, 0.5);
  EXPECT_NEAR(patch.pixel(16, 16), 200, 0.5);
}

TEST(NormalizePatchTest, StandardizesPatches) {
  eim_FloatImage patch = patchOf(100, 200);
  vfr_standardize(patch);
  EXPECT_NEAR(patch.pixel(0, 0), -1, 1e-5);
  EXPECT_NEAR(patch.pixel(31, 0), 1, 1e-5);
  // 77.7 has no exact float, so rounding may leave a little contrast after the fading.
  eim_FloatImage uniform = patchOf(77.7f, 77.7f);
  vfr_fadeToMean(uniform);
  vfr_standardize(uniform);
  for (const float pixel : uniform) EXPECT_NEAR(pixel, 0, 1e-4);
}

}  // namespace

FACE_NAMESPACE_END
