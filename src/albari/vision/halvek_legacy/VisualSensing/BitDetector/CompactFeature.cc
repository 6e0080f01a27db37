#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/CompactFeature.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

// A cell is bright from 19 of its 36 pixels on, and from 18 on in every other
// row. With 13 and 14 more these are 32.
uint32 vbf_L04Cpt6x6Ftr::cells(const uint32* columnWordsA, int32) const {
  constexpr uint32 kCells = 1 | 1 << 6 | 1 << 12 | 1 << 18 | 1 << 24;
  constexpr uint32 kOddCells = 1 << 6 | 1 << 18;
  uint32 cells = 0;
  for (int32 x = 0; x < std::min(patchWidthE / 6, 6); ++x) {
    vbf_RowSums<6> sums;
    sums.add(kCells, 3);
    sums.add(kCells, 2);
    sums.add(kOddCells, 1);
    sums.add(kCells & ~kOddCells, 0);
    addCells<6>(columnWordsA, 6 * x, sums);
    cells |= (sums.reach(5) & kCells) << (5 - x);
  }
  return cells;
}

FACE_NAMESPACE_END
