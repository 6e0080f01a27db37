#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_FILTERING_PARAMS_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_FILTERING_PARAMS_H_

#include <cstdint>

#include "wireless/android/camera/eis/lib_eis/device.h"

namespace wireless_android_camera {
namespace eis {

enum StabilizationMethod : int32_t {
  kSmoothImageMotion = 0,
  kLockFirstImage = 1,
  kLockGyroPose = 2,
  kSmoothGyroPath = 3,
  kLookAhead = 4,  // Smooths the gyro path with coming poses, too.
};

// What keeps the virtual camera within the picture: it moves with the real one,
// or follows it more closely.
enum BorderMethod : int32_t { kAdjustOffset = 0, kAdjustWeight = 1 };

// What to do without gyro samples. To catch up, the output stays for one frame
// at a time. Otherwise it fades to the identity over several.
enum RecoveryMethod : int32_t { kCatchUp = 0, kFadeWhileHolding = 1 };

// The settings of all stabilisation methods. Each reads its own; the defaults
// are where the tuning of every device starts.
struct MotionFilteringParams {
  StabilizationMethod method = kSmoothImageMotion;

  // kSmoothImageMotion: damping of the path, and the image motion at which it
  // yields.
  float transform_damping_ratio = 0.95f;
  float speed_damping_ratio = 0.99f;
  float distortion_damping_ratio = 0.99f;
  float center_damping_ratio = 0;
  float spread_damping_ratio = 0;
  float cropping_ratio = 0.1f;
  float low_distortion_threshold = 0.001f;
  float high_distortion_threshold = 0.01f;
  float max_distortion_reduction = 0.3f;
  float low_speed_threshold = 0.008f;
  float high_speed_threshold = 0.016f;
  float max_speed_reduction = 1;
  int32_t filtering_starting_frame = 3;
  bool enable_window_constrain = true;
  bool enable_frame_shrink_prevention = true;
  float shift_damping_ratio = 0;
  bool use_rotation = false;
  bool use_twotap_lowpass = false;
  int32_t max_num_history_info = 0;
  float gyro_control_norm_epsilon = 0.001f;
  float gyro_control_gauss_mu = 1.6f;
  float gyro_control_gauss_sigma = 0.3f;
  float gyro_strength_damping_ratio = 0.95f;
  float center_x_thres_low = 0;
  float center_x_thres_high = 0;
  float center_x_max_reduction = 0;
  float center_y_thres_low = 0;
  float center_y_thres_high = 0;
  float center_y_max_reduction = 0;
  float e0_thres_low = -1;
  float e0_thres_high = -1;
  float e1_thres_low = -1;
  float e1_thres_high = -1;

  // Gyro path, both: how near the virtual camera comes to the picture's border.
  bool constrained_within_bound = true;
  float gyro_nonlinear_outer_margin = 0.05f;
  float gyro_nonlinear_inner_margin = 0.1f;
  float gyro_nonlinear_src_box_margin = 0.1f;
  float gyro_nonlinear_power = 2;
  float gyro_nonlinear_decay = 0.1f;
  float gyro_nonlinear_margin_multiplier = 4;
  BorderMethod gyro_nonlinear_method = kAdjustWeight;
  RecoveryMethod gyro_nonlinear_recovery_method = kCatchUp;

  // kSmoothGyroPath: slower smoothing after fast turns.
  float gyro_nonlinear_iir_damping_ratio = 0.8f;
  float gyro_nonlinear_enter_iir_slerp_diff_threshold = 1;
  float gyro_nonlinear_extend_iir_slerp_diff_threshold = 1;
  int32_t gyro_nonlinear_initial_iir_duration = 30;
  float gyro_nonlinear_slerp_damping_ratio = 0.8f;
  bool gyro_nonlinear_detect_gs_violation = true;

  // Gyro path, both: edge-preserving smoothing over time, and panning.
  int32_t domain_transform_window_len = 0;
  float domain_transform_sigma = 2000;
  float domain_transform_threshold = 32;
  float panning_logistic_regression_beta0 = -10;
  float panning_logistic_regression_beta1 = 16.67f;
  float panning_logistic_regression_window_seconds = 0.7f;
  int32_t vertex_grid_cols = 12;
  int32_t vertex_grid_rows = 12;
  bool decompose_gyro_to_mean_direction = true;

  // kSmoothGyroPath: drift back to the real pose while the camera is calm, and
  // less smoothing for long exposures.
  bool enable_toward_real_pose = true;
  float toward_real_pose_max_move_deg = 0.1f;
  float toward_real_pose_logistic_rot_shift = 0.08f;
  float toward_real_pose_logistic_rot_slope = 100;
  float toward_real_pose_logistic_var_shift = 0.01f;
  float toward_real_pose_logistic_var_slope = -200;
  float toward_real_pose_angle_thld = 1;
  float toward_real_pose_iir_coef = 0.1f;
  bool exposure_smoothness_reduction = true;
  float exposure_logistic_slope = 3;
  float exposure_logistic_center = 26;

  // kLookAhead: smoothing with the poses of coming frames.
  int32_t num_lookahead_frames = 7;
  bool lookahead_use_mean_direction = false;
  float lookahead_gauss_sigma = 6;
  float lookahead_gyro_nonlinear_denominator = 0.2f;
  float lookahead_gyro_nonlinear_power = 2;
  float lookahead_gyro_nonlinear_slerp_damping_ratio = 0.95f;
  float lookahead_gyro_nonlinear_slerp_damping_ratio_acceleration = 0.05f;
  float lookahead_panning_logistic_regression_beta0 = -8.3469f;
  float lookahead_panning_logistic_regression_beta1 = 10.7854f;
  float lookahead_slerp_threshold_for_slow_panning = 0.001f;
  float lookahead_panning_prob_iir_coef_for_slow_panning = 0.925f;
  float lookahead_threshold_to_use_collinearity_for_panning = 0.01f;

  // kLockGyroPose: the pose to hold; -1 is that of the first frame.
  int64_t gyro_lock_timestamp_ns = -1;

  // Movements of the lens (optical stabilisation).
  float lens_offset_x_raw_to_active_array_pixel = 1;
  float lens_offset_y_raw_to_active_array_pixel = 1;
  int64_t lens_offset_time_delay_ns = 0;
  bool use_ois_lens_offset = false;

  // Gyro path, both: strength after a fallback, and less smoothing where motion
  // blur would show.
  float starting_stabilization_strength_for_recovery = 0.8f;
  bool motion_blur_smoothness_reduction = false;
  float motion_logistic_slope = 1200;
  float motion_logistic_center = 0.006f;
  float motion_relu_slope = 26.2687f;
  float motion_relu_offset = -0.0525f;
  float motion_relu_activate_thres = 0.002798f;
  float motion_blur_slerp_damping_ratio = 0.8f;
  float thres_large_motion_blur = 0.01f;
  int32_t thres_num_frames_to_be_a_peak = 30;
  int32_t num_frames_to_detect_motion_blur_peak = 2;
  float motion_blur_peak_logistic_regression_beta0 = 15;
  float motion_blur_peak_logistic_regression_beta1 = 150;
  float motion_blur_iir_weight_increase = 0.5f;
  float motion_blur_iir_weight_decrease = 0.95f;
  float motion_blur_virtual_max_ratio = 0.5f;
  bool use_zoom_by_cropping_size = true;
};

// The settings for a device. Numbers that belong to none are fatal.
MotionFilteringParams GetMotionFilteringParams(Device device);

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_FILTERING_PARAMS_H_
