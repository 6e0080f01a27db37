#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

#include <cmath>
#include <optional>

namespace {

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

float vfr_eyeDistance(const egp_SpatialGraph& graphA) {
  std::optional<ets_Float2DVec> eyes[2];
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const egp_SpatialNode& node = graphA.node(i);
    if (node.id == 0 || node.id == 1) {
      eyes[node.id] = ets_Float2DVec(node.position);
    }
    if (eyes[0] && eyes[1]) {
      return static_cast<float>((*eyes[0] - *eyes[1]).norm());
    }
  }
  return -1;
}

void vfr_setEyeDistance(egp_SpatialGraph& graphA, float eyeDistanceA,
                        const char* signatureA) {
  const float distance = vfr_eyeDistance(graphA);
  if (!(distance > 0)) {
    throw ert_Error("%s:\nreference graph has no eye nodes", signatureA);
  }
  graphA.scale(eyeDistanceA / distance, graphA.center());
}

void vfr_fadeToMean(eim_FloatImage& patchA) {
  if (patchA.width() < 2) return;
  const double mean = Moments(patchA).mean;
  const int32 centerX = patchA.width() / 2;
  const int32 centerY = patchA.height() / 2;
  // Where half of a pixel is left.
  const auto radius = static_cast<float>(centerX - patchA.width() / 8);
  const float steepness = 8 / static_cast<float>(centerX);
  for (int32 y = 0; y < patchA.height(); ++y) {
    for (int32 x = 0; x < patchA.width(); ++x) {
      const float distance = std::hypot(static_cast<float>(centerX - x),
                                        static_cast<float>(centerY - y));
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
  const bool isUniform =
      !(moments.deviation > kLeastContrast * std::abs(moments.mean));
  const double factor = isUniform ? 0 : 1 / moments.deviation;
  for (float& pixel : patchA) {
    pixel = static_cast<float>((pixel - moments.mean) * factor);
  }
}
