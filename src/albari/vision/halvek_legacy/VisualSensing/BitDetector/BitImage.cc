/*
 * Turns a byte image into one bit for each pixel by comparing the averages of two boxes around it,
 * then hands out the rows from a given one on as a word for each column.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/BitImage.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BoxSums.h"

FACE_NAMESPACE_BEGIN

void vbf_BitImage::create(const eim_ByteImage& imageA,
                          const vbf_BitParam& paramA, int32 borderWidthA,
                          int32 borderHeightA) {
  widthE = imageA.width() + 2 * borderWidthA;
  heightE = imageA.height() + 2 * borderHeightA;
  // The zeros make the border dark, since the loop below sets bits of the image proper only.
  wordsE.assign(size_t(widthE) * ((heightE + 31) / 32 + 1), 0);
  eim_BoxSums inner(imageA, paramA.innerRadius);
  eim_BoxSums outer(imageA, paramA.outerRadius);
  const uint64 innerArea = inner.area();
  const uint64 outerArea = outer.area();
  for (int32 y = 0; y < imageA.height(); ++y) {
    inner.nextRow();
    outer.nextRow();
    const int32 row = y + borderHeightA;
    uint32* const words = &wordsE[size_t(widthE) * (row / 32) + borderWidthA];
    for (int32 x = 0; x < imageA.width(); ++x) {
      // Compares sum / area of both boxes without dividing. Equal averages, as in a flat region,
      // give a dark pixel.
      const uint32 isBright = outerArea * inner[x] > innerArea * outer[x];
      words[x] |= isBright << (row % 32);
    }
  }
}

void vbf_BitImage::fetchColumns(int32 yA, int32 beginA, int32 endA,
                                uint32* wordsA) const {
  const uint32* const upper = wordsE.data() + size_t(widthE) * (yA / 32);
  const int32 shift = yA % 32;
  // Handled apart because the shift by 32 - shift would be undefined here. For row 37 the shift is
  // 5: 27 rows come from the upper word, 5 from the lower.
  if (shift == 0) {
    std::copy(upper + beginA, upper + endA, wordsA);
    return;
  }
  const uint32* const lower = upper + widthE;
  for (int32 x = beginA; x < endA; ++x) {
    *wordsA++ = upper[x] >> shift | lower[x] << (32 - shift);
  }
}

FACE_NAMESPACE_END
