/*
 * Gathers a frame's gyro samples from the separate series that the host fills, and reads the crop
 * margin that it asks for. TakeSamples can be called several times for a frame as samples arrive,
 * with `begin` at the count already taken.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/gyro_metadata.h"

#include <algorithm>

#include "base/log.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {

std::vector<eis::GyroSample> GyroMetadata::TakeSamples(uint64_t begin,
                                                       uint64_t end,
                                                       int64_t frame_id,
                                                       uint32_t camera) {
  // Checked for each frame, with or without excess, before `end` is cut down, so that the log
  // gives the host's own number.
  if (has_too_many_.Check(frame_id, end > kMaxSamples)) {
    LOG(WARNING) << "Frame " << frame_id << " comes with " << end
                 << " gyro samples. Only the first " << kMaxSamples
                 << " are used.";
  }
  const auto& azimuth = ReadOrZero(gyro_azimuth, frame_id);
  const auto& pitch = ReadOrZero(gyro_pitch, frame_id);
  const auto& roll = ReadOrZero(gyro_roll, frame_id);
  const auto& timestamp = ReadOrZero(gyro_timestamp, frame_id);
  end = std::min<uint64_t>(end, kMaxSamples);
  std::vector<eis::GyroSample> samples;
  // Takes nothing if `begin` is not below `end`, but the count is still noted.
  for (uint64_t i = begin; i < end; ++i) {
    eis::GyroSample sample = {azimuth[i], pitch[i], roll[i], timestamp[i], {}};
    eis::MapGyroAxes(&sample, camera);
    samples.push_back(sample);
  }
  gyro_sample_count[frame_id] = end;
  return samples;
}

float GyroMetadata::CropMargin(float default_margin) const {
  const float* const margin = eis_crop_margin.Read(0);
  // A margin of 0.5 on each side would leave no picture. NaN fails both comparisons and gives the
  // default as well.
  return margin != nullptr && *margin >= 0 && *margin < 0.5f ? *margin
                                                             : default_margin;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
