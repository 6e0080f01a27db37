#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_PYRAMID_SIZE_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_PYRAMID_SIZE_H_

#include <cstdint>

// How large denoisers make their images: in whole tiles of 16 x 16 pixels.
namespace wireless_android_camera {
namespace llv {

int32_t RoundUpToTiles(int32_t size);

// Of a pyramid's level along one axis. Level 0 is the frame.
int32_t PyramidLevelSize(int32_t frame_size, int32_t level);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_PYRAMID_SIZE_H_
