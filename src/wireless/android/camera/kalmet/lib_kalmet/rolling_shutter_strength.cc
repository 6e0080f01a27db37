/*
 * Decides for each frame how far the rows' rotations are pulled towards the middle one, and pulls
 * them. ComputeStrength() derives a strength from how far the rows turn, how much the virtual
 * camera follows and how the correction would change the face; FallTo() then slows its decline.
 * The last strength and the recent gyro probabilities carry over, so Apply() has to be called once
 * per frame and in order.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/rolling_shutter_strength.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>

#include "wireless/android/camera/eis/lib_eis/camera_projection.h"
#include "wireless/android/camera/kalmet/lib_kalmet/soft_switch.h"
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_pose.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector2_32f;
using common::Vector3_32f;
using eis::Quaternion;
using lib_face::LandmarksById;

constexpr float kRadiansPerDegree = 0.0174532925f;
// Lengths up to this count as zero and are not divided by.
constexpr float kTiny = 1e-6f;

// Ids of landmarks.
constexpr int32_t kLeftEye = 0;
constexpr int32_t kRightEye = 1;
constexpr int32_t kNose = 9;
constexpr int32_t kLeftEyeCorner = 223;
constexpr int32_t kRightEyeCorner = 225;

float Length(const Vector2_32f& v) { return std::hypot(v.x(), v.y()); }

// Landmark positions are fractions of the frame's size; the third coordinate is dropped.
std::optional<Vector2_32f> Find(const LandmarksById& landmarks, int32_t id) {
  const auto landmark = landmarks.find(id);
  if (landmark == landmarks.end()) return std::nullopt;
  return Vector2_32f{landmark->second.x(), landmark->second.y()};
}

// From the tip of the nose to between the eyes.
std::optional<Vector2_32f> FaceAxis(const LandmarksById& landmarks) {
  const auto left = Find(landmarks, kLeftEye);
  const auto right = Find(landmarks, kRightEye);
  const auto nose = Find(landmarks, kNose);
  if (!left || !right || !nose) return std::nullopt;
  return (*left + *right) * 0.5f - *nose;
}

// Between the outer corners of the eyes, or their middles where these are all
// that is known.
float FaceWidth(const LandmarksById& landmarks) {
  auto left = Find(landmarks, kLeftEyeCorner);
  auto right = Find(landmarks, kRightEyeCorner);
  // One corner is not enough: paired with the middle of an eye it would give a width of another
  // kind.
  if (!left || !right) {
    left = Find(landmarks, kLeftEye);
    right = Find(landmarks, kRightEye);
  }
  return left && right ? Length(*left - *right) : 0;
}

bool IsUpright(const LandmarksById& landmarks, float margin) {
  const auto axis = FaceAxis(landmarks);
  if (!axis) return false;
  // Eyes straight above the nose give an axis like (0, -0.2) and an angle of pi / 2, which is
  // upright; an axis of (-0.1, 0) gives pi, which is not. Because of abs(), a face upside down
  // counts as upright too.
  const float angle = std::abs(std::atan2(axis->y(), axis->x()));
  return angle > margin && M_PI - margin > angle;
}

// How the full correction would change the face.
struct FaceDistortion {
  float axis_angle = 0;    // In radians.
  float width_change = 0;  // As a part of the smaller width.
};

// Moves a copy of the landmarks as the full correction would, each by the rotation of its own row,
// and compares the face before and after. What can't be measured for lack of landmarks stays 0,
// that is, unchanged.
FaceDistortion MeasureFaceDistortion(
    const RollingShutterStrength::Frame& frame,
    const std::vector<Quaternion>& row_rotations) {
  const common::HomographyTransform middle =
      eis::MakeProjectionMatrix(frame.middle_rotation, frame.intrinsics);
  LandmarksById corrected = frame.landmarks;
  for (auto& [id, landmark] : corrected) {
    const int row =
        FindRowAbove(landmark.y(), static_cast<int>(row_rotations.size()));
    const Vector3_32f p =
        eis::ComputeRelativeTransform(
            eis::MakeProjectionMatrix(row_rotations[row], frame.intrinsics),
            middle)
            .TransformPoint({landmark.x() * frame.size.x(),
                             landmark.y() * frame.size.y(), 1});
    // The transformed point is homogeneous, so it is divided by z() before it becomes a fraction
    // of the frame again.
    landmark.x() = p.x() / p.z() / frame.size.x();
    landmark.y() = p.y() / p.z() / frame.size.y();
  }

  FaceDistortion distortion;
  const Vector2_32f before = FaceAxis(frame.landmarks).value_or(Vector2_32f());
  const Vector2_32f after = FaceAxis(corrected).value_or(Vector2_32f());
  if (Length(before) > kTiny && Length(after) > kTiny) {
    const float cosine = (before.x() * after.x() + before.y() * after.y()) /
                         (Length(before) * Length(after));
    // Rounding can push the cosine of nearly parallel axes just beyond 1, where acos() gives NaN.
    distortion.axis_angle = std::acos(std::clamp(cosine, -1.0f, 1.0f));
  }
  // The braces matter: this overload returns copies, while the one for two arguments would return
  // references to temporaries. Widths of 0.2 and 0.25 give a change of 0.25, whichever came first.
  const auto [smaller, larger] =
      std::minmax({FaceWidth(frame.landmarks), FaceWidth(corrected)});
  if (smaller > kTiny) distortion.width_change = larger / smaller - 1;
  return distortion;
}

// How far rows turn away from the middle one, about the z, y and x axes.
Vector3_32f LargestTurns(const std::vector<Quaternion>& row_rotations,
                         const Quaternion& middle_rotation) {
  const Quaternion to_middle = eis::QuaternionInverse(middle_rotation);
  Vector3_32f largest;
  for (const Quaternion& rotation : row_rotations) {
    Vector3_32f turn;
    eis::QuaternionToEuler(eis::QuaternionMultiply(rotation, to_middle),
                           &turn.x(), &turn.y(), &turn.z());
    for (int i = 0; i < 3; ++i) {
      // Each axis has its own maximum, so the three may come from different rows.
      largest[i] = std::max(largest[i], std::abs(turn[i]));
    }
  }
  return largest;
}

}  // namespace

void RollingShutterStrength::Apply(const Frame& frame,
                                   std::vector<Quaternion>* row_rotations) {
  // Leaves the rotations and the last strength as they are.
  if (!options_.enable_face_aware_rs()) return;
  if (options_.use_rotating_prob()) {
    gyro_rotating_probabilities_.push_front(frame.gyro_rotating_probability);
    // At least one entry, so the newest probability is kept whatever the option says. Frames
    // without a face are recorded too.
    const size_t length = std::max(options_.gyro_prob_history_length(), 1);
    if (gyro_rotating_probabilities_.size() > length) {
      gyro_rotating_probabilities_.pop_back();
    }
  }
  // Faces get lost for a moment, which must not shake the picture.
  strength_ = frame.landmarks.empty() ? FallTo(0, options_.rs_release())
                                      : ComputeStrength(frame, *row_rotations);
  // Only now, because the strength is computed from the rows' own rotations. A strength of 1 gives
  // every row the middle rotation.
  for (Quaternion& rotation : *row_rotations) {
    rotation = eis::Slerp(rotation, frame.middle_rotation, strength_);
  }
}

float RollingShutterStrength::ComputeStrength(
    const Frame& frame, const std::vector<Quaternion>& row_rotations) {
  const bool upright =
      IsUpright(frame.landmarks, options_.upright_angle_margin());
  const Vector3_32f turns = LargestTurns(row_rotations, frame.middle_rotation);
  // Turns are stored in the order z, y, x. So an upright face is judged by the turn about the y
  // axis, another one by that about the x axis, which is in z().
  const float excess = upright ? turns.y() - options_.rs_pitch_threshold()
                               : turns.z() - options_.rs_roll_threshold();
  const float gyro_rotating = frame.gyro_rotating_probability;
  float strength = Logistic(excess * options_.rs_rotation_slope());
  if (options_.use_rotating_prob()) {
    const float ratio =
        upright ? frame.stabilization_ratio.y() : frame.stabilization_ratio.z();
    // A product, so a low value of either switch keeps the strength low.
    strength *= Logistic((ratio - options_.rs_ratio_threshold()) *
                         options_.rs_ratio_slope());
    // The gyro probability is a lower bound: at 1 it gives full strength even if the virtual
    // camera stands still.
    strength = std::max(strength, gyro_rotating);
  }

  float release =
      upright ? options_.rs_release_upright() : options_.rs_release();
  // The history is empty unless rotating probabilities are in use; then the face is not measured
  // and the strength stands.
  if (!gyro_rotating_probabilities_.empty()) {
    const float mean =
        std::accumulate(gyro_rotating_probabilities_.begin(),
                        gyro_rotating_probabilities_.end(), 0.0f) /
        static_cast<float>(gyro_rotating_probabilities_.size());
    // A sudden turn counts at once, and past ones linger in the mean: 0.1 now with a mean of 0.4
    // gives 0.4.
    const float rotating = std::max(mean, gyro_rotating);
    if (rotating < options_.rs_face_test_max_prob()) {
      release = upright ? options_.rs_release_upright_still()
                        : options_.rs_release_still();
      const FaceDistortion distortion =
          MeasureFaceDistortion(frame, row_rotations);
      const float max_angle = Mix(options_.rs_axis_angle_still(),
                                  options_.rs_axis_angle_rotating(), rotating) *
                              kRadiansPerDegree;
      const float max_width_change =
          Mix(options_.rs_width_change_still(),
              options_.rs_width_change_rotating(), gyro_rotating);
      // Both changes must be small for the full correction to be allowed.
      if (distortion.axis_angle < max_angle &&
          distortion.width_change < max_width_change) {
        strength = 0;
      } else if (strength > strength_) {
        // Slows the rise as well. With a target of 1 and an option of 0.5, the strength goes from
        // 0 to 0.5 and then 0.75.
        strength = Mix(strength, strength_, options_.rs_attack_still());
      }
    }
  }
  return FallTo(strength, release);
}

float RollingShutterStrength::FallTo(float strength, float release) const {
  // With a release of 0.5 and a target of 0, a strength of 1 falls to 0.5 and then 0.25. A rising
  // strength passes unchanged.
  if (strength < strength_) strength = Mix(strength, strength_, release);
  // Keeping a part of the last strength each time would only creep towards 0, so small values are
  // cut off.
  return strength < options_.rs_min_strength() ? 0 : strength;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
