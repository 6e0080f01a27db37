#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RelativeRect.h"

FACE_NAMESPACE_BEGIN

namespace {

// How far two opposite corners move.
ets_Float2DVec startOffset(float widthA, float heightA,
                           const ets_FloatRect& relA) {
  return {relA.vecMin.x * widthA, relA.vecMin.y * heightA};
}

ets_Double2DVec endOffset(double widthA, double heightA,
                          const ets_FloatRect& relA) {
  return {(relA.vecMax.x - 1.0) * widthA, (relA.vecMax.y - 1.0) * heightA};
}

}  // namespace

ets_IntRect eim_relativeRect(const ets_IntRect& rectA,
                             const ets_FloatRect& relA) {
  ets_IntRect rect = rectA;
  rect.vecMin +=
      ets_Int2DVec(startOffset(static_cast<float>(rectA.width()),
                               static_cast<float>(rectA.height()), relA));
  rect.vecMax += ets_Int2DVec(endOffset(rectA.width(), rectA.height(), relA));
  return rect;
}

ets_FloatRect eim_relativeRect(const ets_FloatRect& rectA,
                               const ets_FloatRect& relA) {
  return {rectA.vecMin + startOffset(rectA.width(), rectA.height(), relA),
          ets_Float2DVec(ets_Double2DVec(rectA.vecMax) +
                         endOffset(rectA.width(), rectA.height(), relA))};
}

FACE_NAMESPACE_END
