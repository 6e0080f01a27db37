/*
 * Checks a pyramid's options and fills its levels, first the images through the subclass and then
 * the gradients, which are computed from those images.
 */
#include "vision/tracking/klt_pyramid.h"

#include "base/check.h"
#include "vision/image/gradient.h"

namespace vision::tracking {

KLTPyramid::KLTPyramid(const PyramidOptions& options) : options_(options) {
  CHECK_GE(options.blur_sigma, 0.0f) << "Blur sigma must be positive";
  CHECK_GT(options.num_levels, 0) << "Zero pyramid requested";
}

void KLTPyramid::Compute(const WImageC<uint8_t, 1>& image) {
  // Happens once; later images find the levels and their buffers in place.
  if (levels_.empty()) {
    levels_ = std::vector<PyramidLevel>(options_.num_levels);
  }
  ComputeImages(image);
  for (PyramidLevel& level : levels_) {
    image::ComputeGradient(level.image, &level.gradient);
  }
}

}  // namespace vision::tracking
