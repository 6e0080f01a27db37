#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Quadrant.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr double kStepsPerDegree = 256.0 / 360;  // 64 steps are a quadrant.

int32 quadrantOf(int32 stepA) {
  constexpr int32 kOrder[] = {0, 3, 2, 1};  // By rising roll.
  return kOrder[((stepA + 32) & 255) / 64];
}

}  // namespace

ebs_BoolArr vlf_rollQuadrants(float startA, float extentA) {
  const int32 start = ebs_roundToInt32(startA * kStepsPerDegree);
  const int32 extent =
      std::clamp(ebs_roundToInt32(extentA * kStepsPerDegree), 1, 256);
  int32 steps[vlf_QUADRANTS] = {};
  for (int32 i = 0; i < extent; ++i) ++steps[quadrantOf((start & 255) + i)];
  ebs_BoolArr quadrants;
  quadrants.size(vlf_QUADRANTS, false);
  std::transform(steps, steps + vlf_QUADRANTS, quadrants.begin(),
                 [](int32 stepsA) { return stepsA > 16; });
  if (quadrants.count(true) == 0) {
    quadrants[std::max_element(steps, steps + vlf_QUADRANTS) - steps] = true;
  }
  return quadrants;
}

void vlf_turnImage(const eim_ByteImage& sourceA, int32 quadrantA,
                   eim_ByteImage& imageA) {
  if (quadrantA == 0) {
    imageA = sourceA;
    return;
  }
  const int32 width = sourceA.width();
  const int32 height = sourceA.height();
  const bool isUpsideDown = quadrantA == 2;
  imageA.size(isUpsideDown ? width : height, isUpsideDown ? height : width);
  for (int32 y = 0; y < height; ++y) {
    const uint8* const row = sourceA.row(y);
    if (isUpsideDown) {
      std::reverse_copy(row, row + width, imageA.row(height - 1 - y));
      continue;
    }
    uint8* pixel = quadrantA == 1 ? &imageA.pixel(height - 1 - y, 0)
                                  : &imageA.pixel(y, width - 1);
    const int64 step = quadrantA == 1 ? height : -int64{height};
    for (int32 x = 0; x < width; ++x, pixel += step) *pixel = row[x];
  }
}

ets_IntRect vlf_turnRect(const ets_IntRect& rectA, int32 quadrantA,
                         int32 widthA, int32 heightA) {
  const int32 x1 = rectA.vecMin.x, x2 = rectA.vecMax.x;
  const int32 y1 = rectA.vecMin.y, y2 = rectA.vecMax.y;
  switch (quadrantA) {
    case 1:
      return {heightA - y2, x1, heightA - y1, x2};
    case 2:
      return {widthA - x2, heightA - y2, widthA - x1, heightA - y1};
    case 3:
      return {y1, widthA - x2, y2, widthA - x1};
    default:
      return rectA;
  }
}

ets_Float2DVec vlf_turnBack(const ets_Float2DVec& positionA, int32 quadrantA,
                            int32 widthA, int32 heightA) {
  switch (quadrantA) {
    case 1:
      return {positionA.y, widthA - positionA.x};
    case 2:
      return {widthA - positionA.x, heightA - positionA.y};
    case 3:
      return {heightA - positionA.y, positionA.x};
    default:
      return positionA;
  }
}

FACE_NAMESPACE_END
