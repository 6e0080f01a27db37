#ifndef VISION_TRACKING_KLT_FEATURE_DETECTOR_H_
#define VISION_TRACKING_KLT_FEATURE_DETECTOR_H_

#include <cstdint>
#include <vector>

#include "image/wimage/wimage.h"
#include "vision/features/feature.h"

namespace vision::tracking {

struct KLTFeatureDetectorOptions {
  float threshold = 0;      // Weaker features are left out.
  int32_t window_size = 1;  // Odd.
  // Features have so many columns or rows between them; 0 finds all pixels.
  int32_t nonmax_suppression_radius = 0;
  float blur_sigma = 0;  // In pixels; applied first when above 0.1.
};

// Finds the points that a tracker can follow best: those around which the image
// changes in every direction. A feature's strength is the smaller eigenvalue of
// the gradients' covariance, summed over a window.
class KLTFeatureDetector final : public features::FeatureDetectorInterface {
 public:
  explicit KLTFeatureDetector(const KLTFeatureDetectorOptions& options)
      : options_(options) {}

  void Detect(const WImageC<uint8_t, 1>& image,
              std::vector<features::Feature>* features) override;
  void DetectExcluding(
      const WImageC<uint8_t, 1>& image,
      const std::vector<features::Feature>& features_to_exclude,
      std::vector<features::Feature>* features) override;

 private:
  // Takes the pixels around features out of the score image.
  void Exclude(const std::vector<features::Feature>& features,
               WImageBufferC<float, 1>* score) const;
  void ComputeScore(const WImageC<uint8_t, 1>& image,
                    const std::vector<features::Feature>& features_to_exclude,
                    WImageBufferC<float, 1>* score) const;
  std::vector<features::Feature> Collect(const WImageC<float, 1>& score) const;

  const KLTFeatureDetectorOptions options_;
};

}  // namespace vision::tracking

#endif  // VISION_TRACKING_KLT_FEATURE_DETECTOR_H_
