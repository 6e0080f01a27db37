/*
 * Tests the sums, products, parts and conversions of float vectors, and the double vector beside
 * them. Failing calls are checked for their message and also for leaving the target as it was.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ComplexVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(FloatVecTest, AddsWithEmptyAsZero) {
  const ets_FloatVec vec = floatVec({1, 2});
  const ets_FloatVec empty;
  EXPECT_EQ(vec + empty, vec);
  EXPECT_EQ(vec - empty, vec);
  EXPECT_EQ(empty + vec, vec);
  // The empty vector on the left is the special case, as the elements must change their sign.
  EXPECT_EQ(empty - vec, floatVec({-1, -2}));
  EXPECT_EQ(vec + vec, 2 * vec);
  EXPECT_EQ(-vec - vec, vec * -2);
}

TEST(FloatVecTest, RefusesOtherSizes) {
  ets_FloatVec vec = floatVec({1, 2});
  const ets_FloatVec longer = floatVec({1, 2, 3});
  EXPECT_EQ(errorOf([&] { vec += longer; }),
            "ert_Error ets_FloatVec& ets_FloatVec::operator+=( const "
            "ets_FloatVec& floatVecA ):\n"
            "floatVecA.sizeE (3) != sizeE (2)");
  EXPECT_NE(errorOf([&] { vec -= longer; }), "");
  // Both failed calls above have left the vector untouched.
  EXPECT_EQ(vec, floatVec({1, 2}));
  // Products run over the first vector.
  EXPECT_EQ(vec.dotPrd(longer), 5);
  // The other way round the argument is the shorter one, and that raises.
  EXPECT_NE(errorOf([&] { longer.dotPrd(vec); }), "");
}

TEST(FloatVecTest, NormalizesAllButZero) {
  EXPECT_EQ(floatVec({3, 4}).normalized(), floatVec({0.6f, 0.8f}));
  EXPECT_EQ(floatVec({0, 0}).normalized(), floatVec({0, 0}));
  EXPECT_EQ(ets_FloatVec().normalized(), ets_FloatVec());
}

TEST(FloatVecTest, GivesThePartThatIsThere) {
  const ets_FloatVec vec = floatVec({0, 1, 2, 3});
  EXPECT_EQ(vec.part(2, 1), floatVec({1, 2}));
  // One element is left from index 3 on, so ten asked for give one.
  EXPECT_EQ(vec.part(10, 3), floatVec({3}));
  // A negative start moves to 0 and does not shorten the part.
  EXPECT_EQ(vec.part(2, -1), floatVec({0, 1}));
  EXPECT_EQ(vec.part(2, 9), ets_FloatVec());
  EXPECT_EQ(vec.part(-1, 0), ets_FloatVec());
}

TEST(FloatVecTest, TakesVectorsOfOtherNumbers) {
  ets_ComplexVec complex;
  // The magnitude of 3 + 4i is 5. Of the vector with magnitude and phase below, the magnitude 2 is
  // taken and the phase dropped.
  complex.append({3, 4});
  ets_AbsPhaseVec absPhase;
  absPhase.append({2, ebs_Phase(int16{16384})});
  ets_DoubleVec doubles;
  doubles.append(1.0 / 3);

  EXPECT_EQ(ets_FloatVec(static_cast<const ebs_Object&>(complex)),
            floatVec({5}));
  EXPECT_EQ(ets_FloatVec(static_cast<const ebs_Object&>(absPhase)),
            floatVec({2}));
  // A third in double precision, rounded to float, has to equal the third computed in float.
  EXPECT_EQ(ets_FloatVec(static_cast<const ebs_Object&>(doubles))[0], 1.0f / 3);
  EXPECT_EQ(ets_DoubleVec(complex)[0], 5);
  EXPECT_EQ(ets_DoubleVec(absPhase)[0], 2);
  EXPECT_EQ(ets_DoubleVec(floatVec({0.5f}))[0], 0.5);

  ets_FloatVec vec = floatVec({7});
  // A plain float array is refused when it comes as an object, even an empty one: its class is not
  // a vector class.
  EXPECT_EQ(
      errorOf([&] { vec = static_cast<const ebs_Object&>(ebs_FloatArr()); }),
      "ert_Error ets_FloatVec& ets_FloatVec::operator=( const ebs_Object& "
      "objectA ): cannot "
      "convert class 'ebs_FloatArr&' into 'ets_FloatVec&'");
  EXPECT_EQ(vec, floatVec({7}));
}

TEST(DoubleVecTest, ComputesInDoublePrecision) {
  ets_DoubleVec vec;
  vec.append(1e17);
  vec.append(1);
  EXPECT_EQ(vec.dotPrd(vec), 1e34 + 1);
  ets_DoubleVec difference;
  // The empty vector counts as zero here as well, so the result is -vec.
  difference -= vec;
  EXPECT_EQ(difference[0], -1e17);
  // Makes the size 3 against 2, for the two errors that follow.
  difference.append(0);
  EXPECT_THAT(errorOf([&] { difference -= vec; }),
              testing::HasSubstr("doubleVecA.sizeE (2) != sizeE (3)"));
  EXPECT_NE(errorOf([&] { difference.dotPrd(vec); }), "");
  EXPECT_DOUBLE_EQ(vec.normalize().norm(), 1);
  EXPECT_EQ(ets_DoubleVec().normalize().size(), 0);
}

}  // namespace

FACE_NAMESPACE_END
