#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GYRO_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GYRO_METADATA_H_

#include <bitset>
#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/data_series.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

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

  // Whether nothing is missing any more of the samples that a tag brought some
  // of, from the one at `begin` on. The host may send a frame's samples in
  // pieces, each with its times at the end.
  bool CompletesSamples(uint32_t tag_id, uint32_t begin, int64_t frame_id);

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

 private:
  OncePerVideo has_too_many_;
  // Which tags brought their part again, of the frame for which one did last.
  int64_t retold_frame_id_ = -1;
  std::bitset<4> retold_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GYRO_METADATA_H_
