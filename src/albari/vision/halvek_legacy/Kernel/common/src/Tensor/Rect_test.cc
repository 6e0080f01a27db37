/*
 * Checks both rectangle classes on small numbers: intersecting, moving, scaling, rounding, fitting
 * and converting. Two shorter groups check how ets_AltType is read and written and where lines
 * meet. Values go through the helpers written and readFrom to test the stream forms, and errorOf
 * gives the message of an expected error as a string.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Line.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(RectTest, IntersectsWithoutTurningOver) {
  const ets_FloatRect rect(0, 0, 4, 4);
  EXPECT_EQ(rect.intersect({2, 1, 6, 3}), ets_FloatRect(2, 1, 4, 3));
  // Apart on both axes, the result shrinks to the point where the overlap would have begun.
  EXPECT_EQ(rect.intersect({20, -5, 30, -1}), ets_FloatRect(20, 0, 20, 0));
  EXPECT_TRUE(rect.intersect({20, 20, 30, 30}).isEmpty());
  const ets_IntRect ints(0, 0, 4, 4);
  // These overlap in x only, from 2 to 4; y collapses to 6, the larger top.
  EXPECT_EQ(ints.intersect({2, 6, 5, 7}), ets_IntRect(2, 6, 4, 6));
  EXPECT_EQ(ints.unite({2, -1, 5, 0}), ets_IntRect(0, -1, 5, 4));
}

// Of 10 columns and 5 rows, 9 and 4 are the last inside. One side of length zero is enough to make
// a rectangle empty.
TEST(RectTest, LeavesTheMaximumOutside) {
  const ets_IntRect rect(0, 0, 10, 5);
  EXPECT_TRUE(rect.contains(0, 0));
  EXPECT_TRUE(rect.contains({9, 4}));
  EXPECT_FALSE(rect.contains(10, 0));
  EXPECT_FALSE(rect.contains(0, 5));
  EXPECT_TRUE(ets_IntRect(3, 3, 3, 9).isEmpty());
  EXPECT_FALSE(rect.isEmpty());
}

TEST(RectTest, GrowsMovesAndScales) {
  const ets_FloatRect rect({10, 20}, 4, 2);
  EXPECT_EQ(rect, ets_FloatRect(8, 19, 12, 21));
  EXPECT_EQ(rect.scaled(2), ets_FloatRect(6, 18, 14, 22));
  // grow, += and transform change their object, so they get copies of the constant rect.
  EXPECT_EQ(ets_FloatRect(rect).grow(1), ets_FloatRect(7, 18, 13, 22));
  EXPECT_EQ(ets_FloatRect(0, 0, 10, 10).grow(-6), ets_FloatRect(4, 4, 4, 4));
  EXPECT_EQ(ets_FloatRect(rect) += ets_Float2DVec(1, -1),
            ets_FloatRect(9, 18, 13, 20));
  EXPECT_EQ(ets_IntRect(1, 2, 5, 5) += ets_Int2DVec(-1, 1),
            ets_IntRect(0, 3, 4, 6));
  // The sums 5 and 7 are halved and cut to 2 and 3.
  EXPECT_EQ(written(ets_IntRect(1, 2, 4, 5).center()), "( 2, 3 )");
  // The map swaps the axes and adds 1 to x: (8, 19) becomes (20, 8) and (12, 21) becomes (22, 12).
  EXPECT_EQ(ets_FloatRect(rect).transform(ets_Float2DAlt({1, 0}, {0, 1, 1, 0})),
            ets_FloatRect(20, 8, 22, 12));
}

TEST(RectTest, MapsASectionOntoAnImage) {
  // The frame is 40 wide and 80 high, so a unit takes 2.5 pixels across and half a pixel down. The
  // section begins 10 units from the left and ends at 20, which gives 25 and 50; downwards, 0 and
  // 40 units give 0 and 20.
  EXPECT_EQ(
      ets_FloatRect().toGrid({20, 20, 30, 60}, {10, 20, 50, 100}, 100, 40),
      ets_FloatRect(25, 0, 50, 20));
}

TEST(RectTest, RoundsToIntegers) {
  const ets_FloatRect rect(-1.7f, 0.9f, 2.5f, 3.99f);
  // Cutting goes toward zero, so -1.7 becomes -1; rounding gives -2 and takes the tie 2.5 to 3.
  EXPECT_EQ(ets_IntRect(rect), ets_IntRect(-1, 0, 2, 3));
  EXPECT_EQ(ets_IntRect().import(rect, ebs_ROUND), ets_IntRect(-2, 1, 3, 4));
}

TEST(RectTest, FitsOneRectangleToAnother) {
  const ets_FloatRect rect(0, 0, 2, 2);
  const ets_FloatRect target(10, 10, 14, 14);
  EXPECT_EQ(rect.alt(target, ets_IDENTITY), ets_Float2DAlt().setIdentity());
  // The centres are (1, 1) and (12, 12), hence a shift of 11.
  EXPECT_EQ(rect.alt(target, ets_TRANS),
            ets_Float2DAlt({11, 11}, {1, 0, 0, 1}));
  // The diagonal doubles, so the scale is 2 and the translation 12 - 2 * 1 = 10.
  const ets_Float2DAlt scaled = rect.alt(target, ets_TRANS_SCALE);
  EXPECT_EQ(ets_FloatRect(rect).transform(scaled), target);
  EXPECT_FLOAT_EQ(scaled.mat.m[0][0], 2);
  // ets_RIGID_L2 is a valid kind that alt does not handle. The number 10 is no kind at all, so
  // ets_string raises its own error while alt is still putting its message together.
  EXPECT_THAT(errorOf([&] { rect.alt(target, ets_RIGID_L2); }),
              testing::EndsWith("altType 'ets_RIGID_L2' is not handled"));
  EXPECT_THAT(errorOf([&] { rect.alt(target, static_cast<ets_AltType>(10)); }),
              testing::EndsWith("invalid type number '10'"));
}

TEST(RectTest, ConvertsBetweenItsClassesAndStreams) {
  ets_FloatRectObj obj;
  obj.rect.set(1, 2, 3.5f, 4);
  EXPECT_EQ(
      written(obj),
      "ets_FloatRectObj ets_FloatRect vecMin = ( 1, 2 ) vecMax = ( 3.5, 4 ) ");
  ets_FloatRectObj read;
  readFrom(written(obj), read);
  ets_FloatRect rect;
  rect.copy(read);
  EXPECT_EQ(rect, obj.rect);

  ets_IntRect ints;
  // The integer form cuts 3.5 to 3, and copying back cannot restore it.
  ints.copy(rect);
  EXPECT_EQ(ints, ets_IntRect(1, 2, 3, 4));
  rect.copy(ints);
  EXPECT_EQ(rect, ets_FloatRect(1, 2, 3, 4));
  EXPECT_THAT(
      errorOf([&] { ints.copy(obj); }),
      testing::HasSubstr(
          "cannot convert class 'ets_FloatRectObj&' into 'ets_IntRect&'"));
}

TEST(AltTypeTest, IsReadWithAndWithoutQuotes) {
  ets_AltType type = ets_IDENTITY;
  readFrom("ets_RIGID next", type);
  EXPECT_EQ(type, ets_RIGID);
  readFrom("\"ets_RIGID_MIRROR_L2\"", type);
  EXPECT_EQ(type, ets_RIGID_MIRROR_L2);
  EXPECT_EQ(written(type), "ets_RIGID_MIRROR_L2");
  readFrom(written(ets_LINEAR, esm_IO_BINARY), type, esm_IO_BINARY);
  EXPECT_EQ(type, ets_LINEAR);
  // Binary input is checked as well; the wording of the error is left open.
  EXPECT_NE(
      errorOf([&] { readFrom(std::string(4, '\0'), type, esm_IO_BINARY); }),
      "");
  // Names must match in upper and lower case.
  EXPECT_THAT(errorOf([&] { readFrom("ets_rigid", type); }),
              testing::HasSubstr("invalid string 'ets_rigid'"));
  EXPECT_THAT(errorOf([] { ets_string(static_cast<ets_AltType>(0)); }),
              testing::HasSubstr("invalid type number '0'"));
}

TEST(LineTest, MeetsOthersAtAParameter) {
  const ets_Line line({0, 0}, {1, 0});
  // The result counts in directions of the first line: (0, 0) + 5 * (1, 0) is where they meet.
  EXPECT_EQ(line.intersect({{5, -1}, {0, 1}}), 5);
  // Parallel lines do not meet and give the largest float instead.
  EXPECT_EQ(line.intersect({{5, -1}, {2, 0}}), 3.4028234663852886e38);
  ets_Line read;
  readFrom(written(ets_Line({5, -1}, {0, 1})), read);
  EXPECT_EQ(line.intersect(read), 5);
}

}  // namespace

FACE_NAMESPACE_END
