/*
 * Converts head poses between angles in degrees and rotation matrices, in two orders of rotation.
 * Angles become a matrix through sines and cosines in double, rounded once per element, and come
 * back through atan2 on the elements of that matrix. The functions for scale, upright and mirrored
 * poses are built on vde_poseMat and vde_poseVec, so a change of rounding or sign there reaches
 * them, too. There is no shared state, and a convention other than the two raises before anything
 * is computed.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr double kPi = 3.14159265358979323846;
// As a float this is slightly more than pi, but toDegrees still rounds it to exactly 180.
constexpr float kHalfTurn = static_cast<float>(kPi);

double toRadians(float degreesA) { return degreesA * kPi / 180; }

ets_Float3DVec toDegrees(float xA, float yA, float zA) {
  const auto convert = [](float angleA) {
    // Multiplies and divides in double and rounds once at the end. Doing this in float or in
    // another order could change the last bit of a pose.
    return static_cast<float>(double{angleA} * 180 / kPi);
  };
  return {convert(xA), convert(yA), convert(zA)};
}

// Callers pass sums of squares as well as single elements. The bound thus means a length of 1e-5
// for the former and a value of 1e-10 for the latter.
bool isZero(float squareA) { return std::abs(squareA) <= 1e-10; }

void requireKnown(vde_EulerConvention conventionA, const char* signatureA) {
  if (conventionA == vde_EULER_ZYX || conventionA == vde_EULER_ZXY) return;
  throw ert_Error("%s:\nunhandled convention '%i'", signatureA, conventionA);
}

// With the names of the angles that the first convention gives the axes: x
// tilts, y pans, z rolls.
ets_Float3DVec poseVecZYX(const float (&m)[3][3]) {
  const float across = m[2][1] * m[2][1] + m[2][2] * m[2][2];
  if (!isZero(m[2][2])) {
    // Two sets of angles describe the same turn. The sign picks the one whose tilt is within 90
    // degrees and lets the pan go beyond. For a pan of 120, m[2][2] is -0.5 and m[2][0] is 0.866,
    // so atan2(0.866, -0.5) gives 120 again.
    const float sign = m[2][2] >= 0 ? 1.0f : -1.0f;
    return toDegrees(std::atan2(-sign * m[2][1], sign * m[2][2]),
                     std::atan2(m[2][0], sign * std::sqrt(across)),
                     std::atan2(sign * m[1][0], sign * m[0][0]));
  }
  if (!isZero(across)) {
    return toDegrees(m[2][1] < 0 ? kHalfTurn : -kHalfTurn,
                     std::atan2(m[2][0], std::sqrt(across)),
                     std::atan2(m[1][0], m[0][0]));
  }
  // Here tilt and roll turn about the same axis and cannot be told apart. The tilt is set to 0 and
  // the roll takes the whole turn.
  return toDegrees(0, m[2][0] > 0 ? kHalfTurn : -kHalfTurn,
                   std::atan2(-m[0][1], m[1][1]));
}

ets_Float3DVec poseVecZXY(const float (&m)[3][3]) {
  const float across = m[2][0] * m[2][0] + m[2][2] * m[2][2];
  if (isZero(m[2][2]) && isZero(across)) {
    return toDegrees(m[2][1] < 0 ? kHalfTurn : -kHalfTurn, 0,
                     std::atan2(-m[1][2], -m[0][2]));
  }
  const float halfTurn = m[2][0] > 0 ? kHalfTurn : -kHalfTurn;
  // The root stands for the cosine of the tilt and is not negative, which keeps the tilt within 90
  // degrees.
  return toDegrees(std::atan2(-m[2][1], std::sqrt(across)),
                   isZero(m[2][2]) ? halfTurn : std::atan2(m[2][0], m[2][2]),
                   std::atan2(-m[0][1], m[1][1]));
}

}  // namespace

ets_Float3DMat vde_poseMat(const ets_Float3DVec& poseVecA,
                           vde_EulerConvention conventionA) {
  requireKnown(conventionA,
               "ets_Float3DMat vde_poseMat( const ets_Float3DVec& poseVecA, "
               "vde_EulerConvention conventionA )");
  double x = toRadians(poseVecA.x);
  double y = toRadians(poseVecA.y);
  const double z = toRadians(poseVecA.z);
  // Away from where two of the angles become one.
  if (std::cos(x) < 0.0001) x *= 0.9999;
  // A pan of 90 becomes 89.991. One just above 90 has a negative cosine and is made larger
  // instead, so it stays on its side.
  if (std::abs(std::cos(y)) < 0.0001) y *= std::cos(y) < 0 ? 1.0001 : 0.9999;

  const double sx = std::sin(x), cx = std::cos(x);
  const double sy = std::sin(y), cy = std::cos(y);
  const double sz = std::sin(z), cz = std::cos(z);
  const auto mat = [](double m00A, double m01A, double m02A, double m10A,
                      double m11A, double m12A, double m20A, double m21A,
                      double m22A) {
    const auto f = [](double valueA) { return static_cast<float>(valueA); };
    return ets_Float3DMat(f(m00A), f(m01A), f(m02A), f(m10A), f(m11A), f(m12A),
                          f(m20A), f(m21A), f(m22A));
  };
  if (conventionA == vde_EULER_ZYX) {
    // poseVecZYX reads tilt and pan from the last row and roll from the first column. Signs here
    // and there must change together.
    return mat(cy * cz, sx * sy * cz - cx * sz, -cx * sy * cz - sx * sz,
               cy * sz, sx * sy * sz + cx * cz, sx * cz - cx * sy * sz,  //
               sy, -sx * cy, cx * cy);
  }
  // In this order the tilt stands alone in the last row, as -sx, and the pan is the ratio of the
  // elements beside it.
  return mat(cy * cz - sx * sy * sz, -cx * sz, -sx * cy * sz - sy * cz,
             sx * sy * cz + cy * sz, cx * cz, sx * cy * cz - sy * sz,  //
             cx * sy, -sx, cx * cy);
}

ets_Float3DVec vde_poseVec(const ets_Float3DMat& poseMatA,
                           vde_EulerConvention conventionA) {
  requireKnown(conventionA,
               "ets_Float3DVec vde_poseVec( const ets_Float3DMat& poseMatA, "
               "vde_EulerConvention conventionA )");
  // Both arguments of each atan2 grow with the matrix, so a positive scale cancels out.
  return conventionA == vde_EULER_ZYX ? poseVecZYX(poseMatA.m)
                                      : poseVecZXY(poseMatA.m);
}

ets_Float3DMat vde_rigidMat(const ets_FloatVec& rigidVecA,
                            vde_EulerConvention conventionA) {
  constexpr char kFunction[] =
      "ets_Float3DMat vde_rigidMat( const ets_FloatVec& rigidVecA, "
      "vde_EulerConvention conventionA )";
  requireKnown(conventionA, kFunction);
  // Checked before the elements are read. Further elements are ignored.
  if (rigidVecA.size() < 4) {
    throw ert_Error("%s:\nrigidVecA.size() < 4", kFunction);
  }
  return vde_poseMat({rigidVecA[0], rigidVecA[1], rigidVecA[2]}, conventionA) *
         rigidVecA[3];
}

ets_FloatVec vde_rigidVec(const ets_Float3DMat& rigidMatA,
                          vde_EulerConvention conventionA) {
  requireKnown(conventionA,
               "ets_FloatVec vde_rigidVec( const ets_Float3DMat& rigidMatA, "
               "vde_EulerConvention conventionA )");
  ets_FloatVec rigidVec = vde_poseFloatVec(vde_poseVec(rigidMatA, conventionA));
  // A rotation scaled by s has the determinant s * s * s, so a scale of 2 gives 8 and its cube
  // root 2. A negative determinant gives NaN.
  rigidVec.append(
      static_cast<float>(std::pow(double{rigidMatA.det()}, 1.0 / 3)));
  return rigidVec;
}

ets_Float3DMat vde_rollMat(const ets_Float2DMat& matA) {
  // Uses the second column alone, which holds -sin and cos of the roll. Mirroring x before the
  // turn changes the first column, so it does not disturb the result.
  return ets_Float3DMat().rotationZ(std::atan2(-matA.m[0][1], matA.m[1][1]));
}

void vde_uprightPose(ets_Float3DMat& poseMatA,
                     vde_EulerConvention conventionA) {
  ets_Float3DVec pose = vde_poseVec(poseMatA, conventionA);
  pose.z = 0;
  poseMatA = vde_poseMat(pose, conventionA);
}

void vde_mirrorPose(ets_Float3DMat& poseMatA, vde_EulerConvention conventionA) {
  ets_Float3DVec pose = vde_poseVec(poseMatA, conventionA);
  pose.y = -pose.y;
  // Tilt and roll stay as they were. The matrix is built anew from angles, so a scale that it had
  // is lost.
  poseMatA = vde_poseMat(pose, conventionA);
}

ets_FloatVec vde_poseFloatVec(const ets_Float3DVec& poseVecA) {
  ets_FloatVec vec;
  // vde_rigidMat reads the angles in this order, and vde_rigidVec appends the scale after them.
  for (const float angle : {poseVecA.x, poseVecA.y, poseVecA.z}) {
    vec.append(angle);
  }
  return vec;
}

FACE_NAMESPACE_END
