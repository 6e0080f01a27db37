#ifndef WIRELESS_ANDROID_CAMERA_COMMON_FRAME_420_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_FRAME_420_H_

#include <cstdint>
#include <optional>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/quill_frame.h"

namespace wireless_android_camera {
namespace common {

// A YUV 4:2:0 frame with interleaved chroma. Made by the functions below, it
// looks into the caller's memory and must not outlive it:
//
//   const std::optional<Frame420> frame = Frame420::FromQuillFrame(record);
//   if (!frame) return false;  // The log says why.
//   frame->y.CopyTo(&luma);
struct Frame420 {
  // A view of two planes, or nothing, with the reason in the log, unless they
  // can hold a frame of this size. `stride_uv` counts pairs.
  static std::optional<Frame420> FromPlanes(uint8_t* base_ptr_y,
                                            uint8_t* base_ptr_uv, int32_t width,
                                            int32_t height, int32_t stride_y,
                                            int32_t stride_uv);
  // The same for a record's planes 0 and 1.
  static std::optional<Frame420> FromQuillFrame(const QuillFrame& frame);

  // Copies the pixels, unless both frames look into the same memory. False,
  // with the reason in the log, for a frame of another size.
  bool CopyTo(Frame420* other) const;

  Plane<uint8_t, 1> y;
  Plane<uint8_t, 2> uv;  // Half as wide and high.
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_FRAME_420_H_
