#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/RgbRow.h"

FACE_NAMESPACE_BEGIN

std::vector<uint8> egr_rgbRow(const egr_Bitmap& bitmapA, int32 yA) {
  std::vector<uint8> row;
  row.reserve(int64{3} * bitmapA.width());
  for (int32 x = 0; x < bitmapA.width(); ++x) {
    const uint32 pixel = bitmapA.pixel(x, yA);
    row.push_back(static_cast<uint8>(pixel >> 16));
    row.push_back(static_cast<uint8>(pixel >> 8));
    row.push_back(static_cast<uint8>(pixel));
  }
  return row;
}

void egr_setRgbRow(egr_Bitmap& bitmapA, int32 yA, const uint8* rgbA) {
  for (int32 x = 0; x < bitmapA.width(); ++x, rgbA += 3) {
    bitmapA.setPixel(x, yA, rgbA[0] << 16 | rgbA[1] << 8 | rgbA[2]);
  }
}

FACE_NAMESPACE_END
