/*
 * Answers questions about an image whose kind is known only at run time. Each query hands buffer_
 * to a visitor with one overload per kind, so a kind added to the variant does not compile until
 * the visitors handle it. Questions that a kind cannot answer are logged and get -1 or null.
 */
#include "wireless/android/camera/orthane/lib_orthane/image_buffer_ptr.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace orthane {

using common::Plane;
using common::Vector2_32i;

namespace {

struct SizeOf {
  template <int C>
  Vector2_32i operator()(const Plane<uint8_t, C>* plane) const {
    return plane->Size();
  }
  Vector2_32i operator()(const HardwareBuffer* buffer) const {
    return buffer->Size();
  }
  Vector2_32i operator()(const YuvImage* image) const {
    return {image->width, image->height};
  }
  Vector2_32i operator()(std::monostate) const {
    LOG(ERROR) << "Invalid buffer.";
    return {-1, -1};
  }
};

struct StrideOf {
  template <int C>
  int32_t operator()(const Plane<uint8_t, C>* plane) const {
    return plane->stride;
  }
  int32_t operator()(const HardwareBuffer* buffer) const {
    return buffer->Stride();
  }
  int32_t operator()(const YuvImage*) const {
    LOG(ERROR) << "Invalid stride request for YUV image.";
    return -1;
  }
  int32_t operator()(std::monostate) const {
    LOG(ERROR) << "Invalid buffer.";
    return -1;
  }
};

struct DataOf {
  template <int C>
  uint8_t* operator()(Plane<uint8_t, C>* plane) const {
    // The first row of the plane as given, which for a part of a larger plane lies inside the
    // larger one's memory.
    return plane->Row(0);
  }
  uint8_t* operator()(const HardwareBuffer*) const {
    LOG(ERROR) << "Invalid raw pointer request for HardwareBuffer image.";
    return nullptr;
  }
  uint8_t* operator()(const YuvImage* image) const { return image->data; }
  uint8_t* operator()(std::monostate) const {
    LOG(ERROR) << "Invalid buffer.";
    return nullptr;
  }
};

}  // namespace

ImageBufferPtr::BufferType ImageBufferPtr::Type() const {
  // The empty state comes first in the variant but last in BufferType, hence the shift by one: a
  // Plane<uint8_t, 3>* has index 2 and becomes 1, RGB8. Reordering either list breaks the cast.
  return buffer_.index() == 0 ? BufferType::EMPTY
                              : static_cast<BufferType>(buffer_.index() - 1);
}

Vector2_32i ImageBufferPtr::Size() const {
  // The constructor stores no null pointer, so the visitors use theirs without a check.
  return std::visit(SizeOf(), buffer_);
}

int32_t ImageBufferPtr::Stride() const {
  return std::visit(StrideOf(), buffer_);
}

uint8_t* ImageBufferPtr::Data() const { return std::visit(DataOf(), buffer_); }

}  // namespace orthane
}  // namespace wireless_android_camera
