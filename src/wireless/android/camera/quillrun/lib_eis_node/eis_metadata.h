#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_METADATA_H_

#include <cstdint>
#include <optional>
#include <vector>

#include "wireless/android/camera/common/data_series.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/quillrun/lib_quillnode/gyro_metadata.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/sample_parts.h"

namespace wireless_android_camera {
namespace quillrun {

// What the host tells the EIS node about each frame, and what it gets back,
// under the names of its tags. Times are in nanoseconds, rectangles (x, y,
// width, height) in pixels of the sensor's active array.
struct EisMetadata : GyroMetadata {
  // Results.
  Series<std::vector<float>> realtime_grid_transform{kNumFrames};
  Series<std::vector<float>> eis_compensation_transform{kNumFrames};

  // Start of exposure, on the clocks of the gyro and of the lens.
  Series<long long> soe_aligned_timestamp{kNumFrames};
  Series<long long> soe_hal_timestamp{kNumFrames};
  Series<long long> rolling_shutter_skew{kNumFrames};  // Of the whole array.
  Series<uint32_t> exposure_time{kNumFrames};
  Series<float> sensor_width_mm{kNumFrames};
  Series<float> focal_length_mm{kNumFrames};
  Series<int32_t[4]> sensor_crop_info{kNumFrames};
  Series<int32_t[2]> active_sensor_array_size{kNumFrames};
  Series<uint32_t[2]> sensor_binning_factor{kNumFrames};
  Series<int32_t> lens_vcm_position{kNumFrames};

  Series<uint32_t> video_stabilization_mode{kNumFrames};
  Series<uint8_t> video_stream_on{kNumFrames};
  Series<long long> time_budget_in_ms{kNumFrames};

  Series<float[kMaxSamples]> ois_x_readout{kNumFrames};
  Series<float[kMaxSamples]> ois_y_readout{kNumFrames};
  Series<long long[kMaxSamples]> ois_timestamp{kNumFrames};
  Series<uint32_t> ois_sample_count{kNumFrames};  // Noted by the node.
  SampleParts lens_parts{{{TagId("ois_x_readout"), &ois_x_readout},
                          {TagId("ois_y_readout"), &ois_y_readout},
                          {TagId("ois_timestamp"), &ois_timestamp}},
                         &ois_sample_count};

  // Repeats for this frame what the host sent for an earlier one and that still
  // holds.
  void KeepForFrame(int64_t frame_id);
};

// When the rows of a frame were exposed, in the middle of their exposure, and
// how wide the camera saw. `lens_delay` says how many frames late the lens
// reports its position. None, and an error in the log, if the host's data does
// not tell.
std::optional<eis::FrameMetadata> GetFrameMetadata(const EisMetadata& metadata,
                                                   int64_t frame_id,
                                                   int32_t lens_delay);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_EIS_NODE_EIS_METADATA_H_
