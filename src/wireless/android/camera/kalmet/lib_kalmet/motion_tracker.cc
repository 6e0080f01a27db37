/*
 * Judges from recent face and camera angles how much the camera turns on its own, and how much of
 * its motion is left in the stabilised view. Rotations become running angles in a history per
 * camera, while face angles have a history of their own. UpdateMotionProbability and
 * UpdateStabilizationRatio both feed the real camera's history, and either may come first for a
 * frame. Timestamps tie the histories together, and results are smoothed or kept from call to
 * call.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/motion_tracker.h"

#include <algorithm>

#include "wireless/android/camera/kalmet/lib_kalmet/soft_switch.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector3_32f;

constexpr float kFramesPerSecond = 30;
constexpr float kDegreesPerRadian = 57.29578f;

// Drops a part of a frame: 0.25 s gives 7.5 and so 7 frames.
int FramesIn(float seconds) {
  return static_cast<int>(seconds * kFramesPerSecond);
}

// The real camera's history serves both windows, so it must hold the longer one.
int CameraFrames(const KalmetOptimizationOptions& options) {
  return FramesIn(std::max(options.camera_motion_window_s(),
                           options.stabilization_ratio_window_s()));
}

// Takes a double because a float has 24 bits of precision, too few for exact nanoseconds beyond
// about 17 million.
int64_t Nanoseconds(double seconds) {
  return static_cast<int64_t>(seconds * 1e9);
}

Vector3_32f AnglesOf(const eis::Quaternion& rotation) {
  Vector3_32f angles;
  eis::QuaternionToEuler(rotation, &angles.x(), &angles.y(), &angles.z());
  return angles * kDegreesPerRadian;
}

// Refuses swapped frames. A time before all others means that the clock began
// anew.
bool Add(const AngleSample& sample, AngleHistory* history) {
  // With samples from 100 to 200, a time of 150 is refused, while 50 clears the history and
  // becomes its first sample.
  if (history->Size() > 0 && sample.timestamp < history->At(0).timestamp) {
    history->Clear();
  }
  return history->PushIfNewer(sample);
}

float Largest(const Vector3_32f& v) { return std::max({v.x(), v.y(), v.z()}); }

}  // namespace

MotionTracker::MotionTracker(const KalmetOptimizationOptions& options)
    : options_(options),
      face_(FramesIn(options.face_motion_window_s())),
      real_camera_{AngleHistory(CameraFrames(options)), {}},
      virtual_camera_{AngleHistory(CameraFrames(options)), {}} {}

// Adds up the turns between frames instead of storing absolute angles, so a turn of 2 degrees from
// 179 gives 181 and no jump to -179. The last angles are read before Add may clear the history, so
// they run on even when the clock begins anew. If the sample is refused, the old rotation stays,
// and the next turn is measured from the last accepted one.
void MotionTracker::Camera::Turn(const eis::Quaternion& new_rotation,
                                 int64_t timestamp_ns) {
  const Vector3_32f last =
      angles.Size() > 0 ? angles.Back().angles : Vector3_32f();
  const Vector3_32f turn = AnglesOf(
      eis::QuaternionMultiply(new_rotation, eis::QuaternionInverse(rotation)));
  if (Add({last + turn, timestamp_ns}, &angles)) rotation = new_rotation;
}

float MotionTracker::AddFace(const Vector3_32f& face_angles,
                             int64_t timestamp_ns) {
  // Stored in reverse order, so that x() is the angle about the z axis; the use of face_rotating_
  // below relies on this.
  Add({{face_angles[2], face_angles[1], face_angles[0]}, timestamp_ns}, &face_);
  return Largest(ComputeJitteringProbability(
      face_, timestamp_ns - Nanoseconds(options_.face_motion_window_s()),
      options_.jitter_threshold(), options_.jitter_slope()));
}

float MotionTracker::UpdateMotionProbability(
    const Vector3_32f* face_angles, const eis::Quaternion& real_rotation,
    int64_t timestamp_ns) {
  const bool use_face =
      options_.enable_face_rotating_prob() && face_angles != nullptr;
  const bool use_camera = options_.enable_camera_rotating_prob();
  // Leaves the smoothed probabilities as they were.
  if (!use_face && !use_camera) return 0;

  // Without the camera's own estimate it counts as fully turning, which also selects the face
  // thresholds for a moving camera.
  Vector3_32f camera = {1, 1, 1};
  if (use_camera) {
    real_camera_.Turn(real_rotation, timestamp_ns);
    camera = ComputeRotatingProbability(
        real_camera_.angles,
        timestamp_ns - Nanoseconds(options_.camera_motion_window_s()),
        options_.camera_rotating_threshold(), options_.camera_rotating_slope(),
        camera);
  }
  Vector3_32f face;
  if (use_face) {
    AddFace(*face_angles, timestamp_ns);
    const float moving = Largest(camera);
    face = ComputeRotatingProbability(
        face_, timestamp_ns - Nanoseconds(options_.face_motion_window_s()),
        Mix(options_.face_rotating_threshold_still(),
            options_.face_rotating_threshold_moving(), moving),
        Mix(options_.face_rotating_slope_still(),
            options_.face_rotating_slope_moving(), moving),
        face);
  }
  const float decay = options_.prob_smoothing_decay();
  // The largest axis decides between attack and decay, so all three axes share one rate. A memory
  // of 0.9 would let a step from 0 to 1 reach 0.1 in the first frame.
  const float face_memory = Largest(face) >= Largest(face_rotating_)
                                ? options_.prob_smoothing_attack()
                                : decay;
  face_rotating_ = face_rotating_ * face_memory + face * (1 - face_memory);
  camera_rotating_ = camera_rotating_ * decay + camera * (1 - decay);

  // About the z and the y axis.
  const float turning_face = std::max(face_rotating_.x(), face_rotating_.y());
  // A still camera gives 1, and so does a fully turning face; a camera turning alone gives 0. With
  // 0.8 for the camera and 0.5 for the face, the result is 1 - 0.8 * 0.5 = 0.6.
  return 1 - Largest(camera_rotating_) * (1 - turning_face);
}

Vector3_32f MotionTracker::UpdateStabilizationRatio(
    const eis::Quaternion& real_rotation,
    const eis::Quaternion& virtual_rotation, int64_t timestamp_ns) {
  virtual_camera_.Turn(virtual_rotation, timestamp_ns);
  real_camera_.Turn(real_rotation, timestamp_ns);
  // After a frame whose timestamp went back, one of them may still be ahead.
  const AngleHistory& real_angles = real_camera_.angles;
  const AngleHistory& virtual_angles = virtual_camera_.angles;
  // The motions are comparable only if both histories end at the same frame; otherwise the last
  // ratio stands.
  if (virtual_angles.Size() == 0 || real_angles.Size() == 0 ||
      virtual_angles.Back().timestamp != real_angles.Back().timestamp) {
    return stabilization_ratio_;
  }
  const int64_t window_ns =
      Nanoseconds(options_.stabilization_ratio_window_s());
  // Keeps the division defined when the real camera did not move at all. Mean motions of 0.1
  // virtual and 0.4 real give a ratio of about 0.25.
  const Vector3_32f still = {1e-6f, 1e-6f, 1e-6f};
  stabilization_ratio_ =
      ComputeMeanAbsoluteMotion(virtual_angles, window_ns) /
      (ComputeMeanAbsoluteMotion(real_angles, window_ns) + still);
  return stabilization_ratio_;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
