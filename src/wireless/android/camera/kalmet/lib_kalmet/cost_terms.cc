/*
 * Sets up a cost term by turning the corners of the source box into four rays when it is
 * constructed.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/cost_terms.h"

namespace wireless_android_camera {
namespace kalmet {

PoseProtrusionError::PoseProtrusionError(
    const Boxes& boxes,
    const std::array<Eigen::Matrix3d, 2>& inverse_projections,
    const Eigen::Matrix3d& intrinsics, const Eigen::Vector2d& frame_size,
    double scale)
    : boxes_(boxes),
      intrinsics_(intrinsics),
      frame_size_(frame_size),
      scale_(scale) {
  const common::Rectangle& source = boxes.source;
  // The upper and lower edges each have their own inverse projection.
  const auto& [top, bottom] = inverse_projections;
  // Order: top left, top right, bottom left, bottom right. The 1 makes each corner a homogeneous
  // point.
  rays_ = {top * Eigen::Vector3d(source.left, source.top, 1),
           top * Eigen::Vector3d(source.right, source.top, 1),
           bottom * Eigen::Vector3d(source.left, source.bottom, 1),
           bottom * Eigen::Vector3d(source.right, source.bottom, 1)};
}

}  // namespace kalmet
}  // namespace wireless_android_camera
