/*
 * Estimates the noise in each 16 x 16 tile of a frame from the tile's brightness and the capture
 * metadata. SetNoiseParam and SetCaptureInfo store a frame's data; UpdateNoiseProfile then picks
 * tuning values by gain, lets the change of light set the noise factors and has a Halide pipeline
 * fill noise_map_. The pipeline gets tables that lead back through the tone curves, and the place
 * of the tiles in the lens-shading map. SetCaptureInfo has to come first and once per frame, since
 * it measures the light against the call before. The map is handed out only while profile_ready_
 * is true.
 */
#include "wireless/android/camera/llv/lib_denoise/noise_model.h"

#include <HalideBuffer.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

#include "Eigen/Core"
#include "Eigen/LU"
#include "base/log.h"
#include "llv_pipelines/noise_map.h"
#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/plane_buffer.h"

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr int32_t kTileSize = 16;
constexpr int32_t kShadingColumns = 17;
constexpr int32_t kShadingRows = 13;

constexpr std::array<float, 9> kIdentity = {1, 0, 0, 0, 1, 0, 0, 0, 1};

// A change of exactly 4 already counts as unsteady.
constexpr float kSteadyLuxChange = 4.0f;
constexpr int32_t kMaxStableFrames = 10;

// Sensor gains for which the tuning has values.
using GainTriggers = std::array<float, 7>;
constexpr GainTriggers kBackTriggers = {2.2f, 4.4f, 9, 17.5f, 35, 64, 92};
constexpr GainTriggers kFrontTriggers = {2, 6, 12, 22, 43, 64, 100};
constexpr GainTriggers kDoublingTriggers = {1, 2, 4, 8, 16, 32, 64};

// Without an 845, camera 0 uses the back list, and so do the other cameras of a device that is not
// kTolva2017Device.
const GainTriggers& TriggersOf(Device device, int32_t camera_id) {
  if (Has845(device)) return kDoublingTriggers;
  return device == kTolva2017Device && camera_id != 0 ? kFrontTriggers
                                                      : kBackTriggers;
}

// The tuning's value for a gain, interpolated between triggers.
float InterpolateTrigger(const GainTriggers& triggers,
                         const std::vector<float>& values, float gain) {
  // The negation also catches a gain that is not a number and gives it the first value; otherwise
  // the interpolation below would pass it on.
  if (!(gain > triggers.front())) return EntryOrLast(values, 0);
  for (size_t k = 1; k < triggers.size(); ++k) {
    // A gain equal to a trigger moves on to the interval above and gets its low end, which is that
    // trigger's own value.
    if (gain >= triggers[k]) continue;
    const float low = EntryOrLast(values, k - 1);
    const float high = EntryOrLast(values, k);
    // A gain of 50 lies between the back triggers 35 and 64; with values 50 and 60 there, this is
    // 50 + 10 * 15 / 29 = 55.17.
    return low + (high - low) * (gain - triggers[k - 1]) /
                     (triggers[k] - triggers[k - 1]);
  }
  return EntryOrLast(values, triggers.size() - 1);
}

std::array<float, 9> InverseCcm(const std::array<float, 9>& ccm) {
  using Matrix = Eigen::Matrix<float, 3, 3, Eigen::RowMajor>;
  const Eigen::Map<const Matrix> matrix(ccm.data());
  // Only a determinant of exactly 0 is refused. The identity then lets the frame go on.
  if (matrix.determinant() == 0.0f) {
    LOG(ERROR) << "CCM matrix not invertible.";
    return kIdentity;
  }
  std::array<float, 9> inverse;
  Eigen::Map<Matrix>(inverse.data()) = matrix.inverse();
  return inverse;
}

// Where tiles lie in the lens-shading map, along one axis:
// offset + scale * tile.
struct ShadingPosition {
  float offset;
  float scale;
};

// Tiles and cells measure whole pixels of the sensor. The image has
// `image_size` tiles with its padding, and `num_tiles` without.
ShadingPosition LocateShading(int32_t sensor_size, int32_t crop_begin,
                              int32_t crop_size, int32_t image_size,
                              int32_t num_tiles, int32_t num_cells) {
  // A start in the first half of the sensor, and at least the same margin on the far side, keep
  // begin + size within the sensor whatever the metadata says.
  const int32_t begin = std::clamp(crop_begin, 0, sensor_size / 2);
  const int32_t size =
      std::min(std::max(crop_size, sensor_size / 8), sensor_size - 2 * begin);
  // This divides integers and drops the fraction: 4032 / 17 gives 237. The caller makes sure that
  // there is at least one pixel per cell, or the divisions below would be by 0.
  const float cell_size = sensor_size / num_cells;
  const int32_t tile_size = size / image_size;
  const float offset = begin / cell_size;
  // Cells that are a little too small leave room for another one.
  const float last_inside = (num_cells - 0.01f - offset) / (num_tiles - 1);
  // With 4096 pixels and 256 tiles, 16 / 240 per tile would put tile 255 at 17.0, past the last
  // cell, 16. The limit puts it at 16.99.
  return {offset, std::min(tile_size / cell_size, last_inside)};
}

bool AllFinite(const common::Plane<float, 1>& plane) {
  for (int32_t y = 0; y < plane.height; ++y) {
    const float* const row = plane.Row(y);
    if (!std::all_of(row, row + plane.width,
                     [](float value) { return std::isfinite(value); })) {
      return false;
    }
  }
  return true;
}

// The buffer only points at the list, which has to outlive the pipeline call.
template <typename T, size_t N>
Halide::Runtime::Buffer<T> ListBuffer(std::array<T, N>* list) {
  return Halide::Runtime::Buffer<T>(list->data(), static_cast<int>(N));
}

}  // namespace

// Tile counts round up, so that a partial tile at the edge gets a value too: 1920 x 1080 makes 120
// x 68.
NoiseModel::NoiseModel(int32_t width, int32_t height, Device device)
    : device_(device),
      gtm_(device),
      gamma_(device),
      ltm_(device),
      lens_shading_(kShadingColumns, kShadingRows),
      noise_map_((width + kTileSize - 1) / kTileSize,
                 (height + kTileSize - 1) / kTileSize) {
  LOG(INFO) << "Profile resolution " << noise_map_.width << " x "
            << noise_map_.height;
  // Neutral gains serve until a frame brings a shading map.
  lens_shading_.Fill(1.0f);
  Restart();
}

void NoiseModel::SetNoiseParam(int32_t camera_id,
                               const std::array<double, 4>& noise_param) {
  camera_id_ = camera_id;
  noise_param_ = noise_param;
}

// Copies or converts what the pointers lead to, so the caller's tables need to live only for this
// call.
void NoiseModel::SetCaptureInfo(const CaptureInfo& info) {
  crop_ = info.crop;
  total_gain_ = info.total_gain;
  digital_gain_ = info.digital_gain;
  // A negative value marks that there is no earlier frame to compare with, and the change then
  // counts as 0. This has to read lux_index_ before the new value replaces it.
  lux_change_ =
      lux_change_ < 0.0f ? 0.0f : std::abs(info.lux_index - lux_index_);
  lux_index_ = info.lux_index;

  // Unlike the lens shading, white balance and colour matrix go back to neutral for a frame that
  // lacks them.
  wb_gains_ = {1, 1, 1};
  if (info.wb_gains != nullptr) {
    std::copy_n(info.wb_gains, wb_gains_.size(), wb_gains_.begin());
  }
  ccm_ = kIdentity;
  if (info.ccm != nullptr) std::copy_n(info.ccm, ccm_.size(), ccm_.begin());
  gtm_.Load(info.gtm);
  gamma_.Load(info.gamma);
  ltm_.Load(info.ltm_count, info.ltm_displacements, info.ltm_curve,
            info.ltm_scale);
  if (info.lens_shading != nullptr) {
    // Relies on rows that follow each other without gaps, as 17 * 13 * 4 = 884 values run on from
    // row 0.
    std::copy_n(info.lens_shading, kShadingColumns * kShadingRows * 4,
                lens_shading_.Row(0));
  }
  has_capture_info_ = true;
}

void NoiseModel::Restart() {
  lux_change_ = -1.0f;
  // With a full count the first frame already passes for steady and gets the whole of
  // noise_factor_delta.
  stable_frames_ = kMaxStableFrames;
}

bool NoiseModel::UpdateNoiseProfile(
    const common::Plane<uint8_t, 1>& gauss_level_4, DenoiseParam* param) {
  // Cleared first, so that noise_profile() gives null after a failure and not the map of an older
  // frame.
  profile_ready_ = false;
  // Before the first SetCaptureInfo, wb_gains_ and ccm_ hold no values that could be used.
  if (!has_capture_info_) {
    LOG(WARNING) << "No valid metadata set for noise profile calculation.";
    return false;
  }
  const common::ScopedTimer timer("UpdateNoiseProfile");

  const GainTriggers& triggers = TriggersOf(device_, camera_id_);
  const float gain = TriggerGain();
  const float noise_scale = InterpolateTrigger(
      triggers,
      camera_id_ == 0 ? param->region_scale_back : param->region_scale_front,
      gain);
  const float boost =
      InterpolateTrigger(triggers, param->contrast_boost_region, gain);
  // From here on `param` changes, even if the noise map then fails.
  for (size_t i = 0; i < param->contrast_boost.size(); ++i) {
    param->contrast_boost[i] =
        EntryOrLast(param->contrast_boost_scale, i) * boost;
  }
  AdaptToLight(param);

  profile_ready_ = DeriveNoiseMap(gauss_level_4, noise_scale);
  return profile_ready_;
}

// The previous result is worth less while the light changes.
void NoiseModel::AdaptToLight(DenoiseParam* param) {
  // Counts calls, not time, so a second update for the same frame would count it twice. A change
  // that is not a number starts again from 0.
  stable_frames_ = lux_change_ < kSteadyLuxChange
                       ? std::min(stable_frames_ + 1, kMaxStableFrames)
                       : 0;
  // Stays 0 for up to 5 steady frames after a jump, then rises by 0.2 a frame: 6 give 0.2 and 10
  // give 1.
  const float steadiness = std::max(0, 2 * stable_frames_ - kMaxStableFrames) /
                           static_cast<float>(kMaxStableFrames);
  for (size_t i = 0; i < param->noise_factor.size(); ++i) {
    param->noise_factor[i] =
        EntryOrLast(param->noise_factor_min, i) +
        EntryOrLast(param->noise_factor_delta, i) * steadiness;
  }
}

// Brings the 845's total gain to the scale of kDoublingTriggers: 220 on camera 0 becomes 4. Other
// devices have triggers in total gain itself.
float NoiseModel::TriggerGain() const {
  if (!Has845(device_)) return total_gain_;
  switch (camera_id_) {
    case 0:
      return total_gain_ / 55.0f;
    case 1:
    case 2:
      return total_gain_ / 43.0f;
  }
  LOG(ERROR) << "Unknown camera ID. Use default trigger and gain values.";
  return total_gain_;
}

// The noise model has a gain scale of its own, apart from TriggerGain: here the 845's gain stays
// as it is and the other device's is divided.
float NoiseModel::MapGain() const {
  if (Has845(device_)) return total_gain_;
  if (device_ == kTolva2017Device) return total_gain_ / 50.0f;
  LOG(ERROR) << "Unknown product. Use input total_gain.";
  return total_gain_;
}

bool NoiseModel::DeriveNoiseMap(const common::Plane<uint8_t, 1>& gauss_level_4,
                                float noise_scale) {
  // Padding may make the image larger than the map, such as 128 columns for 120 tiles, but a
  // smaller one would leave tiles without a pixel.
  if (gauss_level_4.width < noise_map_.width ||
      gauss_level_4.height < noise_map_.height) {
    LOG(ERROR) << "The image for the noise map has only " << gauss_level_4.width
               << " x " << gauss_level_4.height << " pixels.";
    return false;
  }
  // Fewer pixels than cells would give LocateShading a cell size of 0.
  if (crop_.sensor_width < kShadingColumns ||
      crop_.sensor_height < kShadingRows) {
    LOG(ERROR) << "No noise map for a sensor of " << crop_.sensor_width << " x "
               << crop_.sensor_height << " pixels.";
    return false;
  }
  const ShadingPosition x =
      LocateShading(crop_.sensor_width, crop_.left, crop_.width,
                    gauss_level_4.width, noise_map_.width, kShadingColumns);
  const ShadingPosition y =
      LocateShading(crop_.sensor_height, crop_.top, crop_.height,
                    gauss_level_4.height, noise_map_.height, kShadingRows);

  // For every level of the image, the linear one that it came from and how much
  // the tone curves amplified noise there.
  std::array<uint8_t, 256> backward_map;
  std::array<float, 256> curve_noise;
  for (int level = 0; level < 256; ++level) {
    float noise = 1.0f;
    // The curves are undone in reverse order: local, gamma, then global. Each multiplies its share
    // into `noise`.
    const float linear =
        gtm_.Undo(gamma_.Undo(ltm_.Undo(level, &noise), &noise), &noise);
    // Adding a half rounds to the nearest level. The limit matters for a global gain below 1: at
    // 0.5, level 200 leads back to 400, which no byte holds.
    backward_map[level] = static_cast<uint8_t>(std::min(linear + 0.5f, 255.0f));
    curve_noise[level] = noise;
  }

  std::array<float, 9> inverse_ccm = InverseCcm(ccm_);
  const int result = llv_pipelines::DeriveNoiseMapHalide(
      common::PlaneBuffer(gauss_level_4), ListBuffer(&backward_map),
      ListBuffer(&inverse_ccm), ListBuffer(&wb_gains_),
      common::PlaneBuffer(lens_shading_), ListBuffer(&ccm_),
      ListBuffer(&curve_noise), noise_scale, x.offset, y.offset, x.scale,
      y.scale, static_cast<float>(noise_param_[0]),
      static_cast<float>(noise_param_[1]), static_cast<float>(noise_param_[2]),
      static_cast<float>(noise_param_[3]), MapGain(), digital_gain_,
      common::PlaneBuffer(noise_map_));
  // Halide reports an error as a nonzero result. A run without one can still leave infinities, for
  // instance from an infinite digital gain, so the values are checked too.
  if (result == 0 && AllFinite(noise_map_)) return true;
  LOG(ERROR) << "Halide calculation of noise map failed.";
  return false;
}

}  // namespace llv
}  // namespace wireless_android_camera
