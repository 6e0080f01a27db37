#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_NOISE_MODEL_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_NOISE_MODEL_H_

#include <array>
#include <cstdint>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/llv/lib_align/device.h"
#include "wireless/android/camera/llv/lib_denoise/denoise_param.h"
#include "wireless/android/camera/llv/lib_denoise/tone_curves.h"

namespace wireless_android_camera {
namespace llv {

// The part of the sensor that a frame shows, in pixels of the sensor.
struct SensorCrop {
  int32_t sensor_width = 0;
  int32_t sensor_height = 0;
  int32_t left = 0;
  int32_t top = 0;
  int32_t width = 0;
  int32_t height = 0;
};

// What the camera says about a frame. Tables that it does not send are null.
struct CaptureInfo {
  SensorCrop crop;
  float lux_index = 0.0f;
  float total_gain = 1.0f;
  float digital_gain = 1.0f;
  const float* wb_gains = nullptr;  // 3: red, green, blue.
  const float* ccm = nullptr;       // Colour correction, 3 x 3, row by row.

  // The tone curves, see tone_curves.h.
  const uint64_t* gtm = nullptr;
  const int32_t* gamma = nullptr;
  int32_t ltm_count = 0;
  const float* ltm_displacements = nullptr;
  const int32_t* ltm_curve = nullptr;
  const int32_t* ltm_scale = nullptr;

  // 17 x 13 cells of 4 gains each. Null keeps the last ones.
  const float* lens_shading = nullptr;
};

// Tells the denoiser how much noise to expect in each tile of 16 x 16 pixels,
// in squared 8-bit levels. It walks from a tile's brightness back through what
// the image signal processor did to it, and asks the sensor's noise model:
//
//   NoiseModel model(width, height, k845Device);
//   model.SetNoiseParam(camera_id, noise_param);  // For every frame.
//   model.SetCaptureInfo(info);
//   model.UpdateNoiseProfile(gauss_level_4, &denoise_param);
//   Denoise(frame, denoise_param, model.noise_profile());
//
// For one thread at a time.
class NoiseModel {
 public:
  NoiseModel(int32_t width, int32_t height, Device device);

  int num_gamma_entries() const { return gamma_.num_entries(); }

  // The sensor's noise grows with the signal and with its gains: gradient and
  // offset of the first, then of the second. Camera 0 is the back camera.
  void SetNoiseParam(int32_t camera_id,
                     const std::array<double, 4>& noise_param);
  void SetCaptureInfo(const CaptureInfo& info);

  // Forgets how the light changed, for a new video.
  void Restart();

  // Makes the profile of a frame from its Gaussian pyramid's level 4, which has
  // one pixel per tile, and adapts `contrast_boost` and `noise_factor` to the
  // gain and to changing light. False, with the reason in the log, if there is
  // no profile.
  bool UpdateNoiseProfile(const common::Plane<uint8_t, 1>& gauss_level_4,
                          DenoiseParam* param);

  // One value per tile, or null unless the last update succeeded.
  const common::Plane<float, 1>* noise_profile() const {
    return profile_ready_ ? &noise_map_ : nullptr;
  }

 private:
  void AdaptToLight(DenoiseParam* param);
  float TriggerGain() const;
  float MapGain() const;
  bool DeriveNoiseMap(const common::Plane<uint8_t, 1>& gauss_level_4,
                      float noise_scale);

  const Device device_;
  bool has_capture_info_ = false;
  bool profile_ready_ = false;

  int32_t camera_id_ = 0;
  std::array<double, 4> noise_param_ = {};
  SensorCrop crop_;
  float total_gain_ = 1.0f;
  float digital_gain_ = 1.0f;
  std::array<float, 3> wb_gains_;
  std::array<float, 9> ccm_;
  GtmCurve gtm_;
  GammaCurve gamma_;
  LtmCurve ltm_;
  common::Plane<float, 4> lens_shading_;

  float lux_index_ = 0.0f;
  float lux_change_;  // Since the last frame; negative if there was none.
  int32_t stable_frames_;

  common::Plane<float, 1> noise_map_;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_NOISE_MODEL_H_
