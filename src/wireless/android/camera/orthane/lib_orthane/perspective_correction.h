#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_PERSPECTIVE_CORRECTION_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_PERSPECTIVE_CORRECTION_H_

#include <functional>
#include <optional>

#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace orthane {

// How far from the centre of an image a point lies after a warp, given how far
// it lay before. Both in pixels.
using RadiusFunction = std::function<float(float)>;

// The stereographic projection of a perspective image, which keeps the shape of
// what lies near the edges:
//
//   f(r) = (1 - strength) * normalizer * tan(atan(r / focal_length) / 2)
//          + strength * r
//
// The normaliser makes `fixed_radius` stay where it is.
class StereographicalMapping {
 public:
  StereographicalMapping(float fixed_radius, float focal_length,
                         float strength);

  float operator()(float radius) const;

 private:
  float strength_;
  float inverse_focal_length_;
  float normalizer_;
};

// The first of 0, step, 2 * step, ... that is carried beyond `target`. None,
// and a line in the log, if that takes `factor` times the target or more.
std::optional<float> SearchRadius(const RadiusFunction& mapping, float target,
                                  float step, float factor);

// In pixels. The field of view reaches from corner to corner.
float FocalLengthFromFov(float fov_degrees, float width, float height);

// For each vertex of a grid over the image, how much it needs correction: 0
// near the centre, 0.5 at `centre_radius`, 1 far out. The step is about
// `softness` wide.
common::Plane<float, 1> PerspectiveWeights(
    const common::Vector2_32i& image_size, float centre_radius, float softness,
    const common::Vector2_32i& grid_size, const common::Vector2_32f& cell_size);

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_LIB_ORTHANE_PERSPECTIVE_CORRECTION_H_
