/*
 * Checks a caller's luma and chroma pointers and sizes, and wraps them in a view without copying
 * pixels. A host's record first has its chroma rows and stride checked, then passes through the
 * same list of conditions as plain pointers. Frames of equal size can then be copied plane by
 * plane.
 */
#include "wireless/android/camera/common/frame_420.h"

#include <algorithm>

#include "base/log.h"

namespace wireless_android_camera {
namespace common {

std::optional<Frame420> Frame420::FromPlanes(uint8_t* base_ptr_y,
                                             uint8_t* base_ptr_uv,
                                             int32_t width, int32_t height,
                                             int32_t stride_y,
                                             int32_t stride_uv) {
  const struct {
    bool holds;
    const char* text;
  } conditions[] = {{width % 2 == 0, "width % 2 == 0"},
                    {height % 2 == 0, "height % 2 == 0"},
                    {width >= 2, "width >= 2"},
                    {height >= 1, "height >= 1"},
                    {stride_y >= width, "stride_y >= width"},
                    {stride_uv >= width / 2, "stride_uv >= width / 2"},
                    {base_ptr_y != nullptr, "base_ptr_y != nullptr"},
                    {base_ptr_uv != nullptr, "base_ptr_uv != nullptr"}};
  // The order of the list decides which reason is logged, since the loop stops at the first
  // failure: a width of 0 is even, so it is reported as not width >= 2.
  for (const auto& condition : conditions) {
    if (!condition.holds) {
      LOG(ERROR) << "No 4:2:0 frame, because not " << condition.text << ".";
      return std::nullopt;
    }
  }
  return Frame420{{base_ptr_y, width, height, stride_y},
                  {base_ptr_uv, width / 2, height / 2, stride_uv}};
}

std::optional<Frame420> Frame420::FromQuillFrame(const QuillFrame& frame) {
  // Some hosts describe only the luma.
  const uint32_t chroma_rows = std::max(frame.height[1], frame.scanline[1]);
  // Zero means that the record says nothing of chroma rows, and passes. Otherwise 1080 rows of
  // luma need at least 540 of chroma.
  if (chroma_rows != 0 && chroma_rows < frame.height[0] / 2) {
    LOG(ERROR) << "No 4:2:0 frame, because " << frame.height[0]
               << " rows come with " << chroma_rows << " of chroma.";
    return std::nullopt;
  }
  // FromPlanes takes pairs, so 2048 bytes become 1024 below. Halving 9 would give 4, and row 1
  // would begin at byte 8 instead of 9, with the two chroma values swapped.
  if (frame.stride[1] % 2 != 0) {
    LOG(ERROR) << "No 4:2:0 frame, because rows of chroma pairs begin "
               << frame.stride[1] << " bytes apart.";
    return std::nullopt;
  }
  return FromPlanes(frame.base_ptr[0], frame.base_ptr[1], frame.width[0],
                    frame.height[0], frame.stride[0], frame.stride[1] / 2);
}

bool Frame420::CopyTo(Frame420* other) const {
  if (y.Size() != other->y.Size() || uv.Size() != other->uv.Size()) {
    LOG(ERROR) << "Cannot copy a frame of " << y.Size() << " pixels to one of "
               << other->y.Size() << ".";
    return false;
  }
  // Each plane is skipped on its own when its memory is shared. If the luma cannot be copied, the
  // chroma is left alone.
  return (y.data == other->y.data || y.CopyTo(&other->y)) &&
         (uv.data == other->uv.data || uv.CopyTo(&other->uv));
}

}  // namespace common
}  // namespace wireless_android_camera
