/*
 * Computes level sizes directly from the frame's size, without going through the levels between.
 */
#include "wireless/android/camera/llv/lib_align/pyramid_size.h"

namespace wireless_android_camera {
namespace llv {

int32_t RoundUpToTiles(int32_t size) { return (size + 15) / 16 * 16; }

// Rounding up once equals rounding at each halving: (1080 + 15) >> 4 is 68.
int32_t UnpaddedLevelSize(int32_t frame_size, int32_t level) {
  return (frame_size + (1 << level) - 1) >> level;
}

int32_t PyramidLevelSize(int32_t frame_size, int32_t level) {
  return RoundUpToTiles(UnpaddedLevelSize(frame_size, level));
}

}  // namespace llv
}  // namespace wireless_android_camera
