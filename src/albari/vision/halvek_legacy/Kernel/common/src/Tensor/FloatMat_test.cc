/*
 * Tests the float matrix from its size and products to inversion, error texts and streams, and
 * along with it the plain vector array and the double matrix. The helpers floatMat, floatVec and
 * randomMat build the inputs, while written and readFrom take objects through a stream. errorOf
 * gives the text of a raised error, and an empty text where nothing was raised.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleMat.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Goes through aA - bA, so both must have the same size. The result is held against a bound,
// because products with a single precision inverse are not exact.
float largestDifference(const ets_FloatMat& aA, const ets_FloatMat& bA) {
  float largest = 0;
  for (const ets_FloatVec& row : aA - bA) {
    for (const float element : row)
      largest = std::max(largest, std::abs(element));
  }
  return largest;
}

TEST(FloatMatTest, HasWidthBeforeHeight) {
  const ets_FloatMat mat(3, 2);
  EXPECT_EQ(mat.width(), 3);
  EXPECT_EQ(mat.height(), 2);
  EXPECT_EQ(ets_FloatMat().width(), 0);
}

TEST(FloatMatTest, MultipliesRowsWithColumns) {
  const ets_FloatMat mat = floatMat({{1, 2, 3}, {4, 5, 6}});
  // Three columns by two rows times its transpose gives 2 x 2: 1 + 4 + 9 = 14, 4 + 10 + 18 = 32
  // and 16 + 25 + 36 = 77.
  EXPECT_EQ(mat * mat.transposed(), floatMat({{14, 32}, {32, 77}}));
  EXPECT_EQ(mat * floatVec({1, 0, 1}), floatVec({4, 10}));
  EXPECT_EQ(mat.map(floatVec({1, 0, 1})), floatVec({4, 10}));
  // The cast picks the constructor from a vector array and not the copy. It turns the rows into
  // columns, hence the transpose.
  EXPECT_EQ(ets_FloatMat(static_cast<const ets_FloatVecArr&>(mat)),
            mat.transposed());
  EXPECT_EQ(mat + mat - mat, mat * 1);
  // The message gives the height first, unlike the constructor: 2 x 3 is a matrix of width 3 and
  // height 2.
  EXPECT_THAT(
      errorOf([&] { mat* mat; }),
      testing::HasSubstr("this matrix is 2 x 3, given matrix is 2 x 3"));
  EXPECT_NE(errorOf([&] { mat* floatVec({1, 2}); }), "");
  EXPECT_NE(errorOf([&] { mat + mat.transposed(); }), "");
}

TEST(FloatMatTest, ChecksRowAndColumnIndices) {
  ets_FloatMat mat = floatMat({{1, 2, 3}, {4, 5, 6}});
  EXPECT_EQ(mat.column(2), floatVec({3, 6}));
  mat.column(0, floatVec({7, 8}));
  mat.row(1, floatVec({8, 9, 6}));
  EXPECT_EQ(mat, floatMat({{7, 2, 3}, {8, 9, 6}}));
  // Width 3 allows the indices 0 to 2. The message shows the width itself as the end of the range.
  EXPECT_EQ(errorOf([&] { mat.column(3); }),
            "ert_RangeError ets_FloatVec ets_FloatMat::column( int32 indexA ) "
            "const: index '3' out "
            "of range [0, 3]");
  EXPECT_THAT(errorOf([&] {
                mat.column(-1, floatVec({1, 2}));
              }),
              testing::HasSubstr("index '-1'"));
  EXPECT_THAT(errorOf([&] {
                mat.row(2, floatVec({1, 2, 3}));
              }),
              testing::HasSubstr("index '2'"));
  // A new column needs one element for each row, here two.
  EXPECT_THAT(errorOf([&] { mat.column(0, floatVec({1})); }),
              testing::HasSubstr("colA.size() '1' and height() '2' differ"));
}

TEST(FloatMatTest, InvertsAndSolvesRandomMatrices) {
  for (int32 size = 1; size <= 20; ++size) {
    const ets_FloatMat mat =
        randomMat(size, size, size) + ets_FloatMat().setIdentity(size);
    // Starts as false, so that a true can only come from inverse(). The same goes for solve()
    // below.
    bool success = false;
    const ets_FloatMat inverse = mat.inverse(&success);
    EXPECT_TRUE(success);
    EXPECT_LT(
        largestDifference(mat * inverse, ets_FloatMat().setIdentity(size)),
        1e-3)
        << size;

    // A random matrix of height 1 lends its single row as the right side.
    const ets_FloatVec right = randomMat(size, 1, 100)[0];
    success = false;
    const ets_FloatVec solution = mat.solve(right, &success);
    EXPECT_TRUE(success);
    // Checks what is left of mat * x - right, as the true x is not known here.
    EXPECT_LT((mat * solution - right).norm(), 1e-3) << size;
  }
}

TEST(FloatMatTest, ReportsMatricesWithoutInverse) {
  bool success = true;
  // The second row is twice the first: 1 * 4 - 2 * 2 = 0. The flag is set to true before each
  // call, so that the false must come from the call.
  ets_FloatMat mat = floatMat({{1, 2}, {2, 4}});
  mat.inverse(&success);
  EXPECT_FALSE(success);
  success = true;
  mat.solve(floatVec({1, 1}), &success);
  EXPECT_FALSE(success);
  success = true;
  EXPECT_EQ(mat.invert(&success), floatMat({{1, 2}, {2, 4}}));
  EXPECT_FALSE(success);
  // Has zeros on the diagonal and still an inverse, which is the matrix itself. A null flag is
  // allowed.
  mat = floatMat({{0, 1}, {1, 0}});
  EXPECT_EQ(mat.invert(nullptr), floatMat({{0, 1}, {1, 0}}));

  EXPECT_THAT(errorOf([] {
                floatMat({{1, 2}}).inverse(nullptr);
              }),
              testing::EndsWith("not a square matrix"));
  EXPECT_THAT(errorOf([] { ets_FloatMat().inverse(nullptr); }),
              testing::EndsWith("matrix size is zero"));
  EXPECT_THAT(errorOf([&] { mat.solve(floatVec({1}), nullptr); }),
              testing::EndsWith("matrix size differs from vector size"));
}

TEST(FloatMatTest, RaisesWhereRowsDiffer) {
  // The width comes from the first row and is 2, so column 1 does not exist in the second row.
  const ets_FloatMat mat = floatMat({{1, 2}, {3}});
  EXPECT_NE(errorOf([&] { mat.column(1); }), "");
  EXPECT_NE(errorOf([&] { mat.transposed(); }), "");
  EXPECT_NE(errorOf([&] { mat.inverse(nullptr); }), "");
  EXPECT_NE(errorOf([&] {
              floatMat({{1, 2}, {3, 4, 5}}) * floatVec({1, 2});
            }),
            "");
}

TEST(FloatMatTest, ReadsWhatItWroteAndOldForms) {
  const ets_FloatMat mat = floatMat({{1, 0.5f}, {3, 4}});
  EXPECT_EQ(
      written(mat),
      "ets_FloatMat ets_FloatVecArr version = 1.00 \nsize = 2 (\n"
      "ets_FloatVec size = 2 ( 1, 0.5 ), \nets_FloatVec size = 2 ( 3, 4 ) )");
  ets_FloatMat read;
  readFrom(written(mat), read);
  EXPECT_EQ(read, mat);
  // Neither header nor version, and no commas between the elements.
  readFrom("size = 2 ( ets_FloatVec ( 1 2 ), ets_FloatVec ( 3 4 ) )", read);
  EXPECT_EQ(read, floatMat({{1, 2}, {3, 4}}));

  const std::string binary = written(mat, esm_IO_BINARY);
  readFrom(binary, read, esm_IO_BINARY);
  EXPECT_EQ(read, mat);
  // The assignment empties the matrix before the call, so that equality cannot be left over from
  // the read above.
  readFrom(binary.substr(10), read = ets_FloatMat(), esm_IO_BINARY);
  EXPECT_EQ(read, mat);

  // Version 1.01 is above the 1.00 that is written, and is refused even for an empty matrix.
  EXPECT_THAT(errorOf([&] {
                readFrom(
                    "ets_FloatMat ets_FloatVecArr version = 1.01\nsize = 0 ( )",
                    read);
              }),
              testing::HasSubstr("higher version number '1.01'"));
}

TEST(FloatVecArrTest, ComparesElementsAndMapsNothing) {
  ets_FloatVecArr arr;
  arr.append(floatVec({1, 2}));
  arr.append(floatVec({3}));
  ets_FloatVecArr other(arr);
  EXPECT_EQ(arr, other);
  // An empty vector still counts as an element, so the arrays differ, whichever side is asked.
  other.append(ets_FloatVec());
  EXPECT_FALSE(arr == other);
  EXPECT_FALSE(other == arr);
  EXPECT_THAT(
      errorOf([&] {
        arr.map(floatVec({1, 2}));
      }),
      testing::EndsWith("Function is not available in ets_FloatVecArr"));
}

TEST(DoubleMatTest, InvertsInDoublePrecision) {
  ets_DoubleMat mat(2, 2);
  mat.fill(1);
  // In double precision 1 + 1e-12 differs from 1, while a float would round it to 1 and make the
  // matrix singular.
  mat[0][0] += 1e-12;
  bool success = false;
  const ets_DoubleMat inverse = mat.inverse(&success);
  EXPECT_TRUE(success);
  // The matrix is symmetric, and so is its inverse: row 0 of the inverse can stand for column 0.
  // The elements are near 1e12, so rounding leaves an error far above the usual, and the bound is
  // wide.
  EXPECT_NEAR((mat * inverse[0])[1], 0, 1e-3);
  mat.fill(1);
  mat.inverse(&success);
  EXPECT_FALSE(success);
  EXPECT_EQ(errorOf([] { ets_DoubleMat(3, 2).inverse(nullptr); }),
            "ert_Error ets_DoubleMat ets_DoubleMat::inverse( bool* successPtrA "
            ") const: not a "
            "square matrix");
}

TEST(DoubleMatTest, ConvertsToFloatMatrixButNotToVector) {
  ets_DoubleMat mat;
  mat.setIdentity(2);
  ets_FloatMat floats;
  floats.copy(mat);
  EXPECT_EQ(floats, ets_FloatMat().setIdentity(2));

  // By the class records it is a double vector.
  ASSERT_TRUE(mat.isKindOf(ets_DoubleVec::staticClassId()));
  // Although the class record says yes, copy() has to raise here instead of taking the matrix for
  // a vector.
  ets_DoubleVec vec;
  EXPECT_THAT(
      errorOf([&] { vec.copy(mat); }),
      testing::HasSubstr(
          "cannot convert class 'ets_DoubleMat&' into 'ets_DoubleVec&'"));

  ets_DoubleMat read;
  readFrom(written(mat), read);
  EXPECT_EQ(read, mat);
}

}  // namespace

FACE_NAMESPACE_END
