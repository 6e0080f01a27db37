#ifndef VISION_FEATURES_FEATURE_H_
#define VISION_FEATURES_FEATURE_H_

#include <cstdint>
#include <vector>

#include "image/wimage/wimage.h"

namespace vision::features {

// A point of an image that is easy to find again.
struct Feature {
  float x, y;
  float strength;  // Only comparable between features of one detector.
};

// Finds features row by row, from left to right. A detector serves one thread
// at a time.
class FeatureDetectorInterface {
 public:
  virtual ~FeatureDetectorInterface() = default;

  // Replaces the contents of `features`.
  virtual void Detect(const WImageC<uint8_t, 1>& image,
                      std::vector<Feature>* features) = 0;

  // Finds nothing close to features that the caller already has.
  virtual void DetectExcluding(const WImageC<uint8_t, 1>& image,
                               const std::vector<Feature>& features_to_exclude,
                               std::vector<Feature>* features) = 0;
};

}  // namespace vision::features

#endif  // VISION_FEATURES_FEATURE_H_
