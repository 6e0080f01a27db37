/*
 * Follows banded matrices from dense to sparse to compact form and back, and checks that values
 * and products survive and that sizes which do not fit are refused. bandMat makes the dense
 * matrix, sparseMat converts it, and compactText turns that into the text from which a compact
 * matrix is read. The last two tests do the same for maps that add a translation to the product.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/SparseMat.h"

#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatAlt.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Zeros at both ends of each row, and a last row of nothing but zeros.
ets_FloatMat bandMat(int32 widthA, int32 heightA) {
  ets_FloatMat mat = randomMat(widthA, heightA, 5);
  for (int32 i = 0; i < heightA; ++i) {
    for (int32 j = 0; j < widthA; ++j) {
      // Leaves at most five elements per row, from i - 2 to i + 2. compactText relies on that
      // number.
      if (std::abs(j - i) > 2 || i == heightA - 1) mat[i][j] = 0;
    }
  }
  return mat;
}

ets_SparseMat sparseMat(const ets_FloatMat& matA) {
  ets_SparseMat mat;
  mat.copy(matA);
  return mat;
}

// As it stands in files, the only source of such matrices.
std::string compactText(const ets_SparseMat& matA, int32 bitsA) {
  // Looser than what write gives, with single spaces and no array sizes; reading takes both.
  std::string text =
      "ets_CompactMat 1.00 width = " + std::to_string(matA.width()) +
      " height = " + std::to_string(matA.height()) +
      " vec arr = ebs_ObjectArr { ";
  std::string offsets;
  for (int32 i = 0; i < matA.height(); ++i) {
    const ets_FloatVec row = matA.row(i);
    // Stops at the last element, so that a row of zeros still begins inside the matrix.
    int32 first = 0;
    while (first < row.size() - 1 && row[first] == 0) ++first;
    // Five elements cover the whole band of a row.
    text += written(ets_CompactVec(row.part(5, first), bitsA));
    offsets += std::to_string(first) + " ";
  }
  return text + " } offs arr = ebs_IntArr ( " + offsets + ")";
}

TEST(SparseMatTest, KeepsTheSpanThatMatters) {
  ets_SparseMat mat;
  mat.size(6, 3);
  mat.row(0, floatVec({0, 0, 5, 0, 7, 0}));
  // The root mean square of this row is about 0.7, so 1e-7 is far below the limit and goes at both
  // ends. The one in column 2 lies between ones and stays.
  mat.row(1, floatVec({1e-7f, 1, 1e-7f, 1, 1, 1e-7f}));
  // Row 2 has not been set and shows the empty span that size() leaves.
  EXPECT_EQ(
      written(mat),
      "ets_SparseMat 1.00\nwidth =    6\nheight =   3\n"
      "vec arr =  ets_FloatVecArr ets_FloatVecArr version = 1.00 \nsize = 3 (\n"
      "ets_FloatVec size = 3 ( 5, 0, 7 ), \nets_FloatVec size = 4 ( 1, 1e-07, "
      "1, 1 ), \n"
      "ets_FloatVec size = 0 (  ) )\noffs arr = ebs_IntArr size = 3 ( 2, 1, 0 "
      ")\n");
  EXPECT_EQ(mat.row(0), floatVec({0, 0, 5, 0, 7, 0}));
  // The span 5, 0, 7 times ones is 12.
  EXPECT_EQ(mat.map(floatVec({1, 1, 1, 1, 1, 1}))[0], 12);
  // A row of zeros has to replace the old span, not just be skipped.
  mat.row(0, floatVec({0, 0, 0, 0, 0, 0}));
  EXPECT_EQ(mat.row(0), floatVec({0, 0, 0, 0, 0, 0}));

  EXPECT_THAT(errorOf([&] {
                mat.row(3, floatVec({0, 0, 0, 0, 0, 0}));
              }),
              testing::EndsWith("indexA is out of range"));
  EXPECT_THAT(errorOf([&] {
                mat.row(-1, floatVec({0, 0, 0, 0, 0, 0}));
              }),
              testing::EndsWith("indexA is out of range"));
  EXPECT_THAT(errorOf([&] { mat.row(0, floatVec({1})); }),
              testing::EndsWith("vecA has wrong size"));
}

TEST(SparseMatTest, MapsLikeTheDenseMatrix) {
  // Width and height differ, so that mixing them up would show.
  const ets_FloatMat dense = bandMat(9, 8);
  const ets_SparseMat sparse = sparseMat(dense);
  const ets_FloatVec vec = randomMat(9, 1, 7)[0];
  // Compared exactly, since the spans leave out nothing but zeros here.
  EXPECT_EQ(sparse.map(vec), dense.map(vec));
  ets_FloatMat back;
  back.copy(sparse);
  EXPECT_EQ(back, dense);

  for (const int32 bits : {4, 5, 8, 16}) {
    ets_CompactMat compact;
    readFrom(compactText(sparse, bits), compact);
    back.copy(compact);
    // A little more than half a step, with steps of 0.5 / (2^(bits - 1) - 1). For 4 bits that is
    // 0.255 / 7, about 0.036; for 16 bits it is 0.255 / 32767, about 0.000008.
    const float halfStep = 0.51f * 0.5f / ((1 << (bits - 1)) - 1);
    for (int32 i = 0; i < dense.height(); ++i) {
      for (int32 j = 0; j < dense.width(); ++j)
        EXPECT_NEAR(back[i][j], dense[i][j], halfStep);
    }
    // Compares with the expanded matrix, not the dense one, so the loss from packing cancels out
    // and the limit can be tight for each number of bits.
    EXPECT_LT((compact.map(vec) - back.map(vec)).norm(), 1e-5);

    ets_CompactMat read;
    readFrom(written(compact, esm_IO_BINARY), read, esm_IO_BINARY);
    // The binary form must keep the packed spans exactly, hence no tolerance.
    EXPECT_EQ(read.map(vec), compact.map(vec));
    EXPECT_THAT(errorOf([&] { compact.map(floatVec({1})); }),
                testing::EndsWith("inVecA has wrong size 1 - it should be 9"));
  }
  EXPECT_THAT(errorOf([&] { sparse.map(floatVec({1})); }),
              testing::EndsWith("inVecA has wrong size"));
}

TEST(SparseMatTest, RefusesSpansOutsideTheMatrix) {
  // The span of two elements from column 1 just fits into width 3, so each change below is enough
  // to break it.
  const std::string text =
      "ets_SparseMat 1.00 width = 3 height = 1 vec arr = ets_FloatVecArr "
      "ets_FloatVecArr "
      "version = 1.00 size = 1 ( ets_FloatVec ( 1 2 ) ) offs arr = ebs_IntArr "
      "( 1 )";
  ets_SparseMat good;
  readFrom(text, good);
  // In turn: an offset one too far, a negative one, one that would overflow if the span size were
  // added, one offset too many, a negative width, and a height without enough rows.
  for (const auto& [right, wrong] :
       {std::pair("( 1 )", "( 2 )"), std::pair("( 1 )", "( -1 )"),
        std::pair("( 1 )", "( 2147483647 )"), std::pair("( 1 )", "( 1 1 )"),
        std::pair("width = 3", "width = -3"),
        std::pair("height = 1", "height = 2")}) {
    std::string changed = text;
    changed.replace(changed.find(right), std::string(right).size(), wrong);
    // Starts from a valid matrix, so that the row read at the end shows that the failed read
    // changed nothing.
    ets_SparseMat mat(good);
    EXPECT_THAT(errorOf([&] { readFrom(changed, mat); }),
                testing::HasSubstr("rows do not fit"))
        << wrong;
    EXPECT_EQ(mat.row(0), floatVec({0, 1, 2}));
  }
}

TEST(SparseMatTest, StaysSparseWhenItsWidthIsAbsurd) {
  // As a sparse matrix this takes two elements, whatever the width. Only making it dense would
  // need the memory.
  ets_SparseMat sparse;
  readFrom(
      "ets_SparseMat 1.00 width = 2000000000 height = 1 vec arr = "
      "ets_FloatVecArr ets_FloatVecArr version = 1.00 size = 1 "
      "( ets_FloatVec ( 1 2 ) ) offs arr = ebs_IntArr ( 7 )",
      sparse);
  // Has contents of its own, to show that the refusal comes before the target is resized.
  ets_FloatMat dense = floatMat({{1}});
  EXPECT_THAT(errorOf([&] { dense.copy(sparse); }),
              testing::EndsWith("of 2000000000 x 1 elements is too large"));
  EXPECT_EQ(dense, floatMat({{1}}));
  EXPECT_THROW(sparse.row(0), ert_Error);
}

TEST(CompactMatTest, RefusesRowsOfOtherClasses) {
  ets_CompactMat mat;
  // One row is an object of the wrong class, the other no object at all.
  for (const char* row : {"ets_FloatVec ( 1 2 )", "NULL"}) {
    EXPECT_NE(errorOf([&] {
                readFrom(
                    "ets_CompactMat 1.00 width = 3 height = 1 vec arr = "
                    "ebs_ObjectArr { " +
                        std::string(row) + " } offs arr = ebs_IntArr ( 0 )",
                    mat);
              }),
              "");
  }
  // The matrix is still as it was constructed, although the text gives a height of 1.
  EXPECT_EQ(mat.height(), 0);
}

TEST(FloatAltTest, AddsTheTranslation) {
  ets_FloatAlt alt;
  alt.mat = floatMat({{1, 0, 2}, {0, 3, 0}});
  // Without a translation the result is the bare product: 1 + 2 and 3.
  EXPECT_EQ(alt.map(floatVec({1, 1, 1})), floatVec({3, 3}));
  alt.vec = floatVec({1, -1});
  EXPECT_EQ(alt.map(floatVec({1, 1, 1})), floatVec({4, 2}));
  // Three elements do not match the two rows, which shows only when mapping.
  alt.vec = floatVec({1, 2, 3});
  EXPECT_THAT(errorOf([&] {
                alt.map(floatVec({1, 1, 1}));
              }),
              testing::EndsWith("floatVecA.sizeE (3) != sizeE (2)"));
}

TEST(FloatAltTest, ConvertsBetweenDenseSparseAndCompact) {
  ets_FloatAlt dense;
  dense.mat = bandMat(6, 4);
  dense.vec = floatVec({1, 2, 3, 4});
  ets_SparseAlt sparse;
  sparse.copy(dense);
  ets_FloatAlt back;
  back.copy(sparse);
  EXPECT_EQ(back, dense);
  // Only the translation differs now, so the comparison has to cover it, too.
  back.vec[0] = 2;
  EXPECT_FALSE(back == dense);
  // Objects of different classes are not equal, even with the same values.
  EXPECT_FALSE(dense == sparse);

  ets_CompactAlt compact;
  // The vector repeats dense.vec, since only the matrix comes from sparse.
  readFrom("ets_CompactAlt 1.00 mat = " + compactText(sparse.mat, 16) +
               " vec = ets_FloatVec ( 1 2 3 4 )",
           compact);
  back.copy(compact);
  const ets_FloatVec vec = randomMat(6, 1, 7)[0];
  // The tolerance leaves room for what packing into 16 bits loses.
  EXPECT_LT((back.map(vec) - dense.map(vec)).norm(), 1e-3);
  EXPECT_LT((compact.map(vec) - dense.map(vec)).norm(), 1e-3);

  ets_FloatAlt read;
  readFrom(written(dense, esm_IO_BINARY), read, esm_IO_BINARY);
  EXPECT_EQ(read, dense);
}

}  // namespace

FACE_NAMESPACE_END
