#ifndef VISION_FEATURES_COMMON_NON_MAXIMUM_SUPPRESSION_H_
#define VISION_FEATURES_COMMON_NON_MAXIMUM_SUPPRESSION_H_

#include <cstdint>
#include <vector>

#include "image/wimage/wimage.h"
#include "vision/features/feature.h"

namespace vision::features {

// Finds the pixels whose score exceeds that of all others at most `radius`
// columns and rows away. Of equal ones side by side the rightmost is found;
// equal ones in different rows rule each other out. The score becomes the
// feature's strength.
void NonMaximumSuppression(const WImageC<float, 1>& score, int32_t radius,
                           std::vector<Feature>* result);

}  // namespace vision::features

#endif  // VISION_FEATURES_COMMON_NON_MAXIMUM_SUPPRESSION_H_
