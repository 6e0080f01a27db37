#ifndef WIRELESS_ANDROID_CAMERA_COMMON_QUAD_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_QUAD_H_

#include <array>

#include "absl/types/span.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace common {

// Four corners, row by row instead of around the outline: with y pointing down,
// top left, top right, bottom left, bottom right.
class Quad {
 public:
  static constexpr int kNumCorners = 4;

  // The unit quad (-1, -1), (1, -1), (-1, 1), (1, 1).
  Quad() { SetToUnit(); }

  void SetToUnit();

  // Takes x and y of each corner. Refuses, changing nothing, unless there are
  // exactly 8 numbers.
  bool Set(absl::Span<const float> points);
  bool Set(const Quad& other) { return Set(other.points_); }

  // Refuses, changing nothing, unless left < right and top < bottom.
  bool SetTo(const Rectangle& rectangle);

  // x and y of each corner.
  const std::array<float, 2 * kNumCorners>& Points() const { return points_; }

  Vector2_32f Corner(int i) const {
    return {points_[2 * i], points_[2 * i + 1]};
  }
  void SetCorner(int i, const Vector2_32f& corner) {
    points_[2 * i] = corner.x();
    points_[2 * i + 1] = corner.y();
  }

  void Translate(float dx, float dy);

  // The largest box between the sides, measured at the corners. A strongly
  // distorted quad gives an inverted one.
  void InnerBoundingBox(Rectangle* inner_bounding_box) const;

  // In radians, around the outline: at corners 0, 1, 3 and 2. A side without
  // length makes its angles not a number.
  std::array<float, kNumCorners> InteriorAngles() const;

 private:
  std::array<float, 2 * kNumCorners> points_;
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_QUAD_H_
