#ifndef VISION_IMAGE_GAUSSIAN_BLUR_H_
#define VISION_IMAGE_GAUSSIAN_BLUR_H_

#include <cstdint>

#include "image/wimage/wimage.h"

namespace vision::image {

// Blurs an image by `sigma` pixels, at least 0. Below 0.1 this copies it; near
// 0.7 and 1.0, as pyramids need them, it takes integers only.
void GaussianBlur(const WImageC<uint8_t, 1>& image, float sigma,
                  WImageBufferC<uint8_t, 1>* result);

// Does most of a strong blur on smaller images, and so costs about the same for
// every sigma. Returns false, with the result as it was, when sigma is
// negative.
bool GaussianBlurWithPyramid(const WImageC<uint8_t, 1>& image, float sigma,
                             WImageBufferC<uint8_t, 1>* result);

}  // namespace vision::image

#endif  // VISION_IMAGE_GAUSSIAN_BLUR_H_
