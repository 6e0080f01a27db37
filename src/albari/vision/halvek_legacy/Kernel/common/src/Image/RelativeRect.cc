/*
 * Moves the edges of a rectangle by fractions of its sides, the near edges measured from 0 and the
 * far ones from 1, so that a fraction of 1 leaves a far edge exactly in place.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RelativeRect.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

ets_IntRect eim_relativeRect(const ets_IntRect& rectA,
                             const ets_FloatRect& relA) {
  const int32 width = rectA.width();
  const int32 height = rectA.height();
  // Stops at the limits of integers.
  const auto moved = [](int32 edgeA, double distanceA) {
    // The distance becomes an integer before it is added, and the sum is formed in double, where
    // two int32 values cannot overflow.
    return ebs_toInt32(static_cast<double>(edgeA) + ebs_toInt32(distanceA));
  };
  return {moved(rectA.vecMin.x, relA.vecMin.x * width),
          moved(rectA.vecMin.y, relA.vecMin.y * height),
          moved(rectA.vecMax.x, (relA.vecMax.x - 1.0) * width),
          moved(rectA.vecMax.y, (relA.vecMax.y - 1.0) * height)};
}

ets_FloatRect eim_relativeRect(const ets_FloatRect& rectA,
                               const ets_FloatRect& relA) {
  const float width = rectA.width();
  const float height = rectA.height();
  return {rectA.vecMin.x + relA.vecMin.x * width,
          rectA.vecMin.y + relA.vecMin.y * height,
          static_cast<float>(rectA.vecMax.x + (relA.vecMax.x - 1.0) * width),
          static_cast<float>(rectA.vecMax.y + (relA.vecMax.y - 1.0) * height)};
}

FACE_NAMESPACE_END
