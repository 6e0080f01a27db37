/*
 * Does the arithmetic of rotations and converts between their forms, without keeping any state.
 * Quaternions and Euler angles meet in the matrix: QuaternionToEuler writes one and reads the
 * angles from it. The inverse and the axis conversions check for lengths too small to divide by,
 * while Normalized, and with it Slerp, relies on the caller for a length other than 0.
 */
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

#include <algorithm>
#include <cmath>

#include "base/check.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::Vector3_32f;

constexpr float kTiny = 1e-6f;

}  // namespace

float Dot(const Vector3_32f& a, const Vector3_32f& b) {
  return a.x() * b.x() + a.y() * b.y() + a.z() * b.z();
}

float Length(const Vector3_32f& v) { return std::sqrt(Dot(v, v)); }

Quaternion operator+(const Quaternion& a, const Quaternion& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}

Quaternion operator*(const Quaternion& q, float factor) {
  return {q.x * factor, q.y * factor, q.z * factor, q.w * factor};
}

Quaternion operator/(const Quaternion& q, float divisor) {
  return {q.x / divisor, q.y / divisor, q.z / divisor, q.w / divisor};
}

float Dot(const Quaternion& a, const Quaternion& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

float SquaredNorm(const Quaternion& q) { return Dot(q, q); }

float Norm(const Quaternion& q) { return std::sqrt(SquaredNorm(q)); }

Quaternion Normalized(const Quaternion& q) { return q * (1 / Norm(q)); }

// The order of the factors matters, since the cross terms change sign when they are swapped.
Quaternion QuaternionMultiply(const Quaternion& a, const Quaternion& b) {
  return {a.x * b.w + a.w * b.x + a.y * b.z - a.z * b.y,
          a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
          a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w,
          a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

Quaternion QuaternionInverse(const Quaternion& q) {
  const Quaternion conjugate = {-q.x, -q.y, -q.z, q.w};
  const float squared_norm = SquaredNorm(q);
  // Dividing by the squared length makes the product with q the identity at any length: for length
  // 2 the conjugate is divided by 4. The limit on the square corresponds to a length of 0.001.
  if (squared_norm > kTiny) return conjugate / squared_norm;
  LOG(INFO) << "quaternion squared norm " << squared_norm << " is too small.";
  return conjugate;
}

Quaternion Slerp(const Quaternion& q0, const Quaternion& q1, float t,
                 const Quaternion& fallback) {
  // Only between unit quaternions is the dot product the cosine of the angle.
  const Quaternion p = Normalized(q0);
  const Quaternion r = Normalized(q1);
  t = std::clamp(t, 0.0f, 1.0f);
  if (t < kTiny) return p;
  if (t > 0.999999f) return r;

  const float dot = Dot(p, r);
  const float cosine = std::abs(dot);
  // r and -r are one rotation; the one on the side of p is nearer.
  const float sign = dot < 0 ? -1 : 1;
  // Rounding can lift the cosine slightly above 1. That much is let through to the linear blend
  // below, so the arc cosine never gets a value above 1.
  if (cosine >= 1.000001f) return fallback;
  // Nearly parallel, where the sine in the denominator loses its digits.
  if (cosine > 0.9995f) return Normalized(p * (1 - t) + r * (sign * t));
  const float angle = std::acos(cosine);
  const float sine = std::sin(angle);
  // The weights move along the arc at even speed. At t = 0 they are 1 and 0, at t = 1 they are 0
  // and 1.
  return p * (std::sin((1 - t) * angle) / sine) +
         r * (sign * std::sin(t * angle) / sine);
}

Quaternion Slerp(const Quaternion& q0, const Quaternion& q1, float t) {
  return Slerp(q0, q1, t, q1);
}

float AngleBetweenQuaternions(const Quaternion& a, const Quaternion& b) {
  const Quaternion turn = QuaternionMultiply(a, QuaternionInverse(b));
  // Scaling a or b scales both arguments alike, so their lengths cancel out. The absolute value of
  // w makes a quaternion and its negative count as the same rotation.
  return std::atan2(Length({turn.x, turn.y, turn.z}), std::abs(turn.w));
}

void AxisAngleToQuaternion(const Vector3_32f& axis, float angle,
                           Quaternion* q) {
  const float length = Length(axis);
  if (length < kTiny) {
    // An angle of zero needs no axis, so it passes without a warning.
    if (angle > kTiny) {
      LOG(WARNING) << "Cannot convert undefined axis with non-zero angle.";
    }
    *q = Quaternion();
    return;
  }
  // A quaternion holds the sine and cosine of half the angle, and the vector part must have the
  // sine as its length, whatever the length of the axis.
  const Vector3_32f v = axis / length * std::sin(angle / 2);
  *q = {v.x(), v.y(), v.z(), std::cos(angle / 2)};
}

void QuaternionToAxisAngle(const Quaternion& q, Vector3_32f* axis,
                           float* angle) {
  const Quaternion m = Normalized(q);
  const Vector3_32f v = {m.x, m.y, m.z};
  const float length = Length(v);
  // Without a vector part no direction can be derived, so the axis is a fixed choice. This also
  // catches w = -1, a full turn.
  if (length < kTiny) {
    *axis = {1, 0, 0};
    *angle = 0;
    return;
  }
  *axis = v / length;
  // The arc cosine of w would lose small angles.
  *angle = 2 * std::atan2(length, m.w);
}

// Each term is a product of two components, so q and -q give the same matrix. The caller provides
// room for nine values.
void QuaternionToRotationMatrix(const Quaternion& q, float* rotation) {
  rotation[0] = 1 - 2 * q.y * q.y - 2 * q.z * q.z;
  rotation[1] = 2 * q.x * q.y - 2 * q.z * q.w;
  rotation[2] = 2 * q.x * q.z + 2 * q.y * q.w;
  rotation[3] = 2 * q.x * q.y + 2 * q.z * q.w;
  rotation[4] = 1 - 2 * q.x * q.x - 2 * q.z * q.z;
  rotation[5] = 2 * q.y * q.z - 2 * q.x * q.w;
  rotation[6] = 2 * q.x * q.z - 2 * q.y * q.w;
  rotation[7] = 2 * q.y * q.z + 2 * q.x * q.w;
  rotation[8] = 1 - 2 * q.x * q.x - 2 * q.y * q.y;
}

void EulerToRotationMatrix(float angle_z, float angle_y, float angle_x,
                           float* rotation) {
  CHECK(rotation != nullptr);
  const float cz = std::cos(angle_z), sz = std::sin(angle_z);
  const float cy = std::cos(angle_y), sy = std::sin(angle_y);
  const float cx = std::cos(angle_x), sx = std::sin(angle_x);
  rotation[0] = cz * cy;
  rotation[1] = cz * sy * sx - sz * cx;
  rotation[2] = sz * sx + cz * sy * cx;
  rotation[3] = sz * cy;
  rotation[4] = sz * sy * sx + cz * cx;
  rotation[5] = sz * sy * cx - cz * sx;
  rotation[6] = -sy;
  rotation[7] = cy * sx;
  rotation[8] = cy * cx;
}

void RotationMatrixToEuler(const float* rotation, float* angle_z,
                           float* angle_y, float* angle_x) {
  CHECK(rotation != nullptr);
  *angle_z = std::atan2(rotation[3], rotation[0]);
  *angle_y = std::atan2(-rotation[6], std::sqrt(rotation[8] * rotation[8] +
                                                rotation[7] * rotation[7]));
  *angle_x = std::atan2(rotation[7], rotation[8]);
}

void QuaternionToEuler(const Quaternion& q, float* angle_z, float* angle_y,
                       float* angle_x) {
  float rotation[9];
  QuaternionToRotationMatrix(q, rotation);
  RotationMatrixToEuler(rotation, angle_z, angle_y, angle_x);
}

}  // namespace eis
}  // namespace wireless_android_camera
