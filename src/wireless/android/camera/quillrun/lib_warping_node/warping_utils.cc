#include "wireless/android/camera/quillrun/lib_warping_node/warping_utils.h"

#include <cmath>

namespace wireless_android_camera {
namespace quillrun {

float DiagonalFieldOfView(float focal_length, const uint32_t (&region)[4]) {
  constexpr float kDegreesPerHalfRadian = 114.59155f;
  const float width = region[2] - region[0];
  const float height = region[3] - region[1];
  const float diagonal = std::sqrt(width * width + height * height);
  return std::atan(0.5f * diagonal / focal_length) * kDegreesPerHalfRadian;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
