#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_BOXES_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_BOXES_H_

#include <cstdint>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace orthane {

// Rounds a position towards zero. Positions come from the host: what lies far
// beyond any image is kept within limits that leave room to add a few of them,
// and what is not a number becomes 0.
int32_t TruncatePosition(float position);

// The pixels of a face's box (x_min, x_max, y_min, y_max), which is given in
// fractions of the image. Position and size are rounded down separately.
common::PixelBox FaceBoxToPixels(const common::Vector<float, 4>& face_box,
                                 const common::Vector2_32i& image_size);

// What of the box lies in an image or a grid.
common::PixelBox ClipBox(const common::PixelBox& box,
                         const common::Vector2_32i& size);

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_FACE_BOXES_H_
