/*
 * Checks lens and radial corrections against numbers that can be worked out by hand. A calibration
 * with round values goes through the Create functions, and single points or table entries of the
 * result are compared with the expected ones. The table fillers also get plain curves as lambdas,
 * so that curves that end, turn back or are invalid can be tried without a lens.
 */
#include "wireless/android/camera/orthane/lib_orthane/warpfield.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Vector2_32f;
using testing::Each;
using testing::ElementsAre;
using testing::FloatEq;
using testing::FloatNear;

// With focal length 1000 and centre 500, pixel (1500, 1000) is (1, 0.5) in focal lengths.
// Coefficients go in by position: k1, k2, p1, p2, k3 to k6, then s1 to s4. A shorter list leaves
// out the last ones.
GeometricCalibration Calibration(const std::vector<float>& coefficients) {
  GeometricCalibration calibration;
  calibration.set_focal_length_x(1000);
  calibration.set_focal_length_y(1000);
  calibration.set_principal_point_x(500);
  calibration.set_principal_point_y(500);
  for (const float c : coefficients) calibration.add_radial_distortion(c);
  return calibration;
}

struct DistortCase {
  const char* name;
  std::vector<float> coefficients;
  Vector2_32f distorted;  // Where (1, 0.5) focal lengths from the centre goes.
};

class DistortTest : public testing::TestWithParam<DistortCase> {};

// Apart from the pinhole, a case sets a single coefficient, so a swapped index shows up. k4 to k6
// divide where k1 to k3 multiply: 1 + 0.8 * 1.25 = 2 halves the point.
TEST_P(DistortTest, AppliesEachCoefficient) {
  const LensCorrection lens =
      *CreateLensCorrection(Calibration(GetParam().coefficients));
  const Vector2_32f distorted = lens.Distort({1500, 1000});
  EXPECT_NEAR(distorted.x(), 500 + 1000 * GetParam().distorted.x(), 1e-3f);
  EXPECT_NEAR(distorted.y(), 500 + 1000 * GetParam().distorted.y(), 1e-3f);
}

// r^2 = 1.25, r^4 = 1.5625, r^6 = 1.953125.
INSTANTIATE_TEST_SUITE_P(
    LensCorrection, DistortTest,
    testing::Values(
        DistortCase{"Pinhole", {}, {1, 0.5f}},
        DistortCase{"K1", {0.1f}, {1.125f, 0.5625f}},
        DistortCase{"K2", {0, 0.1f}, {1.15625f, 0.578125f}},
        // Tilts: 2 p1 x y and p1 (r^2 + 2 y^2), and the other way round.
        DistortCase{"P1", {0, 0, 0.1f}, {1.1f, 0.675f}},
        DistortCase{"P2", {0, 0, 0, 0.1f}, {1.325f, 0.6f}},
        DistortCase{"K3", {0, 0, 0, 0, 0.1f}, {1.1953125f, 0.59765625f}},
        DistortCase{"K4", {0, 0, 0, 0, 0, 0.8f}, {0.5f, 0.25f}},
        DistortCase{"K5", {0, 0, 0, 0, 0, 0, 0.64f}, {0.5f, 0.25f}},
        DistortCase{"K6", {0, 0, 0, 0, 0, 0, 0, 0.512f}, {0.5f, 0.25f}},
        DistortCase{"S1", {0, 0, 0, 0, 0, 0, 0, 0, 0.1f}, {1.125f, 0.5f}},
        DistortCase{"S2", {0, 0, 0, 0, 0, 0, 0, 0, 0, 0.1f}, {1.15625f, 0.5f}},
        DistortCase{"S3", {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0.1f}, {1, 0.625f}},
        DistortCase{
            "S4", {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0.1f}, {1, 0.65625f}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(LensCorrectionTest, SeesTheCallersImage) {
  LensCorrection lens = *CreateLensCorrection(Calibration({0.1f}));
  // Half the calibration's resolution, and starting at its pixel (500, 500).
  lens.similarity = ImageSimilarity({500, 500}, 0.5f);
  // (500, 0) / 0.5 + (500, 500) is calibration pixel (1500, 500), one focal length from the
  // centre. There the factor is 1.1, which gives 1600, and (1600 - 500) * 0.5 = 550.
  const Vector2_32f distorted = lens.Distort({500, 0});
  EXPECT_NEAR(distorted.x(), 550, 1e-3f);
  EXPECT_NEAR(distorted.y(), 0, 1e-3f);

  lens.zoom = 0.5f;  // Shows what lies half as far out.
  // Half a focal length has r^2 = 0.25, hence the factor 1 + 0.1 * 0.25.
  EXPECT_NEAR(lens.Distort({500, 0}).x(), 250 * 1.025f, 1e-3f);
}

TEST(RadialMappingTest, TakesTheFactorOfTheWholeRadius) {
  RadialMapping mapping;
  mapping.table = {1, 2, 3};
  EXPECT_EQ(mapping.Apply({1.9f, 0}), (Vector2_32f{3.8f, 0}));
  EXPECT_EQ(mapping.Apply({0, 10}), (Vector2_32f{0, 30}));

  mapping.centre = {100, 100};
  mapping.similarity = ImageSimilarity({99, 100}, 2);
  // (4, 0) / 2 + (99, 100) lies one pixel to the right of the centre.
  EXPECT_EQ(mapping.Apply({4, 0}), (Vector2_32f{6, 0}));
}

TEST(RadialTableTest, HoldsFactorsBothWays) {
  std::vector<float> table(4);
  // For r^2 the factor f(r) / r is r itself. Entry 0, where that would divide by zero, is 1
  // whatever the curve.
  FillForwardTable([](float radius) { return radius * radius; }, &table);
  EXPECT_THAT(table, ElementsAre(1, 1, 2, 3));

  // The inverse of 2 r, up to radius 3.
  ASSERT_TRUE(FillInverseTable([](float r) { return 2 * r; }, &table).ok());
  EXPECT_THAT(table,
              ElementsAre(1, FloatEq(0.5f), FloatEq(0.5f), FloatEq(0.5f)));
  std::vector<float> smallest(1);
  FillForwardTable([](float) { return 7; }, &smallest);
  EXPECT_THAT(smallest, ElementsAre(1));
}

TEST(RadialTableTest, RepeatsTheLastFactorWhereTheCurveEnds) {
  // Up to radius 12, distorted radii reach 6.
  std::vector<float> table(10);
  const auto slow = [](float r) { return r * (1 - r / 24); };
  ASSERT_TRUE(FillInverseTable(slow, &table).ok());
  // The factor times k is the undistorted radius, which the curve must take back to k. For k = 4
  // the factor is near 1.27, and 5.07 * (1 - 5.07 / 24) is about 4.
  for (int k = 1; k < 5; ++k) {
    EXPECT_NEAR(slow(table[k] * k), k, 0.05f) << k;
  }
  EXPECT_GT(table[5], table[4]);
  EXPECT_THAT(std::vector<float>(table.begin() + 6, table.end()),
              Each(table[5]));
}

TEST(RadialTableTest, StopsWhereTheCurveTurnsBack) {
  std::vector<float> table(20);
  // Rises to 5 at radius 10 and falls again: distorted radii below 5 have two origins, those above
  // it none. So the factor of 4 is the last one.
  const auto folding = [](float r) { return r * (1 - r / 20); };
  ASSERT_TRUE(FillInverseTable(folding, &table).ok());
  for (int k = 1; k < 5; ++k) {
    EXPECT_NEAR(folding(table[k] * k), k, 0.05f) << k;
  }
  EXPECT_THAT(std::vector<float>(table.begin() + 5, table.end()),
              Each(table[4]));
}

TEST(RadialTableTest, RefusesCurvesThatLeadNowhere) {
  std::vector<float> table(10);
  const util::Status invalid =
      util::InvalidArgumentError("Invalid distortion curve.");
  EXPECT_EQ(FillInverseTable([](float r) { return -r; }, &table), invalid);
  EXPECT_EQ(FillInverseTable([](float) { return std::nanf(""); }, &table),
            invalid);
}

TEST(UndistortionTableTest, UndoesTheZoom) {
  const RadialMapping plain = *CreateUndistortionTable(Calibration({}), 96, 1);
  // The entries run a little past the radius asked for, up to 99.
  EXPECT_EQ(plain.table.size(), 100);
  EXPECT_THAT(plain.table, Each(FloatNear(1, 1e-5f)));
  EXPECT_EQ(plain.centre, (Vector2_32f{500, 500}));

  const RadialMapping zoomed = *CreateUndistortionTable(Calibration({}), 96, 4);
  // A zoom by 4 brings radius 12.5 to 50, and 12.5 / 50 leads back.
  EXPECT_FLOAT_EQ(zoomed.table[50], 0.25f);
}

// Only one cubic passes through four given points, so whichever neighbours are chosen must give it
// back, up to rounding. The nodes are unevenly spaced, -2 falls on one of them, and -3 and 6 lie
// beyond the ends.
TEST(LagrangianInterpolatorTest, FollowsCubicsExactly) {
  const auto cubic = [](float x) { return x * x * x - 2 * x; };
  std::vector<float> x = {-2, -1, 0, 2, 3, 5};
  std::vector<float> y;
  for (const float v : x) y.push_back(cubic(v));
  const LagrangianInterpolator interpolator(x, y);
  for (const float v : {-3.0f, -2.0f, -1.5f, 0.5f, 2.5f, 4.5f, 6.0f}) {
    EXPECT_NEAR(interpolator(v), cubic(v), 1e-3f) << v;
  }
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
