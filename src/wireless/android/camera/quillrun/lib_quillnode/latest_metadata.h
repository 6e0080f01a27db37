#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "wireless/android/camera/common/data_series.h"

namespace wireless_android_camera {
namespace quillrun {

// What the host sent for a frame or, if it sent nothing, for the last one
// before it that the series still has; null if there is none.
template <typename T>
const T* FindLatest(const common::DataSeries<T>& series, int64_t frame_id) {
  common::DataInterface* const ring = series.GetDataInterface();
  const int64_t first_id = ring->get_base_id(ring);
  const int64_t last_id = first_id + ring->get_size(ring) - 1;
  for (int64_t id = std::min(frame_id, last_id); id >= first_id; --id) {
    if (const T* const value = series.Read(id)) return value;
  }
  return nullptr;
}

// The same, else zero.
template <typename T>
const T& ReadLatest(const common::DataSeries<T>& series, int64_t frame_id) {
  static constexpr T kZero = {};
  const T* const value = FindLatest(series, frame_id);
  return value == nullptr ? kZero : *value;
}

// Metadata that hold until the host sends others, such as the size of the
// sensor. Series forget old frames, so a node repeats these for each frame:
//
//   latest.CarryOver(frame_id, &metadata.active_sensor_array_size);
//
// Wherever the host goes on to count, they still hold there.
class LatestMetadata {
 public:
  // Repeats for a frame what the host sent last, unless it sent something new.
  template <typename T>
  void CarryOver(int64_t frame_id, common::DataSeries<T>* series) {
    Note(frame_id, *series);
    const std::vector<uint8_t>& bytes = values_[series];
    if (bytes.empty() || series->Read(frame_id) != nullptr) return;
    T* const element = series->Write(frame_id);
    if (element != nullptr) std::memcpy(element, bytes.data(), sizeof(T));
  }

  // Only remembers it for later frames.
  template <typename T>
  void Note(int64_t frame_id, const common::DataSeries<T>& series) {
    static_assert(std::is_trivially_copyable_v<T>);
    const T* const latest = FindLatest(series, frame_id);
    if (latest == nullptr) return;
    std::vector<uint8_t>& bytes = values_[&series];
    bytes.resize(sizeof(T));
    std::memcpy(bytes.data(), latest, sizeof(T));
  }

 private:
  std::unordered_map<const common::DataSeriesBase*, std::vector<uint8_t>>
      values_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_
