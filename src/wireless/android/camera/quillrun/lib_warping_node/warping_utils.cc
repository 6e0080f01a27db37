/*
 * Gets the angle from the right triangle that half the diagonal forms with the focal length.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/warping_utils.h"

#include <cmath>

namespace wireless_android_camera {
namespace quillrun {

float DiagonalFieldOfView(float focal_length, const common::Vector2_32i& size) {
  constexpr float kDegreesPerHalfRadian = 114.59155f;
  const float diagonal =
      std::hypot(static_cast<float>(size.x()), static_cast<float>(size.y()));
  // The factor is 2 * 180 / pi, which doubles the half angle and converts it to degrees: 4000 by
  // 3000 pixels at focal length 2500 give atan(1), or 90 degrees.
  return std::atan(0.5f * diagonal / focal_length) * kDegreesPerHalfRadian;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
