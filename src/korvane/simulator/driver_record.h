#ifndef KORVANE_SIMULATOR_DRIVER_RECORD_H_
#define KORVANE_SIMULATOR_DRIVER_RECORD_H_

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace korvane {

// A record in the memory of whoever calls a driver, read and written at
// offsets:
//
//   const Record record(argument);
//   record.Set(16, Allocate(record.Get<uint64_t>(0)));
//
// Simulated drivers know no structures, so that wrong ones are noticed.
class Record {
 public:
  explicit Record(uintptr_t address)
      : bytes_(reinterpret_cast<uint8_t*>(address)) {}

  Record operator+(size_t offset) const {
    return Record(reinterpret_cast<uintptr_t>(bytes_ + offset));
  }
  template <typename T>
  T Get(size_t offset) const {
    T value;
    std::memcpy(&value, bytes_ + offset, sizeof(value));
    return value;
  }
  int32_t Int(size_t offset) const { return Get<int32_t>(offset); }
  uint8_t Byte(size_t offset) const { return Get<uint8_t>(offset); }
  template <typename T>
  void Set(size_t offset, T value) const {
    std::memcpy(bytes_ + offset, &value, sizeof(value));
  }

 private:
  uint8_t* bytes_;
};

// How much later than on phones, whose addresses have 4 bytes, fields come
// behind an address.
inline constexpr size_t kLater = sizeof(void*) - 4;

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_DRIVER_RECORD_H_
