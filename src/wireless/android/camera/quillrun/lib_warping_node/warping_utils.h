#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_

#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace quillrun {

// The angle, in degrees, that a lens sees from corner to corner of a part of
// the sensor. Both are in pixels.
float DiagonalFieldOfView(float focal_length, const common::Vector2_32i& size);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_
