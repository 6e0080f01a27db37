/*
 * Fills images with noise that depends only on the seed and image size.
 */
#include "vision/image/test_util.h"

#include <random>

namespace vision::image {

void FillWithNoise(int seed, WImageC<uint8_t, 1>* image) {
  std::mt19937 random(seed);
  FillImage([&](int, int) { return random() % 256; }, image);
}

}  // namespace vision::image
