#ifndef WIRELESS_ANDROID_CAMERA_COMMON_RECTANGLE_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_RECTANGLE_H_

#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace common {

// An axis-aligned box with y pointing down. A valid one has left < right and
// top < bottom.
struct Rectangle {
  Rectangle() = default;
  Rectangle(float left, float right, float top, float bottom)
      : left(left), right(right), top(top), bottom(bottom) {}
  // A frame without the fraction `margin` of its size on every side. Margins
  // outside [0, 0.5) are fatal.
  Rectangle(float width, float height, float margin);

  float left = 0;
  float right = 0;
  float top = 0;
  float bottom = 0;
};

// Negative inside, 0 on the border, and not a number for points between the
// swapped sides of an inverted rectangle.
float SignedDistance(const Rectangle& rectangle, const Vector2_32f& point);

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_RECTANGLE_H_
