/*
 * Blurs 8-bit images, either at full size or mostly on halved copies. GaussianBlur chooses by
 * sigma between a copy, two binomial filters in integers and a sampled kernel in floats; it
 * allocates the result, which the filters then fill. GaussianBlurWithPyramid has BlurSteps split
 * sigma into halvings and a rest, blurs the smallest copy by the rest through GaussianBlur, and
 * enlarges it step by step.
 */
#include "vision/image/gaussian_blur.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "absl/numeric/bits.h"
#include "base/check.h"
#include "base/log.h"
#include "vision/image/extended_row.h"
#include "vision/image/half_size.h"

namespace vision::image {
namespace {

using Image = WImageC<uint8_t, 1>;
using ImageBuffer = WImageBufferC<uint8_t, 1>;

// Blurs along rows, then along columns, with 8-bit values between. The filter
// sees its taps as rows that are shifted against each other:
//
//   filter(const uint8_t* const* taps, int width, uint8_t* out);
template <typename Filter>
void BlurBothWays(const Image& image, int radius, Filter filter,
                  ImageBuffer* result) {
  const int width = image.Width(), height = image.Height();
  const int num_taps = 2 * radius + 1;
  ExtendedRow<uint8_t> row(width, radius);
  std::vector<const uint8_t*> across_taps(num_taps), down_taps(num_taps);
  // Thus taps[k][x] is the row's value at x + k - radius. The pointers serve the whole loop, since
  // each image row is copied to the same place.
  for (int k = 0; k < num_taps; ++k) across_taps[k] = row.data() + k - radius;

  // Holds only the rows that the next output row needs, each in the place of
  // one that is no longer needed.
  ImageBuffer across(width, num_taps);
  int num_across = 0;
  for (int y = 0; y < height; ++y) {
    // With radius 2, y = 3 adds row 5 in place 5 % 5 = 0. Row 0 was there, but only rows 1 to 5
    // are needed now.
    for (; num_across <= std::min(y + radius, height - 1); ++num_across) {
      std::copy_n(image.Row(num_across), width, row.data());
      row.ExtendEdges();
      filter(across_taps.data(), width, across.Row(num_across % num_taps));
    }
    for (int k = 0; k < num_taps; ++k) {
      // At y = 0 and radius 2 the taps are rows 0, 0, 0, 1 and 2. Clamping must come before the
      // remainder, which would be negative for a negative row.
      const int tap_y = std::clamp(y + k - radius, 0, height - 1);
      down_taps[k] = across.Row(tap_y % num_taps);
    }
    filter(down_taps.data(), width, result->Row(y));
  }
}

void BlurBinomial5(const Image& image, ImageBuffer* result) {
  const auto filter = [](const uint8_t* const* taps, int width, uint8_t* out) {
    const uint8_t* const a = taps[0];
    const uint8_t* const b = taps[1];
    const uint8_t* const c = taps[2];
    const uint8_t* const d = taps[3];
    const uint8_t* const e = taps[4];
    for (int x = 0; x < width; ++x) {
      // These weights have a variance of 1, hence their use near sigma 1. Both passes truncate.
      out[x] = (a[x] + e[x] + 4 * (b[x] + d[x]) + 6 * c[x]) >> 4;
    }
  };
  BlurBothWays(image, 2, filter, result);
}

void BlurSampled(const Image& image, float sigma, ImageBuffer* result) {
  // Cuts the kernel off at three sigma: 0.85 gives radius 2 and five taps, 0.3 a single tap, which
  // copies.
  const int radius = std::floor(3 * sigma);
  std::vector<float> kernel(2 * radius + 1);
  float sum = 0;
  for (int k = 0; k <= 2 * radius; ++k) {
    const float distance = k - radius;
    kernel[k] = std::exp(-distance * distance / (2 * sigma * sigma));
    sum += kernel[k];
  }
  // The weights must add up to 1, or a constant image would change its brightness.
  for (float& weight : kernel) weight /= sum;

  std::vector<float> sums(image.Width());
  const auto filter = [&](const uint8_t* const* taps, int width, uint8_t* out) {
    // The conversion to uint8_t truncates, so a half added beforehand rounds to the nearest
    // integer.
    constexpr float kRounding = 0.5f;
    std::fill(sums.begin(), sums.end(), kRounding);
    for (size_t k = 0; k < kernel.size(); ++k) {
      for (int x = 0; x < width; ++x) sums[x] += kernel[k] * taps[k][x];
    }
    std::copy(sums.begin(), sums.end(), out);
  };
  BlurBothWays(image, radius, filter, result);
}

// Unlike two passes, one pass truncates once.
void BlurBinomial3(const Image& image, ImageBuffer* result) {
  const int width = image.Width();
  // Sums down a column reach 4 * 255 = 1020, too much for 8 bits.
  ExtendedRow<uint16_t> row(width, 1);
  uint16_t* const sums = row.data();
  for (int y = 0; y < image.Height(); ++y) {
    // Reads row y - 1 after that row of the result was written, so the image and the result must
    // not share pixels.
    const uint8_t* const a = ClampedRow(image, y - 1);
    const uint8_t* const b = image.Row(y);
    const uint8_t* const c = ClampedRow(image, y + 1);
    for (int x = 0; x < width; ++x) sums[x] = a[x] + 2 * b[x] + c[x];
    row.ExtendEdges();
    uint8_t* const out = result->Row(y);
    for (int x = 0; x < width; ++x) {
      // All nine weights add up to 16. Each direction has a variance of 0.5, a sigma of about
      // 0.7071.
      out[x] = (sums[x - 1] + 2 * sums[x] + sums[x + 1]) >> 4;
    }
  }
}

// A blur as some halvings, each of variance 1 in pixels of the image it halves,
// and a rest in pixels of the smallest.
struct BlurSteps {
  // A sigma of 3 has variance 9. Halvings take 1 and 4 of it, and the remaining 4 is less than the
  // 16 of a third. The rest is sqrt(4 / 16) = 0.5 pixels of the smallest image.
  BlurSteps(float sigma, int max_halvings) {
    float variance = sigma * sigma, halving_variance = 1;
    // Without the margin, a sigma of exactly 1 would be halved once with nothing left to blur,
    // instead of going to BlurBinomial5 at full size.
    while (halvings < max_halvings && variance >= halving_variance + 0.001f) {
      variance -= halving_variance;
      halving_variance *= 4;
      ++halvings;
    }
    residual_sigma = std::sqrt(variance / halving_variance);
  }

  int halvings = 0;
  float residual_sigma;
};

}  // namespace

void GaussianBlur(const Image& image, float sigma, ImageBuffer* result) {
  CHECK_GE(sigma, 0.0f);
  CHECK(result != nullptr);
  result->Allocate(image.Width(), image.Height());
  if (sigma < 0.1f) {
    result->CopyFrom(image);
    return;
  }
  // The filters repeat edge pixels, so there must be one. Only the copy above does without.
  CHECK_GT(image.Width(), 0);
  CHECK_GT(image.Height(), 0);
  if (std::abs(sigma - 0.70710677f) < 0.1f) {
    BlurBinomial3(image, result);
  } else if (std::abs(sigma - 1.0f) < 0.1f) {
    BlurBinomial5(image, result);
  } else {
    BlurSampled(image, sigma, result);
  }
}

bool GaussianBlurWithPyramid(const Image& image, float sigma,
                             ImageBuffer* result) {
  if (sigma < 0) {
    LOG(ERROR) << "Negative sigma passed to GaussianBlurWithPyramid";
    return false;
  }
  const unsigned longer_side = std::max(image.Width(), image.Height());
  // Allows as many halvings as the longer side can be divided by 2 before it is 1: six for 101.
  // Unless this limit stops them, the rest is about 1 at most, for which five taps suffice.
  const BlurSteps steps(sigma, absl::bit_width(longer_side) - 1);
  if (steps.halvings == 0) {
    GaussianBlur(image, steps.residual_sigma, result);
    return true;
  }

  std::vector<ImageBuffer> halves(steps.halvings);
  HalfSizeGaussian(image, &halves[0]);
  for (int i = 1; i < steps.halvings; ++i) {
    HalfSizeGaussian(halves[i - 1], &halves[i]);
  }
  ImageBuffer blurred;
  GaussianBlur(halves.back(), steps.residual_sigma, &blurred);
  const ImageBuffer* smaller = &blurred;
  for (int i = steps.halvings - 2; i >= 0; --i) {
    // Overwrites a half that is no longer needed but has the right size. After three halvings,
    // `blurred` goes to halves[1], that to halves[0], and that to the result.
    UpsampleBilinear(*smaller, &halves[i]);
    smaller = &halves[i];
  }
  result->Allocate(image.Width(), image.Height());
  UpsampleBilinear(*smaller, result);
  return true;
}

}  // namespace vision::image
