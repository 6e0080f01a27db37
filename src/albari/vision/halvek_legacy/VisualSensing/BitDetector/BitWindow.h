#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITWINDOW_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITWINDOW_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/BitImage.h"

FACE_NAMESPACE_BEGIN

// A window that moves over a bit image, row by row. Its index is that of its
// upper left pixel in the whole bit image.
class vbf_BitWindow {
 public:
  int32 positions() const;
  // Back to the first window.
  void reset();
  // Leaves out columns and rows if the step is above 1. False at the end.
  bool next(int32 stepA = 1);
  // How many windows are left in the row, with this one. So far it can move on.
  int32 leftInRow() const { return areaE.vecMax.x - patchWidth - xE; }
  void moveOn(int32 countA) { xE += countA; }
  // Moves the first window to the closest place inside of the image. False if
  // there is none.
  bool keepInside();
  int32 index() const { return xE + yE * bitsE.width(); }
  // The window's columns, from its upper row on.
  const uint32* columnWords() const { return &columnWordsE[xE]; }

  int32 patchWidth = 24;
  int32 patchHeight = 24;

 protected:
  // Raises in the name of the function.
  void requirePatch(const char* functionA) const;
  // For new bits. The window is anywhere until reset().
  void useWholeImage();
  // Where windows begin and end from now on. What is outside does not count.
  void useArea(const ets_IntRect& areaA);
  void moveTo(int32 xA, int32 yA);

  vbf_BitImage bitsE;
  ets_IntRect areaE;
  int32 xE = 0;
  int32 yE = 0;

 private:
  void fetchColumns();

  std::vector<uint32> columnWordsE;  // Of all columns, from the row on.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITWINDOW_H_
