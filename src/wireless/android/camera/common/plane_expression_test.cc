/*
 * Checks plane formulas by assigning them to planes, which is when they are computed. Field
 * supplies planes whose pixels tell their own coordinates, so expected values can be worked out by
 * hand. Besides the arithmetic, the tests pin down which memory an assignment writes to: the
 * present one if the size agrees, also through a view, and new memory otherwise.
 */
#include "wireless/android/camera/common/plane_expression.h"

#include <cstdint>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using FieldPlane = Plane<float, 2>;

// Pixel (x, y) holds (x, 10 y).
FieldPlane Field(int width, int height) {
  FieldPlane plane(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      plane.At(x, y) = {static_cast<float>(x), 10.0f * y};
    }
  }
  return plane;
}

TEST(PlaneExpressionTest, FormulasWorkChannelByChannel) {
  const FieldPlane a = Field(4, 3);
  FieldPlane b = Field(4, 3);
  b.Fill({1, 2});
  FieldPlane result;
  // At (3, 2): (3, 20) - (1, 2) = (2, 18), times (2, 3) = (4, 54), less (0.5, 0) = (3.5, 54).
  result = Vector2_32f{2, 3} * (a - b) - Vector2_32f{0.5f, 0};
  EXPECT_EQ(result.Size(), (Vector2_32i{4, 3}));
  EXPECT_EQ(result.At(0, 0), (Vector2_32f{-2.5f, -6}));
  EXPECT_EQ(result.At(3, 2), (Vector2_32f{3.5f, 54}));
}

TEST(PlaneExpressionTest, CompoundAssignmentWorksInPlace) {
  FieldPlane plane = Field(4, 3);
  const float* const pixels = plane.data;
  plane -= Vector2_32f{1, 5};
  plane *= Vector2_32f{2, 0.5f};
  EXPECT_EQ(plane.data, pixels);
  EXPECT_EQ(plane.At(3, 2), (Vector2_32f{4, 7.5f}));
}

TEST(PlaneExpressionTest, ReadsAndWritesThroughViews) {
  FieldPlane field = Field(6, 5);
  FieldPlane part;
  ASSERT_TRUE(field.SubPlane(1, 2, 2, 2, &part));
  Plane<double, 2> precise;
  precise = Convert<double>(part);
  EXPECT_EQ(precise.Size(), (Vector2_32i{2, 2}));
  EXPECT_EQ(precise.At(1, 1), (Vector<double, 2>{2, 30}));
  // The part covers columns 1 and 2 and rows 2 and 3 of the field, so (2, 3) becomes zero and (3,
  // 3) keeps its value.
  part = Convert<float>(precise) - Vector2_32f{2, 30};
  EXPECT_EQ(field.At(2, 3), Vector2_32f::Zero());
  EXPECT_EQ(field.At(3, 3), (Vector2_32f{3, 30}));
}

TEST(PlaneExpressionTest, SelectsByThreshold) {
  uint8_t pixels[] = {127, 128, 129};
  const Plane<uint8_t, 1> mask(pixels, 3, 1);
  Plane<float, 1> weights;
  weights = Select(mask > 128, 1.0f, 0.25f);
  EXPECT_EQ(weights.At(1, 0), 0.25f);
  EXPECT_EQ(weights.At(2, 0), 1);
  weights = Select(weights < 1.0f, 0.0f, 1.0f);
  EXPECT_EQ(weights.At(1, 0), 0);
  EXPECT_EQ(weights.At(2, 0), 1);
}

TEST(PlaneExpressionTest, AssignmentGivesAReleasedPlaneMemoryAgain) {
  const FieldPlane source = Field(4, 3);
  FieldPlane released = Field(4, 3);
  released.Deallocate();
  // The size still agrees, so only the null pointer tells the assignment that it must allocate.
  released = source - Vector2_32f{1, 0};
  EXPECT_EQ(released.At(3, 2), (Vector2_32f{2, 20}));
}

TEST(PlaneExpressionTest, APlaneMayBecomeAPartOfItself) {
  FieldPlane field = Field(6, 5);
  FieldPlane part;
  ASSERT_TRUE(field.SubPlane(0, 0, 2, 1, &part));
  // The old 6 x 5 memory lives until the last pixel is computed, since part still reads from it.
  // Afterwards part points to released memory and must not be used.
  field = Vector2_32f{3, 1} * part;
  EXPECT_EQ(field.Size(), (Vector2_32i{2, 1}));
  EXPECT_EQ(field.At(0, 0), Vector2_32f::Zero());
  EXPECT_EQ(field.At(1, 0), (Vector2_32f{3, 0}));
}

TEST(PlaneExpressionTest, EmptyPlanesStayEmpty) {
  FieldPlane plane;
  // Width 0 keeps this from asking for memory, which Allocate would refuse.
  plane -= Vector2_32f{1, 1};
  EXPECT_EQ(plane.data, nullptr);
}

TEST(PlaneExpressionDeathTest, OperandsMustHaveOneSize) {
  const FieldPlane a = Field(4, 4), b = Field(4, 5);
  EXPECT_DEATH(a - b, "image size mismatch");
}

TEST(PlaneExpressionDeathTest, AssignmentOfNothingIsFatal) {
  FieldPlane plane = Field(4, 4);
  const FieldPlane empty;
  // Both operands are 0 x 0 and pass the size check; the failure comes from Allocate(0, 0).
  EXPECT_DEATH(plane = empty - empty,
               "Allocate\\(expr\\.Width\\(\\), expr\\.Height\\(\\)\\) memory "
               "allocation fails at image assignment\\.");
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
