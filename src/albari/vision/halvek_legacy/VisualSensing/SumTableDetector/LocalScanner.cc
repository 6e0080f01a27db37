/*
 * Sums up an image once and moves a window through a region of it, row by row, for features to
 * rate. assign() has to come first, since region() clamps to the size of the image that the patch
 * holds. region() then sets the place that next(), position() and activity() go on from.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/LocalScanner.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatScanner.h"

FACE_NAMESPACE_BEGIN

void vpf_LocalScanner::assign(const eim_ByteImage& imageA) {
  stateE.sums.build(imageA);
  stateE.patch = vlf_Patch(patchWidth, patchHeight);
  if (!stateE.patch.setImage(imageA, stateE.sums)) {
    throw ert_Error(
        "void vpf_LocalScanner::assign( const eim_ByteImage& imageA ):\n%i x "
        "%i "
        "pixels have no room for a window of %i x %i",
        imageA.width(), imageA.height(), patchWidth, patchHeight);
  }
  region(imageA.rect());
}

void vpf_LocalScanner::region(const ets_IntRect& regionA) {
  vlf_Patch& patch = stateE.patch;
  const int32 right = std::clamp(regionA.vecMax.x, 0, patch.imgWidth);
  const int32 bottom = std::clamp(regionA.vecMax.y, 0, patch.imgHeight);
  // A region smaller than the window puts this before the first place. With a width of 24 and a
  // region from 10 to 20, last.x is -5, so next() ends at once and the first window is the one
  // that counts.
  stateE.last = {right - patch.width - 1, bottom - patch.height - 1};
  stateE.firstX = std::clamp(regionA.vecMin.x, 0, patch.imgWidth - patch.width);
  patch.moveTo(stateE.firstX,
               std::clamp(regionA.vecMin.y, 0, patch.imgHeight - patch.height));
}

bool vpf_LocalScanner::next() {
  vlf_Patch& patch = stateE.patch;
  if (patch.x < stateE.last.x) return patch.stepRight();
  return patch.y < stateE.last.y && patch.moveTo(stateE.firstX, patch.y + 1);
}

float vpf_LocalScanner::activity(const vpf_Feature& featureA,
                                 float minContrastA) const {
  const vlf_Patch& patch = stateE.patch;
  return vpf_activity(featureA, patch.window(), patch.width, patch.height,
                      minContrastA);
}

FACE_NAMESPACE_END
