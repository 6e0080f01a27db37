/*
 * Blends the cost weights of each frame between their calm and their high-motion values, and
 * smooths them over time. Each call starts from a copy of the constant options and replaces the
 * weights that depend on the motion. The smoothed weights stay in memory_ for the next call, so
 * one object must see the frames of one video in order. A frame without a face takes a short way
 * that only prepares the memory.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/cost_weights.h"

#include <algorithm>
#include <cmath>

#include "wireless/android/camera/kalmet/lib_kalmet/soft_switch.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using Options = KalmetOptimizationOptions;

// A weight that grows with the motion.
struct AdaptedWeight {
  // Read from the options, this is the calm weight. Read from the memory, it is the last smoothed
  // weight, because `set` writes the same field.
  float (Options::*calm)() const;
  float (Options::*high_motion)() const;
  void (Options::*set)(float);
};

constexpr AdaptedWeight kSmoothnessWeights[] = {
    {&Options::offset_smoothness_weight,
     &Options::high_motion_offset_smoothness_weight,
     &Options::set_offset_smoothness_weight},
    {&Options::offset_c1_smoothness_weight,
     &Options::high_motion_offset_c1_smoothness_weight,
     &Options::set_offset_c1_smoothness_weight},
    {&Options::rotation_smoothness_weight,
     &Options::high_motion_rotation_smoothness_weight,
     &Options::set_rotation_smoothness_weight},
    {&Options::rotation_following_weight,
     &Options::high_motion_rotation_following_weight,
     &Options::set_rotation_following_weight},
    {&Options::rotation_c1_smoothness_weight,
     &Options::high_motion_rotation_c1_smoothness_weight,
     &Options::set_rotation_c1_smoothness_weight},
};

constexpr AdaptedWeight kSphericalAngleWeight = {
    &Options::spherical_angle_weight, &Options::rotating_spherical_angle_weight,
    &Options::set_spherical_angle_weight};

// Moves the remembered weight towards the place between calm and high motion,
// and makes it that of the frame.
void Adapt(const AdaptedWeight& weight, float motion, float memory_part,
           const Options& options, Options* memory, Options* adapted) {
  const float target =
      Mix((options.*weight.calm)(), (options.*weight.high_motion)(), motion);
  // With a memory part of 0.8, a target of 2 and a remembered 20, this gives 0.2 * 2 + 0.8 * 20 =
  // 16.4.
  const float smooth = Mix(target, (memory->*weight.calm)(), memory_part);
  (memory->*weight.set)(smooth);
  (adapted->*weight.set)(smooth);
}

}  // namespace

KalmetOptimizationOptions CostWeights::Adapt(const FrameMotion& motion) {
  Options adapted = options_;
  // The frame itself keeps the constant weights, and the remembered weights for face stableness
  // and spherical angle stay as they were.
  if (motion.face_pose[3] != 1) {
    // The next face finds a view that moves as smoothly as possible.
    for (const AdaptedWeight& weight : kSmoothnessWeights) {
      (memory_.*weight.set)((options_.*weight.high_motion)());
    }
    adapted.set_face_stableness_weight(0);
    return adapted;
  }

  // Either angle alone is enough to count as turned away, in both directions.
  const float turned_away = std::max(
      Logistic((std::abs(motion.face_pose[1]) - options_.pose_angle1_center()) *
               options_.pose_angle1_slope()),
      Logistic((std::abs(motion.face_pose[0]) - options_.pose_angle0_center()) *
               options_.pose_angle0_slope()));
  const float certainty =
      Logistic((motion.face_weight - options_.face_weight_center()) *
               options_.face_weight_slope());
  const float most = options_.face_stableness_weight();
  float stableness = Mix(options_.min_face_stableness_weight(), most,
                         (1 - turned_away) * certainty);
  if (options_.use_tripod_detection()) stableness = std::min(stableness, most);
  stableness *= 1 - motion.face_jitter;
  // Only growth is smoothed; a drop takes effect in the same frame. The memory starts at the full
  // weight, so a good first face need not wait.
  if (stableness >= memory_.face_stableness_weight()) {
    stableness = Mix(stableness, memory_.face_stableness_weight(),
                     options_.face_stableness_memory());
  }
  // Remembered before the motion limits it, so that the weight is back at once when the motion
  // ends.
  memory_.set_face_stableness_weight(stableness);
  adapted.set_face_stableness_weight(
      std::min(stableness, (1 - motion.motion_probability) * most));

  // A face too uncertain to follow asks for full smoothness, whatever the motion.
  const float smoothness = motion.face_weight < options_.min_face_weight()
                               ? 1
                               : motion.motion_probability;
  for (const AdaptedWeight& weight : kSmoothnessWeights) {
    // Without the namespace, the name would find this method itself, which hides the function
    // above.
    kalmet::Adapt(weight, smoothness, options_.weight_smoothing_memory(),
                  options_, &memory_, &adapted);
  }
  if (options_.use_rotating_prob()) {
    kalmet::Adapt(kSphericalAngleWeight, motion.gyro_rotating_probability,
                  options_.spherical_angle_memory(), options_, &memory_,
                  &adapted);
  }
  return adapted;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
