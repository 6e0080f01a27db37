#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/PolarMap.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

namespace {

// From the last dimension to the first, each angle lies between one coordinate
// and the length of all that follow. The last one keeps its sign for that.
void convertToPolar(ets_FloatVec& vecA) {
  const int32 last = vecA.size() - 1;
  // A negative zero would turn the angle by pi; added to 0, it is none.
  double length = 0.0 + vecA[last];
  for (int32 i = last - 1; i >= 0; --i) {
    const double coordinate = 0.0 + vecA[i];
    vecA[i] = static_cast<float>(std::atan2(coordinate, length));
    length = std::hypot(coordinate, length);
  }
  vecA[last] = static_cast<float>(std::abs(length));
}

void convertFromPolar(ets_FloatVec& vecA) {
  const int32 last = vecA.size() - 1;
  double length = vecA[last];
  for (int32 i = 0; i < last; ++i) {
    const double angle = vecA[i];
    vecA[i] = static_cast<float>(length * std::sin(angle));
    length *= std::cos(angle);
  }
  vecA[last] = static_cast<float>(length);
}

}  // namespace

const ets_VectorMap& vfs_PolarMap::map(const ets_FloatVec& inVecA,
                                       ets_FloatVec& outVecA) const {
  outVecA = inVecA;
  if (outVecA.size() == 0) return *this;
  if (toPolar) {
    convertToPolar(outVecA);
  } else {
    convertFromPolar(outVecA);
  }
  return *this;
}

FACE_NAMESPACE_END
