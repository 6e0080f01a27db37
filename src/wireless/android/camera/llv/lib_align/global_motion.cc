/*
 * Reduces both images to the sums of their columns and rows, then slides one set of sums along the
 * other. The axes are measured apart from each other, and trying a shift costs a side's length,
 * not the image's area.
 */
#include "wireless/android/camera/llv/lib_align/global_motion.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <vector>

namespace wireless_android_camera {
namespace llv {
namespace {

struct Projections {
  explicit Projections(const common::Plane<uint8_t, 1>& image)
      : columns(image.width), rows(image.height) {
    for (int32_t y = 0; y < image.height; ++y) {
      const uint8_t* const pixels = image.Row(y);
      int32_t sum = 0;
      for (int32_t x = 0; x < image.width; ++x) {
        columns[x] += pixels[x];
        sum += pixels[x];
      }
      rows[y] = sum;
    }
  }

  std::vector<int32_t> columns;
  std::vector<int32_t> rows;
};

int32_t BestShift(const std::vector<int32_t>& previous,
                  const std::vector<int32_t>& current, int32_t radius) {
  // This also keeps the smallest int32_t away from the subtractions and the negation below, which
  // would overflow.
  if (radius < 0) return 0;
  // The middle of the image, where every shift stays inside.
  const int32_t size = static_cast<int32_t>(current.size());
  // With size 60 and radius 4 this compares 12 to 47, and `i + shift` stays within 8 to 51. With
  // size 50 and radius 25 nothing is left.
  const int32_t begin = std::max(size / 5, radius);
  const int32_t end = std::min(4 * size / 5, size - radius);
  if (begin >= end) return 0;
  int32_t best_shift = 0;
  int64_t least_difference = std::numeric_limits<int64_t>::max();
  for (int32_t shift = -radius; shift <= radius; ++shift) {
    int64_t difference = 0;
    for (int32_t i = begin; i < end; ++i) {
      // A positive shift means that the content moved to higher coordinates.
      difference += std::abs(previous[i] - current[i + shift]);
    }
    // Strictly less, so the first of equal shifts stays.
    if (difference < least_difference) {
      least_difference = difference;
      best_shift = shift;
    }
  }
  return best_shift;
}

}  // namespace

common::Vector2_32i CalcProjectedMotion(
    const common::Plane<uint8_t, 1>& previous,
    const common::Plane<uint8_t, 1>& current, int32_t radius) {
  const Projections before(previous), now(current);
  return {BestShift(before.columns, now.columns, radius),
          BestShift(before.rows, now.rows, radius)};
}

}  // namespace llv
}  // namespace wireless_android_camera
