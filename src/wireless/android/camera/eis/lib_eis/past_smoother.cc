/*
 * Computes the orientation of a virtual camera from past frames alone. Observe stores how fast the
 * real camera turned; Smooth predicts a candidate orientation, measures how far the output would
 * leave the frame with it, and pulls the result toward the real orientation accordingly. Two
 * methods do the pulling: one changes an offset kept in the VirtualCamera, the other a weight that
 * is damped from frame to frame. State is split between the smoother and the camera passed in, so
 * both must belong to the same sequence of frames.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/log.h"
#include "wireless/android/camera/common/ring_buffer.h"
#include "wireless/android/camera/eis/lib_eis/gyro_smoother.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::Vector3_32f;

// Rises from 0 to 1 and is 0.5 at x = shift. With a slope of 1, x = shift + 2 gives about 0.88; a
// negative slope makes it fall instead.
float Logistic(float x, float shift, float slope) {
  return 1 / (1 + std::exp(-(x - shift) * slope));
}

// The mean angle, in degrees, by which two rotations part the three axes.
float RotationDistanceDeg(const Quaternion& a, const Quaternion& b) {
  float from[9], to[9];
  QuaternionToRotationMatrix(a, from);
  QuaternionToRotationMatrix(b, to);
  float sum = 0;
  for (int axis = 0; axis < 3; ++axis) {
    const float cosine = from[axis] * to[axis] + from[axis + 3] * to[axis + 3] +
                         from[axis + 6] * to[axis + 6];
    // Rounding can push the cosine slightly past 1, where acos returns NaN.
    sum += std::acos(std::clamp(cosine, -1.0f, 1.0f));
  }
  return sum / 3 * static_cast<float>(180 / M_PI);
}

// The virtual camera goes on as it moved of late, and follows the real one the
// more the output would leave the frame.
class PastSmoother : public GyroSmoother {
 public:
  explicit PastSmoother(const MotionFilteringParams& params)
      : params_(params), speeds_(params.max_num_history_info) {}

  void Observe(const SmootherFrame& frame) override;
  Quaternion Smooth(const SmootherFrame& frame, VirtualCamera* camera) override;

 private:
  Quaternion ContinueTurn(const SmootherFrame& frame) const;
  Quaternion ComputeCandidateOrientation(const SmootherFrame& frame,
                                         VirtualCamera* camera);
  void MoveTowardRealPose(const SmootherFrame& frame, float panning_probability,
                          Quaternion* rotation);
  Quaternion ExposureAdjust(const SmootherFrame& frame,
                            const Quaternion& candidate) const;
  Quaternion AdjustOffset(const SmootherFrame& frame, float protrusion,
                          VirtualCamera* camera) const;
  Quaternion AdjustWeight(const SmootherFrame& frame,
                          const Quaternion& candidate, float protrusion,
                          VirtualCamera* camera);

  const MotionFilteringParams params_;

  // How the real camera turned from frame to frame: radians in a 30th of a
  // second, about an axis.
  common::RingBuffer<Vector3_32f> speeds_;

  // Empty until the first weight has been computed, so the first frame is neither damped nor taken
  // for a jump.
  std::optional<float> previous_weight_;
  // Until this frame the prediction starts near the real orientation.
  int64_t iir_until_frame_ = -1;

  // Running means that MoveTowardRealPose carries from frame to frame. They start at 0, so the
  // pull toward the real pose grows gradually.
  float toward_real_fraction_ = 0;
  float toward_real_variance_ = 0;
  float toward_real_weight_ = 0;
};

void PastSmoother::Observe(const SmootherFrame& frame) {
  const Quaternion turn =
      params_.decompose_gyro_to_mean_direction
          ? RotationBetween(frame.previous_decomposed_rotation,
                            frame.decomposed_rotation)
          : RotationBetween(frame.previous_rotation, frame.rotation);
  Vector3_32f axis;
  float angle;
  QuaternionToAxisAngle(turn, &axis, &angle);
  // Dividing by the interval makes speeds comparable across frame rates: 0.01 radians in a 60th of
  // a second, an interval of 0.5, are stored as 0.02. The interval must not be 0.
  speeds_.Push(axis * (angle / frame.interval));
}

Quaternion PastSmoother::Smooth(const SmootherFrame& frame,
                                VirtualCamera* camera) {
  Quaternion candidate = ComputeCandidateOrientation(frame, camera);
  if (params_.exposure_smoothness_reduction) {
    candidate = ExposureAdjust(frame, candidate);
    // Stored again because the next prediction may start from it, and that should include the
    // exposure adjustment.
    camera->predicted_rotation = candidate;
  }
  const float protrusion = frame.OuterProtrusion(candidate, frame.projections);
  // AdjustOffset does not take the candidate: with that method the candidate serves to measure the
  // protrusion, and the result is built from the offsets.
  return params_.gyro_nonlinear_method == kAdjustOffset
             ? AdjustOffset(frame, protrusion, camera)
             : AdjustWeight(frame, candidate, protrusion, camera);
}

// How far the camera turns up to the frame, by a mean that goes back to where
// the movement changed (a domain transform): each change uses up some of the
// window.
Quaternion PastSmoother::ContinueTurn(const SmootherFrame& frame) const {
  // Needs at least one observed speed, since the newest is read without a check. The buffer holds
  // the oldest first.
  const int count = speeds_.Size();
  Vector3_32f sum = speeds_.Back();
  int selected = 1;
  float distance = 0;
  for (int k = 1; k <= params_.domain_transform_window_len && k < count; ++k) {
    const Vector3_32f& earlier = speeds_.At(count - 1 - k);
    distance += params_.domain_transform_sigma / 2 * frame.StepSize() *
                Length(speeds_.At(count - k) - earlier);
    // Each step back costs 1 even in steady motion. With a threshold of 10 and enough history,
    // steady motion averages 10 speeds; if the newest change alone adds 4 to the distance, k stops
    // after 5 and 6 speeds remain. The negation also stops at NaN.
    if (!(distance + static_cast<float>(k) <
          params_.domain_transform_threshold)) {
      break;
    }
    sum += earlier;
    ++selected;
  }
  return AngularVelocityToQuaternion(sum / static_cast<float>(selected),
                                     frame.interval);
}

Quaternion PastSmoother::ComputeCandidateOrientation(const SmootherFrame& frame,
                                                     VirtualCamera* camera) {
  if (params_.gyro_nonlinear_method == kAdjustOffset) {
    return QuaternionMultiply(camera->rotation_offset, camera->rotation);
  }
  if (params_.gyro_nonlinear_method != kAdjustWeight) {
    LOG(FATAL) << "Not implemented method " << params_.gyro_nonlinear_method;
  }
  Quaternion predicted = camera->rotation;
  // Normally the prediction starts from the last output. For some frames after a sudden jump of
  // the weight, it starts between the real orientation and the last prediction instead.
  if (frame.metadata.frame_index < iir_until_frame_) {
    predicted = Slerp(frame.rotation, camera->predicted_rotation,
                      params_.gyro_nonlinear_iir_damping_ratio,
                      camera->predicted_rotation);
  }
  // The panning probability scales the continued turn: at 0 the virtual camera stands still, at 1
  // it goes on with the full mean speed.
  const Quaternion panning =
      SlerpFrom(Quaternion(), ContinueTurn(frame), camera->panning_probability);
  predicted = QuaternionMultiply(panning, predicted);
  if (params_.enable_toward_real_pose) {
    MoveTowardRealPose(frame, camera->panning_probability, &predicted);
  }
  camera->predicted_rotation = predicted;
  return predicted;
}

// At any frame rate, the last sixth of a second tells whether the camera is
// calm.
void PastSmoother::MoveTowardRealPose(const SmootherFrame& frame,
                                      float panning_probability,
                                      Quaternion* rotation) {
  std::array<Quaternion, 6> poses;  // Newest first.
  // With too little history, or a gyro sample that cannot be had, the method returns before it
  // changes the rotation or the running means.
  if (speeds_.Size() < static_cast<int>(poses.size())) return;
  int64_t time_ns = frame.middle_ns();
  for (Quaternion& pose : poses) {
    if (!frame.gyro_queue->GetQuaternion(time_ns, &pose, nullptr)) return;
    time_ns -= kFrameIntervalNs;
  }
  // Starts at zeros because this is a sum; the default Quaternion() is used here as no turn and
  // would count as a seventh pose.
  Quaternion mean = {0, 0, 0, 0};
  float sum = 0, sum_of_squares = 0, recent_sum = 0;
  for (size_t k = 0; k < poses.size(); ++k) {
    const float angle = RotationDistanceDeg(poses[0], poses[k]);
    mean = mean + poses[k];
    sum += angle;
    sum_of_squares += angle * angle;
    // The three newest include the newest compared with itself, which adds 0.
    if (k < 3) recent_sum += angle;
  }
  constexpr float kCount = poses.size();
  mean = mean / kCount;
  // Mean of squares minus square of the mean: angles of 0, 0, 0, 3, 3, 3 give 4.5 - 1.5 * 1.5 =
  // 2.25.
  const float variance =
      sum_of_squares / kCount - (sum / kCount) * (sum / kCount);

  const float distance = RotationDistanceDeg(mean, *rotation);
  const float longest = params_.toward_real_pose_max_move_deg;
  // The first term caps the move: with a longest move of 2 degrees and a distance of 8 it is 0.25,
  // and within 2 degrees it is 1. The second depends on how much the camera moved just now.
  const float fraction = std::min(
      longest / std::max(longest, distance),
      Logistic(recent_sum / 3, params_.toward_real_pose_logistic_rot_shift,
               params_.toward_real_pose_logistic_rot_slope));

  // c is the share of the new value. With c = 0.1, a step from 0 to 1 gives 0.1 and then 0.19.
  const auto smooth = [c = params_.toward_real_pose_iir_coef](float next,
                                                              float* value) {
    *value = (1 - c) * *value + c * next;
  };
  // Both means must be updated before use, as calm and the weight below read them.
  smooth(variance, &toward_real_variance_);
  smooth(fraction, &toward_real_fraction_);
  const float calm = Logistic(toward_real_variance_,
                              params_.toward_real_pose_logistic_var_shift,
                              params_.toward_real_pose_logistic_var_slope);
  const float reach = std::min(distance, params_.toward_real_pose_angle_thld) /
                      params_.toward_real_pose_angle_thld;
  // The factors multiply, so one near 0 is enough to fade the pull. Full panning does that, and so
  // does a rotation already at the mean, where reach is 0.
  smooth(reach * toward_real_fraction_ * calm * (1 - panning_probability),
         &toward_real_weight_);
  *rotation =
      SlerpFrom(*rotation, mean, toward_real_weight_ * frame.StepSize());
}

Quaternion PastSmoother::ExposureAdjust(const SmootherFrame& frame,
                                        const Quaternion& candidate) const {
  const float exposure_ms =
      static_cast<float>(frame.metadata.exposure_time_ns) / 1e6f;
  // The weight stays below 0.1, so exposure alone moves the candidate by less than a tenth of the
  // way. At the centre of the curve it is 0.05.
  const float weight =
      0.1f * Logistic(exposure_ms, params_.exposure_logistic_center,
                      params_.exposure_logistic_slope);
  return SlerpFrom(candidate, frame.rotation, weight);
}

Quaternion PastSmoother::AdjustOffset(const SmootherFrame& frame,
                                      float protrusion,
                                      VirtualCamera* camera) const {
  Quaternion offset;
  if (protrusion > 0) {
    const float weight = std::min(
        1.0f, std::pow(protrusion / (params_.gyro_nonlinear_outer_margin *
                                     params_.gyro_nonlinear_margin_multiplier),
                       params_.gyro_nonlinear_power));
    // How far the real camera turned since the last real rotation; taking it over as the offset
    // makes the virtual camera turn alike.
    const Quaternion real_offset =
        RotationBetween(camera->last_real_rotation, frame.rotation);
    offset = SlerpFrom(camera->rotation_offset, real_offset, weight);
    // The stored offset approaches the real one at a fixed, damped rate, while the returned one
    // uses the weight of this frame. A damping ratio of 0.95 moves the stored one by 0.05. The
    // order matters, as the line above needs the old value.
    camera->rotation_offset = SlerpFrom(camera->rotation_offset, real_offset,
                                        1 - params_.transform_damping_ratio);
  } else {
    // Nothing protrudes, so the offset is blended with no turn, and the result is kept for the
    // next frame.
    offset = Slerp(camera->rotation_offset, Quaternion(),
                   params_.gyro_nonlinear_decay, Quaternion());
    camera->rotation_offset = offset;
  }
  return QuaternionMultiply(offset, camera->rotation);
}

Quaternion PastSmoother::AdjustWeight(const SmootherFrame& frame,
                                      const Quaternion& candidate,
                                      float protrusion, VirtualCamera* camera) {
  // Negative protrusion is cut to 0 first, because pow of a negative base with a fractional
  // exponent is NaN.
  const float excess =
      std::max(0.0f, protrusion / (params_.gyro_nonlinear_outer_margin *
                                   params_.gyro_nonlinear_margin_multiplier));
  float weight = frame.StepSize() *
                 std::min(1.0f, std::pow(excess, params_.gyro_nonlinear_power));
  if (previous_weight_) {
    const float keep = params_.gyro_nonlinear_slerp_damping_ratio;
    // With keep = 0.9, an old weight of 0 and a new one of 0.5, the result is 0.05, so short peaks
    // hardly show.
    weight = (1 - keep) * weight + keep * *previous_weight_;
  }
  if (params_.constrained_within_bound) {
    camera->safe_fraction =
        frame.BorderTest(frame.projections)
            .FindSafeSlerpFraction(candidate, frame.rotation,
                                   frame.virtual_intrinsics,
                                   frame.real_intrinsics);
    // Applied after the damping, since a damped weight could lag behind what the border test asks
    // for. The fraction is capped at 1, the real orientation itself.
    weight = std::max(weight, std::min(camera->safe_fraction, 1.0f));
    const int64_t frame_index = frame.metadata.frame_index;
    const float jump =
        frame_index < iir_until_frame_
            ? params_.gyro_nonlinear_extend_iir_slerp_diff_threshold
            : params_.gyro_nonlinear_enter_iir_slerp_diff_threshold;
    // A jump restarts the period from this frame, so repeated jumps prolong it. Within the period
    // a threshold of its own decides.
    if (previous_weight_ && weight > *previous_weight_ + jump) {
      iir_until_frame_ =
          frame_index + params_.gyro_nonlinear_initial_iir_duration;
    }
  }
  previous_weight_ = weight;

  // Strength 1 leaves the weight as it is, and strength 0 follows the real camera fully. With
  // weight 0.2, strength 0.5 and a step of 1, follow is 1 - 0.8 * 0.5 = 0.6.
  const float follow =
      1 - (1 - weight) * std::pow(camera->strength, frame.StepSize());
  const Quaternion rotation =
      follow < 1e-5f ? candidate : SlerpFrom(candidate, frame.rotation, follow);
  // camera->rotation still holds the orientation from before this call, and this class does not
  // update it, so the offset is the turn made by this frame.
  camera->rotation_offset = RotationBetween(camera->rotation, rotation);
  return rotation;
}

}  // namespace

// Each smoother begins without speeds or weights, so a new sequence of frames needs a new one.
std::unique_ptr<GyroSmoother> MakePastSmoother(
    const MotionFilteringParams& params) {
  return std::make_unique<PastSmoother>(params);
}

}  // namespace eis
}  // namespace wireless_android_camera
