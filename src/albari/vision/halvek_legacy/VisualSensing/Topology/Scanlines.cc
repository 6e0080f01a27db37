/*
 * Splits a triangle at the height of its middle corner into two parts, each bounded by two edges
 * from one corner. The constructor works out the slopes once, and forRows() then asks spanAt() for
 * the ends of each row from topE to bottomE.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Scanlines.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

vtp_Scanlines::vtp_Scanlines(const ets_Triangle3D& triangleA,
                             const ets_IntRect& imageA)
    : widthE(imageA.width()) {
  // y grows downwards, so after the swaps low has the largest y and high the smallest.
  ets_Float2DVec low(triangleA.p1);
  ets_Float2DVec middle(triangleA.p2);
  ets_Float2DVec high(triangleA.p3);
  if (low.y < middle.y) std::swap(low, middle);
  if (middle.y < high.y) std::swap(middle, high);
  if (low.y < middle.y) std::swap(low, middle);
  // topE and bottomE are still 0 here, so forRows() visits nothing.
  if (low == middle || high == middle) return;

  // Rounding picks rows by their middles: a top at 0.7 gives 1, as the middle of row 0 is at 0.5,
  // above the triangle.
  topE = std::max(0, ebs_roundToInt32(high.y));
  bottomE = std::min(imageA.height(), ebs_roundToInt32(low.y));
  middleE = middle.y;
  // Where the long edge is as high as the middle corner.
  const float height = low.y - high.y;
  const float part = height > 0 ? (middle.y - high.y) / height : 0;
  ets_Float2DVec left = middle;
  ets_Float2DVec right = high + (low - high) * part;
  if (left.x > right.x) std::swap(left, right);
  upperE = wedge(high, left, right);
  lowerE = wedge(low, left, right);
}

vtp_Scanlines::Wedge vtp_Scanlines::wedge(const ets_Float2DVec& cornerA,
                                          const ets_Float2DVec& leftA,
                                          const ets_Float2DVec& rightA) {
  const auto slopeTo = [&cornerA](const ets_Float2DVec& end) {
    const ets_Float2DVec edge = end - cornerA;
    return edge.y == 0 ? 0 : double{edge.x} / edge.y;
  };
  return {cornerA, slopeTo(leftA), slopeTo(rightA)};
}

vtp_Scanlines::Span vtp_Scanlines::spanAt(int32 yA) const {
  const double y = yA + 0.5;
  const Wedge& wedge = y < middleE ? upperE : lowerE;
  const double way = y - wedge.corner.y;
  const double left = wedge.corner.x + way * wedge.leftSlope;
  const double right = wedge.corner.x + way * wedge.rightSlope;
  // Clipping can leave left beyond right, which forRows() skips as empty. For corners (4, 0), (0,
  // 2) and (4, 4), row 0 runs from 4 - 0.5 * 2 = 3 to 4.
  return {std::max(0, ebs_roundToInt32(left)),
          std::min(widthE, ebs_roundToInt32(right))};
}

FACE_NAMESPACE_END
