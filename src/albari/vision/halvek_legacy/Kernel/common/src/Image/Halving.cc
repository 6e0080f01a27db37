/*
 * Averages blocks of 2 x 2 pixels, each channel by itself. The template is defined here, so a
 * further pixel type must be instantiated below or it will not link.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelChannels.h"

FACE_NAMESPACE_BEGIN

template <typename Pixel>
void eim_halveRows(const Pixel* upperA, const Pixel* lowerA, int32 widthA,
                   Pixel* halvedA) {
  const auto mean = [](uint8 a, uint8 b, uint8 c, uint8 d) {
    // Sums are int, so 4 * 255 fits. The 2 rounds halves up: 1, 2, 2, 1 gives 8 >> 2 = 2.
    return static_cast<uint8>((a + b + c + d + 2) >> 2);
  };
  // Writes at x, reads from 2 * x on, so results never overtake unread pixels.
  for (int32 x = 0; x < widthA; ++x, upperA += 2, lowerA += 2) {
    halvedA[x] =
        eim_perChannel(mean, upperA[0], upperA[1], lowerA[0], lowerA[1]);
  }
}

template void eim_halveRows(const ebs_RGBByte*, const ebs_RGBByte*, int32,
                            ebs_RGBByte*);
template void eim_halveRows(const ebs_UVByte*, const ebs_UVByte*, int32,
                            ebs_UVByte*);
template void eim_halveRows(const uint8*, const uint8*, int32, uint8*);

FACE_NAMESPACE_END
