#ifndef WIRELESS_ANDROID_CAMERA_COMMON_ROTATED_RECTANGLE_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_ROTATED_RECTANGLE_H_

namespace wireless_android_camera {
namespace common {

// A tilted region of an image, such as a face: the box x0..x1, y0..y1 turned
// about its centre.
struct RotatedRectangle {
  float angle = 0;  // In radians.
  float x0 = 0;
  float x1 = 0;
  float y0 = 0;
  float y1 = 0;
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_ROTATED_RECTANGLE_H_
