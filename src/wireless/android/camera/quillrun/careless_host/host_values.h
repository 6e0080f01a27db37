#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_HOST_VALUES_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_HOST_VALUES_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace wireless_android_camera {
namespace quillrun {

// The host's memory for values that it sends or receives: as much as the type
// code and the count of the call need, and not a byte more. All are 0 at first.
class HostValues {
 public:
  HostValues(int32_t type_code, uint32_t count);

  // As many as there are, or as there is room for.
  void Write(const std::vector<double>& values) const;
  // One of them, if there is room: a number, or the low bits of another one.
  // Strings keep their pointers.
  void Set(uint32_t index, double value) const;
  void SetBits(uint32_t index, uint64_t bits) const;

  void* data() const { return data_; }
  // The first few, for people.
  std::string Print() const;

 private:
  const int32_t type_code_;
  const uint32_t count_;
  std::unique_ptr<uint8_t[]> owned_;
  uint8_t* data_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_HOST_VALUES_H_
