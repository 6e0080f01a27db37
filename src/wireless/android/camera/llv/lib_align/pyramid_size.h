#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_PYRAMID_SIZE_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_PYRAMID_SIZE_H_

#include <cstdint>

// How large the levels of image pyramids are along one axis. Each has half the
// pixels of the one before, rounded up; level 0 is the frame.
namespace wireless_android_camera {
namespace llv {

// Denoisers work in whole tiles of 16 x 16 pixels.
int32_t RoundUpToTiles(int32_t size);

int32_t UnpaddedLevelSize(int32_t frame_size, int32_t level);

// In whole tiles.
int32_t PyramidLevelSize(int32_t frame_size, int32_t level);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_PYRAMID_SIZE_H_
