/*
 * Measures polygons, finds where rows cross them and converts their vertices. The edge after the
 * last vertex leads back to the first by an index modulo the size. The test for a point is built
 * on the sorted crossings of its row, so both follow the same rule for edges and vertices.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Polygon.h"

#include <algorithm>
#include <cmath>
#include <limits>

FACE_NAMESPACE_BEGIN

ets_FloatRect ets_FloatPolygon::boundingRect() const {
  constexpr float kLargest = std::numeric_limits<float>::max();
  // Starts inside out, so that the first vertex replaces all four sides.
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
    // Each edge adds twice the signed area of its triangle with the origin. The unit square gives
    // 0 + 1 + 1 + 0 = 2, halved to 1.
    sum += data[i].x * next.y - data[i].y * next.x;
  }
  return 0.5f * sum;
}

bool ets_FloatPolygon::contains(float xA, float yA) const {
  const std::vector<float> xs = crossings(yA);
  // Counts the crossings at xA or to its right. With crossings at 0.75 and 3, x = 2 has one and is
  // inside, x = 0.25 has two and is outside.
  return (xs.end() - std::lower_bound(xs.begin(), xs.end(), xA)) % 2 == 1;
}

// An edge has its upper end, not its lower one. So a row crosses one edge where
// it goes through a vertex, and both or none where it only touches one.
std::vector<float> ets_FloatPolygon::crossings(float yA) const {
  std::vector<float> xs;
  if (size() < 3) return xs;
  for (int32 i = 0; i < size(); ++i) {
    ets_Float2DVec upper = data[i];
    ets_Float2DVec lower = data[(i + 1) % size()];
    // Sorting the ends by y makes the result independent of the direction of the edge.
    if (upper.y > lower.y) std::swap(upper, lower);
    // Level edges never pass this test, so the division below has a divisor above 0.
    if (!(upper.y <= yA && yA < lower.y)) continue;
    const float t = (yA - upper.y) / (lower.y - upper.y);
    const float x = upper.x + t * (lower.x - upper.x);
    // A NaN would break the order that the sort and the search in contains() need.
    if (!std::isnan(x)) xs.push_back(x);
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
    // The origin has to move before the scaling, as vecMin is given in the units of the frame.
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
  // The corners go round from x towards y, the direction in which area() is positive.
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
