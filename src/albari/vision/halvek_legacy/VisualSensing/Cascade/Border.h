#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_BORDER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_BORDER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

// One channel of an image, whose pixels may have others, too.
struct vbs_BytePlane {
  uint8* at(int32 xA, int32 yA) const { return data + xA * xStep + yA * yStep; }

  uint8* data;
  int64 xStep;  // From one pixel to the next.
  int64 yStep;
  int32 width;
  int32 height;
};

// Lets an image fade into the border about its inner part, which has at least a
// pixel: each line of the border is the one next to it, smoothed and closer to
// grey. With a softening of 1 it is only smoothed, with 0 all is grey.
void vbs_softenBorder(const vbs_BytePlane& planeA, const ets_IntRect& innerA,
                      float softeningA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_BORDER_H_
