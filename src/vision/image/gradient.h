#ifndef VISION_IMAGE_GRADIENT_H_
#define VISION_IMAGE_GRADIENT_H_

#include <cstdint>

#include "image/wimage/wimage.h"

namespace vision::image {

// Gives every pixel its change per pixel to the right (channel 0) and downwards
// (channel 1). An image that is only one pixel wide or high has none.
void ComputeGradient(const WImageC<uint8_t, 1>& image,
                     WImageBufferC<float, 2>* gradient);

}  // namespace vision::image

#endif  // VISION_IMAGE_GRADIENT_H_
