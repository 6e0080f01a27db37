#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Scan.h"

FACE_NAMESPACE_BEGIN

std::vector<vbs_ScanCell> vbs_scanCells(int32 lastA, int32 stepA) {
  std::vector<vbs_ScanCell> cells;
  const int32 around = stepA / 2;
  int32 next = 0;  // That no cell stands for yet.
  for (int32 place = around; place <= lastA - around; place += stepA) {
    cells.push_back({place, place - around, place + around});
    next = place + around + 1;
  }
  if (next <= lastA) cells.push_back({(next + lastA) / 2, next, lastA});
  return cells;
}

FACE_NAMESPACE_END
