/*
 * Checks the triangular routines on matrices small enough to work out by hand, with equal weight
 * on the numbers and on the success flag. Within a test the flag passes from call to call, so the
 * order of the calls is part of what is tested. Errors are compared as text, where an empty text
 * means that nothing was raised.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/TriangularMat.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(TriangularMatTest, FindsTheCholeskyFactor) {
  bool success = true;
  EXPECT_EQ(ets_choleskyDecompose(floatMat({{4, 2}, {2, 3}}), &success),
            floatMat({{2, 0}, {1, std::sqrt(2.0f)}}));
  EXPECT_TRUE(success);
  // Symmetric but not positive definite: the second pivot is 1 - 2 * 2 = -3.
  ets_choleskyDecompose(floatMat({{1, 2}, {2, 1}}), &success);
  EXPECT_FALSE(success);
  // A good matrix does not make up for the bad one.
  ets_choleskyDecompose(floatMat({{1}}), &success);
  EXPECT_FALSE(success);
  EXPECT_EQ(errorOf([] {
              ets_choleskyDecompose(floatMat({{1, 2}}), nullptr);
            }),
            "ert_RangeError ets_FloatMat& ets_choleskyDecompose() : not a "
            "square matrix");
}

TEST(TriangularMatTest, InvertsBothKinds) {
  bool success = false;
  EXPECT_EQ(ets_invertLowerTriangular(floatMat({{2, 0}, {1, 4}}), &success),
            floatMat({{0.5f, 0}, {-0.125f, 0.25f}}));
  EXPECT_TRUE(success);  // Set, not only kept.
  EXPECT_EQ(ets_invertUpperTriangular(
                floatMat({{2, 1, 3}, {0, 4, 5}, {0, 0, 1}}), &success) *
                floatMat({{2, 1, 3}, {0, 4, 5}, {0, 0, 1}}),
            ets_FloatMat().setIdentity(3));
  EXPECT_TRUE(success);
  // 1e-9 lies below the limit of 1e-8 for a divisor, though it is not zero.
  ets_invertLowerTriangular(floatMat({{2, 0}, {1, 1e-9f}}), &success);
  EXPECT_FALSE(success);
  ets_invertUpperTriangular(floatMat({{1}}), &success);
  EXPECT_FALSE(success);  // Kept, not set.
}

TEST(TriangularMatTest, SolvesFromTheLastRowUp) {
  const ets_FloatMat mat = floatMat({{2, 1, 3}, {0, 4, 5}, {0, 0, 1}});
  // The product is formed from a known solution, which must come back.
  EXPECT_EQ(ets_solveUpperTriangular(mat, mat * floatVec({1, 2, 3})),
            floatVec({1, 2, 3}));
  EXPECT_NE(errorOf([&] {
              ets_solveUpperTriangular(mat, floatVec({1, 2}));
            }),
            "");
}

TEST(TriangularMatTest, HouseholderStepClearsAColumn) {
  ets_FloatMat mat = floatMat({{9, 1}, {7, 3}, {5, 4}});
  ets_FloatMat v, w;
  // Column 1 from row 1 down is (3, 4) with length 5, hence the -5 below. Row 0 lies above the
  // reflection and must stay untouched.
  ets_householderZeroRowLeftOf(mat, 1, 1, v, w);
  EXPECT_EQ(mat[0], floatVec({9, 1}));
  EXPECT_FLOAT_EQ(mat[1][1], -5);
  EXPECT_NEAR(mat[2][1], 0, 1e-6);
  // A reflection keeps lengths and angles.
  EXPECT_FLOAT_EQ(mat[1][0] * mat[1][0] + mat[2][0] * mat[2][0], 7 * 7 + 5 * 5);
  // The product of the two columns was 41. Its second term has vanished with mat[2][1], so the
  // first one alone must give it.
  EXPECT_FLOAT_EQ(mat[1][0] * mat[1][1], 7 * 3 + 5 * 4);

  EXPECT_EQ(
      errorOf([&] { ets_householderZeroRowLeftOf(mat, 2, 0, v, w); }),
      "ert_RangeError ets_householderZeroRowLeftOf( ) : index out of bounds");
  EXPECT_NE(errorOf([&] { ets_householderZeroRowLeftOf(mat, 0, 4, v, w); }),
            "");
  // A row equal to the height is allowed and leaves nothing to do, while 4 is out of bounds.
  EXPECT_EQ(errorOf([&] { ets_householderZeroRowLeftOf(mat, 0, 3, v, w); }),
            "");
}

}  // namespace

FACE_NAMESPACE_END
