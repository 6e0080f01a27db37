/*
 * Steers a virtual camera smoothly by looking at gyro data on both sides of the current frame.
 * Smooth() starts from the camera's last rotation and turns it step by step towards a wide mean, a
 * narrow mean and a predicted pan, each as far as the outlook, the motion blur and the panning
 * probability call for. It then turns towards the real rotation as far as the frame border
 * demands. Blur weight, damping and recovery carry over from call to call, so frames must come in
 * order, with a smoother for each video.
 */
#include <algorithm>
#include <cmath>
#include <numeric>

#include "base/log.h"
#include "wireless/android/camera/eis/lib_eis/gyro_smoother.h"
#include "wireless/android/camera/eis/lib_eis/motion_detectors.h"
#include "wireless/android/camera/eis/lib_eis/smoothing_steps.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Vector2_32f;
using common::Vector3_32f;

// A protrusion this large that has grown this much within a frame interval
// tells of a bump ahead.
constexpr float kBumpProtrusion = 0.06f;
constexpr float kBumpGrowth = 0.04f;

struct Orientation {
  Quaternion integrated;
  Quaternion decomposed;
};

// Gives both rotations at an instant, or nothing if the queue does not cover it.
// IsTimestampValid() gets true here because the decomposed rotation is read too; IntegratedAt()
// passes false and does without it.
std::optional<Orientation> OrientationAt(const GyroQueue& gyro_queue,
                                         int64_t time_ns) {
  Orientation orientation;
  if (!gyro_queue.IsTimestampValid(time_ns, true) ||
      !gyro_queue.GetQuaternion(time_ns, &orientation.integrated,
                                &orientation.decomposed)) {
    return std::nullopt;
  }
  return orientation;
}

std::optional<Quaternion> IntegratedAt(const GyroQueue& gyro_queue,
                                       int64_t time_ns) {
  Quaternion rotation;
  if (!gyro_queue.IsTimestampValid(time_ns, false) ||
      !gyro_queue.GetQuaternion(time_ns, &rotation, nullptr)) {
    return std::nullopt;
  }
  return rotation;
}

std::optional<Quaternion> DecomposedAt(const GyroQueue& gyro_queue,
                                       int64_t time_ns) {
  const std::optional<Orientation> orientation =
      OrientationAt(gyro_queue, time_ns);
  if (!orientation) return std::nullopt;
  return orientation->decomposed;
}

// Takes the count-th part of the whole product, which is the mean turn, and returns its axis. The
// count must not be zero; AddComingTurns() is called only when there is at least one past turn.
Vector3_32f MeanAxis(const Quaternion& product, size_t count) {
  Vector3_32f axis;
  float angle;
  QuaternionToAxisAngle(
      SlerpFrom(Quaternion(), product, 1 / static_cast<float>(count)), &axis,
      &angle);
  return axis;
}

float Size(const Vector2_32f& v) { return std::hypot(v.x(), v.y()); }

// The virtual camera keeps to a Gaussian mean of past and coming orientations,
// the more the output would leave the frame soon.
class LookaheadSmoother : public GyroSmoother {
 public:
  explicit LookaheadSmoother(const MotionFilteringParams& params)
      : params_(params),
        num_frames_(params.num_lookahead_frames),
        wide_kernel_(GaussianHalfKernel(2 * num_frames_ + 1,
                                        params.lookahead_gauss_sigma)),
        narrow_kernel_(GaussianHalfKernel(2 * num_frames_ + 1, 1)),
        damping_(params.lookahead_gyro_nonlinear_slerp_damping_ratio),
        blur_peaks_(params) {}

  // Nothing to gather between frames: Smooth() reads past and coming movement from the gyro queue
  // itself.
  void Observe(const SmootherFrame&) override {}
  Quaternion Smooth(const SmootherFrame& frame, VirtualCamera* camera) override;
  void RecoverSlowly() override {
    recovery_strength_ = params_.starting_stabilization_strength_for_recovery;
  }

 private:
  // Both are Gaussian means around the current frame. The wide one gives the calm path; the narrow
  // one stays close to the real movement and is the goal wherever the camera has to follow.
  struct Targets {
    Quaternion wide;
    Quaternion narrow;
  };
  // How far the output would leave the frames ahead if the virtual camera stood
  // still, and how much it should follow the real one for that.
  struct Outlook {
    // Both lists have one entry a frame, starting with the current one, so the index is the number
    // of frames ahead. They end early where gyro data does.
    std::vector<float> protrusions;
    std::vector<float> weights;
  };

  // From frame to frame, oldest first.
  struct Turns {
    // The integrated turns, whether they count or not. AddComingTurns() needs them for the mean
    // axis.
    std::vector<Quaternion> all;
    std::vector<Quaternion> selected;  // These count.
  };

  Quaternion MeanRotation(const SmootherFrame& frame) const;
  Turns PastTurns(const SmootherFrame& frame) const;
  void AddComingTurns(const SmootherFrame& frame, Turns* turns) const;
  bool GoesOn(float distance, int num_frames) const;
  float UpdateBlurWeight(const SmootherFrame& frame,
                         const VirtualCamera& camera);
  float LimitVirtualBlur(const SmootherFrame& frame,
                         const VirtualCamera& camera, float real_blur,
                         float weight) const;
  float UpdateStrength(const SmootherFrame& frame, float strength);
  Targets FindTargets(const SmootherFrame& frame) const;
  Outlook LookAhead(const SmootherFrame& frame,
                    const VirtualCamera& camera) const;
  float PrepareForBumps(const SmootherFrame& frame, const Outlook& outlook,
                        const Quaternion& rotation) const;
  float DampDecrease(float weight);

  const MotionFilteringParams params_;
  // Must stay above the kernels, whose initialisers use it.
  const int num_frames_;  // To look ahead and back.
  const std::vector<float> wide_kernel_;
  const std::vector<float> narrow_kernel_;

  // Lower the longer the weight has been falling.
  float damping_;
  std::optional<float> previous_weight_;

  MotionBlurPeakDetector blur_peaks_;
  // The weight of the last frame, which UpdateBlurWeight() lets fade rather than drop.
  float blur_weight_ = 0;

  // Back to full strength within about a second after gyro data was missing.
  float recovery_strength_ = 1;
};

Quaternion LookaheadSmoother::Smooth(const SmootherFrame& frame,
                                     VirtualCamera* camera) {
  // Where the virtual camera would be if it went on turning at the mean rate. Without any past
  // turn this is its last rotation.
  const Quaternion predicted =
      QuaternionMultiply(MeanRotation(frame), camera->rotation);
  const float blur_weight = params_.motion_blur_smoothness_reduction
                                ? UpdateBlurWeight(frame, *camera)
                                : 0;
  const float strength = UpdateStrength(frame, camera->strength);
  const Targets targets = FindTargets(frame);
  const Outlook outlook = LookAhead(frame, *camera);
  // The mean weight over the outlook. No outlook at all gives 0, so the wide mean has no pull and
  // the division by zero is avoided.
  const float urgency = outlook.weights.empty()
                            ? 0
                            : std::accumulate(outlook.weights.begin(),
                                              outlook.weights.end(), 0.0f) /
                                  static_cast<float>(outlook.weights.size());

  const float panning = TrustPanning(camera->panning_probability,
                                     camera->previous_panning_probability,
                                     urgency, frame.StepSize(), params_);

  // The order matters, as each step starts from the result of the one before: a strong blur weight
  // overrides the wide mean, and a certain pan overrides both.
  Quaternion rotation =
      SlerpFrom(camera->rotation, targets.wide, urgency * frame.StepSize());
  rotation =
      SlerpFrom(rotation, targets.narrow, blur_weight * frame.StepSize());
  rotation = SlerpFrom(rotation, predicted, panning);

  const CropProtrusion border = frame.BorderTest(frame.projections);
  // How far towards the narrow mean the rotation must go to keep within the border. The weight
  // below never falls under this, since damping only raises a falling weight.
  const float safe_fraction = border.FindSafeSlerpFraction(
      rotation, targets.narrow, frame.virtual_intrinsics,
      frame.camera_intrinsics);
  // The prediction follows a pan already.
  const float ahead = frame.StepSize() *
                      PrepareForBumps(frame, outlook, rotation) *
                      std::cos(panning * static_cast<float>(M_PI / 2));
  const float weight =
      DampDecrease(std::min(1.0f, std::max(safe_fraction, ahead)));
  // At full strength the fraction is the weight itself. Less strength follows more: a weight of
  // 0.2 with strength 0.5 and a step of 1 gives 1 - 0.8 * 0.5 = 0.6, and strength 0 gives 1.
  rotation = SlerpFrom(rotation, targets.narrow,
                       1 - (1 - weight) * std::pow(strength, frame.StepSize()));

  // Stored only now, because UpdateBlurWeight() and TrustPanning() above need the value of the
  // last frame.
  camera->panning_probability = panning;
  // The narrow mean may itself leave the frame, so a last test goes towards the real rotation. It
  // has to come after all other turns, or they could undo it.
  camera->safe_fraction = border.FindSafeSlerpFraction(rotation, frame.rotation,
                                                       frame.virtual_intrinsics,
                                                       frame.real_intrinsics);
  rotation = SlerpFrom(rotation, frame.rotation, camera->safe_fraction);
  camera->predicted_rotation = rotation;
  return rotation;
}

// The mean rotation a frame. Past and coming movement counts as far as it goes
// on in the same way (a domain transform).
Quaternion LookaheadSmoother::MeanRotation(const SmootherFrame& frame) const {
  Turns turns = PastTurns(frame);
  if (turns.all.empty()) {
    // In fast videos, the second frame comes earlier than that.
    const int64_t time_ns = frame.middle_ns() - kFrameIntervalNs;
    // Early in a recording the missing pose is expected, so only a queue that had started by then
    // makes it an error.
    if (frame.gyro_queue->HasStartedBy(time_ns)) {
      LOG(ERROR) << "Cannot obtain pose at timestamp " << time_ns
                 << " for domain filtering.";
    }
    return Quaternion();
  }
  AddComingTurns(frame, &turns);
  return MeanTurn(turns.selected, frame.interval);
}

LookaheadSmoother::Turns LookaheadSmoother::PastTurns(
    const SmootherFrame& frame) const {
  const bool use_decomposed = params_.decompose_gyro_to_mean_direction;
  const auto chosen = [use_decomposed](const Orientation& orientation) {
    return use_decomposed ? orientation.decomposed : orientation.integrated;
  };
  Turns turns;
  Orientation later = {frame.rotation, frame.decomposed_rotation};
  Quaternion previous;
  float distance = 0;
  // Walks back from the current frame, one interval at a time, and stops at the first gap, as a
  // turn needs both its ends.
  for (int k = 0; k <= num_frames_; ++k) {
    const std::optional<Orientation> earlier = OrientationAt(
        *frame.gyro_queue, frame.middle_ns() - (k + 1) * kFrameIntervalNs);
    if (!earlier) break;
    turns.all.push_back(RotationBetween(earlier->integrated, later.integrated));
    const Quaternion turn = RotationBetween(chosen(*earlier), chosen(later));
    if (k > 0) {
      distance += params_.domain_transform_sigma *
                  AngleBetweenQuaternions(turn, previous);
    }
    // The latest turn always counts, so the selection is never empty when there is any past turn.
    // The loop goes on after a turn that does not count, because the list of all turns still needs
    // the rest.
    if (k == 0 || GoesOn(distance, k)) turns.selected.push_back(turn);
    previous = turn;
    later = *earlier;
  }
  // They were collected newest first, but Turns promises the oldest first, and the coming turns
  // are appended at the end.
  std::reverse(turns.all.begin(), turns.all.end());
  std::reverse(turns.selected.begin(), turns.selected.end());
  return turns;
}

// Of the coming turns, only the part about the mean axis counts.
void LookaheadSmoother::AddComingTurns(const SmootherFrame& frame,
                                       Turns* turns) const {
  std::vector<Quaternion>& all = turns->all;
  // Marks where the coming turns begin once they are appended to the same list.
  const size_t num_past = all.size();
  Quaternion from = frame.rotation;
  for (int j = 1; j <= num_frames_; ++j) {
    const std::optional<Quaternion> to = IntegratedAt(
        *frame.gyro_queue, frame.middle_ns() + j * kFrameIntervalNs);
    if (!to) break;
    all.push_back(RotationBetween(from, *to));
    from = *to;
  }

  // The axis comes from past and coming turns together, so a single odd turn ahead does not set
  // the direction by itself.
  Quaternion product = Product(all);
  Vector3_32f axis = MeanAxis(product, all.size());
  Quaternion previous;
  float distance = 0;
  for (size_t j = 0; num_past + j < all.size(); ++j) {
    const Quaternion turn = ProjectOnAxis(all[num_past + j], axis);
    if (j > 0) {
      distance += params_.domain_transform_sigma *
                  AngleBetweenQuaternions(turn, previous);
      if (GoesOn(distance, j)) turns->selected.push_back(previous);
      product = QuaternionMultiply(product, QuaternionInverse(all[j]));
      axis = MeanAxis(product, all.size() - j);
    }
    previous = turn;
  }
}

// Whether movement counts that is so many frames away, after changes of
// direction that add up to a distance.
bool LookaheadSmoother::GoesOn(float distance, int num_frames) const {
  return distance + static_cast<float>(num_frames) <
         params_.domain_transform_threshold;
}

// Finds how much blur should make the virtual camera follow the real one. It raises the weight
// early for stronger blur ahead, scales it by the factor from blur_peaks_, and lets it fall only
// gradually.
float LookaheadSmoother::UpdateBlurWeight(const SmootherFrame& frame,
                                          const VirtualCamera& camera) {
  const Vector2_32f blur = frame.camera.MiddleRowBlur();
  blur_peaks_.Record(blur, frame.metadata.frame_index);

  float now = MotionBlurWeight(camera.panning_probability, blur, params_);
  // A negative ratio switches the limit off.
  if (params_.motion_blur_virtual_max_ratio >= 0) {
    now = LimitVirtualBlur(frame, camera, Size(blur), now);
  }
  float strongest = now;
  int frames_ahead = 0;
  for (int j = 1; j <= num_frames_; ++j) {
    const int64_t delay_ns = j * kFrameIntervalNs;
    // The end of the exposure of the middle row, up to which the blur of that coming frame needs
    // gyro data.
    const int64_t end_ns =
        frame.middle_ns() + delay_ns + frame.metadata.exposure_time_ns / 2;
    if (!frame.gyro_queue->IsTimestampValid(end_ns, false)) break;
    const float weight =
        MotionBlurWeight(camera.panning_probability,
                         frame.camera.After(delay_ns).MiddleRowBlur(), params_);
    // Of equally strong frames the nearest stays, as the comparison is strict.
    if (weight > strongest) {
      strongest = weight;
      frames_ahead = j;
    }
  }
  // The nearer the strongest blur, the more of it counts now. From 0.2 now to 0.8 two frames ahead
  // gives 0.2 + 0.6 / 3 = 0.4. If the current frame is the strongest, the difference is 0.
  float weight =
      (now + (strongest - now) / static_cast<float>(frames_ahead + 1)) *
      blur_peaks_.UpdateFactor(frame.metadata.frame_index, 1 / frame.interval);
  if (weight < blur_weight_) {
    // With a ratio of 0.9, a fall from 0.5 to 0.1 gives 0.01 + 0.45 = 0.46. A rise takes effect at
    // once.
    const float keep = params_.motion_blur_slerp_damping_ratio;
    weight = weight * (1 - keep) + blur_weight_ * keep;
  }
  blur_weight_ = weight;
  return weight;
}

// The virtual camera may add only so much blur of its own.
float LookaheadSmoother::LimitVirtualBlur(const SmootherFrame& frame,
                                          const VirtualCamera& camera,
                                          float real_blur, float weight) const {
  // The blur that results if the virtual camera goes this part of the way to the real rotation
  // within the frame. LimitBlur() gets it as a function, along with the blur that is allowed: a
  // real blur of 4 and a ratio of 0.5 allow 2.
  const auto virtual_blur = [&](float part) {
    return Size(
        ComputeVirtualBlur(frame.size.x(), camera.rotation,
                           SlerpFrom(camera.rotation, frame.rotation, part),
                           frame.virtual_intrinsics));
  };
  return LimitBlur(weight, params_.motion_blur_virtual_max_ratio * real_blur,
                   virtual_blur);
}

float LookaheadSmoother::UpdateStrength(const SmootherFrame& frame,
                                        float strength) {
  // Taken before the step below, so the first frame after RecoverSlowly() gets the starting
  // strength itself.
  const float result = std::min(strength, recovery_strength_);
  if (recovery_strength_ < strength) {
    // Spreads the way back to 1 over 30 intervals of length 1. From a start of 0.4 that is 0.02 a
    // frame.
    const float step =
        (1 - params_.starting_stabilization_strength_for_recovery) *
        frame.interval / 30;
    recovery_strength_ = std::min(strength, recovery_strength_ + step);
  }
  return result;
}

LookaheadSmoother::Targets LookaheadSmoother::FindTargets(
    const SmootherFrame& frame) const {
  const bool use_decomposed = params_.lookahead_use_mean_direction;
  const Quaternion reference =
      use_decomposed ? frame.decomposed_rotation : frame.rotation;
  Targets targets;
  for (int k = -num_frames_; k <= num_frames_; ++k) {
    const int64_t time_ns = frame.middle_ns() + k * kFrameIntervalNs;
    const std::optional<Quaternion> rotation =
        use_decomposed ? DecomposedAt(*frame.gyro_queue, time_ns)
                       : IntegratedAt(*frame.gyro_queue, time_ns);
    // A missing instant adds no turn, so its share stays with the reference. The loop goes on, as
    // later instants may be covered although the earliest are not.
    if (!rotation) continue;
    const Quaternion delta = RotationBetween(reference, *rotation);
    // Each neighbour adds its turn from the reference, scaled by its kernel weight: 8 degrees at a
    // weight of 0.25 add 2. The kernels hold one half only, so both sides share an entry through
    // abs(k).
    targets.wide = QuaternionMultiply(
        SlerpFrom(Quaternion(), delta, wide_kernel_[std::abs(k)]),
        targets.wide);
    targets.narrow = QuaternionMultiply(
        SlerpFrom(Quaternion(), delta, narrow_kernel_[std::abs(k)]),
        targets.narrow);
  }
  // The sums so far are turns relative to the reference; this makes them orientations.
  targets.wide = QuaternionMultiply(targets.wide, reference);
  targets.narrow = QuaternionMultiply(targets.narrow, reference);
  return targets;
}

LookaheadSmoother::Outlook LookaheadSmoother::LookAhead(
    const SmootherFrame& frame, const VirtualCamera& camera) const {
  Outlook outlook;
  for (int k = 0; k <= num_frames_; ++k) {
    const int64_t delay_ns = k * kFrameIntervalNs;
    const int64_t end_ns = frame.metadata.gyro_timestamp_ns + delay_ns +
                           frame.metadata.readout_duration_ns;
    // Even the last row needs gyro data, so the outlook ends with the first frame whose readout is
    // not covered.
    if (!frame.gyro_queue->IsTimestampValid(end_ns, false)) break;
    std::vector<HomographyTransform> projections;
    // Two mesh rows serve for this estimate over all frames ahead; PrepareForBumps() uses the full
    // mesh for the single frame it tests.
    if (!frame.Projections(frame.camera.After(delay_ns),
                           frame.mesh_rows > 0 ? 2 : 0, &projections)) {
      break;
    }
    const float protrusion =
        frame.OuterProtrusion(camera.rotation, projections);
    outlook.protrusions.push_back(protrusion);
    // A protrusion of 0.05 with a denominator of 0.1 and a power of 2 gives 0.25. Negative ones,
    // with room to spare, become 0 first, since a fractional power of a negative number is not a
    // number.
    outlook.weights.push_back(std::min(
        1.0f, std::pow(std::max(0.0f, protrusion) /
                           params_.lookahead_gyro_nonlinear_denominator,
                       params_.lookahead_gyro_nonlinear_power)));
  }
  return outlook;
}

// How much to follow now because of what the next frames bring.
float LookaheadSmoother::PrepareForBumps(const SmootherFrame& frame,
                                         const Outlook& outlook,
                                         const Quaternion& rotation) const {
  // Movement that all goes one way needs no long view.
  float collinearity = 0;
  if (outlook.weights.size() > 2) {
    DetectPanning(*frame.gyro_queue, params_, frame.metadata.gyro_timestamp_ns,
                  num_frames_ * kFrameIntervalNs, 0, kFrameIntervalNs, nullptr,
                  &collinearity);
  }
  const float frames = static_cast<float>(num_frames_);
  // Shortens the view from all frames to 3 as collinearity goes from 0 to 1: with 10 frames, 0.5
  // gives round(6.5) = 7. The size is cast before the subtraction, so an empty outlook gives -1
  // and not a huge unsigned number.
  const int last = std::min(
      static_cast<int>(std::round(frames + collinearity * (3 - frames))),
      static_cast<int>(outlook.weights.size()) - 1);
  if (last < 0) return 0;
  float mean = 0;
  for (int k = 0; k <= last; ++k) mean += outlook.weights[k];
  mean /= static_cast<float>(last + 1);

  const std::vector<float>& protrusions = outlook.protrusions;
  for (int j = 1; j <= last; ++j) {
    // Both must hold: from 0.01 to 0.07 is a bump, while a steady 0.07 is already part of the
    // weights.
    if (protrusions[j] < kBumpProtrusion ||
        protrusions[j] - protrusions[j - 1] < kBumpGrowth) {
      continue;
    }
    const int64_t delay_ns = j * kFrameIntervalNs;
    std::vector<HomographyTransform> projections;
    const std::optional<Quaternion> real =
        IntegratedAt(*frame.gyro_queue, frame.middle_ns() + delay_ns);
    if (real && frame.Projections(frame.camera.After(delay_ns), frame.mesh_rows,
                                  &projections)) {
      const float safe =
          frame.BorderTest(projections)
              .FindSafeSlerpFraction(rotation, *real, frame.virtual_intrinsics,
                                     frame.camera_intrinsics);
      // A near bump counts more than a far one. A mean of 0.1 and a safe fraction of 0.7 two
      // frames ahead give 0.1 + 0.6 / 3 = 0.3.
      mean += (safe - mean) / static_cast<float>(j + 1);
    }
    // Only the first bump matters, even if its projections could not be had.
    break;
  }
  return mean;
}

// Lets the weight rise at once but fall slowly at first and then faster. With a ratio of 0.9 and
// an acceleration of 0.1, a drop from 1 to 0 gives 0.8, then 0.7 * 0.8 = 0.56.
float LookaheadSmoother::DampDecrease(float weight) {
  if (previous_weight_ && weight < *previous_weight_) {
    damping_ = std::max(
        0.0f,
        damping_ -
            params_.lookahead_gyro_nonlinear_slerp_damping_ratio_acceleration);
    weight = (1 - damping_) * weight + damping_ * *previous_weight_;
  } else {
    damping_ = params_.lookahead_gyro_nonlinear_slerp_damping_ratio;
  }
  // Keeps the damped weight, so the next fall starts from what was really applied.
  previous_weight_ = weight;
  return weight;
}

}  // namespace

// The class is in the unnamed namespace, so other files get it through this function and use it as
// a GyroSmoother.
std::unique_ptr<GyroSmoother> MakeLookaheadSmoother(
    const MotionFilteringParams& params) {
  return std::make_unique<LookaheadSmoother>(params);
}

}  // namespace eis
}  // namespace wireless_android_camera
