/*
 * Numeric helpers without state for weighting, joining, easing and limiting camera motion.
 */
#include "wireless/android/camera/eis/lib_eis/smoothing_steps.h"

#include <cmath>

#include "base/log.h"

namespace wireless_android_camera {
namespace eis {

std::vector<float> GaussianHalfKernel(int window_size, float sigma) {
  if (window_size < 1 || window_size % 2 == 0) {
    LOG(FATAL) << "The window size of Gaussian kernel must be a positive odd "
                  "number.";
  }
  // Written as a negation so that NaN is refused too.
  if (!(sigma > 0)) {
    LOG(FATAL) << "The standard deviation of Gaussian kernel must be positive.";
  }
  std::vector<float> kernel((window_size - 1) / 2 + 1);
  float sum = 0;
  for (size_t k = 0; k < kernel.size(); ++k) {
    const float distance = static_cast<float>(k);
    kernel[k] = std::exp(-distance * distance / (2 * sigma * sigma));
    // Each weight but the middle one stands for two samples, one on either side, so it counts
    // twice in the sum.
    sum += k == 0 ? kernel[k] : 2 * kernel[k];
  }
  for (float& weight : kernel) weight /= sum;
  return kernel;
}

Quaternion Product(const std::vector<Quaternion>& rotations) {
  Quaternion product;
  for (const Quaternion& rotation : rotations) {
    product = QuaternionMultiply(rotation, product);
  }
  return product;
}

Quaternion MeanTurn(const std::vector<Quaternion>& turns, float interval) {
  // Three turns and an interval of 1.25 take 1.25 / 3 of the way from no turn to the whole
  // product.
  return Slerp(Quaternion(), Product(turns),
               interval / static_cast<float>(turns.size()), Quaternion());
}

float TrustPanning(float probability, std::optional<float> trusted_before,
                   float urgency, float step_size,
                   const MotionFilteringParams& params) {
  if (urgency >= params.lookahead_slerp_threshold_for_slow_panning ||
      !trusted_before || probability <= *trusted_before) {
    return probability;
  }
  // With a coefficient of 0.75 and a step size of 1 the step is 0.25, so going from 0.4 towards
  // 0.8 gives 0.5.
  const float step =
      step_size * (1 - params.lookahead_panning_prob_iir_coef_for_slow_panning);
  return step * probability + (1 - step) * *trusted_before;
}

float LimitBlur(float most, float limit,
                const std::function<float(float part)>& blur) {
  constexpr float kPrecision = 1e-6f;
  if (blur(most) <= limit) return most;
  float low = 0;
  float high = most;
  // Bisection: high always blurs too much, while low is 0 or a part found to fit. Returning low
  // keeps the result on the permitted side.
  while (low + kPrecision < high) {
    const float middle = (low + high) * 0.5f;
    (blur(middle) > limit ? high : low) = middle;
  }
  return low;
}

}  // namespace eis
}  // namespace wireless_android_camera
