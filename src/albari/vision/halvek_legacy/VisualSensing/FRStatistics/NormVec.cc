/*
 * Turns pixels into a vector in two steps: subtracting the mean, then dividing by the length.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/NormVec.h"

#include <numeric>

FACE_NAMESPACE_BEGIN

ets_FloatVec vfs_normVec(const eim_ByteImage& imageA) {
  ets_FloatVec vec;
  vec.size(imageA.pixelCount(), false);
  if (vec.size() == 0) return vec;
  // Above some 8.4 million white pixels, 32 bits would overflow.
  const int64 sum = std::accumulate(imageA.begin(), imageA.end(), int64{0});
  const auto mean = static_cast<float>(static_cast<double>(sum) / vec.size());
  std::transform(imageA.begin(), imageA.end(), vec.begin(),
                 [mean](uint8 pixel) { return pixel - mean; });
  return vec.normalize();
}

FACE_NAMESPACE_END
