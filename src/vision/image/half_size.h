#ifndef VISION_IMAGE_HALF_SIZE_H_
#define VISION_IMAGE_HALF_SIZE_H_

#include <cstdint>

#include "image/wimage/wimage.h"

namespace vision::image {

// Both halve an image, rounding its size up. A pixel of the result covers two
// by two of the image: the point (x, y) moves to (0.5x - 0.25, 0.5y - 0.25).

// The mean of the four pixels.
void HalfSize(const WImageC<uint8_t, 1>& image,
              WImageBufferC<uint8_t, 1>* result);

// Weighs in their twelve neighbours too: a blur of variance 1, in pixels of the
// image.
void HalfSizeGaussian(const WImageC<uint8_t, 1>& image,
                      WImageBufferC<uint8_t, 1>* result);

// Doubles an image by linear interpolation and moves points back. The result
// keeps its size, which decides whether it is twice the source's or one less.
void UpsampleBilinear(const WImageC<uint8_t, 1>& source,
                      WImageBufferC<uint8_t, 1>* result);

}  // namespace vision::image

#endif  // VISION_IMAGE_HALF_SIZE_H_
