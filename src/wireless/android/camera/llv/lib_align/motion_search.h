#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_MOTION_SEARCH_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_MOTION_SEARCH_H_

#include <cstdint>

#include "base/check.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/llv/lib_align/tile_flow_field.h"

namespace wireless_android_camera {
namespace llv {

// Keeps the image pyramids of a video's current and previous frame, and looks
// in them for the way that tiles moved. Each processor that can do this has a
// search of its own:
//
//   if (!search->Update(frame, nullptr)) return false;
//   if (!search->Refine(level, &flow)) return false;
//
// Each level has half the width and height of the one before, rounded up, and
// planes may be padded beyond that. The frame is level 0, of which there is no
// copy.
class MotionSearch {
 public:
  using Luma = common::Plane<uint8_t, 1>;

  // For frames of this size.
  MotionSearch(int32_t width, int32_t height)
      : width_(width), height_(height) {}
  virtual ~MotionSearch() = default;

  common::Vector2_32i LevelSize(int32_t level) const;  // Without padding.

  // False if there was not enough memory; then use nothing else.
  virtual bool valid() const = 0;

  // Goes on to the next frame. The previous one is that of the last call unless
  // it is given, which a video's first frame needs. False if a step failed;
  // then the next frame is a video's first.
  virtual bool Update(const Luma& frame, const Luma* previous_frame) = 0;

  // Levels 1 to 4, for the CPU to read until the next Update.
  virtual const Luma& CurrentLevel(int32_t level) const = 0;
  virtual const Luma& PreviousLevel(int32_t level) const = 0;

  // Starts from the flow that is known of a level's tiles, and makes it more
  // exact. False if that failed.
  virtual bool Refine(int32_t level, TileFlowField* flow) = 0;

 private:
  const int32_t width_;
  const int32_t height_;
};

// A view of a plane's pixels without its padding.
template <typename T, int C>
common::Plane<T, C> Unpadded(const common::Plane<T, C>& plane,
                             const common::Vector2_32i& size) {
  common::Plane<T, C> view;
  CHECK(plane.SubPlane(0, 0, size.x(), size.y(), &view));
  return view;
}

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_MOTION_SEARCH_H_
