/*
 * Finds corners to track: pixels around which the image changes in two directions, measured by the
 * smaller eigenvalue of the gradient products summed over a window. ComputeScore writes that value
 * for accepted pixels, and Collect turns the score image into features. The score image doubles as
 * a mask, since Exclude marks pixels in it before the values are filled in. Detect collects twice
 * to recover hidden corners, DetectExcluding once around features that the caller already has.
 */
#include "vision/tracking/klt_feature_detector.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <tuple>
#include <utility>

#include "base/check.h"
#include "vision/features/common/exclusion.h"
#include "vision/features/common/non_maximum_suppression.h"
#include "vision/image/gaussian_blur.h"
#include "vision/image/gradient.h"

namespace vision::tracking {
namespace {

using features::Feature;

// Cannot be mistaken for an accepted score, which is at least the threshold and so not negative.
constexpr float kExcluded = -1;

// Sums of products of gradients. In double precision they stay exact, so that
// taking away again what was added leaves nothing behind.
struct GradientProducts {
  GradientProducts() = default;
  explicit GradientProducts(const float* gradient) {
    const double x = gradient[0], y = gradient[1];
    xx = x * x;
    xy = x * y;
    yy = y * y;
  }

  void operator+=(const GradientProducts& other) {
    xx += other.xx;
    xy += other.xy;
    yy += other.yy;
  }
  void operator-=(const GradientProducts& other) {
    xx -= other.xx;
    xy -= other.xy;
    yy -= other.yy;
  }

  // NaN where rounding spoils it, as on a straight edge.
  float SmallerEigenvalue() const {
    const float x = xx, y = yy, mixed = xy;
    // Sums xx = 5, yy = 2 and xy = 2 give trace 7 and determinant 6, so the result is (7 - 5) / 2
    // = 1.
    const float trace = x + y, determinant = x * y - mixed * mixed;
    return 0.5f * (trace - std::sqrt(trace * trace - 4 * determinant));
  }

  double xx = 0, xy = 0, yy = 0;
};

}  // namespace

void KLTFeatureDetector::Exclude(const std::vector<Feature>& features,
                                 WImageBufferC<float, 1>* score) const {
  // The radius passed on is at least half a window, even when suppression is off. With a window of
  // 7, a suppression radius of 5 stays 5 and a radius of 0 becomes 3.
  const int half_window = options_.window_size / 2;
  features::MarkNeighborhoods(
      features, std::max(options_.nonmax_suppression_radius, half_window),
      half_window, kExcluded, score);
}

void KLTFeatureDetector::ComputeScore(
    const WImageC<uint8_t, 1>& image,
    const std::vector<Feature>& features_to_exclude,
    WImageBufferC<float, 1>* score) const {
  CHECK_GE(options_.nonmax_suppression_radius, 0);
  CHECK_GE(options_.threshold, 0.0f);
  CHECK_EQ(options_.window_size % 2, 1) << "Window size must be odd";
  const int width = image.Width(), height = image.Height();
  const int half_window = options_.window_size / 2;

  WImageBufferC<float, 2> gradient;
  if (options_.blur_sigma > 0.1f) {
    WImageBufferC<uint8_t, 1> blurred;
    image::GaussianBlurWithPyramid(image, options_.blur_sigma, &blurred);
    image::ComputeGradient(blurred, &gradient);
  } else {
    image::ComputeGradient(image, &gradient);
  }
  score->Allocate(width, height);
  // The loops below do not reach pixels nearer to the border than half a window. Those keep this
  // 0, or the mark that Exclude sets.
  score->SetZero();
  Exclude(features_to_exclude, score);

  // The window slides down in each column and, over the columns' sums, to the
  // right in each row.
  std::vector<GradientProducts> columns(width);
  for (int bottom = 0; bottom < height; ++bottom) {
    // With a window of 5 and bottom = 10 the centre row is 8, the window covers rows 6 to 10, and
    // row 5 drops out.
    const int y = bottom - half_window, above = y - half_window - 1;
    for (int x = 0; x < width; ++x) {
      columns[x] += GradientProducts(gradient.Row(bottom) + 2 * x);
      if (above >= 0) {
        columns[x] -= GradientProducts(gradient.Row(above) + 2 * x);
      }
    }
    // Must come after the update of the columns: the first rows count towards later windows
    // although no full window ends there.
    if (y < half_window) continue;
    GradientProducts window;
    for (int right = 0; right < width; ++right) {
      // The same scheme as for the rows, with column sums in place of pixels.
      const int x = right - half_window, left = x - half_window - 1;
      window += columns[right];
      if (left >= 0) window -= columns[left];
      if (x < half_window) continue;
      float* const pixel = score->Row(y) + x;
      const float eigenvalue = window.SmallerEigenvalue();
      // A NaN fails the comparison and becomes 0. Marks that the window reaches turn into 0 as
      // well, so they do not survive this pass.
      const bool accepted =
          *pixel != kExcluded && eigenvalue >= options_.threshold;
      *pixel = accepted ? eigenvalue : 0;
    }
  }
}

std::vector<Feature> KLTFeatureDetector::Collect(
    const WImageC<float, 1>& score) const {
  std::vector<Feature> features;
  if (options_.nonmax_suppression_radius > 0) {
    features::NonMaximumSuppression(score, options_.nonmax_suppression_radius,
                                    &features);
    // Among excluded pixels even nothing may be a maximum.
    features.erase(std::remove_if(features.begin(), features.end(),
                                  [](const Feature& feature) {
                                    return feature.strength <= 0;
                                  }),
                   features.end());
    return features;
  }
  for (int y = 0; y < score.Height(); ++y) {
    for (int x = 0; x < score.Width(); ++x) {
      const float strength = score.Row(y)[x];
      // Skips rejected pixels as well as marks left along the border.
      if (strength > 0) {
        features.push_back(
            {static_cast<float>(x), static_cast<float>(y), strength});
      }
    }
  }
  return features;
}

void KLTFeatureDetector::Detect(const WImageC<uint8_t, 1>& image,
                                std::vector<Feature>* features) {
  CHECK(features != nullptr);
  WImageBufferC<float, 1> score;
  ComputeScore(image, {}, &score);
  *features = Collect(score);
  if (options_.nonmax_suppression_radius == 0) return;

  // Once more, for what these features' neighbourhoods hid.
  Exclude(*features, &score);
  // Take a window of 7, a radius of 3 and strengths 9, 8 and 7 at x = 10, 12 and 14 of one row. At
  // first the 9 suppresses the 8 and the 8 suppresses the 7. Once the surroundings of the 9 are
  // marked, the 8 is gone and the 7 is a maximum.
  const std::vector<Feature> strongest = std::move(*features);
  const std::vector<Feature> hidden = Collect(score);
  features->clear();
  // Merging needs both lists sorted by y and then x already, so Collect has to return them in that
  // order.
  std::merge(strongest.begin(), strongest.end(), hidden.begin(), hidden.end(),
             std::back_inserter(*features),
             [](const Feature& a, const Feature& b) {
               return std::tie(a.y, a.x) < std::tie(b.y, b.x);
             });
}

void KLTFeatureDetector::DetectExcluding(
    const WImageC<uint8_t, 1>& image,
    const std::vector<Feature>& features_to_exclude,
    std::vector<Feature>* features) {
  CHECK(features != nullptr);
  WImageBufferC<float, 1> score;
  // The list to exclude is read before the result is written, so both may be the same vector.
  // There is no second pass here: what a new feature hides stays hidden.
  ComputeScore(image, features_to_exclude, &score);
  *features = Collect(score);
}

}  // namespace vision::tracking
