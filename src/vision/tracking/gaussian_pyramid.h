#ifndef VISION_TRACKING_GAUSSIAN_PYRAMID_H_
#define VISION_TRACKING_GAUSSIAN_PYRAMID_H_

#include <memory>

#include "vision/tracking/klt_pyramid.h"

namespace vision::tracking {

// Makes pyramids whose levels are means of two by two pixels of the one before.
// They take images of any size.
class GaussianPyramidFactory final : public KLTPyramidFactory {
 public:
  explicit GaussianPyramidFactory(const PyramidOptions& options)
      : options_(options) {}

  std::unique_ptr<KLTPyramid> Create() override;

 private:
  const PyramidOptions options_;
};

}  // namespace vision::tracking

#endif  // VISION_TRACKING_GAUSSIAN_PYRAMID_H_
