/*
 * Turns flat lists of pixels into images and back, so that tests can write and compare whole
 * images as vectors. Including it also registers the start of the image library, once for the
 * program, as the variable is inline.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TEST_UTIL_H_

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const imageLibrary =
    startBeforeTests(&eim_initLib);

// Row by row.
template <typename Image>
using PixelsOf = std::vector<typename Image::value_type>;

// The image type has to be named in the call, as it cannot be deduced from PixelsOf.
template <typename Image>
Image makeImage(int32 widthA, const PixelsOf<Image>& pixelsA) {
  Image image;
  // The width must not be 0 and must divide the number of pixels, or the copy would run past the
  // image. Six pixels with a width of 3 give two rows.
  image.size(widthA, static_cast<int32>(pixelsA.size()) / widthA);
  std::copy(pixelsA.begin(), pixelsA.end(), image.begin());
  return image;
}

template <typename Pixel>
std::vector<Pixel> pixelsOf(const eim_TmplImage<Pixel>& imageA) {
  return {imageA.begin(), imageA.end()};
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_TEST_UTIL_H_
