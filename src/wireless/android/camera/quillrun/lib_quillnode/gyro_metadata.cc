#include "wireless/android/camera/quillrun/lib_quillnode/gyro_metadata.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/log.h"
#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

namespace wireless_android_camera {
namespace quillrun {

bool GyroMetadata::CompletesSamples(uint32_t tag_id, uint32_t begin,
                                    int64_t frame_id) {
  constexpr uint32_t kTimes = TagId("gyro_timestamp");
  constexpr uint32_t kTags[] = {TagId("gyro_azimuth"), TagId("gyro_pitch"),
                                TagId("gyro_roll"), kTimes};
  const auto* const tag = std::find(std::begin(kTags), std::end(kTags), tag_id);
  if (tag == std::end(kTags) || (begin > 0 && tag_id != kTimes)) return false;
  if (gyro_azimuth.Read(frame_id) == nullptr ||
      gyro_pitch.Read(frame_id) == nullptr ||
      gyro_roll.Read(frame_id) == nullptr ||
      gyro_timestamp.Read(frame_id) == nullptr) {
    return false;
  }
  if (begin > 0 || gyro_sample_count.Read(frame_id) == nullptr) return true;
  // They come again, of another frame with the same number: new times do not
  // belong to turns from before.
  if (std::exchange(retold_frame_id_, frame_id) != frame_id) retold_.reset();
  retold_.set(tag - kTags);
  constexpr size_t kTimesBit = std::size(kTags) - 1;
  if (!retold_.test(kTimesBit)) return true;
  if (!retold_.all()) return false;
  retold_.reset();
  return true;
}

std::vector<eis::GyroSample> GyroMetadata::TakeSamples(uint64_t begin,
                                                       uint64_t end,
                                                       int64_t frame_id,
                                                       uint32_t camera) {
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
  return margin != nullptr && *margin >= 0 && *margin < 0.5f ? *margin
                                                             : default_margin;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
