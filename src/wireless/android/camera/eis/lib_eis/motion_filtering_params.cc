/*
 * Builds the settings of a device from the defaults of the struct. A shared block of image motion
 * tuning goes in first for some devices, then the switch picks the method and adds what differs.
 * The helpers set groups of fields that belong together, and whatever none of them touches keeps
 * its default.
 */
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace eis {
namespace {

// Replaces defaults that are mostly 0 or -1, so devices outside the range below keep those.
void YieldToDistortionAndOffCentreMotion(MotionFilteringParams* params) {
  params->distortion_damping_ratio = 0.95f;
  params->center_damping_ratio = 0.9f;
  params->spread_damping_ratio = 0.9f;
  params->high_speed_threshold = 0.032f;
  params->max_speed_reduction = 0.75f;
  params->shift_damping_ratio = 0.5f;
  params->center_x_thres_low = 0.2f;
  params->center_x_thres_high = 0.4f;
  params->center_x_max_reduction = 1;
  params->center_y_thres_low = 0.15f;
  params->center_y_thres_high = 0.2f;
  params->center_y_max_reduction = 1;
  params->e0_thres_low = 0.01f;
  params->e0_thres_high = 0.015f;
  params->e1_thres_low = 0;
  params->e1_thres_high = 0.007f;
}

// The history has to be no shorter than the smoothing window; here it is 50 to 30.
void UseGyroPath(StabilizationMethod method, MotionFilteringParams* params) {
  params->method = method;
  params->max_num_history_info = 50;
  params->domain_transform_window_len = 30;
}

// Also switches off the reduction for long exposures, which is on by default. With a scale of
// -0.007517, a raw x offset of 100 becomes -0.75 pixels.
void FollowLens(float x_scale, float y_scale, MotionFilteringParams* params) {
  params->use_ois_lens_offset = true;
  params->lens_offset_x_raw_to_active_array_pixel = x_scale;
  params->lens_offset_y_raw_to_active_array_pixel = y_scale;
  params->exposure_smoothness_reduction = false;
}

}  // namespace

MotionFilteringParams GetMotionFilteringParams(Device device) {
  MotionFilteringParams params;
  // Relies on the numeric order of the devices: one inserted between these two gets this tuning as
  // well.
  if (device == kImageMotionDevice ||
      (device >= kGyroDevice && device <= k4kVideoDevice)) {
    YieldToDistortionAndOffCentreMotion(&params);
  }
  switch (device) {
    // These stay with the default method, smoothing by image motion. Cutting 0.15 from each side
    // means a zoom of 1 / 0.7, about 1.43.
    case kUntunedDevice:
    case kSecondUntunedDevice:
      params.cropping_ratio = 0.15f;
      params.filtering_starting_frame = 0;
      break;
    case kImageMotionDevice:
      params.max_num_history_info = 20;
      params.domain_transform_window_len = 20;
      break;
    case kGyroDevice:
      UseGyroPath(kSmoothGyroPath, &params);
      break;
    case kOlder4kVideoDevice:
      UseGyroPath(kSmoothGyroPath, &params);
      FollowLens(-0.007517f, -0.00733f, &params);
      break;
    case kOlderVideoDevice:
      UseGyroPath(kLookAhead, &params);
      FollowLens(-0.007517f, -0.00733f, &params);
      params.motion_blur_smoothness_reduction = true;
      break;
    case kOldSelfieDevice:
    case kSelfieDevice:
      // Without lens offsets, so the reduction for long exposures stays on.
      UseGyroPath(kSmoothGyroPath, &params);
      params.use_zoom_by_cropping_size = false;
      break;
    case kOldVideoDevice:
    case kVideoDevice:
      UseGyroPath(kLookAhead, &params);
      // A scale of 1 takes the offsets as pixels already.
      FollowLens(1, 1, &params);
      params.motion_blur_smoothness_reduction = true;
      params.use_zoom_by_cropping_size = false;
      break;
    case k4kVideoDevice:
      UseGyroPath(kSmoothGyroPath, &params);
      FollowLens(1, 1, &params);
      params.use_zoom_by_cropping_size = false;
      break;
    default:
      // Ends the process, so no caller gets settings that fit no device.
      LOG(FATAL) << "Invalid parameter set in switch statement: " << device;
  }
  return params;
}

}  // namespace eis
}  // namespace wireless_android_camera
