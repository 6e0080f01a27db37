/*
 * Steps a window over an area of the bit image while keeping the words of the area's columns for
 * the present row. Moving sideways changes only the index into these words; a new row fetches them
 * again. After new bits, useWholeImage() and then reset() or useArea() have to come before the
 * words are read.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/BitWindow.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"

FACE_NAMESPACE_BEGIN

void vbf_BitWindow::requirePatch(const char* functionA) const {
  if (patchWidth > 0 && patchHeight > 0 && patchWidth < eim_MAX_SIDE &&
      patchHeight < eim_MAX_SIDE) {
    return;
  }
  throw ert_Error("%s:\n no patch of %i x %i pixels", functionA, patchWidth,
                  patchHeight);
}

void vbf_BitWindow::useWholeImage() {
  areaE = ets_IntRect(0, 0, bitsE.width(), bitsE.height());
  columnWordsE.resize(bitsE.width());
}

void vbf_BitWindow::useArea(const ets_IntRect& areaA) {
  areaE = ets_IntRect(std::max(areaA.vecMin.x, 0), std::max(areaA.vecMin.y, 0),
                      std::min(areaA.vecMax.x, bitsE.width()),
                      std::min(areaA.vecMax.y, bitsE.height()));
  if (areaE.width() <= 0 || areaE.height() <= 0) areaE = ets_IntRect();
  reset();
}

int32 vbf_BitWindow::positions() const {
  // The end is exclusive: an area 100 wide and a patch of 24 give 76 places, 0 to 75.
  return std::max(areaE.width() - patchWidth, 0) *
         std::max(areaE.height() - patchHeight, 0);
}

void vbf_BitWindow::reset() {
  xE = areaE.vecMin.x;
  yE = areaE.vecMin.y;
  fetchColumns();
}

bool vbf_BitWindow::keepInside() {
  const int32 lastX = bitsE.width() - patchWidth;
  const int32 lastY = bitsE.height() - patchHeight;
  if (lastX < 0 || lastY < 0) return false;
  // Unlike in next(), the place flush with the image's edge is allowed here. The area then grows
  // if needed to hold the whole patch, because only the area's columns are fetched.
  areaE.vecMin = ets_Int2DVec(std::min(xE, lastX), std::min(yE, lastY));
  areaE.vecMax.x = std::max(areaE.vecMax.x, areaE.vecMin.x + patchWidth);
  areaE.vecMax.y = std::max(areaE.vecMax.y, areaE.vecMin.y + patchHeight);
  reset();
  return true;
}

bool vbf_BitWindow::next(int32 stepA) {
  if (stepA < 1) {
    throw ert_Error("bool vbf_BitWindow::next( int32 stepA ):\n stepA < 1");
  }
  xE += stepA;
  if (xE < areaE.vecMax.x - patchWidth) return true;
  if (yE + stepA >= areaE.vecMax.y - patchHeight) return false;
  xE = areaE.vecMin.x;
  yE += stepA;
  fetchColumns();
  return true;
}

void vbf_BitWindow::moveTo(int32 xA, int32 yA) {
  xE = xA;
  // Relies on the words belonging to yE already, which is not so for new bits before reset().
  if (yA == yE) return;
  yE = yA;
  fetchColumns();
}

void vbf_BitWindow::fetchColumns() {
  if (areaE.isEmpty()) return;
  bitsE.fetchColumns(yE, areaE.vecMin.x, areaE.vecMax.x,
                     &columnWordsE[areaE.vecMin.x]);
}

FACE_NAMESPACE_END
