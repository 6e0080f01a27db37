#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Patch.h"

FACE_NAMESPACE_BEGIN

void vlf_IntegralImages::build(const eim_ByteImage& imageA) {
  const int64 size = (int64{imageA.width()} + 1) * (int64{imageA.height()} + 1);
  if (size > 0x7fffffff) {
    throw ert_RangeError(
        "void vlf_IntegralImages::build( const eim_ByteImage& imageA ): no "
        "room for %i x %i pixels",
        imageA.width(), imageA.height());
  }
  sums.size(static_cast<int32>(size), false);
  sqSums.size(static_cast<int32>(size), false);
  std::fill_n(sums.data, imageA.width() + 1, 0);
  std::fill_n(sqSums.data, imageA.width() + 1, 0);
  vlf_addIntegralRows(imageA.data, imageA.width(), imageA.height(), sums.data,
                      sqSums.data);
}

void vlf_addIntegralRows(const uint8* pixelsA, int32 widthA, int32 heightA,
                         uint32* sumsA, uint32* sqSumsA) {
  const int64 intWidth = int64{widthA} + 1;
  for (int32 y = 0; y < heightA; ++y, pixelsA += widthA) {
    const uint32* const above = sumsA;
    const uint32* const sqAbove = sqSumsA;
    sumsA += intWidth;
    sqSumsA += intWidth;
    sumsA[0] = sqSumsA[0] = 0;
    uint32 rowSum = 0, rowSqSum = 0;
    for (int32 x = 0; x < widthA; ++x) {
      const uint32 pixel = pixelsA[x];
      rowSum += pixel;
      rowSqSum += pixel * pixel;
      sumsA[x + 1] = above[x + 1] + rowSum;
      sqSumsA[x + 1] = sqAbove[x + 1] + rowSqSum;
    }
  }
}

esm_InStream& vlf_Patch::read(esm_InStream& inA) {
  pixels = nullptr;
  sums = nullptr;
  sqSums = nullptr;
  return ebs_TmplRecord::read(inA);
}

bool vlf_Patch::setImage(const eim_ByteImage& imageA,
                         const vlf_IntegralImages& sumsA) {
  imgWidth = imageA.width();
  imgHeight = imageA.height();
  intWidth = imgWidth + 1;
  x = 0;
  y = 0;
  const bool fits = width <= imgWidth && height <= imgHeight;
  pixels = fits ? imageA.data : nullptr;
  sums = fits ? sumsA.sums.data : nullptr;
  sqSums = fits ? sumsA.sqSums.data : nullptr;
  return fits;
}

void vlf_Patch::cover(const eim_ByteImage& imageA, vlf_IntegralImages& sumsA) {
  sumsA.build(imageA);
  width = imageA.width();
  height = imageA.height();
  static_cast<void>(setImage(imageA, sumsA));
}

bool vlf_Patch::move(int32 dxA, int32 dyA) {
  const int64 newX = int64{x} + dxA;
  const int64 newY = int64{y} + dyA;
  if (newX < 0 || newX + width > imgWidth || newY < 0 ||
      newY + height > imgHeight) {
    return false;
  }
  x = static_cast<int32>(newX);
  y = static_cast<int32>(newY);
  pixels += dxA + int64{imgWidth} * dyA;
  sums += dxA + int64{intWidth} * dyA;
  sqSums += dxA + int64{intWidth} * dyA;
  return true;
}

FACE_NAMESPACE_END
