#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_COST_TERMS_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_COST_TERMS_H_

#include <array>
#include <cmath>

#include "Eigen/Core"
#include "Eigen/Geometry"
#include "Eigen/LU"
#include "base/ceres.h"
#include "wireless/android/camera/common/rectangle.h"

// What the head centre and the pose of the virtual camera cost, for automatic
// derivatives. Lengths in parameters and residuals are fractions of the
// picture's size.
namespace wireless_android_camera {
namespace kalmet {

constexpr int kNumHeadCenterParameters = 2;

// residual = head centre - previous head centre.
struct HeadCenterSmoothnessError {
  template <typename T>
  bool operator()(const T* const center, T* residual) const {
    residual[0] = center[0] - T(previous.x());
    residual[1] = center[1] - T(previous.y());
    return true;
  }
  Eigen::Vector2d previous;
};

// residual = (distance from the face along the farther axis / scale) ^ power.
struct HeadCenterProtrusionError {
  template <typename T>
  bool operator()(const T* const center, T* residual) const {
    using std::abs;
    using std::pow;
    const T x = abs(center[0] - T(face.x()));
    const T y = abs(center[1] - T(face.y()));
    residual[0] = pow((x < y ? y : x) / T(scale), power);
    return true;
  }
  Eigen::Vector2d face;
  double scale;
  double power;
};

// A pose: the offset of the principal point, both components in picture widths,
// and the rotation (w, x, y, z), of any length.
constexpr int kNumPoseParameters = 6;

template <typename T>
Eigen::Quaternion<T> PoseRotation(const T* const pose) {
  return Eigen::Quaternion<T>(pose[2], pose[3], pose[4], pose[5]);
}

// Carries directions to pixels.
template <typename T>
Eigen::Matrix<T, 3, 3> PoseProjection(const T* const pose,
                                      const Eigen::Matrix3d& intrinsics,
                                      double width) {
  Eigen::Matrix<T, 3, 3> shifted = intrinsics.cast<T>();
  shifted(0, 2) += pose[0] * T(width);
  shifted(1, 2) += pose[1] * T(width);
  return shifted * PoseRotation(pose).normalized().toRotationMatrix();
}

// residual = rotation - target. The signs of the two quaternions must agree.
struct RotationSmoothnessError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    Eigen::Map<Eigen::Matrix<T, 4, 1>> difference(residual);
    difference = PoseRotation(pose).normalized().coeffs() -
                 target.coeffs().template cast<T>();
    return true;
  }
  Eigen::Quaterniond target;
};

// residual = rotation / previous rotation - previous change of the rotation.
struct RotationC1SmoothnessError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    const Eigen::Quaternion<T> change =
        PoseRotation(pose) * inverse_previous.cast<T>();
    Eigen::Map<Eigen::Matrix<T, 4, 1>> difference(residual);
    difference = change.normalized().coeffs() -
                 previous_change.coeffs().template cast<T>();
    return true;
  }
  Eigen::Quaterniond previous_change;
  Eigen::Quaterniond inverse_previous;
};

// residual = offset - previous offset.
struct OffsetSmoothnessError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    residual[0] = pose[0] - T(previous.x());
    residual[1] = pose[1] - T(previous.y());
    return true;
  }
  Eigen::Vector2d previous;
};

// residual = change of the offset - previous change.
struct OffsetC1SmoothnessError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    for (int i = 0; i < 2; ++i) {
      residual[i] = pose[i] + T(before_previous[i]) - T(2 * previous[i]);
    }
    return true;
  }
  Eigen::Vector2d previous;
  Eigen::Vector2d before_previous;
};

// residual = angle / (1 + exp(-slope * (angle - threshold))), where the angle
// lies between the rotation and a reference: small ones cost almost nothing.
// The angle of a quaternion with the opposite sign is the long way round.
struct SphericalAngleError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    using std::acos;
    using std::exp;
    const Eigen::Quaternion<T> difference =
        (PoseRotation(pose) * inverse_reference.cast<T>()).normalized();
    // Rounding may carry w past 1. There the angle has no derivative.
    if (!(difference.w() * difference.w() < T(1))) {
      residual[0] = T(0);
      return true;
    }
    const T angle = T(2) * acos(difference.w());
    residual[0] = angle / (T(1) + exp(T(-slope) * (angle - T(threshold))));
    return true;
  }
  Eigen::Quaterniond inverse_reference;
  double threshold;
  double slope;
};

// residual = place of a landmark in the steady picture - target, both in
// picture widths.
struct FaceStablenessError {
  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    const Eigen::Matrix<T, 3, 1> p =
        PoseProjection(pose, intrinsics, width) * ray.cast<T>();
    residual[0] = p.x() / p.z() / T(width) - T(target.x());
    residual[1] = p.y() / p.z() / T(width) - T(target.y());
    return true;
  }
  Eigen::Vector3d ray;  // The landmark's direction from the real camera.
  Eigen::Vector2d target;
  Eigen::Matrix3d intrinsics;
  double width;
};

// residual = how far the output reaches beyond the allowed part of the picture
// / scale; 0 if it stays inside. The picture is taken to be exposed in one
// strip, as its first and last row tell.
class PoseProtrusionError {
 public:
  // In pixels. `inverse_projections`, of the rows at the top and the bottom of
  // `source`, carry pixels to directions.
  struct Boxes {
    common::Rectangle source;
    common::Rectangle output;
    common::Rectangle allowed;
  };

  PoseProtrusionError(const Boxes& boxes,
                      const std::array<Eigen::Matrix3d, 2>& inverse_projections,
                      const Eigen::Matrix3d& intrinsics,
                      const Eigen::Vector2d& frame_size, double scale);

  template <typename T>
  bool operator()(const T* const pose, T* residual) const {
    const T protrusion = ComputeProtrusion(pose);
    residual[0] = protrusion > T(0) ? protrusion / T(scale_) : T(0);
    return true;
  }

  // Negative if the output stays inside.
  template <typename T>
  T ComputeProtrusion(const T* const pose) const;

 private:
  Boxes boxes_;
  // Through the corners of the source, row by row.
  std::array<Eigen::Vector3d, 4> rays_;
  Eigen::Matrix3d intrinsics_;
  Eigen::Vector2d frame_size_;
  double scale_;
};

// Carries the unit square to four corners, given row by row.
template <typename T>
Eigen::Matrix<T, 3, 3> SquareToQuad(
    const std::array<Eigen::Matrix<T, 2, 1>, 4>& corners) {
  using Vector = Eigen::Matrix<T, 2, 1>;
  const Vector right = corners[1] - corners[3];
  const Vector down = corners[2] - corners[3];
  const Vector skew = corners[0] - corners[1] - corners[2] + corners[3];
  const T area = right.x() * down.y() - right.y() * down.x();
  const T g = (skew.x() * down.y() - skew.y() * down.x()) / area;
  const T h = (right.x() * skew.y() - right.y() * skew.x()) / area;
  Eigen::Matrix<T, 3, 3> transform;
  transform.template topLeftCorner<2, 1>() =
      corners[1] * (T(1) + g) - corners[0];
  transform.template block<2, 1>(0, 1) = corners[2] * (T(1) + h) - corners[0];
  transform.template topRightCorner<2, 1>() = corners[0];
  transform.row(2) << g, h, T(1);
  return transform;
}

// Negative inside, as common::SignedDistance.
template <typename T>
T SignedDistanceToBox(const Eigen::Matrix<T, 2, 1>& point,
                      const Eigen::Vector2d& from, const Eigen::Vector2d& to) {
  using std::sqrt;
  std::array<T, 2> beyond;  // The nearer side, along x and y.
  for (int i = 0; i < 2; ++i) {
    const T before = T(from[i]) - point[i];
    const T after = point[i] - T(to[i]);
    beyond[i] = before < after ? after : before;
  }
  if (beyond[0] > T(0) && beyond[1] > T(0)) {
    return sqrt(beyond[0] * beyond[0] + beyond[1] * beyond[1]);
  }
  return beyond[0] < beyond[1] ? beyond[1] : beyond[0];
}

template <typename T>
T PoseProtrusionError::ComputeProtrusion(const T* const pose) const {
  using Vector2 = Eigen::Matrix<T, 2, 1>;
  using Vector3 = Eigen::Matrix<T, 3, 1>;
  const Eigen::Matrix<T, 3, 3> projection =
      PoseProjection(pose, intrinsics_, frame_size_.x());
  std::array<Vector2, 4> seen;  // The source in the steady picture.
  for (int i = 0; i < 4; ++i) {
    seen[i] = (projection * rays_[i].cast<T>()).hnormalized();
  }
  const Eigen::Matrix<T, 3, 3> steady_to_source = SquareToQuad(seen).inverse();

  const common::Rectangle& source = boxes_.source;
  const common::Rectangle& output = boxes_.output;
  const common::Rectangle& allowed = boxes_.allowed;
  const Eigen::Vector2d source_from(source.left, source.top);
  const Eigen::Vector2d source_size(source.right - source.left,
                                    source.bottom - source.top);
  const Eigen::Vector2d allowed_from =
      Eigen::Vector2d(allowed.left, allowed.top).cwiseQuotient(frame_size_);
  const Eigen::Vector2d allowed_to =
      Eigen::Vector2d(allowed.right, allowed.bottom).cwiseQuotient(frame_size_);
  T protrusion(-1);
  for (const double x : {output.left, output.right}) {
    for (const double y : {output.top, output.bottom}) {
      const Vector2 part =
          (steady_to_source * Vector3(T(x), T(y), T(1))).hnormalized();
      const Vector2 point =
          (source_from.cast<T>() + part.cwiseProduct(source_size.cast<T>()))
              .cwiseQuotient(frame_size_.cast<T>());
      const T distance = SignedDistanceToBox(point, allowed_from, allowed_to);
      if (protrusion < distance) protrusion = distance;
    }
  }
  return protrusion;
}

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_COST_TERMS_H_
