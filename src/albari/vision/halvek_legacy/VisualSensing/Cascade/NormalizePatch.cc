/*
 * Changes float patches in place, with the mean and deviation that Moments takes from the whole
 * patch before a pixel is written. Fading pulls pixels towards the mean by their distance from the
 * centre; standardizing shifts and scales them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/NormalizePatch.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

namespace {

// Needs two passes, as the squares are taken around the finished mean.
struct Moments {
  explicit Moments(const eim_FloatImage& patchA) {
    double sum = 0;
    for (const float pixel : patchA) sum += pixel;
    mean = sum / patchA.pixelCount();
    double squares = 0;
    for (const float pixel : patchA) squares += (pixel - mean) * (pixel - mean);
    deviation = std::sqrt(squares / patchA.pixelCount());
  }

  double mean;
  double deviation;
};

}  // namespace

void vfr_fadeToMean(eim_FloatImage& patchA) {
  // With a width of 1, centerX would be 0 and the steepness below would divide by it.
  if (patchA.width() < 2) return;
  const double mean = Moments(patchA).mean;
  const int32 centerX = patchA.width() / 2;
  const int32 centerY = patchA.height() / 2;
  // Where half of a pixel is left.
  const auto radius = static_cast<float>(centerX - patchA.width() / 8);
  // A width of 32 gives centre 16, radius 12 and steepness 0.5: the weight is 0.998 in the centre,
  // 0.5 at distance 12 and 0.12 at 16.
  const float steepness = 8 / static_cast<float>(centerX);
  for (int32 y = 0; y < patchA.height(); ++y) {
    for (int32 x = 0; x < patchA.width(); ++x) {
      const int32 distance2 =
          (centerX - x) * (centerX - x) + (centerY - y) * (centerY - y);
      const float distance = std::sqrt(static_cast<float>(distance2));
      const double weight = 1 / (1 + std::exp(steepness * (distance - radius)));
      float& pixel = patchA.pixel(x, y);
      pixel = static_cast<float>(pixel * weight + mean * (1 - weight));
    }
  }
}

void vfr_standardize(eim_FloatImage& patchA) {
  const Moments moments(patchA);
  // Anything below is what rounding leaves of a uniform patch.
  constexpr double kLeastContrast = 1e-6;
  // The limit grows with the mean: at mean 100, a deviation up to 0.0001 is uniform. Written as a
  // negation, it also catches a patch of zeros, where both sides are 0, and so avoids dividing by
  // 0.
  const bool isUniform =
      !(moments.deviation > kLeastContrast * std::abs(moments.mean));
  const double factor = isUniform ? 0 : 1 / moments.deviation;
  for (float& pixel : patchA) {
    pixel = static_cast<float>((pixel - moments.mean) * factor);
  }
}

FACE_NAMESPACE_END
