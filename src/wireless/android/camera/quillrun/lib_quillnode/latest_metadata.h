#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "wireless/android/camera/common/data_series.h"

// Metadata that hold until the host sends others, such as the size of the
// sensor. Series forget old frames, so a node repeats these for each frame:
//
//   CarryOver(frame_id, &metadata.active_sensor_array_size);
namespace wireless_android_camera {
namespace quillrun {

// What the host sent for a frame or, if it sent nothing, for the last one
// before it; null if there is none.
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

// Repeats for a frame what the host sent for an earlier one, unless it sent
// something new.
template <typename T>
void CarryOver(int64_t frame_id, common::DataSeries<T>* series) {
  if (series->Read(frame_id) != nullptr) return;
  common::DataInterface* const ring = series->GetDataInterface();
  // A stray id must not take the series away from the others.
  if (frame_id - ring->get_base_id(ring) >= 2 * int64_t{ring->get_size(ring)}) {
    return;
  }
  const T* const latest = FindLatest(*series, frame_id);
  if (latest == nullptr) return;
  // The ring may need its place.
  T value;
  std::memcpy(&value, latest, sizeof(T));
  T* const element = series->Write(frame_id);
  if (element != nullptr) std::memcpy(element, &value, sizeof(T));
}

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_
