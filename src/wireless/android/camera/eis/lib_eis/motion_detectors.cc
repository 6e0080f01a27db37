/*
 * Turns gyro samples and blur vectors into the numbers that loosen or tighten smoothing. The pan
 * path picks a window that the gyro queue covers, reduces it to vectors, then to mean and
 * deviation, and feeds their ratio to a logistic curve. The blur weight takes such a pan
 * probability and discounts the blur it explains. The peak detector alone keeps state between
 * calls: record a frame's blur first, then update the factor, once per frame and in frame order.
 */
#include "wireless/android/camera/eis/lib_eis/motion_detectors.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/log.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::Vector2_32f;
using common::Vector3_32f;

// Lengths and deviations below this count as zero, which keeps them out of denominators.
constexpr float kNegligible = 1e-6f;
constexpr float kLargestBlurWeight = 0.2f;
constexpr size_t kMostPeaks = 60;

float Logistic(float x) { return 1 / (1 + std::exp(-x)); }

float SumOfSizes(const Vector3_32f& v) {
  return std::abs(v.x()) + std::abs(v.y()) + std::abs(v.z());
}

// The rotations, each as axis times angle, between samples at least a step
// apart.
std::vector<Vector3_32f> RotationsInSteps(
    const std::vector<GyroSample>& samples, int64_t step_ns) {
  std::vector<Vector3_32f> rotations;
  // Needs at least one sample. The first is compared with itself and skipped, since the step is
  // above 0.
  const GyroSample* kept = &samples.front();
  for (const GyroSample& sample : samples) {
    // Steps come out as long as the sampling allows: with samples every 5 ms and a step of 12 ms,
    // those at 0, 15 and 30 ms are kept. A remainder shorter than a step is dropped.
    if (sample.timestamp - kept->timestamp < step_ns) continue;
    Vector3_32f axis;
    float angle;
    QuaternionToAxisAngle(
        QuaternionMultiply(sample.rotation, QuaternionInverse(kept->rotation)),
        &axis, &angle);
    rotations.push_back(axis * angle);
    kept = &sample;
  }
  return rotations;
}

struct Statistics {
  Vector3_32f mean;
  Vector3_32f deviation;
};

// Divides by the count, so the vectors must not be empty. The variance is the mean square less the
// squared mean: 0.5 and -0.5 give mean 0 and deviation 0.5. Doubles are used because that
// difference can be tiny beside its terms.
Statistics ComputeStatistics(const std::vector<Vector3_32f>& vectors) {
  common::Vector<double, 3> sum, sum_of_squares;
  for (const Vector3_32f& v : vectors) {
    const common::Vector<double, 3> exact = v.Cast<double>();
    sum += exact;
    sum_of_squares += exact * exact;
  }
  const double count = static_cast<double>(vectors.size());
  const common::Vector<double, 3> mean = sum / count;
  Statistics statistics;
  statistics.mean = mean.Cast<float>();
  for (int axis = 0; axis < 3; ++axis) {
    // Rounding can take the variance of a steady pan below 0.
    const double variance =
        sum_of_squares[axis] / count - mean[axis] * mean[axis];
    statistics.deviation[axis] =
        static_cast<float>(std::sqrt(std::max(variance, 0.0)));
  }
  return statistics;
}

float PanningProbability(const Statistics& statistics,
                         const MotionFilteringParams& params) {
  const float mean = SumOfSizes(statistics.mean);
  const float deviation = SumOfSizes(statistics.deviation);
  // Here the 0.1 bounds the ratio, so a slow but perfectly steady movement does not count as a
  // certain pan.
  if (params.method != kLookAhead) {
    return Logistic(params.panning_logistic_regression_beta0 +
                    params.panning_logistic_regression_beta1 * mean /
                        (deviation + 0.1f));
  }
  // Without the 0.1, a deviation of 0 must be settled before the division: steady movement is a
  // pan, stillness is not. Otherwise the ratio decides; with the default betas, equal mean and
  // deviation give Logistic(2.4385), about 0.92.
  if (deviation < kNegligible) return mean > kNegligible ? 1.0f : 0.0f;
  return Logistic(params.lookahead_panning_logistic_regression_beta0 +
                  params.lookahead_panning_logistic_regression_beta1 * mean /
                      deviation);
}

// The mean cosine between the vectors and a direction; opposite ones count 0.
float Collinearity(const std::vector<Vector3_32f>& vectors,
                   const Vector3_32f& direction) {
  // The direction must have length 1 and the vectors must not be empty. Values of 0.9 and -0.1 on
  // one axis have cosines 1 and 0 with their mean, hence 0.5.
  float sum = 0;
  for (const Vector3_32f& v : vectors) {
    const float length = Length(v);
    const float along = Dot(v, direction);
    // A negligible vector adds its tiny projection instead of a cosine, so it pulls the mean down
    // rather than dividing by almost 0.
    sum += std::max(0.0f, length > kNegligible ? along / length : along);
  }
  return std::min(1.0f, sum / static_cast<float>(vectors.size()));
}

}  // namespace

float DetectPanning(const GyroQueue& gyro_queue,
                    const MotionFilteringParams& params, int64_t time_ns,
                    int64_t lookahead_ns, int64_t window_ns, int64_t step_ns,
                    float* probability, float* collinearity) {
  // Cleared first, so that the early returns below leave defined results.
  if (probability != nullptr) *probability = 0;
  if (collinearity != nullptr) *collinearity = 0;

  int64_t end_ns = time_ns + lookahead_ns;
  // Gives up lookahead one frame interval at a time: if samples reach 3.5 intervals ahead of 7
  // wanted, the window ends at 3. Without lookahead the loop does not run.
  while (end_ns > time_ns && !gyro_queue.IsTimestampValid(end_ns, false)) {
    end_ns -= kFrameIntervalNs;
  }
  // Counted back from the end found above, so a shortened lookahead moves the window without
  // shrinking it.
  const int64_t begin_ns = window_ns > 0 ? end_ns - window_ns : time_ns;
  if (!gyro_queue.IsTimestampValid(begin_ns, false)) return 0;

  const std::vector<GyroSample> samples =
      gyro_queue.GetSamplesInRange(begin_ns, end_ns);
  if (samples.empty()) {
    LOG(ERROR) << "gyros is empty between " << begin_ns << " : " << end_ns
               << " for " << time_ns;
    return 0;
  }
  std::vector<Vector3_32f> vectors;
  if (step_ns > 0) {
    vectors = RotationsInSteps(samples, step_ns);
    // Happens when the samples span less than one step. The mean below would otherwise divide by
    // 0.
    if (vectors.empty()) {
      LOG(ERROR) << "gyros obtained using time step " << step_ns
                 << " ns are empty";
      return 0;
    }
  } else {
    // These are raw sample values, while the branch above yields angles per step, so the returned
    // speed depends on the choice of step.
    for (const GyroSample& s : samples) vectors.push_back({s.x, s.y, s.z});
  }

  const Statistics statistics = ComputeStatistics(vectors);
  const float speed = Length(statistics.mean);
  if (probability != nullptr) {
    *probability = PanningProbability(statistics, params);
  }
  // Movement that cancels out has no direction to compare with, so collinearity stays 0.
  if (collinearity != nullptr && speed > kNegligible) {
    *collinearity = Collinearity(vectors, statistics.mean / speed);
  }
  return speed;
}

float MotionBlurWeight(float panning_probability,
                       const Vector2_32f& blur_vector,
                       const MotionFilteringParams& params) {
  // A certain pan cancels the blur entirely; a probability of 0.5 halves it.
  const Vector2_32f unwanted = blur_vector * (1 - panning_probability);
  const float size = std::hypot(unwanted.x(), unwanted.y());
  // Two curves that have to meet at the threshold. With the defaults, at 0.002798 the line gives
  // 0.2 * (26.2687 * 0.002798 - 0.0525) and the logistic 0.2 * Logistic(-3.84), both about 0.0042.
  // Changing one set of parameters alone makes the weight jump there.
  if (size > params.motion_relu_activate_thres) {
    return kLargestBlurWeight *
           Logistic(params.motion_logistic_slope *
                    (size - params.motion_logistic_center));
  }
  return kLargestBlurWeight *
         std::max(0.0f,
                  params.motion_relu_offset + params.motion_relu_slope * size);
}

void MotionBlurPeakDetector::Record(const Vector2_32f& blur_vector,
                                    int64_t frame_index) {
  magnitudes_.push_back(std::hypot(blur_vector.x(), blur_vector.y()));
  // A peak needs a neighbour on both sides, so the first two frames cannot yield one. Afterwards
  // two magnitudes remain between calls.
  if (magnitudes_.size() < 3) return;
  const float before = magnitudes_[0];
  const float peak = magnitudes_[1];
  const float after = magnitudes_[2];
  magnitudes_.pop_front();
  // Strict on one side only, so a plateau counts once: 0, 0.02, 0.02, 0 has its peak at the first
  // 0.02.
  if (peak > before && peak >= after &&
      peak >= params_.thres_large_motion_blur) {
    peak_frames_.push_back(frame_index);
    if (peak_frames_.size() > kMostPeaks) peak_frames_.pop_front();
  }
}

// Each call moves the stored factor, so a second call for the same frame would smooth twice.
float MotionBlurPeakDetector::UpdateFactor(int64_t frame_index,
                                           float frame_rate) {
  const float rounded_rate = std::round(frame_rate);
  // At frame 50, rate 1 and a threshold of 30, gaps that begin before frame 20 are ignored.
  const float oldest_frame = std::max(
      0.0f,
      std::trunc(static_cast<float>(frame_index) -
                 rounded_rate * static_cast<float>(
                                    params_.thres_num_frames_to_be_a_peak)));
  int64_t gaps = 0;
  int count = 0;
  // Walks from the newest pair of peaks to older ones. A gap needs two peaks, hence the stop at 1.
  for (size_t i = peak_frames_.size(); i > 1; --i) {
    const int64_t older = peak_frames_[i - 2];
    if (static_cast<float>(older) < oldest_frame) break;
    gaps += peak_frames_[i - 1] - older;
    ++count;
  }
  float target = 1;
  // The second condition prevents 0 / 0 should the parameter be 0.
  if (count >= params_.num_frames_to_detect_motion_blur_peak && count > 0) {
    // Scaled by the rate to be per 30th of a second: gaps of 2 frames at rate 1 and of 4 at rate 2
    // both give 0.5.
    const float peaks_per_frame =
        rounded_rate * static_cast<float>(count) / static_cast<float>(gaps);
    target = 1 - Logistic((peaks_per_frame -
                           params_.motion_blur_peak_logistic_regression_beta0) *
                          params_.motion_blur_peak_logistic_regression_beta1);
  }
  // The larger the share kept, the slower the change. By default the factor falls from 1 to 0.95
  // in the first frame of a burst, but climbs from 0 to 0.5 in one calm frame.
  const float keep = target < factor_ ? params_.motion_blur_iir_weight_decrease
                                      : params_.motion_blur_iir_weight_increase;
  factor_ = target * (1 - keep) + factor_ * keep;
  return factor_;
}

}  // namespace eis
}  // namespace wireless_android_camera
