/*
 * Stateless helpers for crop factors, frame ids and frame layout. ReportUnbound and HasEvenSize
 * let the caller's OncePerVideo decide whether to log, so the caller must keep one such object per
 * condition from frame to frame. InvalidateFrame and FlushFrame share one test of the memory
 * layout and so treat the same blocks. SetFrameSideInfo copies a bound frame's layout into its
 * series, key by key.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

#include <algorithm>

#include "base/log.h"
#include "wireless/android/camera/common/lib_aion/aion.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Whether the colours do not follow the luma, so may lie in another block.
bool HasColoursApart(const common::QuillFrame& frame) {
  // Rows count with their padding: stride 128, height 48 and scanline 50 make 6400 bytes. The
  // product is taken in 64 bits so that it cannot overflow.
  const uint64_t luma_size =
      uint64_t{frame.stride[0]} * std::max(frame.height[0], frame.scanline[0]);
  return reinterpret_cast<uintptr_t>(frame.base_ptr[1]) -
             reinterpret_cast<uintptr_t>(frame.base_ptr[0]) !=
         luma_size;
}

}  // namespace

float CropScaleFactor(uint32_t first_mode, uint32_t second_mode,
                      float cropping_ratio, bool enabled) {
  if (!enabled || first_mode == second_mode) return 1;
  const float cropped_width = 1 - 2 * cropping_ratio;
  if (first_mode != 0) return cropped_width;
  // Mode 0 against a cropped one: a ratio of 0.1 gives 1 / 0.8 = 1.25. At 0.5 the width would be
  // zero, and negative beyond.
  if (cropping_ratio < 0.5f) return 1 / cropped_width;
  LOG(ERROR) << "Cropping ratio for each side should be less than 0.5.";
  return 1;
}

int64_t LensFrameId(int64_t frame_id, int32_t lens_delay) {
  int64_t id;
  // A negative delay can push the id past the largest int64_t, where a plain subtraction would be
  // undefined.
  if (__builtin_sub_overflow(frame_id, lens_delay, &id)) return 0;
  return std::max<int64_t>(id, 0);
}

void ReportUnbound(const FrameSeries& port, int64_t frame_id,
                   OncePerVideo* is_unbound) {
  // Check runs for bound frames too, since it compares each id with the one before to notice a new
  // video.
  if (is_unbound->Check(frame_id, port.Read(frame_id) == nullptr)) {
    LOG(WARNING) << "Frame " << frame_id
                 << " gives no result: it is not bound, or no longer. Bind "
                    "each frame after the last one is processed.";
  }
}

bool HasEvenSize(const common::QuillFrame& frame, int64_t frame_id,
                 OncePerVideo* is_odd) {
  const bool odd = frame.width[0] % 2 != 0 || frame.height[0] % 2 != 0;
  if (is_odd->Check(frame_id, odd)) {
    LOG(ERROR) << "Frame " << frame_id << " has " << frame.width[0] << " x "
               << frame.height[0]
               << " pixels. It gives no result: width and height must be even.";
  }
  return !odd;
}

void InvalidateFrame(const common::QuillFrame& frame) {
  aion::Invalidate(frame.base_ptr[0]);
  if (HasColoursApart(frame)) aion::Invalidate(frame.base_ptr[1]);
}

void FlushFrame(const common::QuillFrame& frame) {
  aion::Flush(frame.base_ptr[0]);
  if (HasColoursApart(frame)) aion::Flush(frame.base_ptr[1]);
}

void SetFrameSideInfo(FrameSeries* series, int64_t frame_id) {
  const common::QuillFrame* const frame = series->Read(frame_id);
  if (frame == nullptr) return;
  series->SetSideInfo("num_planes", frame->num_planes);
  series->SetSideInfo("hal_format", frame->hal_format);
  // A count of 0 still describes one plane, and a count too large stops at kMaxFramePlanes.
  const uint32_t num_planes =
      std::clamp(frame->num_planes, 1u, common::kMaxFramePlanes);
  for (uint32_t i = 0; i < num_planes; ++i) {
    series->SetSideInfo(common::PlaneKey("width", i), frame->width[i]);
    series->SetSideInfo(common::PlaneKey("height", i), frame->height[i]);
    series->SetSideInfo(common::PlaneKey("stride", i), frame->stride[i]);
    series->SetSideInfo(common::PlaneKey("scanline", i), frame->scanline[i]);
  }
}

}  // namespace quillrun
}  // namespace wireless_android_camera
