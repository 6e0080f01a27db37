#include "vision/features/common/non_maximum_suppression.h"

#include <algorithm>

#include "base/check.h"

namespace vision::features {
namespace {

// Steps to the right until a pixel exceeds the `radius` ones behind it. Those
// that it passes have a higher one within reach.
int ClimbRight(const float* row, int width, int radius, int x) {
  for (int next = x + 1; next <= std::min(x + radius, width - 1); ++next) {
    if (row[next] >= row[x]) x = next;
  }
  return x;
}

bool IsMaximum(const WImageC<float, 1>& score, int radius, int x, int y) {
  const float value = score.Row(y)[x];
  const int left = std::max(x - radius, 0);
  const int right = std::min(x + radius, score.Width() - 1);
  const auto is_above = [value](float other) { return other > value; };
  if (std::any_of(score.Row(y) + left, score.Row(y) + x, is_above)) {
    return false;
  }
  // The nearest rows are the likeliest to say no.
  const auto is_not_below = [value](float other) { return other >= value; };
  for (int distance = 1; distance <= radius; ++distance) {
    for (const int row : {y - distance, y + distance}) {
      if (row < 0 || row >= score.Height()) continue;
      if (std::any_of(score.Row(row) + left, score.Row(row) + right + 1,
                      is_not_below)) {
        return false;
      }
    }
  }
  return true;
}

}  // namespace

void NonMaximumSuppression(const WImageC<float, 1>& score, int32_t radius,
                           std::vector<Feature>* result) {
  CHECK(result != nullptr);
  CHECK_GT(radius, 0);
  result->clear();
  for (int y = 0; y < score.Height(); ++y) {
    const float* const row = score.Row(y);
    for (int x = 0; x < score.Width(); x += radius + 1) {
      x = ClimbRight(row, score.Width(), radius, x);
      if (IsMaximum(score, radius, x, y)) {
        result->push_back(
            {static_cast<float>(x), static_cast<float>(y), row[x]});
      }
    }
  }
}

}  // namespace vision::features
