/*
 * Supplies the mathematics for correcting faces that a wide lens stretches near the edges.
 * StereographicalMapping moves radii, SearchRadius inverts such a mapping by trial,
 * FocalLengthFromFov provides the focal length it needs, and PerspectiveWeights says where in the
 * image a correction should count.
 */
#include "wireless/android/camera/orthane/lib_orthane/perspective_correction.h"

#include <cmath>
#include <cstdint>

#include "base/log.h"

namespace wireless_android_camera {
namespace orthane {

using common::Vector2_32f;
using common::Vector2_32i;

namespace {

constexpr float kPi = 3.14159265f;

// Half the angle under which a radius is seen.
float HalfAngleTangent(float radius, float inverse_focal_length) {
  return std::tan(std::atan(radius * inverse_focal_length) * 0.5f);
}

}  // namespace

// normalizer_ is computed from inverse_focal_length_, so that member has to stay declared before
// it. A fixed radius of 0 would make the quotient 0 / 0.
StereographicalMapping::StereographicalMapping(float fixed_radius,
                                               float focal_length,
                                               float strength)
    : strength_(strength),
      inverse_focal_length_(1 / focal_length),
      normalizer_(fixed_radius /
                  HalfAngleTangent(fixed_radius, inverse_focal_length_)) {}

float StereographicalMapping::operator()(float radius) const {
  // With fixed radius and focal length 1000 the normaliser is 1000 / tan(22.5 degrees), about
  // 2414.2. A radius of 500 has the half-angle tangent 0.23607 and goes to 569.92 at strength 0;
  // at strength 1 it stays 500.
  return (1 - strength_) * HalfAngleTangent(radius, inverse_focal_length_) *
             normalizer_ +
         radius * strength_;
}

std::optional<float> SearchRadius(const RadiusFunction& mapping, float target,
                                  float step, float factor) {
  // The step has to be positive for the search to advance. The limit itself is not tried.
  for (float radius = 0; radius < target * factor; radius += step) {
    if (mapping(radius) > target) return radius;
  }
  LOG(INFO) << "Search failed.";
  return std::nullopt;
}

float FocalLengthFromFov(float fov_degrees, float width, float height) {
  const float half_diagonal = std::hypot(width * 0.5f, height * 0.5f);
  // At 90 degrees, 4000 x 3000 gives 2500 / tan(45 degrees) = 2500.
  return half_diagonal / std::tan(fov_degrees * 0.5f * (1.0f / 180) * kPi);
}

common::Plane<float, 1> PerspectiveWeights(const Vector2_32i& image_size,
                                           float centre_radius, float softness,
                                           const Vector2_32i& grid_size,
                                           const Vector2_32f& cell_size) {
  // Whole-number division: a width of 101 has its centre at 50.
  const Vector2_32f centre = (image_size / 2).Cast<float>();
  common::Plane<float, 1> weights(grid_size.x(), grid_size.y());
  for (int32_t row = 0; row < grid_size.y(); ++row) {
    for (int32_t column = 0; column < grid_size.x(); ++column) {
      const Vector2_32f from_centre =
          Vector2_32i{column, row}.Cast<float>() * cell_size - centre;
      const float radius = std::hypot(from_centre.x(), from_centre.y());
      // A logistic curve. With centre radius 20 and softness 5, a vertex 30 pixels out gets 1 / (1
      // + exp(-2)), about 0.88. A negative softness would turn the curve round.
      weights.At(column, row) =
          1 / (1 + std::exp(-(radius - centre_radius) / softness));
    }
  }
  return weights;
}

}  // namespace orthane
}  // namespace wireless_android_camera
