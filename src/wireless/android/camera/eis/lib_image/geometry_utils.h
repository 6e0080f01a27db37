#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_GEOMETRY_UTILS_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_GEOMETRY_UTILS_H_

#include "wireless/android/camera/common/vector.h"

// Rotations as quaternions, axis and angle, matrices and Euler angles. Angles
// are radians; a matrix is nine values, row by row. Degenerate input gives the
// harmless answer that each function names.
namespace wireless_android_camera {
namespace eis {

float Dot(const common::Vector3_32f& a, const common::Vector3_32f& b);
float Length(const common::Vector3_32f& v);

// x i + y j + z k + w. A rotation is one of length 1; the identity to begin
// with.
struct Quaternion {
  float x = 0;
  float y = 0;
  float z = 0;
  float w = 1;
};

Quaternion operator+(const Quaternion& a, const Quaternion& b);
Quaternion operator*(const Quaternion& q, float factor);
Quaternion operator/(const Quaternion& q, float divisor);

float Dot(const Quaternion& a, const Quaternion& b);
float SquaredNorm(const Quaternion& q);
float Norm(const Quaternion& q);
// Not a number for length 0.
Quaternion Normalized(const Quaternion& q);

// Turns by `b` first, then by `a`.
Quaternion QuaternionMultiply(const Quaternion& a, const Quaternion& b);

// Near length 0, where there is none, the conjugate.
Quaternion QuaternionInverse(const Quaternion& q);

// The rotation at `t`, kept within [0, 1], of the short way from `q0` to `q1`.
// `fallback` is the answer if their dot product is no cosine.
Quaternion Slerp(const Quaternion& q0, const Quaternion& q1, float t,
                 const Quaternion& fallback);
Quaternion Slerp(const Quaternion& q0, const Quaternion& q1, float t);

// Half the angle of the rotation that leads from `a` to `b`, in [0, pi / 2].
float AngleBetweenQuaternions(const Quaternion& a, const Quaternion& b);

// The axis may have any length. Without an axis, the identity.
void AxisAngleToQuaternion(const common::Vector3_32f& axis, float angle,
                           Quaternion* q);

// The angle lies in [0, 2 pi]. The identity has the axis (1, 0, 0).
void QuaternionToAxisAngle(const Quaternion& q, common::Vector3_32f* axis,
                           float* angle);

// `q` must have length 1.
void QuaternionToRotationMatrix(const Quaternion& q, float* rotation);

// Rz(angle_z) * Ry(angle_y) * Rx(angle_x), and back.
void EulerToRotationMatrix(float angle_z, float angle_y, float angle_x,
                           float* rotation);
void RotationMatrixToEuler(const float* rotation, float* angle_z,
                           float* angle_y, float* angle_x);
void QuaternionToEuler(const Quaternion& q, float* angle_z, float* angle_y,
                       float* angle_x);

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_GEOMETRY_UTILS_H_
