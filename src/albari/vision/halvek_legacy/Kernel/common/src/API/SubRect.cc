/*
 * Cuts a part out of a rectangle, given as fractions of its width and height.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/SubRect.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

ets_FloatRect epi_subRect(const ets_FloatRect& rectA,
                          const ets_FloatRect& partA) {
  const float width = rectA.width();
  const float height = rectA.height();
  // The far sides are moved from the far sides of the whole, so 1 leaves them in place. With
  // height 100 and sides at 20 and 120, the part from 0 to 0.5 gives 20 and 120 - 50 = 70.
  return {rectA.vecMin.x + partA.vecMin.x * width,
          rectA.vecMin.y + partA.vecMin.y * height,
          static_cast<float>(rectA.vecMax.x + (partA.vecMax.x - 1.0) * width),
          static_cast<float>(rectA.vecMax.y + (partA.vecMax.y - 1.0) * height)};
}

ets_IntRect epi_subRect(const ets_IntRect& rectA, const ets_FloatRect& partA) {
  const int32 width = rectA.width();
  const int32 height = rectA.height();
  // Stops at the limits of integers.
  const auto moved = [](int32 edgeA, double distanceA) {
    // The distance is made whole by itself, so its rounding does not depend on where the edge is.
    return ebs_toInt32(static_cast<double>(edgeA) + ebs_toInt32(distanceA));
  };
  return {moved(rectA.vecMin.x, partA.vecMin.x * width),
          moved(rectA.vecMin.y, partA.vecMin.y * height),
          moved(rectA.vecMax.x, (partA.vecMax.x - 1.0) * width),
          moved(rectA.vecMax.y, (partA.vecMax.y - 1.0) * height)};
}

FACE_NAMESPACE_END
