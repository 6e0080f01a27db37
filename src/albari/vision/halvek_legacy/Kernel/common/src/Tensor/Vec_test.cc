/*
 * Pins down the arithmetic, conversions and stream forms of the 2D and 3D vectors of int32, float
 * and double. Expected values are worked out by hand and sit mostly at the edges: zero vectors,
 * NaN, overflow, halves and angles at the ends of their range. Float vectors compare with a
 * tolerance, so where exact values matter the tests look at written bytes or at single elements.
 */
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kPi = 3.14159265f;

TEST(VecTest, ComesBackFromBothStreamForms) {
  EXPECT_EQ(written(ets_Float2DVec(1.5f, -2)), "( 1.5, -2 )");
  EXPECT_EQ(written(ets_Int3DVec(1, -2, 3)), "( 1, -2, 3 )");
  // Just the elements, four bytes each with the lowest first; -2 in two's complement is FE FF FF
  // FF.
  EXPECT_EQ(written(ets_Int2DVec(1, -2), esm_IO_BINARY),
            std::string("\1\0\0\0\xFE\xFF\xFF\xFF", 8));

  ets_Int3DVec triple;
  readFrom("(1,-2,3)", triple);
  EXPECT_EQ(written(triple), "( 1, -2, 3 )");
  const ets_Double3DVec precise(1.0 / 3, -1e300, 0);
  ets_Double3DVec read;
  readFrom(written(precise, esm_IO_BINARY), read, esm_IO_BINARY);
  // Comparing bytes demands that 1.0 / 3 comes back to the last bit.
  EXPECT_EQ(written(read, esm_IO_BINARY), written(precise, esm_IO_BINARY));
}

TEST(VecTest, KeepsItsValueWhenTheTextIsWrong) {
  ets_Float2DVec vec(1, 2);
  // The error comes at the second comma, after 3 and 4 have been read. The vector must not take
  // them before the closing bracket is found.
  EXPECT_THAT(errorOf([&] { readFrom("( 3, 4, 5 )", vec); }),
              testing::HasSubstr("expected ')'"));
  EXPECT_EQ(vec, ets_Float2DVec(1, 2));
}

TEST(VecTest, KnowsItsClassNumber) {
  // Literal numbers, so that a class whose number changes fails here.
  EXPECT_EQ(ets_Double2DVec().classId().number, 4102u);
  EXPECT_EQ(ets_Double3DVec().classId().number, 4104u);
  EXPECT_EQ(ets_Float2DVec().classId().number, 4107u);
  EXPECT_EQ(ets_Float3DVec().classId().number, 4111u);
  EXPECT_EQ(ets_Int2DVec().classId().number, 4117u);
  EXPECT_EQ(ets_Int3DVec().classId().number, 4119u);
}

TEST(VecTest, ComparesUpToOnePartInTenThousand) {
  // The tolerance is relative: 0.05 of 1000 is 0.00005 and passes, while 0.2 is 0.0002 and
  // doesn't. Next to zero there is no slack, so even 1e-30 differs.
  EXPECT_EQ(ets_Float2DVec(1000, 0), ets_Float2DVec(1000.05f, 0));
  EXPECT_NE(ets_Float2DVec(1000, 0), ets_Float2DVec(1000.2f, 0));
  EXPECT_NE(ets_Float2DVec(0, 0), ets_Float2DVec(1e-30f, 0));
  EXPECT_NE(ets_Float3DVec(0, 0, 1), ets_Float3DVec(0, 0, -1));
  const float nan = std::numeric_limits<float>::quiet_NaN();
  EXPECT_NE(ets_Float3DVec(0, 0, nan), ets_Float3DVec(0, 0, nan));
}

TEST(VecTest, ConvertsToIntegersWithinTheirLimits) {
  struct Case {
    float value;
    int32 cut, rounded, floored, ceiled;
  };
  // Cutting goes towards zero. Rounding takes halves upwards, so 2.5 gives 3 but -2.5 gives -2.
  // 3e9 is beyond int32 and stops at its maximum in each mode.
  for (const Case& c :
       {Case{2.5f, 2, 3, 2, 3}, Case{-2.5f, -2, -2, -3, -2},
        Case{-2.9f, -2, -3, -3, -2},
        Case{3e9f, 2147483647, 2147483647, 2147483647, 2147483647}}) {
    const ets_Float2DVec vec(0, c.value);
    EXPECT_EQ(ets_Int2DVec(vec).y, c.cut) << c.value;
    EXPECT_EQ(ets_Int2DVec().import(vec, ebs_ROUND).y, c.rounded) << c.value;
    EXPECT_EQ(ets_Int2DVec().import(vec, ebs_FLOOR).y, c.floored) << c.value;
    EXPECT_EQ(ets_Int2DVec().import(vec, ebs_CEIL).y, c.ceiled) << c.value;
  }
  ets_Int2DVec vec(1, 2);
  // An unknown mode raises and leaves the vector as it was.
  EXPECT_THAT(
      errorOf([&] { vec.import({}, static_cast<ebs_FloatConvType>(4)); }),
      testing::HasSubstr("unhandled conversion type"));
  EXPECT_EQ(vec.x, 1);
}

TEST(VecTest, IntegersWrapAround) {
  ets_Int2DVec vec(2147483647, 65536);
  // The minimum is written as -2147483647 - 1 because 2147483648 doesn't fit an int. The product
  // below starts from this wrapped value.
  EXPECT_EQ((vec += ets_Int2DVec(1, 0)).x, -2147483647 - 1);
  // 65536 squared is 2 to the 32nd, whose lower 32 bits are 0.
  EXPECT_EQ(ets_Int2DVec(0, 65536).norm2(), 0);
  EXPECT_EQ((vec *= 0.5).x, -1073741824);
}

TEST(VecTest, NormalizesAllButZero) {
  EXPECT_EQ(ets_Float2DVec(3, 4).normalize(), ets_Float2DVec(0.6f, 0.8f));
  EXPECT_EQ(ets_Float3DVec(0, 3, 4).normalize(), ets_Float3DVec(0, 0.6f, 0.8f));
  EXPECT_DOUBLE_EQ(ets_Double2DVec(3, 4).normalize().y, 0.8);
  // Dividing by the length 0 would give NaN; a zero vector stays zero instead.
  EXPECT_EQ(ets_Float2DVec().normalize(), ets_Float2DVec());
  EXPECT_EQ(ets_Float3DVec().normalize(), ets_Float3DVec());
  EXPECT_EQ(ets_Double2DVec().normalize().x, 0);
}

TEST(VecTest, MeasuresAnglesFromXTowardsY) {
  const ets_Float2DVec right(1, 0);
  // The sign tells the side: positive towards y, negative away from it. The opposite direction
  // gives +pi, and a zero vector gives 0.
  EXPECT_FLOAT_EQ(right.angle({0, 2}), kPi / 2);
  EXPECT_FLOAT_EQ(right.angle({0, -1}), -kPi / 2);
  EXPECT_FLOAT_EQ(right.angle({-1, 0}), kPi);
  EXPECT_EQ(right.angle({0, 0}), 0);
  // Here rounding takes the cosine above 1.
  const ets_Float2DVec slanted(0.1f, 0.5f);
  // An arc cosine of a value above 1 would be NaN, so the result must come out as exactly 0.
  EXPECT_EQ(slanted.angle(slanted * 7), 0);
}

TEST(VecTest, CrossProductFollowsTheRightHand) {
  EXPECT_EQ(ets_Float3DVec(1, 0, 0).cross({0, 1, 0}), ets_Float3DVec(0, 0, 1));
  // 2*6 - 3*5 = -3, 3*4 - 1*6 = 6 and 1*5 - 2*4 = -3.
  EXPECT_EQ(ets_Float3DVec(1, 2, 3).cross({4, 5, 6}),
            ets_Float3DVec(-3, 6, -3));
}

}  // namespace

FACE_NAMESPACE_END
