#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GYRO_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GYRO_METADATA_H_

#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/data_series.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"
#include "wireless/android/camera/quillrun/lib_quillnode/sample_parts.h"

namespace wireless_android_camera {
namespace quillrun {

// What the host exchanges with every node that stabilises its video, under the
// names of the tags. A node's own metadata builds on it.
struct GyroMetadata {
  template <typename T>
  using Series = common::DataSeries<T>;

  static constexpr uint32_t kNumFrames = FrameIds::kNumKept;
  // How many samples the host may send with a frame.
  static constexpr uint32_t kMaxSamples = 20;

  // A frame's samples from `begin` to `end`, about the axes of its camera.
  // Notes how many there are by now; more than there is room for are lost,
  // which the log says once per video.
  std::vector<eis::GyroSample> TakeSamples(uint64_t begin, uint64_t end,
                                           int64_t frame_id, uint32_t camera);

  // What stabilisation may cut off on each side, relative to the frame's size.
  // The host may write what it should only read: the default stands in for
  // margins that leave nothing.
  float CropMargin(float default_margin) const;

  Series<float> eis_crop_margin{kNumFrames};  // Frame 0 has that of all.
  Series<uint32_t> camera_id{kNumFrames};
  Series<float[kMaxSamples]> gyro_azimuth{kNumFrames};
  Series<float[kMaxSamples]> gyro_pitch{kNumFrames};
  Series<float[kMaxSamples]> gyro_roll{kNumFrames};
  Series<long long[kMaxSamples]> gyro_timestamp{kNumFrames};
  Series<long long[kMaxSamples]> gyro_arrival_timestamp{kNumFrames};
  Series<uint32_t> gyro_sample_count{kNumFrames};  // Noted by the node.
  SampleParts gyro_parts{{{TagId("gyro_azimuth"), &gyro_azimuth},
                          {TagId("gyro_pitch"), &gyro_pitch},
                          {TagId("gyro_roll"), &gyro_roll},
                          {TagId("gyro_timestamp"), &gyro_timestamp}},
                         &gyro_sample_count};

 private:
  OncePerVideo has_too_many_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GYRO_METADATA_H_
