/*
 * Limits values to a byte and blends two by fixed-point weights: with both 8192, 100 and 50 give
 * 75.
 */
#include "korvane/apps/halide/stand_in_pixels.h"

#include <algorithm>

namespace korvane::halide {

int32_t ToPixel(int32_t value) { return std::clamp(value, 0, 255); }

int32_t Blend::operator()(int32_t current, int32_t previous) const {
  return static_cast<int32_t>(
      (current * current_weight + previous * previous_weight) >> 14);
}

}  // namespace korvane::halide
