#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_

#include <cstdint>
#include <cstring>
#include <type_traits>

#include "wireless/android/camera/common/data_series.h"

namespace wireless_android_camera {
namespace quillrun {

// What the host sent for a frame or, if it sent nothing, for the last one
// before it that the series still has; zero if there is none.
template <typename T>
const T& ReadLatest(const common::DataSeries<T>& series, int64_t frame_id) {
  static constexpr T kZero = {};
  const T* const value = series.FindLatest(frame_id);
  return value == nullptr ? kZero : *value;
}

// Lets an earlier frame's value, if there is one, also hold for this frame,
// unless the host sent it another.
template <typename T>
void Repeat(const T* value, int64_t frame_id, common::DataSeries<T>* series) {
  static_assert(std::is_trivially_copyable_v<T>);
  if (value == nullptr || series->Read(frame_id) != nullptr) return;
  T* const element = series->Write(frame_id);
  // The earlier frame may have had the same memory.
  if (element != nullptr) std::memmove(element, value, sizeof(T));
}

// For metadata that hold until the host sends others, such as the size of the
// sensor. Series forget old frames, so a node repeats them for each one.
template <typename T>
void RepeatLatest(int64_t frame_id, common::DataSeries<T>* series) {
  Repeat(series->FindLatest(frame_id), frame_id, series);
}

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_LATEST_METADATA_H_
