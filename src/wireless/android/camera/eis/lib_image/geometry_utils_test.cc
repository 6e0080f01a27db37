/*
 * Checks the rotation functions against turns with known results and against each other. Turn
 * builds the quaternions from an axis and an angle, so those tests rely on AxisAngleToQuaternion,
 * and Rotate applies one to a vector by way of its matrix. Where two routes lead to the same
 * rotation, as with Euler angles and a product of quaternions, both are taken and compared.
 */
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"

#include <cmath>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::Vector3_32f;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

constexpr float kPi = 3.14159265f;

Quaternion Turn(const Vector3_32f& axis, float angle) {
  Quaternion q;
  AxisAngleToQuaternion(axis, angle, &q);
  return q;
}

// Compares component by component, so a quaternion and its negative count as different here.
void ExpectNear(const Quaternion& actual, const Quaternion& expected) {
  EXPECT_NEAR(actual.x, expected.x, 1e-6f);
  EXPECT_NEAR(actual.y, expected.y, 1e-6f);
  EXPECT_NEAR(actual.z, expected.z, 1e-6f);
  EXPECT_NEAR(actual.w, expected.w, 1e-6f);
}

Vector3_32f Rotate(const Quaternion& q, const Vector3_32f& v) {
  float r[9];
  QuaternionToRotationMatrix(q, r);
  return {r[0] * v.x() + r[1] * v.y() + r[2] * v.z(),
          r[3] * v.x() + r[4] * v.y() + r[5] * v.z(),
          r[6] * v.x() + r[7] * v.y() + r[8] * v.z()};
}

TEST(QuaternionTest, ConvertsFromAndToAxisAndAngle) {
  // Half of pi has the sine 1 and the cosine 0, and the axis of length 2 is brought to 1, which
  // leaves (0, 0, 1, 0).
  ExpectNear(Turn({0, 0, 2}, kPi), {0, 0, 1, 0});

  Vector3_32f axis;
  float angle;
  // Any length will do.
  QuaternionToAxisAngle(Turn({3, 0, 4}, 4) * 5, &axis, &angle);
  EXPECT_NEAR(axis.x(), 0.6f, 1e-6f);
  EXPECT_NEAR(axis.z(), 0.8f, 1e-6f);
  EXPECT_NEAR(angle, 4, 1e-5f);

  // Here w is about 1 - 1.25e-7, barely distinct from 1 as a float, so the angle has to come from
  // the vector part.
  QuaternionToAxisAngle(Turn({0, 1, 0}, 1e-3f), &axis, &angle);
  EXPECT_NEAR(angle, 1e-3f, 1e-7f);

  QuaternionToAxisAngle(Quaternion(), &axis, &angle);
  EXPECT_EQ(axis, (Vector3_32f{1, 0, 0}));
  EXPECT_EQ(angle, 0);
}

TEST(QuaternionTest, WithoutAnAxisThereIsNoTurn) {
  base::LogCapture log;
  ExpectNear(Turn({0, 0, 0}, 0), Quaternion());
  EXPECT_THAT(log.Warnings(), IsEmpty());
  ExpectNear(Turn({0, 0, 0}, 1), Quaternion());
  EXPECT_THAT(
      log.Warnings(),
      ElementsAre("Cannot convert undefined axis with non-zero angle."));
}

TEST(QuaternionTest, ProductTurnsByTheSecondFactorFirst) {
  const Quaternion x = Turn({1, 0, 0}, kPi / 2);
  const Quaternion z = Turn({0, 0, 1}, kPi / 2);
  // About z: x -> y. Then about x: y -> z.
  const Vector3_32f v = Rotate(QuaternionMultiply(x, z), {1, 0, 0});
  EXPECT_NEAR(v.x(), 0, 1e-6f);
  EXPECT_NEAR(v.y(), 0, 1e-6f);
  EXPECT_NEAR(v.z(), 1, 1e-6f);
}

TEST(QuaternionTest, InverseUndoesARotation) {
  const Quaternion q = Turn({1, -2, 3}, 1.2f);
  ExpectNear(QuaternionMultiply(q, QuaternionInverse(q)), Quaternion());
  // At length 3 the conjugate alone wouldn't do: it has to be divided by 9.
  ExpectNear(QuaternionMultiply(QuaternionInverse(q * 3), q * 3), Quaternion());

  base::LogCapture log;
  // The square of 0.0005 is 2.5e-7, below the limit of 1e-6, so the conjugate comes back
  // undivided.
  ExpectNear(QuaternionInverse({0, 0.0005f, 0, 0}), {0, -0.0005f, 0, 0});
  EXPECT_THAT(log.Infos(),
              ElementsAre("quaternion squared norm 2.5e-07 is too small."));
}

struct SlerpCase {
  const char* name;
  float from_angle, to_angle, t, expected_angle;
};

class SlerpTest : public testing::TestWithParam<SlerpCase> {};

TEST_P(SlerpTest, TurnsEvenlyOnTheShortWay) {
  const SlerpCase& c = GetParam();
  const Vector3_32f axis = {1, 2, -2};
  const Quaternion q =
      Slerp(Turn(axis, c.from_angle), Turn(axis, c.to_angle) * -2, c.t);
  const Quaternion expected = Turn(axis, c.expected_angle);
  // A quaternion and its negative are one rotation.
  ExpectNear(q * (Dot(q, expected) < 0 ? -1 : 1), expected);
  EXPECT_NEAR(Norm(q), 1, 1e-6f);
}

// AcrossZero goes from 0.5 to what is really -0.5, so halfway is 0 and not pi. NearlyParallel has
// half angles 0.005 apart, a cosine above 0.9995, and so takes the linear branch. The last two
// cases need t to be clamped.
INSTANTIATE_TEST_SUITE_P(
    Quaternion, SlerpTest,
    testing::Values(SlerpCase{"Quarter", 0.2f, 1.0f, 0.25f, 0.4f},
                    SlerpCase{"AcrossZero", 0.5f, 2 * kPi - 0.5f, 0.5f, 0},
                    SlerpCase{"NearlyParallel", 1, 1.01f, 0.5f, 1.005f},
                    SlerpCase{"SameRotation", 1, 1, 0.5f, 1},
                    SlerpCase{"BeforeTheStart", 0.2f, 1.0f, -3, 0.2f},
                    SlerpCase{"BehindTheEnd", 0.2f, 1.0f, 7, 1.0f}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(QuaternionTest, AngleBetweenIsHalfTheTurn) {
  const Quaternion a = Turn({1, 0, 0}, 0.3f);
  const Quaternion b = Turn({1, 0, 0}, 1.1f);
  // The turns differ by 0.8, of which the function returns half.
  EXPECT_NEAR(AngleBetweenQuaternions(a, b), 0.4f, 1e-5f);
  EXPECT_NEAR(AngleBetweenQuaternions(a, b * -3), 0.4f, 1e-5f);
  EXPECT_NEAR(AngleBetweenQuaternions(a, a * -1), 0, 1e-6f);
  // The cosine of 1e-4 rounds to 1 in a float, so an arc cosine would give 0 here.
  EXPECT_NEAR(AngleBetweenQuaternions(a, Turn({1, 0, 0}, 0.3002f)), 1e-4f,
              1e-6f);
}

TEST(EulerTest, MatrixTurnsAboutXThenYThenZ) {
  // z and x lie beyond a quarter turn to test the quadrants, but y must stay within pi / 2 to come
  // back as the same angle.
  const float z = -2.8f, y = 1.2f, x = 2.9f;
  const Quaternion q = QuaternionMultiply(
      Turn({0, 0, 1}, z),
      QuaternionMultiply(Turn({0, 1, 0}, y), Turn({1, 0, 0}, x)));
  float from_euler[9], from_quaternion[9];
  EulerToRotationMatrix(z, y, x, from_euler);
  QuaternionToRotationMatrix(q, from_quaternion);
  for (int i = 0; i < 9; ++i) {
    EXPECT_NEAR(from_euler[i], from_quaternion[i], 1e-6f) << i;
  }

  float angle_z, angle_y, angle_x;
  RotationMatrixToEuler(from_euler, &angle_z, &angle_y, &angle_x);
  EXPECT_NEAR(angle_z, z, 1e-5f);
  EXPECT_NEAR(angle_y, y, 1e-5f);
  EXPECT_NEAR(angle_x, x, 1e-5f);
  QuaternionToEuler(q, &angle_z, &angle_y, &angle_x);
  EXPECT_NEAR(angle_z, z, 1e-5f);
  EXPECT_NEAR(angle_y, y, 1e-5f);
  EXPECT_NEAR(angle_x, x, 1e-5f);
}

TEST(EulerDeathTest, MatrixMustExist) {
  // These need no values, as the check on the matrix ends the process before anything is written
  // to them.
  float a, b, c;
  EXPECT_DEATH(EulerToRotationMatrix(0, 0, 0, nullptr), "rotation != nullptr");
  EXPECT_DEATH(RotationMatrixToEuler(nullptr, &a, &b, &c),
               "rotation != nullptr");
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
