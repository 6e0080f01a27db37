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
    Remember(*series, FindLatest(*series, frame_id));
    Repeat(frame_id, series);
  }

  // For metadata that also end when the host leaves them out: remembers what it
  // sent for a frame, be it nothing.
  template <typename T>
  void Note(int64_t frame_id, const common::DataSeries<T>& series) {
    values_.erase(&series);
    Remember(series, series.Read(frame_id));
  }
  // Repeats for a frame what is remembered, unless the host sent something.
  template <typename T>
  void Repeat(int64_t frame_id, common::DataSeries<T>* series) {
    const auto found = values_.find(series);
    if (found == values_.end() || series->Read(frame_id) != nullptr) return;
    T* const element = series->Write(frame_id);
    if (element != nullptr) {
      std::memcpy(element, found->second.data(), sizeof(T));
    }
  }

 private:
  template <typename T>
  void Remember(const common::DataSeries<T>& series, const T* value) {
    static_assert(std::is_trivially_copyable_v<T>);
    if (value == nullptr) return;
    std::vector<uint8_t>& bytes = values_[&series];
    bytes.resize(sizeof(T));
    std::memcpy(bytes.data(), value, sizeof(T));
  }

  std::unordered_map<const common::DataSeriesBase*, std::vector<uint8_t>>
      values_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_
