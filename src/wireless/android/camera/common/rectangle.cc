/*
 * Cuts a margin off a frame and measures how far a point lies from a rectangle's border.
 */
#include "wireless/android/camera/common/rectangle.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/check.h"

namespace wireless_android_camera {
namespace common {

Rectangle::Rectangle(float width, float height, float margin)
    : left(margin * width),
      right((1 - margin) * width),
      top(margin * height),
      bottom((1 - margin) * height) {
  // A margin of 0.5 would leave no width; one that is not a number fails the comparisons too.
  CHECK(margin >= 0.0f && margin < 0.5f);
}

float SignedDistance(const Rectangle& rectangle, const Vector2_32f& point) {
  // How far the point lies beyond each side.
  const float left = rectangle.left - point.x();
  const float right = point.x() - rectangle.right;
  const float top = rectangle.top - point.y();
  const float bottom = point.y() - rectangle.bottom;
  if ((left > 0 && right > 0) || (top > 0 && bottom > 0)) {
    return std::numeric_limits<float>::quiet_NaN();
  }
  const float across = std::max(left, right);
  const float down = std::max(top, bottom);
  // Diagonally outside, the corner is nearest: 3 across and 4 down give 5. Otherwise the larger
  // value belongs to the nearest side.
  if (across > 0 && down > 0) return std::hypot(across, down);
  return std::max(across, down);
}

}  // namespace common
}  // namespace wireless_android_camera
