#include "vision/tracking/laplacian_pyramid.h"

#include "vision/image/fixed_point_pyramid.h"
#include "vision/image/gaussian_blur.h"

namespace vision::tracking {
namespace {

// The details of a fixed-point level are 256 times half of what the image
// shows.
void ConvertLevel(const image::FixedPointPyramid::Level& level,
                  WImageBufferC<uint8_t, 1>* image) {
  image->Allocate(level.Width(), level.Height());
  for (int y = 0; y < level.Height(); ++y) {
    const int16_t* const in = level.Row(y);
    uint8_t* const out = image->Row(y);
    for (int x = 0; x < level.Width(); ++x) out[x] = 128 + (in[x] >> 8);
  }
}

class LaplacianPyramid final : public KLTPyramid {
 public:
  using KLTPyramid::KLTPyramid;

  // A coarse pixel lies on every second fine one.
  void ToCoarserLevel(float* x, float* y) const override {
    *x *= 0.5f;
    *y *= 0.5f;
  }
  void ToFinerLevel(float* x, float* y) const override {
    *x *= 2;
    *y *= 2;
  }

 private:
  void ComputeImages(const WImageC<uint8_t, 1>& image) override {
    const WImageC<uint8_t, 1>* source = &image;
    if (options_.blur_sigma > 0.1f) {
      image::GaussianBlurWithPyramid(image, options_.blur_sigma,
                                     &levels_[0].image);
      source = &levels_[0].image;
    }
    // The last fixed-point level holds brightness, not details.
    image::FixedPointPyramid details;
    details.Build(*source, NumLevels() + 1);
    for (int i = 0; i < NumLevels(); ++i) {
      ConvertLevel(details.GetLevel(i), &levels_[i].image);
    }
  }
};

}  // namespace

std::unique_ptr<KLTPyramid> LaplacianPyramidFactory::Create() {
  return std::make_unique<LaplacianPyramid>(options_);
}

}  // namespace vision::tracking
