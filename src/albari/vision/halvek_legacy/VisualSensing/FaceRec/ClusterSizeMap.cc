#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ClusterSizeMap.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

void vfr_ClusterSizeMap::checkConsistency(const char* signatureA) const {
  const ert_Require require{signatureA};
  require(clusterSizeCap >= 1, "clusterSizeCapE < 1");
  require(b >= 0, "bE < 0");
  require(tMax + a <= 1, "tMaxE + aE > 1.0");
  require(tMin + a - b * std::log10(static_cast<double>(clusterSizeCap)) >= 0,
          "tMinE + aE - bE * log10( double( clusterSizeCapE ) ) < 0.0");
}

double vfr_ClusterSizeMap::map(double simA, double sizeA) const {
  const double offset = shift(sizeA);
  if (simA < tMin) return simA * factorBelow(offset);
  if (simA > tMax) return simA + partAbove(offset) * (1 - simA);
  return simA + offset;
}

double vfr_ClusterSizeMap::inverseMap(double valueA, double sizeA) const {
  const double offset = shift(sizeA);
  const double sim = valueA - offset;
  if (sim < tMin) {
    const float factor = factorBelow(offset);
    return factor > 0 ? valueA / factor : valueA;
  }
  if (sim > tMax) {
    const float part = partAbove(offset);
    return part < 1 ? (valueA - part) / (1 - part) : valueA - part;
  }
  return sim;
}

double vfr_ClusterSizeMap::shift(double sizeA) const {
  const double size = std::max(std::min<double>(clusterSizeCap, sizeA), 1.);
  return a - b * std::log10(size);
}

float vfr_ClusterSizeMap::factorBelow(double shiftA) const {
  return tMin > 0 ? static_cast<float>(1 + shiftA / tMin) : 1;
}

float vfr_ClusterSizeMap::partAbove(double shiftA) const {
  return tMax < 1 ? static_cast<float>(shiftA / (1 - tMax)) : 0;
}

FACE_NAMESPACE_END
