#ifndef VISION_IMAGE_TEST_UTIL_H_
#define VISION_IMAGE_TEST_UTIL_H_

#include <cstdint>
#include <vector>

#include "image/wimage/wimage.h"

namespace vision::image {

// Sets pixel (x, y) to value(x, y).
template <typename T, typename Function>
void FillImage(Function value, WImageC<T, 1>* image) {
  for (int y = 0; y < image->Height(); ++y) {
    for (int x = 0; x < image->Width(); ++x) image->Row(y)[x] = value(x, y);
  }
}

void FillWithNoise(int seed, WImageC<uint8_t, 1>* image);

// All values, row by row.
template <typename T, int C>
std::vector<std::vector<T>> Rows(const WImageC<T, C>& image) {
  std::vector<std::vector<T>> rows;
  for (int y = 0; y < image.Height(); ++y) {
    rows.emplace_back(image.Row(y), image.Row(y) + C * image.Width());
  }
  return rows;
}

}  // namespace vision::image

#endif  // VISION_IMAGE_TEST_UTIL_H_
