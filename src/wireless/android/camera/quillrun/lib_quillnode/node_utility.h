#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_UTILITY_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_UTILITY_H_

#include <cstdint>

#include "wireless/android/camera/quillrun/lib_quillnode/node.h"
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

// What several node types share.
namespace wireless_android_camera {
namespace quillrun {

// The width of the view in one stabilisation mode, relative to that in another.
// Mode 0 shows the whole frame, all others lose `cropping_ratio` of it on each
// side. Always 1 unless enabled.
float CropScaleFactor(uint32_t first_mode, uint32_t second_mode,
                      float cropping_ratio, bool enabled);

// What the host sent for a frame, or zero if it sent nothing.
template <typename T>
const T& ReadOrZero(const common::DataSeries<T>& series, int64_t frame_id) {
  static constexpr T kZero = {};
  const T* const value = series.Read(frame_id);
  return value == nullptr ? kZero : *value;
}

// The frame whose lens position comes with this one, if positions come
// `lens_delay` frames late; 0 if that was before the first one. The host may
// send any numbers.
int64_t LensFrameId(int64_t frame_id, int32_t lens_delay);

// Says once per video that the host has bound no such frame, or a later one
// before this one was processed.
void ReportUnbound(const FrameSeries& port, int64_t frame_id,
                   OncePerVideo* is_unbound);

// Whether the colours of a 4:2:0 frame can cover it. Says once per video if
// not.
bool HasEvenSize(const common::QuillFrame& frame, int64_t frame_id,
                 OncePerVideo* is_odd);

// Before the CPU reads what other hardware wrote into a 4:2:0 frame, and after
// it wrote what others will read.
void InvalidateFrame(const common::QuillFrame& frame);
void FlushFrame(const common::QuillFrame& frame);

// Lets the series describe the frames that it allocates itself like the one
// that the host has bound to this id.
void SetFrameSideInfo(FrameSeries* series, int64_t frame_id);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_NODE_UTILITY_H_
