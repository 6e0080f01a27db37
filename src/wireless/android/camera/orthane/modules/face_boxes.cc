/*
 * Turns face boxes from fractions of an image into whole pixels and cuts boxes to an image or
 * grid.
 */
#include "wireless/android/camera/orthane/modules/face_boxes.h"

#include <algorithm>

namespace wireless_android_camera {
namespace orthane {

using common::PixelBox;
using common::Vector2_32f;
using common::Vector2_32i;

int32_t TruncatePosition(float position) {
  constexpr float kLimit = 1 << 28;
  // Casting NaN or a float beyond the range of int32_t is undefined, so both are dealt with before
  // the cast.
  if (position != position) return 0;
  return static_cast<int32_t>(std::clamp(position, -kLimit, kLimit));
}

PixelBox FaceBoxToPixels(const common::Vector<float, 4>& face_box,
                         const Vector2_32i& image_size) {
  const auto [x_min, x_max, y_min, y_max] = face_box.values;
  const Vector2_32f size = image_size.Cast<float>();
  const int32_t left = TruncatePosition(x_min * size.x());
  const int32_t top = TruncatePosition(y_min * size.y());
  // From -infinity to infinity, left is -2^28 and the width 2^28, so right is 0 and nothing is
  // left after clipping.
  return {left, top, left + TruncatePosition((x_max - x_min) * size.x()),
          top + TruncatePosition((y_max - y_min) * size.y())};
}

// A box wholly outside comes back with right <= left or bottom <= top, and loops over it do
// nothing.
PixelBox ClipBox(const PixelBox& box, const Vector2_32i& size) {
  return {std::max(box.left, 0), std::max(box.top, 0),
          std::min(box.right, size.x()), std::min(box.bottom, size.y())};
}

}  // namespace orthane
}  // namespace wireless_android_camera
