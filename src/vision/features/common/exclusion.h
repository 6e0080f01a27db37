#ifndef VISION_FEATURES_COMMON_EXCLUSION_H_
#define VISION_FEATURES_COMMON_EXCLUSION_H_

#include <algorithm>
#include <vector>

#include "image/wimage/wimage.h"
#include "vision/features/feature.h"

namespace vision::features {

// Sets all pixels that are at most `radius` columns and rows away from one of
// the features, but none that is closer than `margin` to the image's edge.
template <typename T>
void MarkNeighborhoods(const std::vector<Feature>& features, int radius,
                       int margin, T mark, WImageC<T, 1>* image) {
  for (const Feature& feature : features) {
    const int x = static_cast<int>(feature.x + 0.5);
    const int y = static_cast<int>(feature.y + 0.5);
    const int left = std::max(x - radius, margin);
    const int right = std::min(x + radius, image->Width() - 1 - margin);
    const int bottom = std::min(y + radius, image->Height() - 1 - margin);
    if (left > right) continue;
    for (int row = std::max(y - radius, margin); row <= bottom; ++row) {
      std::fill(image->Row(row) + left, image->Row(row) + right + 1, mark);
    }
  }
}

}  // namespace vision::features

#endif  // VISION_FEATURES_COMMON_EXCLUSION_H_
