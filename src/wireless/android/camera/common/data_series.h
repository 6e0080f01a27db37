#ifndef WIRELESS_ANDROID_CAMERA_COMMON_DATA_SERIES_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_DATA_SERIES_H_

#include <cstdint>
#include <deque>
#include <memory>

#include "base/log.h"
#include "wireless/android/camera/common/android_types_utility.h"
#include "wireless/android/camera/common/data_series_base.h"
#include "wireless/android/camera/common/memory_wrapper.h"
#include "wireless/android/camera/common/quill_frame.h"

namespace wireless_android_camera {
namespace common {

// A ring of elements, one for each frame id of a moving window: the channel
// through which one kind of value passes between the camera host and a node.
//
//   DataSeries<float> lux_index(3);  // Keeps the newest three ids.
//   lux_index.WriteData(&host_value, kInt32Code, 1, 0, frame_id);
//   if (const float* lux = lux_index.Read(frame_id)) AdaptTo(*lux);
//
// The series owns its elements and hands them from old ids to new ones with
// their values in place; only strings and pointers are cleared, since their
// targets may be gone. An element stays allocated as long as the series. A
// frame gets its pixels when it is first used, as the side values describe it.
//
// Any thread may call anything except `connect` and the stream id. The values
// themselves are not guarded: finish with an id before releasing it, and keep
// readers away from a list while it is written.
//
// T is one of the types at the end of data_series.cc. Elements of 64 bits are
// declared as long long there.
template <typename T>
class DataSeries final : public DataSeriesBase {
 public:
  // A ring that grows.
  DataSeries();
  // A ring of `size` ids, which starts at id 0.
  explicit DataSeries(uint32_t size);

  // The element of an id, or null.
  const T* Read(int64_t id) const {
    DataInterface* const interface = GetDataInterface();
    return static_cast<const T*>(interface->read(interface, id));
  }
  // The same, but gives the id an element first.
  T* Write(int64_t id) {
    DataInterface* const interface = GetDataInterface();
    return static_cast<T*>(interface->write(interface, id));
  }
  // Like Read, but if the id holds no element, gives the last one before it.
  const T* FindLatest(int64_t id) const {
    return static_cast<const T*>(FindLatestElement(id));
  }

  // Like Write and Read, for callers that go on in any case: instead of null
  // they get a spare element, with whatever was last written into it.
  T& operator[](int64_t id) {
    if (T* const element = Write(id)) return *element;
    LOG(ERROR) << "DataSeries write operation failed at pos = " << id
               << ". Returning dummy data.";
    return dummy_;
  }
  const T& operator[](int64_t id) const {
    if (const T* const element = Read(id)) return *element;
    LOG(ERROR) << "DataSeries read operation failed at pos = " << id
               << ". Returning dummy data.";
    return dummy_;
  }

  int32_t GetTypeCode() const override;
  uint32_t GetCount(int64_t id) const override;
  bool HasVariableCount() const override;
  bool WriteData(const void* source, int32_t source_type, uint32_t count,
                 uint32_t offset, int64_t id) override;
  bool ReadData(void* destination, int32_t destination_type, uint32_t count,
                uint32_t offset, int64_t id) const override;

 private:
  std::unique_ptr<DynamicMemoryWrapper> MakeElements(
      uint32_t count, std::deque<void*>* pool) override;
  std::unique_ptr<DynamicMemoryWrapper> PrepareElement(void* element) override;

  T dummy_ = {};
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_DATA_SERIES_H_
