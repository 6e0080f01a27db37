/*
 * Lets one function of numbers work on pixels with and without channels. The type of the first
 * pixel chooses the branch at compile time, and the other pixels must have the same channels.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELCHANNELS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELCHANNELS_H_

#include <type_traits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/UVByte.h"

FACE_NAMESPACE_BEGIN

// Applies a function of numbers to each channel of pixels:
//
//   eim_perChannel([](int32 a, int32 b) { return (a + b) / 2; }, left, right)
template <typename Function, typename Pixel, typename... Pixels>
Pixel eim_perChannel(const Function& functionA, const Pixel& pixelA,
                     const Pixels&... pixelsA) {
  if constexpr (std::is_same_v<Pixel, ebs_RGBByte>) {
    return ebs_RGBByte(functionA(pixelA.r, pixelsA.r...),
                       functionA(pixelA.g, pixelsA.g...),
                       functionA(pixelA.b, pixelsA.b...));
  } else if constexpr (std::is_same_v<Pixel, ebs_UVByte>) {
    return ebs_UVByte(functionA(pixelA.u, pixelsA.u...),
                      functionA(pixelA.v, pixelsA.v...));
  } else {
    // The cast may drop high bits: a sum of 300 becomes 44 in a byte. Colours instead get what
    // their constructors make of the numbers.
    return static_cast<Pixel>(functionA(pixelA, pixelsA...));
  }
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELCHANNELS_H_
