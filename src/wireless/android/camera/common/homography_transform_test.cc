/*
 * Checks the matrix arithmetic, the fits between quads, the coordinate conversions and the
 * two-edge warps against values worked out by hand or against a second way to the same result.
 * Results that involve rounding are compared within a tolerance suited to their size, the others
 * exactly. Captured logs confirm the reason for a refusal, and the values read afterwards confirm
 * that it changed nothing. Broken preconditions end the process and are therefore tested as
 * deaths.
 */
#include "wireless/android/camera/common/homography_transform.h"

#include <cmath>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using ::testing::ElementsAre;
using ::testing::ElementsAreArray;
using ::testing::FloatNear;
using ::testing::IsEmpty;
using ::testing::Pointwise;

// A list without exactly nine values fails the calling test and leaves the identity.
HomographyTransform Make(const std::vector<float>& values) {
  HomographyTransform transform;
  EXPECT_TRUE(transform.Set(values));
  return transform;
}

Quad MakeQuad(const std::vector<float>& points) {
  Quad quad;
  EXPECT_TRUE(quad.Set(points));
  return quad;
}

// Two of them do not commute, and neither has a last value of 1.
HomographyTransform Tilt() {
  return Make({1.1f, 0.2f, 3, -0.1f, 0.9f, 5, 0.01f, -0.02f, 2});
}
HomographyTransform Shear() {
  return Make({0.8f, 0.5f, -2, 0, 1.2f, 1, 0.02f, 0.01f, 0.5f});
}

// Callers wrap the expected list in parentheses, since the preprocessor would otherwise split it
// at its commas. Pasted after the type, the wrapped list becomes a constructor call.
#define EXPECT_VALUES_NEAR(values, expected, tolerance) \
  EXPECT_THAT(values,                                   \
              Pointwise(FloatNear(tolerance), std::vector<float> expected))

TEST(HomographyTransformTest, StartsAsTheIdentity) {
  EXPECT_THAT(HomographyTransform().Values(),
              ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1));
}

TEST(HomographyTransformTest, TakesExactlyNineValues) {
  HomographyTransform transform = Tilt();
  // Eight values and the zero values of an empty transform are both refused, and the comparison at
  // the end shows that Tilt's values survived.
  EXPECT_FALSE(transform.Set(std::vector<float>(8, 1)));
  EXPECT_FALSE(transform.Set(HomographyTransform::Empty()));
  EXPECT_TRUE(transform.Set(transform));
  EXPECT_THAT(transform.Values(), ElementsAreArray(Tilt().Values()));
}

TEST(HomographyTransformTest, AnEmptyTransformStaysSoUntilItIsSet) {
  HomographyTransform transform = HomographyTransform::Empty();
  EXPECT_THAT(transform.Values(), IsEmpty());
  // A copy carries the flag along, so it is empty too.
  EXPECT_THAT(HomographyTransform(transform).Values(), IsEmpty());
  EXPECT_TRUE(transform.Set(Tilt()));
  EXPECT_EQ(transform.Values().size(), 9u);
}

TEST(HomographyTransformTest, ZoomScalesMappedPoints) {
  HomographyTransform transform;
  EXPECT_TRUE(transform.Zoom(2));
  const Vector3_32f p = transform.TransformPoint({3, 4, 1});
  // The zoom left z at 0.5, so only the quotient shows the doubled point.
  EXPECT_EQ(p / p.z(), (Vector3_32f{6, 8, 1}));

  base::LogCapture log;
  EXPECT_FALSE(transform.Zoom(0));
  EXPECT_THAT(log.Errors(), ElementsAre("The zoom factor can't be 0!"));
  // Still the 0.5 of the first zoom: the refused one did not touch the bottom row.
  EXPECT_EQ(transform[8], 0.5f);
}

TEST(HomographyTransformTest, NormalizesByTheLastValue) {
  HomographyTransform transform = Make({2, 0, 0, 0, 2, 0, 0, 0, 2});
  EXPECT_TRUE(transform.NormalizeByLastValue());
  EXPECT_THAT(transform.Values(), ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1));

  base::LogCapture log;
  // The values before the 0 are all different, so the comparison below would notice any change to
  // them.
  transform = Make({1, 2, 3, 4, 5, 6, 7, 8, 0});
  EXPECT_FALSE(transform.NormalizeByLastValue());
  EXPECT_THAT(log.Errors(), ElementsAre("The last value can't be 0!"));
  EXPECT_THAT(transform.Values(), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 0));
}

TEST(HomographyTransformTest, NormalizesByTheMiddleSingularValue) {
  // The singular values are 4, 2 and 1. The middle one is neither the first nor the last on this
  // diagonal, so choosing by position in the matrix would fail.
  HomographyTransform transform = Make({1, 0, 0, 0, 4, 0, 0, 0, 2});
  EXPECT_TRUE(transform.NormalizeBySingularValue());
  EXPECT_VALUES_NEAR(transform.Values(), ({0.5f, 0, 0, 0, 2, 0, 0, 0, 1}),
                     1e-6f);

  base::LogCapture log;
  // The singular values are 3, 0 and 0: the largest is usable, but the middle one is not.
  transform = Make({3, 0, 0, 0, 0, 0, 0, 0, 0});
  EXPECT_FALSE(transform.NormalizeBySingularValue());
  EXPECT_THAT(log.Errors(),
              ElementsAre("The second singular value can't be 0!"));
  // Such values make the decomposition itself report failure, which is a different branch from the
  // zero above.
  for (const float wild : {NAN, INFINITY}) {
    EXPECT_FALSE(
        Make({1, 0, wild, 0, 1, 0, 0, 0, 1}).NormalizeBySingularValue());
  }
}

TEST(HomographyTransformTest, PreMultiplyAppliesTheOtherLast) {
  HomographyTransform both = Tilt();
  both.PreMultiply(Shear());
  const Vector3_32f p{3, 4, 1};
  // Tilt acts first and Shear second. The two do not commute, so a product taken in the wrong
  // order would miss these numbers.
  const Vector3_32f expected = Shear().TransformPoint(Tilt().TransformPoint(p));
  const Vector3_32f actual = both.TransformPoint(p);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(actual[i], expected[i], 1e-5f);
}

TEST(HomographyTransformTest, MultiplyByInverseUndoesTheOtherFirst) {
  HomographyTransform transform = Shear();
  EXPECT_TRUE(transform.MultiplyByInverse(Tilt()));
  const Vector3_32f p{3, 4, 1};
  // The transform is now Shear times the inverse of Tilt. Feeding it a point that Tilt has already
  // moved cancels Tilt and leaves Shear alone.
  const Vector3_32f actual = transform.TransformPoint(Tilt().TransformPoint(p));
  const Vector3_32f expected = Shear().TransformPoint(p);
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(actual[i], expected[i], 1e-4f);
}

TEST(HomographyTransformTest, InverseTimesTransformIsTheIdentity) {
  HomographyTransform inverse = Tilt();
  // Source and target are the same object, which also checks that no value is overwritten while it
  // is still needed.
  inverse.Inverse(&inverse);
  inverse.PreMultiply(Tilt());
  EXPECT_VALUES_NEAR(inverse.Values(), ({1, 0, 0, 0, 1, 0, 0, 0, 1}), 1e-5f);
}

TEST(HomographyTransformTest, SingularMatrixHasNoFiniteInverse) {
  base::LogCapture log;
  HomographyTransform inverse;
  // The second row is twice the first, so the determinant is 1 * 4 + 2 * (-2) = 0. Its reciprocal
  // is infinite, and the first value of the inverse becomes 4 times that.
  Make({1, 2, 3, 2, 4, 6, 0, 0, 1}).Inverse(&inverse);
  EXPECT_FALSE(std::isfinite(inverse[0]));
  EXPECT_THAT(log.Errors(), IsEmpty());
}

TEST(HomographyTransformTest, ScalesAndAddsEntryByEntry) {
  HomographyTransform transform = Make({1, 2, 3, 4, 5, 6, 7, 8, 9});
  transform.Scale(2);
  // Subtracting the identity touches the diagonal only: 2, 10 and 18 become 1, 9 and 17.
  transform.AddScaled(HomographyTransform(), -1);
  EXPECT_THAT(transform.Values(), ElementsAre(1, 4, 6, 8, 9, 12, 14, 16, 17));
}

TEST(HomographyTransformTest, FromQuadAndToQuadAreConverses) {
  HomographyTransform transform;
  transform.FromQuad(Quad());
  EXPECT_VALUES_NEAR(transform.Values(), ({1, 0, 0, 0, 1, 0, 0, 0, 1}), 1e-6f);

  // The unit quad is 2 wide and 2 high, so an image of 640 x 480 needs the factors 320 and 240,
  // and equal shifts to move its corner from -1 to 0.
  transform.FromQuad(MakeQuad({0, 0, 640, 0, 0, 480, 640, 480}));
  EXPECT_VALUES_NEAR(transform.Values(), ({320, 0, 320, 0, 240, 240, 0, 0, 1}),
                     1e-3f);

  // A trapezoid, whose edges are not parallel, needs a real perspective term. Corner (-1, 1) shows
  // it: u = 4/3, v = 4 and w = 4/3 give (1, 3).
  const std::vector<float> corners = {0, 0, 4, 0, 1, 3, 3, 3};
  transform.FromQuad(MakeQuad(corners));
  EXPECT_VALUES_NEAR(transform.Values(),
                     ({4 / 3.0f, 2 / 3.0f, 2, 0, 2, 2, 0, 1 / 3.0f, 1}), 1e-5f);
  Quad quad;
  transform.ToQuad(&quad);
  EXPECT_THAT(quad.Points(), Pointwise(FloatNear(1e-5f), corners));
}

TEST(HomographyTransformTest, FitStaysExactForPixelCoordinates) {
  // Products such as 4031 * 4000 stand beside columns of ones in this system, about seven orders
  // of magnitude apart, which is what the column scaling has to absorb in single precision.
  const Quad from = MakeQuad({0, 0, 4000, 0, 0, 3000, 4000, 3000});
  const std::vector<float> corners = {35, 20, 3980, 44, 12, 2950, 4031, 3022};
  HomographyTransform transform;
  FitQuadToQuad(&transform, from, MakeQuad(corners));
  Quad to;
  transform.TransformQuad(from, &to);
  EXPECT_THAT(to.Points(), Pointwise(FloatNear(0.02f), corners));
}

TEST(HomographyTransformTest, FitOfACollapsedQuadStaysFinite) {
  HomographyTransform transform;
  // Every source x is 0, so three columns of the system vanish and no unique solution exists. Only
  // finiteness is promised, not a particular transform.
  FitQuadToQuad(&transform, MakeQuad({0, 0, 0, 0, 0, 1, 0, 1}), Quad());
  for (float value : transform.Values()) EXPECT_TRUE(std::isfinite(value));
}

TEST(HomographyCoordinatesTest, NormalizedToPixelsIsNotRescaled) {
  // Pixel (0, 0) is (-1, 1) when normalised, turns to (-1, -1) and so lands on pixel (0, 480),
  // which explains the 480 in the result.
  std::vector<float> quarter_turn = {0, -1, 0, 1, 0, 0, 0, 0, 1};
  HomographyNormalizedToPixels(quarter_turn.data(), 9, 640, 480);
  EXPECT_VALUES_NEAR(quarter_turn, ({0, 4 / 3.0f, 0, -0.75f, 0, 480, 0, 0, 1}),
                     1e-4f);

  // Here w = 0.5 x + 1 with x = px / 320 - 1, which gives 0.0015625 px + 0.5. The last value stays
  // at 0.5, so this direction does not divide.
  std::vector<float> perspective = {1, 0, 0, 0, 1, 0, 0.5f, 0, 1};
  HomographyNormalizedToPixels(perspective.data(), 9, 640, 480);
  EXPECT_VALUES_NEAR(perspective,
                     ({1.5f, 0, -160, 0.375f, 1, -120, 0.0015625f, 0, 0.5f}),
                     1e-4f);
}

TEST(HomographyCoordinatesTest, PixelsToNormalizedMakesTheLastValueOne) {
  // Twice the values expected at the end. The factor disappears in the conversion, and the way
  // back may leave another one, so the result is divided by its last value before the comparison.
  std::vector<float> h = {1.6f, 1, -4, 0, 2.4f, 2, 0.0002f, 0.0004f, 2};
  HomographyPixelsToNormalized(h.data(), 9, 640, 480);
  EXPECT_EQ(h[8], 1);
  HomographyNormalizedToPixels(h.data(), 9, 640, 480);
  const float last = h[8];
  for (float& value : h) value /= last;
  EXPECT_VALUES_NEAR(h, ({0.8f, 0.5f, -2, 0, 1.2f, 1, 0.0001f, 0.0002f, 1}),
                     1e-3f);
}

TEST(HomographyCoordinatesTest, RotationBecomesTheMoveOfThePicture) {
  // A turn to the side by the angle whose tangent is 0.1, focal length 1000,
  // principal point (500, 400): the axis moves by 100 pixels of 500.
  const float c = 1 / std::sqrt(1.01f), s = 0.1f * c;
  std::vector<float> h = {c, 0, s, 0, 1, 0, -s, 0, c};
  RescaleHomographyAxes(h.data(), 9, 1000, 500, 400);
  EXPECT_VALUES_NEAR(h, ({1, 0, 0.2f, 0, 1 / c, 0, -0.05f, 0, 1}), 1e-6f);

  // About the horizontal axis, y of the result points up.
  h = {1, 0, 0, 0, c, s, 0, -s, c};
  // The entry s is multiplied by -1000 / 400 and then divided by c, giving -0.25; -s is multiplied
  // by -400 / 1000, giving 0.04.
  RescaleHomographyAxes(h.data(), 9, 1000, 500, 400);
  EXPECT_VALUES_NEAR(h, ({1 / c, 0, 0, 0, 1, -0.25f, 0, 0.04f, 1}), 1e-6f);
}

TEST(TwoEdgeHomographyTest, EqualEdgesGiveTheirCommonTransform) {
  const Rectangle frame(-1, 2, -3, 4);
  HomographyTransform expected = Tilt();
  expected.PreMultiply(Shear());
  // A fit has the last value 1, so the plain product must be brought to the same scale before
  // values can be compared.
  ASSERT_TRUE(expected.NormalizeByLastValue());
  HomographyTransform actual;
  TwoEdgeHomography(frame, Tilt(), Tilt(), Shear(), &actual);
  EXPECT_THAT(actual.Values(), Pointwise(FloatNear(1e-4f), expected.Values()));
}

TEST(TwoEdgeHomographyTest, EachEdgeFollowsItsOwnTransform) {
  const HomographyTransform up = Make({1, 0, 5, 0, 1, 0, 0, 0, 1});
  const HomographyTransform low = Make({1, 0, -3, 0, 1, 0, 0, 0, 1});
  HomographyTransform warp;
  // The inverses turn the shifts 5 and -3 into -5 and 3. The corners at y = 0 therefore move left
  // by 5 and those at y = 50 move right by 3.
  TwoEdgeHomographyFromInverses(Rectangle(0, 100, 0, 50), up, low,
                                HomographyTransform(), &warp);
  Quad quad;
  warp.TransformQuad(MakeQuad({0, 0, 100, 0, 0, 50, 100, 50}), &quad);
  EXPECT_THAT(quad.Points(),
              Pointwise(FloatNear(1e-3f),
                        std::vector<float>{-5, 0, 95, 0, 3, 50, 103, 50}));
}

TEST(HomographyTransformDeathTest, BrokenPreconditionsAreFatal) {
  const HomographyTransform identity;
  HomographyTransform out;
  float values[9] = {};
  EXPECT_DEATH(identity.Inverse(nullptr), "inv_transform != nullptr");
  EXPECT_DEATH(identity.TransformQuad(Quad(), nullptr), "dst != nullptr");
  EXPECT_DEATH(identity.ToQuad(nullptr), "quad != nullptr");
  EXPECT_DEATH(RescaleHomographyAxes(nullptr, 9, 1, 1, 1),
               "transform != nullptr");
  EXPECT_DEATH(HomographyNormalizedToPixels(values, 8, 640, 480),
               "length == HomographyTransform::kDimension \\(8 vs\\. 9\\)");
  // The first two arguments bound x, and 1 to 0 runs backwards, so the quad refuses the rectangle
  // and the check around that call fires.
  EXPECT_DEATH(TwoEdgeHomography(Rectangle(1, 0, 0, 1), identity, identity,
                                 identity, &out),
               "src_quad\\.SetTo\\(rectangle\\)");
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
