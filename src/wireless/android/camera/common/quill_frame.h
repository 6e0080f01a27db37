#ifndef WIRELESS_ANDROID_CAMERA_COMMON_QUILL_FRAME_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_QUILL_FRAME_H_

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "wireless/android/camera/common/memory_wrapper.h"

namespace wireless_android_camera {
namespace common {

constexpr uint32_t kMaxFramePlanes = 4;

// One camera frame: how its planes lie in memory. The host exchanges this
// record with the library, so its layout is fixed; Pointer is an address on the
// machine that both run on.
template <typename Pointer>
struct QuillFrameRecord {
  uint8_t initialized = 0;  // 1 for a frame that a series described itself.
  uint32_t hal_format = 0;
  uint32_t texture_id = 0;  // GL texture of the whole block, or 0.
  Pointer buffer = {};      // The block that a series allocated, or null.
  uint32_t num_planes = 0;
  uint32_t width[kMaxFramePlanes] = {};     // In pixels.
  uint32_t height[kMaxFramePlanes] = {};    // In rows.
  uint32_t stride[kMaxFramePlanes] = {};    // In bytes.
  uint32_t scanline[kMaxFramePlanes] = {};  // In rows, at least the height.
  Pointer base_ptr[kMaxFramePlanes] = {};
};
using QuillFrame = QuillFrameRecord<uint8_t*>;

// Names the side value of a frame series that holds a field of a plane:
// "width", "height", "stride" or "scanline" for plane 0, "width[1]" and so on
// for others.
std::string PlaneKey(const char* field, uint32_t plane);

// Describes a frame by the side values "num_planes", "hal_format" and those of
// its planes, and lays the planes out in one new block, which it returns. A
// frame without a size gets no block. A description that no frame can have is
// logged and leaves the frame as it is.
std::unique_ptr<DynamicMemoryWrapper> AllocateFrame(
    const std::function<uint32_t(const std::string& key)>& side_value,
    QuillFrame* frame);

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_QUILL_FRAME_H_
