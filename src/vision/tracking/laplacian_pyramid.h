#ifndef VISION_TRACKING_LAPLACIAN_PYRAMID_H_
#define VISION_TRACKING_LAPLACIAN_PYRAMID_H_

#include <memory>

#include "vision/tracking/klt_pyramid.h"

namespace vision::tracking {

// Makes pyramids whose levels hold details of one size each, without the
// brightness: 128 plus half of what the next smaller level lacks. Images must
// be at least 2^(num_levels + 2) pixels wide and high.
class LaplacianPyramidFactory final : public KLTPyramidFactory {
 public:
  explicit LaplacianPyramidFactory(const PyramidOptions& options)
      : options_(options) {}

  std::unique_ptr<KLTPyramid> Create() override;

 private:
  const PyramidOptions options_;
};

}  // namespace vision::tracking

#endif  // VISION_TRACKING_LAPLACIAN_PYRAMID_H_
