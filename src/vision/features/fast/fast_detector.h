#ifndef VISION_FEATURES_FAST_FAST_DETECTOR_H_
#define VISION_FEATURES_FAST_FAST_DETECTOR_H_

#include <array>
#include <cstdint>
#include <vector>

#include "image/wimage/wimage.h"
#include "vision/features/feature.h"

namespace vision::features::fast {

struct FastDetectorOptions {
  // By how much more than this a pixel must differ from the centre.
  int32_t threshold = 50;
  // 1: an arc must be 12 pixels long. Otherwise 9 suffice.
  int32_t detector_type = 0;
  // Only the strongest feature within so many columns and rows is kept, and
  // none of several equal ones. 0 keeps all.
  int32_t suppression_radius = 1;
};

// Finds corners: pixels that are darker or brighter than a whole arc of the
// circle of 16 pixels around them.
//
//   FastDetector detector({20, 0, 5});
//   detector.Detect(frame, &features);
//
// A corner's strength says by how much its arc exceeds the threshold in all.
class FastDetector final : public FeatureDetectorInterface {
 public:
  explicit FastDetector(const FastDetectorOptions& options);

  void Detect(const WImageC<uint8_t, 1>& image,
              std::vector<Feature>* features) override;
  void DetectExcluding(const WImageC<uint8_t, 1>& image,
                       const std::vector<Feature>& features_to_exclude,
                       std::vector<Feature>* features) override;

 private:
  // Distances in memory from a pixel to its circle, which is listed twice, so
  // that an arc may begin anywhere.
  using Circle = std::array<int, 32>;
  static Circle MakeCircle(int width_step);

  // 0 for no corner.
  int Strength(const uint8_t* pixel, const Circle& circle) const;
  // On which sides, darker or brighter, there may be an arc.
  int SidesOfArc9(const uint8_t* pixel, const Circle& circle) const;
  int SidesOfArc12(const uint8_t* pixel, const Circle& circle) const;

  const FastDetectorOptions options_;
  std::array<uint8_t, 511> side_;  // Of a difference from -255 to 255.
  WImageBufferC<uint8_t, 1> excluded_;
};

}  // namespace vision::features::fast

#endif  // VISION_FEATURES_FAST_FAST_DETECTOR_H_
