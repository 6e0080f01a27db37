/*
 * Turns the side values of a frame series into a frame record and one block of memory for its
 * planes. The description is built and checked in a local record first, then copied to the
 * caller's frame; only after that is memory allocated, mapped to a texture and divided among the
 * planes in order.
 */
#include "wireless/android/camera/common/quill_frame.h"

#include <algorithm>
#include <cstddef>

#include "base/log.h"
#include "wireless/android/camera/common/lib_aion/aion.h"

namespace wireless_android_camera {
namespace common {
namespace {

using FrameOn32Bits = QuillFrameRecord<uint32_t>;
// With 4-byte pointers, three bytes of padding follow the first field, so buffer starts at 12. The
// four arrays of 16 bytes from 20 on end at 84, and four pointers make 100.
static_assert(sizeof(FrameOn32Bits) == 100);
static_assert(offsetof(FrameOn32Bits, buffer) == 12);
static_assert(offsetof(FrameOn32Bits, width) == 20);
static_assert(offsetof(FrameOn32Bits, base_ptr) == 84);
// Compares the real record only where pointers have 4 bytes; elsewhere it is larger and the first
// condition holds.
static_assert(sizeof(void*) != 4 ||
              sizeof(QuillFrame) == sizeof(FrameOn32Bits));

// Bytes. No camera needs more, and the host may describe anything.
constexpr uint64_t kMaxFrameSize = 1 << 29;

using SideValueReader = std::function<uint32_t(const std::string& key)>;

void DescribePlane(const SideValueReader& side_value, uint32_t plane,
                   QuillFrame* frame) {
  const auto read = [&](const char* field) {
    return side_value(PlaneKey(field, plane));
  };
  const auto read_at_least = [&](const char* field, const char* minimum_field,
                                 uint32_t minimum) {
    const uint32_t value = read(field);
    if (value >= minimum) return value;
    LOG(INFO) << PlaneKey(field, plane) << " is not properly set. use "
              << PlaneKey(minimum_field, plane) << " as default.";
    return minimum;
  };
  // Width and height must be read first, because they are the minimums for stride and scanline
  // below.
  frame->width[plane] = read("width");
  frame->height[plane] = read("height");
  frame->stride[plane] = read_at_least("stride", "width", frame->width[plane]);
  frame->scanline[plane] =
      read_at_least("scanline", "height", frame->height[plane]);
}

uint64_t PlaneSize(const QuillFrame& frame, uint32_t plane) {
  // Widening before the multiplication matters: 65536 x 65536 would wrap to 0 in 32 bits and pass
  // the size limit.
  return uint64_t{frame.stride[plane]} * frame.scanline[plane];
}

}  // namespace

std::string PlaneKey(const char* field, uint32_t plane) {
  if (plane == 0) return field;
  return std::string(field) + "[" + std::to_string(plane) + "]";
}

std::unique_ptr<DynamicMemoryWrapper> AllocateFrame(
    const SideValueReader& side_value, QuillFrame* frame) {
  QuillFrame described;
  described.initialized = 1;
  described.hal_format = side_value("hal_format");
  described.num_planes = side_value("num_planes");
  // Must come before the loop, which uses the plane number as an index into arrays of
  // kMaxFramePlanes entries.
  if (described.num_planes > kMaxFramePlanes) {
    LOG(ERROR) << "A frame cannot have " << described.num_planes << " planes.";
    return nullptr;
  }

  uint64_t size = 0;
  // Plane 0 counts even if nobody has set the number of planes.
  for (uint32_t i = 0; i < std::max(described.num_planes, 1u); ++i) {
    DescribePlane(side_value, i, &described);
    size += PlaneSize(described, i);
    // Checked after each plane, so the sum is at most 2^29 when the next product is added and
    // cannot overflow 64 bits.
    if (size > kMaxFrameSize) {
      LOG(ERROR) << "A frame of " << described.stride[i] << " x "
                 << described.scanline[i] << " bytes is too large.";
      return nullptr;
    }
  }
  *frame = described;
  // The caller's frame already holds the new description here, with a null buffer and texture 0.
  // The same is true when the allocation below fails.
  if (size == 0) return nullptr;

  auto* const block = static_cast<uint8_t*>(aion::Alloc(size));
  if (block == nullptr) {
    LOG(ERROR) << "No memory for a frame of " << size << " bytes.";
    return nullptr;
  }
  frame->buffer = block;
  // One texture spans the whole block but takes its dimensions from plane 0.
  frame->texture_id = aion::MapTexture2D(
      block, frame->width[0], frame->height[0], frame->stride[0],
      frame->scanline[0], frame->hal_format, size, false);
  uint8_t* plane_start = block;
  for (uint32_t i = 0; i < frame->num_planes; ++i) {
    const uint64_t plane_size = PlaneSize(*frame, i);
    // Planes follow each other without gaps: after a plane of 640 x 480 bytes the next starts at
    // 307200. An empty plane keeps a null pointer.
    if (plane_size > 0) frame->base_ptr[i] = plane_start;
    plane_start += plane_size;
  }
  // The frame holds plain pointers into the block, so they are of use only as long as the block
  // exists.
  return std::make_unique<AIonMemoryWrapper>(block);
}

}  // namespace common
}  // namespace wireless_android_camera
