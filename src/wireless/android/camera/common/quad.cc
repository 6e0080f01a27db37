/*
 * Keeps a quadrilateral as eight floats, an x and y pair per corner, and moves or measures it. The
 * setters that can refuse do so before they write a point. The box and the angles are worked out
 * from the corners at each call, so nothing needs refreshing after a change.
 */
#include "wireless/android/camera/common/quad.h"

#include <algorithm>
#include <cmath>

#include "base/check.h"

namespace wireless_android_camera {
namespace common {
namespace {

// Divides the dot product by both lengths, so only the directions count: (0, -1) and (-1, 1) give
// -1 / 1.414, an angle of 135 degrees.
float AngleBetween(const Vector2_32f& u, const Vector2_32f& v) {
  const float dot = u.x() * v.x() + u.y() * v.y();
  return std::acos(dot / (std::hypot(u.x(), u.y()) * std::hypot(v.x(), v.y())));
}

}  // namespace

void Quad::SetToUnit() { points_ = {-1, -1, 1, -1, -1, 1, 1, 1}; }

bool Quad::Set(absl::Span<const float> points) {
  if (points.size() != points_.size()) return false;
  std::copy(points.begin(), points.end(), points_.begin());
  return true;
}

bool Quad::SetTo(const Rectangle& rectangle) {
  // Negating the whole condition also turns away sides that are not a number, since comparisons
  // with them are false.
  if (!(rectangle.left < rectangle.right && rectangle.top < rectangle.bottom)) {
    return false;
  }
  SetCorner(0, {rectangle.left, rectangle.top});
  SetCorner(1, {rectangle.right, rectangle.top});
  SetCorner(2, {rectangle.left, rectangle.bottom});
  SetCorner(3, {rectangle.right, rectangle.bottom});
  return true;
}

void Quad::Translate(float dx, float dy) {
  for (int i = 0; i < kNumCorners; ++i) {
    SetCorner(i, Corner(i) + Vector2_32f{dx, dy});
  }
}

void Quad::InnerBoundingBox(Rectangle* inner_bounding_box) const {
  CHECK(inner_bounding_box != nullptr);
  // The side that reaches further in wins: left corners at x 0 and 1 give 1.
  inner_bounding_box->left = std::max(Corner(0).x(), Corner(2).x());
  inner_bounding_box->right = std::min(Corner(1).x(), Corner(3).x());
  inner_bounding_box->top = std::max(Corner(0).y(), Corner(1).y());
  inner_bounding_box->bottom = std::min(Corner(2).y(), Corner(3).y());
}

std::array<float, Quad::kNumCorners> Quad::InteriorAngles() const {
  // Each corner between its two neighbours.
  const auto angle = [this](int a, int corner, int b) {
    return AngleBetween(Corner(a) - Corner(corner), Corner(b) - Corner(corner));
  };
  // The third result belongs to corner 3 and the fourth to corner 2, so a result's index is not a
  // corner index.
  return {angle(2, 0, 1), angle(0, 1, 3), angle(1, 3, 2), angle(3, 2, 0)};
}

}  // namespace common
}  // namespace wireless_android_camera
