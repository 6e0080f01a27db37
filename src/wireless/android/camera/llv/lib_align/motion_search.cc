/*
 * Derives a level's unpadded size from the frame's, so 1920 x 1080 becomes 120 x 68 at level 4.
 */
#include "wireless/android/camera/llv/lib_align/motion_search.h"

#include "wireless/android/camera/llv/lib_align/pyramid_size.h"

namespace wireless_android_camera {
namespace llv {

common::Vector2_32i MotionSearch::LevelSize(int32_t level) const {
  return {UnpaddedLevelSize(width_, level), UnpaddedLevelSize(height_, level)};
}

}  // namespace llv
}  // namespace wireless_android_camera
