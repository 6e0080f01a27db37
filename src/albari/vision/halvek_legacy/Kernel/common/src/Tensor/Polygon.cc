#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Polygon.h"

#include <algorithm>
#include <cmath>
#include <limits>

FACE_NAMESPACE_BEGIN

ets_FloatRect ets_FloatPolygon::boundingRect() const {
  constexpr float kLargest = std::numeric_limits<float>::max();
  ets_FloatRect rect(kLargest, kLargest, -kLargest, -kLargest);
  for (const ets_Float2DVec& vec : *this) {
    rect.set(std::min(rect.vecMin.x, vec.x), std::min(rect.vecMin.y, vec.y),
             std::max(rect.vecMax.x, vec.x), std::max(rect.vecMax.y, vec.y));
  }
  return rect;
}

float ets_FloatPolygon::area() const {
  if (size() < 3) return 0;
  float sum = 0;
  for (int32 i = 0; i < size(); ++i) {
    const ets_Float2DVec& next = data[(i + 1) % size()];
    sum += data[i].x * next.y - data[i].y * next.x;
  }
  return 0.5f * sum;
}

bool ets_FloatPolygon::contains(float xA, float yA) const {
  const std::vector<float> xs = crossings(yA);
  return (xs.end() - std::lower_bound(xs.begin(), xs.end(), xA)) % 2 == 1;
}

// An edge has its first vertex, not its last.
std::vector<float> ets_FloatPolygon::crossings(float yA) const {
  std::vector<float> xs;
  if (size() < 3) return xs;
  for (int32 i = 0; i < size(); ++i) {
    const ets_Float2DVec& from = data[i];
    const ets_Float2DVec& to = data[(i + 1) % size()];
    const float height = from.y - to.y;
    if (std::abs(height) < 1e-20f) continue;
    const float t = (from.y - yA) / height;
    const float x = from.x + t * (to.x - from.x);
    if (t >= 0 && t < 1 && !std::isnan(x)) xs.push_back(x);
  }
  std::sort(xs.begin(), xs.end());
  return xs;
}

ets_FloatPolygon ets_FloatPolygon::toGrid(const ets_FloatRect& frameA,
                                          int32 widthA, int32 heightA) const {
  const float scaleX = widthA / frameA.width();
  const float scaleY = heightA / frameA.height();
  ets_FloatPolygon polygon(*this);
  for (ets_Float2DVec& vec : polygon) {
    vec -= frameA.vecMin;
    vec = ets_Float2DVec(vec.x * scaleX, vec.y * scaleY);
  }
  return polygon;
}

ets_FloatPolygon& ets_FloatPolygon::transform(const ets_VectorMap2D& mapA) {
  for (ets_Float2DVec& vec : *this) vec = mapA.mapVec(vec);
  return *this;
}

ets_IntPolygon::ets_IntPolygon(const ets_IntRect& rectA) {
  size(4, false);
  const ets_Int2DVec& min = rectA.vecMin;
  const ets_Int2DVec& max = rectA.vecMax;
  data[0] = min;
  data[1] = ets_Int2DVec(max.x, min.y);
  data[2] = max;
  data[3] = ets_Int2DVec(min.x, max.y);
}

ets_IntPolygon::ets_IntPolygon(const ets_FloatPolygon& polygonA) {
  convertFrom(polygonA,
              [](const ets_Float2DVec& vec) { return ets_Int2DVec(vec); });
}

FACE_NAMESPACE_END
