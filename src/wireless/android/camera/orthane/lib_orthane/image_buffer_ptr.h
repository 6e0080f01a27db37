#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_IMAGE_BUFFER_PTR_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_IMAGE_BUFFER_PTR_H_

#include <cstdint>
#include <variant>

#include "base/check.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace orthane {

// An image in memory of the device, which only its owner can open.
class HardwareBuffer {
 public:
  virtual ~HardwareBuffer() = default;
  virtual common::Vector2_32i Size() const = 0;
  virtual int32_t Stride() const = 0;  // In pixels.
};

struct YuvImage {
  uint8_t* data = nullptr;
  int32_t width = 0;
  int32_t height = 0;
};

// Points to an image of one of several kinds, or to none:
//
//   common::Plane<uint8_t, 3> frame(640, 480);
//   const ImageBufferPtr image(&frame);
//   if (image.Type() == ImageBufferPtr::BufferType::RGB8) {
//     Read(image.Get<common::Plane<uint8_t, 3>>());
//   }
class ImageBufferPtr {
 public:
  enum class BufferType {
    PLANE = 0,
    RGB8 = 1,
    RGBA8 = 2,
    HARDWARE_BUFFER = 3,
    YUV = 4,
    EMPTY = 5,
  };

  ImageBufferPtr() = default;
  template <typename Buffer>
  explicit ImageBufferPtr(Buffer* buffer) {
    if (buffer != nullptr) buffer_ = buffer;
  }

  BufferType Type() const;

  // The buffer itself. Fatal if there is none or one of another kind.
  template <typename Buffer>
  Buffer* Get() const {
    Buffer* const* const rval = std::get_if<Buffer*>(&buffer_);
    CHECK(rval != nullptr) << "Invalid access.";
    return *rval;
  }

  // What a kind of buffer does not have is reported, and answered with -1 or
  // null.
  common::Vector2_32i Size() const;
  int32_t Stride() const;  // In pixels.
  uint8_t* Data() const;

 private:
  // In the order of BufferType, but for the empty one.
  std::variant<std::monostate, common::Plane<uint8_t, 1>*,
               common::Plane<uint8_t, 3>*, common::Plane<uint8_t, 4>*,
               HardwareBuffer*, YuvImage*>
      buffer_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_IMAGE_BUFFER_PTR_H_
