/*
 * Checks the decomposition through its properties: the factors must multiply back to the input,
 * and the columns of v must be orthonormal. Eigenvectors are fixed only up to their sign, so their
 * checks take absolute values. The remaining tests pin down known values, the selection of a part
 * of them, refused shapes and input of NaN.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Svd.h"

#include <cmath>
#include <limits>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

float norm(const ets_FloatMat& matA) {
  double squares = 0;
  for (const ets_FloatVec& row : matA) squares += row.dotPrd(row);
  return static_cast<float>(std::sqrt(squares));
}

ets_FloatMat diagonal(const ets_FloatVec& valuesA) {
  ets_FloatMat mat;
  mat.setIdentity(valuesA.size());
  for (int32 i = 0; i < valuesA.size(); ++i) mat[i] *= valuesA[i];
  return mat;
}

// The sum of the products of as many columns and rows as the rank.
ets_FloatMat lowRankMat(int32 widthA, int32 heightA, int32 rankA) {
  // For (20, 30, 4) this is a 30 x 4 matrix times a 4 x 20 one, so the rank cannot exceed 4.
  return randomMat(rankA, heightA, 3) * randomMat(widthA, rankA, 4);
}

struct SvdCase {
  const char* name;
  ets_FloatMat mat;
};

class SvdTest : public testing::TestWithParam<SvdCase> {};

TEST_P(SvdTest, GivesFactorsOfTheMatrix) {
  const ets_FloatMat& mat = GetParam().mat;
  ets_FloatMat u, v;
  ets_FloatVec w;
  ets_svd(mat, u, w, v);
  ASSERT_EQ(w.size(), mat.width());
  // The bound scales with the input, so it is as strict for entries near 1e-4 as for large ones.
  // For the zero matrix both sides are 0, which is why equality has to pass.
  EXPECT_LE(norm(u * diagonal(w) * v.transposed() - mat), 1e-3 * norm(mat));
  // Only v is tested for orthonormal columns: u has a zero column wherever a singular value is 0.
  EXPECT_LT(norm(v.transposed() * v - ets_FloatMat().setIdentity(v.width())),
            1e-3);
  for (int32 i = 0; i + 1 < w.size(); ++i)
    EXPECT_GE(w[i], w[i + 1] - 1e-3 * w[0]);
}

INSTANTIATE_TEST_SUITE_P(
    Svd, SvdTest,
    testing::Values(SvdCase{"Random", randomMat(8, 12, 1)},
                    SvdCase{"Big", randomMat(60, 60, 2)},
                    SvdCase{"RankOne", lowRankMat(3, 3, 1)},
                    SvdCase{"RankTwo", lowRankMat(3, 3, 2)},
                    SvdCase{"LowRank", lowRankMat(20, 30, 4)},
                    SvdCase{"Wide", randomMat(3, 2, 5)},
                    SvdCase{"VeryWide", randomMat(30, 4, 5)},
                    SvdCase{"WholeNumbers", floatMat({{1, 2, 2, 2, 1, 0, 1},
                                                      {1, 1, 2, 1, 0, 2, 0}})},
                    SvdCase{"Identity", ets_FloatMat().setIdentity(3)},
                    SvdCase{"RepeatedValue",
                            diagonal(floatVec({5, 2, 2, 2, 1}))},
                    SvdCase{"Descending", diagonal(floatVec({1, 2, 3}))},
                    SvdCase{"SmallValues", randomMat(3, 3, 6) * 1e-4f},
                    SvdCase{"One", floatMat({{-7}})},
                    SvdCase{"Zero", randomMat(3, 3, 7) * 0}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SvdTest, FindsSingularValues) {
  ets_FloatMat u, v;
  ets_FloatVec w;
  ets_svd(floatMat({{3, 0}, {4, 5}}), u, w, v);
  // The product of the transpose and the matrix is {{25, 20}, {20, 25}} with eigenvalues 45 and 5,
  // whose roots these are.
  EXPECT_EQ(w, floatVec({6.708204f, 2.236068f}));
  ets_svd(floatMat({{1, 2, 3}, {4, 5, 6}}), u, w, v);
  // With 2 rows and 3 columns, ets_svd forces 3 - 2 = 1 value to exactly 0, so no tolerance is
  // needed.
  EXPECT_EQ(w[2], 0);
  EXPECT_EQ(u.column(2), floatVec({0, 0}));
  ets_svd(ets_FloatMat(), u, w, v);
  EXPECT_EQ(w.size(), 0);
}

TEST(EigenSymTest, SelectsValuesInDecreasingOrder) {
  const ets_FloatMat mat = diagonal(floatVec({2, 5, 1, -3}));
  ets_FloatMat vectors;
  ets_FloatVec values;
  ets_FloatMat work(mat);
  ets_eigenSym(work, values, vectors);
  // The -3 counts as 0 and so comes last.
  EXPECT_EQ(values, floatVec({5, 2, 1, 0}));
  EXPECT_NEAR(std::abs(vectors[0][1]), 1, 1e-5);
  EXPECT_NEAR(std::abs(vectors[3][3]), 1, 1e-5);
  // The call destroys its matrix, hence the fresh copy each time. Skipping one of 5, 2, 1, 0 and
  // taking two leaves 2 and 1, and row 0 now belongs to the 2.
  ets_eigenSym(work = mat, values, vectors, 1, 2);
  EXPECT_EQ(values, floatVec({2, 1}));
  EXPECT_NEAR(std::abs(vectors[0][0]), 1, 1e-5);
  ets_eigenSym(work = mat, values, vectors, 0, -1, 2);
  EXPECT_EQ(values, floatVec({5, 2, 0, 0}));
  // A start of 9 is clamped to the size 4, which leaves nothing to select.
  ets_eigenSym(work = mat, values, vectors, 9, 2);
  EXPECT_EQ(values.size(), 0);
}

TEST(SvdTest, RefusesRowsOfDifferentLengths) {
  ets_FloatMat u, v;
  ets_FloatVec w;
  EXPECT_NE(errorOf([&] { ets_svd(floatMat({{1, 2}, {3}}), u, w, v); }), "");
  ets_FloatMat wide(3, 2);
  EXPECT_NE(errorOf([&] { ets_eigenSym(wide, w, v); }), "");
}

TEST(EigenSymTest, ComesToAnEndWithoutNumbers) {
  ets_FloatMat mat(3, 3);
  mat.fill(std::numeric_limits<float>::quiet_NaN());
  ets_FloatMat vectors;
  ets_FloatVec values;
  // NaN never passes the convergence test, so the QR iteration runs until its limit of 30 * 3 + 1
  // = 91 steps. The values then become 0 and random orthogonal vectors fill the rows.
  ets_eigenSym(mat, values, vectors);
  EXPECT_EQ(vectors.height(), 3);
}

}  // namespace

FACE_NAMESPACE_END
