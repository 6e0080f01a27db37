#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_

#include <cstdint>

namespace wireless_android_camera {
namespace quillrun {

// The angle, in degrees, that a lens sees from corner to corner of a region of
// the sensor: (left, top, right, bottom) in pixels, like the focal length.
float DiagonalFieldOfView(float focal_length, const uint32_t (&region)[4]);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_WARPING_NODE_WARPING_UTILS_H_
