#include "vision/tracking/gaussian_pyramid.h"

#include "vision/image/gaussian_blur.h"
#include "vision/image/half_size.h"

namespace vision::tracking {
namespace {

class GaussianPyramid final : public KLTPyramid {
 public:
  using KLTPyramid::KLTPyramid;

  // Pixel centres lie at whole numbers: those of a coarse pixel and of the four
  // that it covers share the mean.
  void ToCoarserLevel(float* x, float* y) const override {
    *x = 0.5f * *x - 0.25f;
    *y = 0.5f * *y - 0.25f;
  }
  void ToFinerLevel(float* x, float* y) const override {
    *x = 2 * (*x + 0.25f);
    *y = 2 * (*y + 0.25f);
  }

 private:
  void ComputeImages(const WImageC<uint8_t, 1>& image) override {
    image::GaussianBlurWithPyramid(image, options_.blur_sigma,
                                   &levels_[0].image);
    for (int i = 1; i < NumLevels(); ++i) {
      image::HalfSize(levels_[i - 1].image, &levels_[i].image);
    }
  }
};

}  // namespace

std::unique_ptr<KLTPyramid> GaussianPyramidFactory::Create() {
  return std::make_unique<GaussianPyramid>(options_);
}

}  // namespace vision::tracking
