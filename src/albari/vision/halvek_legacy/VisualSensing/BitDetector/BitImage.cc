#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/BitImage.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

// The sums of the pixels in the boxes around those of a row, for one row after
// the other. Beside the image there is nothing to add.
class BoxSums {
 public:
  BoxSums(const eim_ByteImage& imageA, int32 radiusA)
      : imageE(imageA),
        radiusE(radiusA),
        columnsE(imageA.width()),
        sumsE(imageA.width() + 2 * size_t(radiusA) + 1) {
    for (int32 y = 0; y < radiusE; ++y) addRow(y, 1);
  }

  void nextRow() {
    addRow(yE + radiusE, 1);
    addRow(yE - radiusE - 1, -1);
    ++yE;
    auto sum = sumsE.begin() + radiusE;
    for (const uint32 column : columnsE) {
      sum[1] = sum[0] + column;
      ++sum;
    }
    std::fill(sum + 1, sumsE.end(), *sum);
  }
  uint32 operator[](int32 xA) const {
    return sumsE[xA + 2 * radiusE + 1] - sumsE[xA];
  }
  uint32 area() const { return (2 * radiusE + 1) * (2 * radiusE + 1); }

 private:
  void addRow(int32 yA, int32 factorA) {
    if (yA < 0 || yA >= imageE.height()) return;
    const uint8* const row = imageE.row(yA);
    for (size_t x = 0; x < columnsE.size(); ++x)
      columnsE[x] += factorA * row[x];
  }

  const eim_ByteImage& imageE;
  const int32 radiusE;
  int32 yE = 0;  // The next row.
  std::vector<uint32> columnsE;
  std::vector<uint32> sumsE;  // Of all columns to the left, from -radius on.
};

}  // namespace

void vbf_BitImage::create(const eim_ByteImage& imageA,
                          const vbf_BitParam& paramA, int32 borderWidthA,
                          int32 borderHeightA) {
  widthE = imageA.width() + 2 * borderWidthA;
  heightE = imageA.height() + 2 * borderHeightA;
  wordsE.assign(size_t(widthE) * ((heightE + 31) / 32 + 1), 0);
  BoxSums inner(imageA, paramA.innerRadius);
  BoxSums outer(imageA, paramA.outerRadius);
  const uint64 innerArea = inner.area();
  const uint64 outerArea = outer.area();
  for (int32 y = 0; y < imageA.height(); ++y) {
    inner.nextRow();
    outer.nextRow();
    const int32 row = y + borderHeightA;
    uint32* const words = &wordsE[size_t(widthE) * (row / 32) + borderWidthA];
    for (int32 x = 0; x < imageA.width(); ++x) {
      const uint32 isBright = outerArea * inner[x] > innerArea * outer[x];
      words[x] |= isBright << (row % 32);
    }
  }
}

void vbf_BitImage::fetchColumns(int32 yA, int32 beginA, int32 endA,
                                uint32* wordsA) const {
  const uint32* const upper = wordsE.data() + size_t(widthE) * (yA / 32);
  const int32 shift = yA % 32;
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
