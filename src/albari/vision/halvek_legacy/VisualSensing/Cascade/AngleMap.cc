/*
 * Bends angles along straight pieces between anchors, and reads or checks these anchors. Since map
 * indexes both arrays by the size of srcArr, requirePairs empties both when their sizes differ.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/AngleMap.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

float vbs_AnglePairs::map(float angleA) const {
  const int32 size = srcArr.size();
  if (size == 0) return angleA;
  const float angle = std::abs(angleA);
  int32 next = 0;
  while (next < size && angle >= srcArr[next]) ++next;
  // With 30 -> 20 and 60 -> 50, an angle of 15 gives 10, 45 gives 35 and 75 gives 70, halfway from
  // 50 to 90.
  const float x0 = next > 0 ? srcArr[next - 1] : 0;
  const float y0 = next > 0 ? dstArr[next - 1] : 0;
  const float x1 = next < size ? srcArr[next] : 90;
  const float y1 = next < size ? dstArr[next] : 90;
  // From an anchor at 90 on it goes nowhere.
  const float part = x1 > x0 ? (angle - x0) / (x1 - x0) : 0;
  const auto mapped = static_cast<float>(y1 * part + (1.0 - part) * y0);
  return angleA > 0 ? mapped : 0 - mapped;  // Never -0.
}

void vbs_AnglePairs::readPairs(esm_InStream& inA) {
  srcArr.clear();
  dstArr.clear();
  while (!inA.accept("end_of_list")) {
    float from = 0, to = 0;
    inA >> from;
    inA.expect("->");
    inA >> to;
    srcArr.append(from);
    dstArr.append(to);
  }
}

void vbs_AnglePairs::requirePairs(esm_InStream& inA) {
  if (srcArr.size() == dstArr.size()) return;
  // Kept for the message, as both arrays are emptied before it is raised.
  const int32 sizes[] = {srcArr.size(), dstArr.size()};
  srcArr.clear();
  dstArr.clear();
  inA.raiseParseError("%i angles, but %i for them", sizes[0], sizes[1]);
}

FACE_NAMESPACE_END
