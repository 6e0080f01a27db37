/*
 * Turns the motion of each frame into a transform that steadies it. Filter records the frame's
 * data, updates a low-pass of the motion, and carries the previous compensation on by that
 * low-pass with the real motion taken out. The result is blended towards the identity by the
 * largest of several reductions, shifted to cover the crop window if that is enabled, and stored
 * for the next frame before the zoom is applied. Smoothed values pass from call to call in members
 * without a lock, so frames must come in order and calls must not overlap.
 */
#include "wireless/android/camera/eis/lib_eis/stabilization_motion_filtering_iir.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "base/check.h"
#include "base/log.h"
#include "wireless/android/camera/common/quad.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::HomographyTransform;
using common::Vector2_32f;
using common::Vector3_32f;

// Rises from 0 at `low` to `max` at `high`.
float Ramp(float x, float low, float high, float max) {
  // Equal bounds make a plain step: x then meets one of the two returns, and the division by zero
  // is never reached.
  if (x <= low) return 0;
  if (x > high) return max;
  return (x - low) * max / (high - low);
}

template <typename T>
T Smooth(const T& old_value, const T& new_value, float damping) {
  // Damping is the share of the old value: 0 takes the new value at once, 1 never changes.
  return old_value * damping + new_value * (1 - damping);
}

HomographyTransform Translation(const Vector2_32f& shift) {
  HomographyTransform transform;
  transform.Set({1, 0, shift.x(), 0, 1, shift.y(), 0, 0, 1});
  return transform;
}

Vector3_32f Angles(const MotionRecord& record) {
  return {record.angle_z, record.angle_y, record.angle_x};
}

// How points move when the camera turns by these angles. The record has the
// focal length, or else there is no motion.
HomographyTransform MotionOfTurn(const Vector3_32f& angles,
                                 const MotionRecord& record) {
  HomographyTransform motion;
  if (!record.pose_valid) return motion;
  float r[HomographyTransform::kDimension];
  EulerToRotationMatrix(angles[0], angles[1], angles[2], r);
  // Points turn against the camera.
  std::swap(r[1], r[3]);
  // Together with the swaps around it this transposes the matrix, which for a rotation is its
  // inverse.
  std::swap(r[2], r[6]);
  std::swap(r[5], r[7]);
  common::RescaleHomographyAxes(r, HomographyTransform::kDimension,
                                record.focal_length, record.principal_x,
                                record.principal_y);
  motion.Set(r);
  return motion;
}

template <typename T>
void PushToHistory(const T& entry, int max_size, std::deque<T>* history) {
  // Trimming comes before the push, so the history holds up to max_size + 1 entries: with 5, a
  // full history of 6 drops to 5 and grows to 6 again.
  while (static_cast<int64_t>(history->size()) > max_size) {
    history->pop_front();
  }
  history->push_back(entry);
}

}  // namespace

// The scale is (1, 0.5625) for 1920 x 1080, so that equal distances in pixels weigh the same on
// both axes when speed is measured.
StabilizationMotionFilteringIIR::StabilizationMotionFilteringIIR(
    int width, int height, const MotionFilteringParams& params)
    : params_(params),
      speed_scale_(
          Vector2_32f{static_cast<float>(width), static_cast<float>(height)} /
          static_cast<float>(std::max(width, height))) {}

bool StabilizationMotionFilteringIIR::SetStabilizationStrength(float strength) {
  // NaN fails both comparisons and is refused as well; the earlier strength then stays in force.
  if (strength >= 0 && strength <= 1) {
    strength_ = strength;
    return true;
  }
  LOG(ERROR) << "The stabilization strength must be between 0 and 1!";
  return false;
}

bool StabilizationMotionFilteringIIR::Filter(
    const HomographyTransform& image_motion, const MotionRecord& record,
    const FrameMetadata& metadata,
    HomographyTransform* output_compensation_transform) {
  CHECK(output_compensation_transform != nullptr);
  // Both histories grow together before anything can fail, so equal indices in them belong to the
  // same call. GyroWeight relies on this.
  PushToHistory(record, params_.max_num_history_info, &motion_history_);
  PushToHistory(metadata, params_.max_num_history_info, &metadata_history_);

  // With use_rotation the caller's image motion is ignored, and a record without a valid pose
  // counts as no motion.
  const HomographyTransform motion = params_.use_rotation
                                         ? MotionOfTurn(Angles(record), record)
                                         : image_motion;
  // Must run before FollowLowPass, which reads lowpass_, and before ConstrainToWindow, which
  // overwrites the shift_ of the previous frame that is used here.
  UpdateLowPass(motion, record);
  HomographyTransform compensation;
  if (!FollowLowPass(motion, &compensation)) return false;

  // The strongest reason wins; reductions do not add up. With 0.2 for distortion, 0.1 for speed
  // and weights whose product is 0.9, the reduction is 0.2. Each of these calls also advances its
  // own smoothed value, so none may be skipped for a frame.
  const float reduction =
      std::max({DistortionReduction(compensation), SpeedReduction(motion),
                1 - SpreadWeight(record) * CenterWeight(record) * GyroWeight() *
                        strength_});
  // The negated form also catches NaN from the smoothed values.
  if (!(reduction >= 0 && reduction <= 1)) {
    LOG(ERROR) << "The reduction ratio must be between 0 and 1!";
    return false;
  }
  // A weighted mean with the identity: a reduction of 0 keeps the full compensation, 1 leaves the
  // frame as it was.
  compensation.Scale(1 - reduction);
  compensation.AddScaled(HomographyTransform(), reduction);
  if (params_.enable_window_constrain) ConstrainToWindow(&compensation);

  // What the next frame could not build upon must not be kept.
  HomographyTransform normalized = compensation;
  if (!normalized.NormalizeBySingularValue()) return false;
  previous_compensation_ = compensation;
  previous_motion_ = motion;
  ++frame_count_;

  // A cropping ratio of 0.1 on each side leaves 0.8 of the frame, hence a zoom of 1.25. Ratios
  // above 0.5 give a negative zoom and are refused.
  const float zoom = 1 / (1 - 2 * params_.cropping_ratio);
  if (!(zoom > 0)) {
    LOG(ERROR) << "The zoom factor must be greater 0!";
    return false;
  }
  *output_compensation_transform = compensation;
  // The zoom goes into the output alone. If previous_compensation_ contained it, it would multiply
  // from frame to frame.
  return output_compensation_transform->Zoom(zoom) &&
         output_compensation_transform->NormalizeByLastValue();
}

void StabilizationMotionFilteringIIR::UpdateLowPass(
    const HomographyTransform& motion, const MotionRecord& record) {
  const Vector3_32f angles = Angles(record);
  // While the low-pass equals the motion, FollowLowPass leaves an identity compensation unchanged,
  // so filtering starts from rest. frame_count_ grows only with frames that Filter could store.
  if (frame_count_ < params_.filtering_starting_frame) {
    lowpass_ = motion;
    lowpass_angles_ = previous_angles_ = angles;
    return;
  }
  const float old_share = params_.transform_damping_ratio;
  // The shares sum to 1. With a damping ratio of 0.9, two taps give 0.9 for the old low-pass and
  // 0.05 each for this frame and the previous one.
  const float new_share =
      (1 - old_share) / (params_.use_twotap_lowpass ? 2 : 1);
  const float previous_share = params_.use_twotap_lowpass ? new_share : 0;
  // Leads back what the window constraint has moved.
  const HomographyTransform way_back =
      Translation(shift_ * params_.shift_damping_ratio);

  if (params_.use_rotation) {
    lowpass_angles_ =
        lowpass_angles_ * old_share + previous_angles_ * previous_share;
    // Without a valid homography this frame adds nothing, so the smoothed angles shrink towards 0.
    if (record.homography_valid) lowpass_angles_ += angles * new_share;
    // Only now, because the sum above still needs the angles of the previous frame.
    previous_angles_ = angles;
    lowpass_ = MotionOfTurn(lowpass_angles_, record);
    lowpass_.PreMultiply(way_back);
    return;
  }
  // Here the way back becomes part of the running low-pass and fades with it over later frames. In
  // the rotation branch lowpass_ is rebuilt from the angles each time, so there it acts on one
  // frame only.
  lowpass_.PreMultiply(way_back);
  lowpass_.Scale(old_share);
  lowpass_.AddScaled(motion, new_share);
  lowpass_.AddScaled(previous_motion_, previous_share);
}

// The previous compensation, moved on by the low-pass instead of the motion.
bool StabilizationMotionFilteringIIR::FollowLowPass(
    const HomographyTransform& motion,
    HomographyTransform* compensation) const {
  *compensation = previous_compensation_;
  // The new compensation is the low-pass times the previous compensation times the inverse motion:
  // back to the last frame, steadied as that one was, then on by the smooth motion. Normalising in
  // between keeps the scale from drifting, and any step that fails ends the frame.
  if (!compensation->NormalizeBySingularValue()) return false;
  compensation->PreMultiply(lowpass_);
  return compensation->NormalizeBySingularValue() &&
         compensation->MultiplyByInverse(motion) &&
         compensation->NormalizeBySingularValue();
}

float StabilizationMotionFilteringIIR::SpeedReduction(
    const HomographyTransform& motion) {
  // Entries 2 and 5 are the shift in x and y. The vector is smoothed before its length is taken,
  // so shaking to and fro cancels out while a steady pan remains.
  smoothed_speed_ =
      Smooth(smoothed_speed_, Vector2_32f{motion[2], motion[5]} * speed_scale_,
             params_.speed_damping_ratio);
  return Ramp(std::hypot(smoothed_speed_.x(), smoothed_speed_.y()),
              params_.low_speed_threshold, params_.high_speed_threshold,
              params_.max_speed_reduction);
}

float StabilizationMotionFilteringIIR::DistortionReduction(
    const HomographyTransform& compensation) {
  // Entries 0 and 4 scale x and y. Even scaling leaves no difference, while uneven stretching
  // does.
  smoothed_distortion_ =
      Smooth(smoothed_distortion_, std::abs(compensation[0] - compensation[4]),
             params_.distortion_damping_ratio);
  return Ramp(smoothed_distortion_, params_.low_distortion_threshold,
              params_.high_distortion_threshold,
              params_.max_distortion_reduction);
}

float StabilizationMotionFilteringIIR::GyroWeight() {
  const int num_wanted = params_.max_num_history_info;
  const int num_frames = metadata_history_.size();
  if (num_wanted == 0) return gyro_weight_ = 1;
  // Trust grows with the history: if 10 frames are wanted, the first one gets 0.1. The value is
  // stored unsmoothed, and later smoothing starts from it.
  if (num_frames < num_wanted) {
    return gyro_weight_ = static_cast<float>(num_frames) / num_wanted;
  }
  const int offset = metadata_history_.back().motion_history_offset;
  if (offset > 10) return gyro_weight_ = 1;

  Vector3_32f gyro_squares, difference_squares;
  int count = 0;
  for (size_t i = 0; i < motion_history_.size(); ++i) {
    // Motion record i is compared with the metadata `offset` places further on. A negative offset
    // has no partner for the first records, a positive one none for the last.
    const int64_t frame = static_cast<int64_t>(i) + offset;
    if (frame < 0) continue;
    if (frame >= num_frames) break;
    const Vector3_32f& gyro = metadata_history_[frame].gyro_rotation;
    constexpr float kHalfTurn = 3.14f;
    // Pairs whose gyro angles lie outside half a turn, or are NaN, are left out rather than
    // spoiling the sums.
    if (!All(gyro < Vector3_32f{kHalfTurn, kHalfTurn, kHalfTurn}) ||
        !All(gyro > Vector3_32f{-kHalfTurn, -kHalfTurn, -kHalfTurn})) {
      continue;
    }
    const Vector3_32f difference = gyro - Angles(motion_history_[i]);
    gyro_squares += gyro * gyro;
    difference_squares += difference * difference;
    ++count;
  }
  if (count == 0) return gyro_weight_ = 1;

  float error = 0;
  for (int axis = 0; axis < 3; ++axis) {
    // Root mean square difference relative to that of the gyro, per axis: 0.01 against 0.02 is an
    // error of about 0.5. The epsilon keeps a camera at rest from dividing by 0.
    error += std::sqrt(difference_squares[axis] / count) /
             (std::sqrt(gyro_squares[axis] / count) +
              params_.gyro_control_norm_epsilon);
  }
  // The mean error of the three axes costs nothing up to mu. Beyond it the weight falls like a
  // Gaussian, to about 0.61 when the excess equals sigma.
  const float excess =
      std::max(error / 3 - params_.gyro_control_gauss_mu, 0.0f);
  const float sigma = params_.gyro_control_gauss_sigma;
  const float weight = std::exp(-excess * excess / (2 * sigma * sigma));
  return gyro_weight_ =
             Smooth(gyro_weight_, weight, params_.gyro_strength_damping_ratio);
}

float StabilizationMotionFilteringIIR::CenterWeight(
    const MotionRecord& record) {
  // Without a valid homography the smoothed value stands in for the new one, so smoothing leaves
  // it as it is.
  const Vector2_32f center = record.homography_valid
                                 ? Vector2_32f{record.center_x, record.center_y}
                                 : smoothed_center_;
  if (frame_count_ < params_.filtering_starting_frame) {
    smoothed_center_ = center;
    return 1;
  }
  smoothed_center_ =
      Smooth(smoothed_center_, center, params_.center_damping_ratio);
  // Either axis can lower the weight by itself, and both together multiply: reductions of 0.5 and
  // 0.5 leave 0.25.
  return (1 - Ramp(std::abs(smoothed_center_.x()), params_.center_x_thres_low,
                   params_.center_x_thres_high,
                   params_.center_x_max_reduction)) *
         (1 - Ramp(std::abs(smoothed_center_.y()), params_.center_y_thres_low,
                   params_.center_y_thres_high,
                   params_.center_y_max_reduction));
}

float StabilizationMotionFilteringIIR::SpreadWeight(
    const MotionRecord& record) {
  const Vector2_32f spread =
      record.homography_valid
          ? Vector2_32f{record.spread_major, record.spread_minor}
          : smoothed_spread_;
  if (frame_count_ < params_.filtering_starting_frame) {
    smoothed_spread_ = spread;
    return 1;
  }
  smoothed_spread_ =
      Smooth(smoothed_spread_, spread, params_.spread_damping_ratio);
  // Points bunched together along either axis give 0, which makes the reduction in Filter 1 and
  // turns stabilisation off for the frame.
  return Ramp(smoothed_spread_[0], params_.e0_thres_low, params_.e0_thres_high,
              1) *
         Ramp(smoothed_spread_[1], params_.e1_thres_low, params_.e1_thres_high,
              1);
}

void StabilizationMotionFilteringIIR::ConstrainToWindow(
    HomographyTransform* compensation) {
  common::Quad corners;
  compensation->ToQuad(&corners);
  common::Rectangle covered;
  corners.InnerBoundingBox(&covered);

  // The window leaves out this much on each side.
  const float margin = 2 * params_.cropping_ratio;
  // The frame spans -1 to 1, so a ratio of 0.1 allows a gap of 0.2 on each side. A left edge at
  // -0.7 has a gap of 0.3 and thus an excess of 0.1.
  const auto excess = [margin](float gap) {
    return std::max(gap - margin, 0.0f);
  };
  const float left = excess(covered.left + 1),
              right = excess(1 - covered.right);
  const float top = excess(covered.top + 1),
              bottom = excess(1 - covered.bottom);
  // Cleared before the early returns, or else the next UpdateLowPass would lead back a shift that
  // this frame did not have.
  shift_ = Vector2_32f::Zero();
  if (left == 0 && right == 0 && top == 0 && bottom == 0) return;

  const float window_size = 2 * (1 - margin);
  // A frame smaller than the window cannot cover it by moving: closing one gap would open another.
  // With shrink prevention the previous compensation is used again and shift_ stays zero.
  const bool too_small = covered.right - covered.left < window_size ||
                         covered.bottom - covered.top < window_size ||
                         (left > 0 && right > 0) || (top > 0 && bottom > 0);
  if (too_small && params_.enable_frame_shrink_prevention) {
    *compensation = previous_compensation_;
    return;
  }
  // An excess of 0.1 on the left gives a shift of -0.1, which takes the left edge from -0.7 to
  // -0.8, just at the window.
  shift_ = {right - left, bottom - top};
  corners.Translate(shift_.x(), shift_.y());
  compensation->FromQuad(corners);
}

}  // namespace eis
}  // namespace wireless_android_camera
