#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_METADATA_H_

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "wireless/android/camera/common/data_series.h"
#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

namespace wireless_android_camera {
namespace quillrun {

// What the host tells the low-light node about each frame, under the names of
// its tags. Values that the host did not send are absent, so use Read.
struct LlvMetadata {
  template <typename T>
  using Series = common::DataSeries<T>;

  static constexpr uint32_t kNumFrames = FrameIds::kNumKept;

  Series<uint32_t> camera_id{kNumFrames};
  // How much noise the sensor adds, see llv::NoiseModel.
  Series<double[4]> noise_param{kNumFrames};
  Series<int32_t[2]> active_sensor_array_size{kNumFrames};
  Series<int32_t[4]> sensor_crop_info{kNumFrames};  // (x, y, width, height).
  Series<float> lux_index{kNumFrames};
  Series<uint32_t> exposure_time{kNumFrames};  // In nanoseconds.
  Series<float> total_gain{kNumFrames};
  Series<float> digital_gain{kNumFrames};

  // What the image signal processor did, if it did it.
  Series<float[3]> white_balance_gains{kNumFrames};
  Series<float[9]> color_correction_matrix{kNumFrames};
  Series<unsigned long long[64]> gtm_lut_845{kNumFrames};
  Series<int32_t[256]> gamma_lut_845{kNumFrames};
  Series<float[884]> lens_shading_map{kNumFrames};
  Series<uint32_t[64]> ltm_curve_lut_845{kNumFrames};
  Series<uint32_t[64]> ltm_scale_lut_845{kNumFrames};

  // In nanoseconds.
  Series<long long> sof_hal_timestamp{kNumFrames};  // Start of frame.
  Series<long long> sensor_frame_duration{kNumFrames};
  Series<uint32_t> noise_reduction_mode{kNumFrames};

  // The stabiliser's results.
  Series<float> eis_crop_margin{kNumFrames};
  Series<std::vector<float>> eis_compensation_transform{kNumFrames};

  // Light and camera stay as they were until the host sends others. What was
  // done to the picture only does so if the host says nothing at all about the
  // frame: else, what it leaves out was not done.
  void KeepForFrame(int64_t frame_id);

 private:
  // None if series no longer have one.
  std::optional<int64_t> LastDescribedFrame(int64_t frame_id) const;
};

// A frame's metadata as text for analysis tools: a line for each value, a blank
// one at the end.
std::string MetadataRecord(const LlvMetadata& metadata, int64_t frame_id);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_LLV_NODE_LLV_METADATA_H_
