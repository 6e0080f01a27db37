#ifndef VISION_IMAGE_FIXED_POINT_PYRAMID_H_
#define VISION_IMAGE_FIXED_POINT_PYRAMID_H_

#include <cstdint>
#include <vector>

#include "image/wimage/wimage.h"

namespace vision::image {

// A Laplacian pyramid of 16-bit values, 128 times those of the image. The last
// level is a small copy of the image; each one before it holds what the next
// one, enlarged, lacks.
class FixedPointPyramid {
 public:
  using Level = WImageBufferC<int16_t, 1>;

  // The number of levels that Build makes: as many as requested, when that is
  // positive and the image large enough.
  static int NumPyramidLevels(int width, int height, int requested);

  void Build(const WImageC<uint8_t, 1>& image, int requested);

  const Level& GetLevel(int level) const;

 private:
  std::vector<Level> levels_;
};

// Blurs an image and keeps every second pixel, the first one included. The
// result has width / 2 + 1 pixels, and rows alike: behind an even number
// follows one more.
void PyramidDownsample(const WImageC<int16_t, 1>& src,
                       WImageBufferC<int16_t, 1>* dst);

// Takes away what PyramidDownsample left of an image as large as `dst`.
void SubtractUpsampled(const WImageC<int16_t, 1>& src,
                       WImageBufferC<int16_t, 1>* dst);

}  // namespace vision::image

#endif  // VISION_IMAGE_FIXED_POINT_PYRAMID_H_
