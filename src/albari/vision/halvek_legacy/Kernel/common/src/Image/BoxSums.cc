/*
 * Keeps one running sum per column, moves these down a row at a time and adds them up from left to
 * right, so the cost of a box does not depend on its radius.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BoxSums.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

eim_BoxSums::eim_BoxSums(const eim_ByteImage& imageA, int32 radiusA)
    : imageE(imageA),
      radiusE(radiusA),
      columnsE(imageA.width()),
      sumsE(imageA.width() + 2 * size_t(radiusA) + 1) {
  // Row radiusE is left to the first nextRow(), which completes the box around row 0.
  for (int32 y = 0; y < radiusE; ++y) addRow(y, 1);
}

void eim_BoxSums::nextRow() {
  addRow(yE + radiusE, 1);
  addRow(yE - radiusE - 1, -1);
  ++yE;
  auto sum = sumsE.begin() + radiusE;
  for (const uint32 column : columnsE) {
    sum[1] = sum[0] + column;
    ++sum;
  }
  // Columns right of the image add nothing, so the total is repeated.
  std::fill(sum + 1, sumsE.end(), *sum);
}

void eim_BoxSums::addRow(int32 yA, int32 factorA) {
  if (yA < 0 || yA >= imageE.height()) return;
  const uint8* const row = imageE.row(yA);
  for (size_t x = 0; x < columnsE.size(); ++x) columnsE[x] += factorA * row[x];
}

FACE_NAMESPACE_END
