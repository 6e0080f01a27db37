/*
 * Places a window over the sums of an image and moves it by shifting two pointers along with x and
 * y.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Patch.h"

FACE_NAMESPACE_BEGIN

vcf_Patch::vcf_Patch(const vcf_PatchSize& sizeA, int32 xA, int32 yA,
                     int32 imgWidthA, int32 imgHeightA,
                     const vcf_PatchBuf& sumsA)
    : width(sizeA.width),
      height(sizeA.height),
      imgWidth(imgWidthA),
      imgHeight(imgHeightA),
      intWidth(4 * (imgWidthA + 1)),
      x(xA),
      y(yA) {
  // Four numbers a place: x = 1, y = 2 in an image 3 wide, with rows of 16, gives 36.
  const int64 place = int64{y} * intWidth + 4 * x;
  sums = reinterpret_cast<const uint32*>(sumsA.lin.data) + place;
  sqSums = reinterpret_cast<const uint32*>(sumsA.sqr.data) + place;
}

bool vcf_Patch::move(int32 dxA, int32 dyA) {
  if (x + dxA < 0 || x + dxA + width > imgWidth || y + dyA < 0 ||
      y + dyA + height > imgHeight) {
    return false;
  }
  x += dxA;
  y += dyA;
  const int64 places = int64{dyA} * intWidth + 4 * dxA;
  sums += places;
  sqSums += places;
  return true;
}

esm_InStream& vcf_Patch::read(esm_InStream& inA) {
  // Cleared first, since stored text holds no sums and old pointers would not match the new place.
  sums = nullptr;
  sqSums = nullptr;
  return ebs_TmplRecord::read(inA);
}

FACE_NAMESPACE_END
