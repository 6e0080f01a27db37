#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_GLOBAL_MOTION_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_GLOBAL_MOTION_H_

#include <cstdint>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace llv {

// How far the content of an image as a whole moved from the previous image to
// the current one, which has the same size: the shift of up to `radius` pixels
// along each axis for which the sums of the columns and of the rows agree best.
// Of equally good shifts it is the most negative one, and 0 if the images are
// too small for the radius.
common::Vector2_32i CalcProjectedMotion(
    const common::Plane<uint8_t, 1>& previous,
    const common::Plane<uint8_t, 1>& current, int32_t radius);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_GLOBAL_MOTION_H_
