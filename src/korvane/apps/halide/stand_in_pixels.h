#ifndef KORVANE_APPS_HALIDE_STAND_IN_PIXELS_H_
#define KORVANE_APPS_HALIDE_STAND_IN_PIXELS_H_

#include <cstdint>

// What simple forms of the image processor's programs compute for a pixel.
// Images have Get(x, y), which gives the nearest pixel outside of them.
namespace korvane::halide {

int32_t ToPixel(int32_t value);

// For an image of half the size.
template <typename Image>
int32_t Downsample(const Image& fine, int64_t x, int64_t y) {
  int32_t sum = 0;
  for (int dy = -1; dy <= 1; ++dy) {
    for (int dx = -1; dx <= 1; ++dx) {
      sum += (2 - dx * dx) * (2 - dy * dy) * fine.Get(2 * x + dx, 2 * y + dy);
    }
  }
  return (sum + 8) >> 4;
}

// For an image of twice the size.
template <typename Image>
int32_t Upsample(const Image& coarse, int64_t x, int64_t y) {
  int32_t sum = 0;
  for (const int64_t coarse_y : {y >> 1, (y + 1) >> 1}) {
    for (const int64_t coarse_x : {x >> 1, (x + 1) >> 1}) {
      sum += coarse.Get(coarse_x, coarse_y);
    }
  }
  return sum >> 2;
}

// Weights have 14 bits behind the point.
struct Blend {
  int32_t operator()(int32_t current, int32_t previous) const;

  int64_t previous_weight, current_weight;
};

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_STAND_IN_PIXELS_H_
