/*
 * Turns lists of pixel values into bitmaps and back, so that tests can state and compare whole
 * pictures as plain numbers.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TEST_UTIL_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// Row by row.
using Pixels = std::vector<uint32>;

// The height follows from the number of pixels, which must be a multiple of the width; the width
// must not be 0.
inline egr_Bitmap makeBitmap(egr_PixelType pixelTypeA, int32 widthA,
                             const Pixels& pixelsA) {
  egr_Bitmap bitmap;
  bitmap.create(pixelTypeA, widthA,
                static_cast<int32>(pixelsA.size()) / widthA);
  for (size_t i = 0; i < pixelsA.size(); ++i) {
    // With a width of 3, the pixel at index 4 goes to column 1 of row 1.
    bitmap.setPixel(i % widthA, i / widthA, pixelsA[i]);
  }
  return bitmap;
}

inline Pixels pixelsOf(const egr_Bitmap& bitmapA) {
  Pixels pixels;
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    for (int32 x = 0; x < bitmapA.width(); ++x) {
      pixels.push_back(bitmapA.pixel(x, y));
    }
  }
  return pixels;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TEST_UTIL_H_
