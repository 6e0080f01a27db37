
/*
 * Checks the 2x2 and 3x3 matrices against results that can be worked out by hand. Exact comparison
 * is used where the floats come out exactly, a small bound where sines, cosines or divisions
 * round. The rotation tests build matrices from angles and read the angles back, and the last test
 * covers the text and binary forms of streams.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kPi = 3.14159265f;

// Bounds the length of the difference, so that components that should be 0 may be slightly off;
// both vectors are printed on failure.
void expectNear(const ets_Float3DVec& vecA, const ets_Float3DVec& expectedA) {
  EXPECT_LT((vecA - expectedA).norm(), 1e-5)
      << written(vecA) << written(expectedA);
}

TEST(Float2DMatTest, InvertsWhatHasAnInverse) {
  EXPECT_EQ(ets_Float2DMat(2, 0, 0, 4).inverted(),
            ets_Float2DMat(0.5f, 0, 0, 0.25f));
  // The determinant is -2, so the zeros come out as -0, which still compares equal to 0.
  EXPECT_EQ(ets_Float2DMat(0, 1, 2, 0).inverted(),
            ets_Float2DMat(0, 0.5f, 1, 0));
  // The second row is twice the first: 1 * 4 - 2 * 2 = 0.
  EXPECT_EQ(ets_Float2DMat(1, 2, 2, 4).inverted(), ets_Float2DMat());
}

TEST(Float2DMatTest, MultipliesRowsWithColumns) {
  const ets_Float2DMat mat(1, 2, 3, 4);
  // The first element is 1 * 5 + 2 * 7 = 19.
  EXPECT_EQ(mat * ets_Float2DMat(5, 6, 7, 8), ets_Float2DMat(19, 22, 43, 50));
  EXPECT_EQ(mat.mapVec({5, 7}), ets_Float2DVec(19, 43));
  EXPECT_EQ(mat.transposed(), ets_Float2DMat(1, 3, 2, 4));
  // Only y is compared exactly: kPi is rounded, so x misses 0 by a little.
  EXPECT_EQ(ets_Float2DMat().setRotation(kPi / 2).mapVec({1, 0}).y, 1);
}

TEST(Float2DMatTest, ComparesExactlyUnlike3D) {
  // The nearest float above 1, a difference that only the exact comparison notices. The 1.001
  // further down is ten times beyond the tolerance of the 3x3 matrices.
  const float next = 1.0000001f;
  EXPECT_NE(ets_Float2DMat(1, 0, 0, 1), ets_Float2DMat(next, 0, 0, 1));
  EXPECT_EQ(ets_Float3DMat(1, 0, 0, 0, 1, 0, 0, 0, 1),
            ets_Float3DMat(next, 0, 0, 0, 1, 0, 0, 0, 1));
  EXPECT_NE(ets_Float3DMat(1, 0, 0, 0, 1, 0, 0, 0, 1),
            ets_Float3DMat(1, 0, 0, 0, 1, 0, 0, 0, 1.001f));
}

TEST(Float3DMatTest, InvertsWhatHasAnInverse) {
  const ets_Float3DMat mat(2, 1, 0, 0, 3, 1, 1, 0, 4);
  // Along the first row: 2 * (3 * 4 - 0) - 1 * (0 - 1) = 25.
  EXPECT_FLOAT_EQ(mat.det(), 25);
  const ets_Float3DMat identity = mat * mat.inverted();
  for (int32 i = 0; i < 3; ++i) {
    // An absolute bound, because the elements off the diagonal are expected to be 0 and a relative
    // tolerance gives no room there.
    for (int32 j = 0; j < 3; ++j) EXPECT_NEAR(identity.m[i][j], i == j, 1e-6);
  }
  // Two equal rows make the determinant exactly 0.
  EXPECT_EQ(ets_Float3DMat(1, 2, 3, 1, 2, 3, 0, 0, 1).inverted(),
            ets_Float3DMat());
}

TEST(Float3DMatTest, HasRowsAndColumns) {
  const ets_Float3DMat mat(1, 2, 3, 4, 5, 6, 7, 8, 9);
  EXPECT_EQ(mat.row(1), ets_Float3DVec(4, 5, 6));
  EXPECT_EQ(mat.column(1), ets_Float3DVec(2, 5, 8));
  EXPECT_EQ(mat.transposed().row(1), mat.column(1));
  EXPECT_EQ(mat.mapVec({1, 0, 2}), ets_Float3DVec(7, 16, 25));
  EXPECT_EQ((mat * mat).row(0), ets_Float3DVec(30, 36, 42));
}

TEST(Float3DMatTest, NormalizesDeterminantAndColumns) {
  // The determinant is -8, so everything is halved and the sign is kept.
  EXPECT_EQ(ets_Float3DMat(8, 0, 0, 0, 1, 0, 0, 0, -1).normalizeDet(),
            ets_Float3DMat(4, 0, 0, 0, 0.5f, 0, 0, 0, -0.5f));
  const ets_Float3DMat singular(2, 0, 0, 0, 0, 0, 0, 0, 0);
  EXPECT_EQ(ets_Float3DMat(singular).normalizeDet(), singular);
  // The first column (3, 4, 0) has length 5; the empty second one must not be divided by its
  // length.
  EXPECT_EQ(ets_Float3DMat(3, 0, 0, 4, 0, 0, 0, 0, 7).normalizeColumns(),
            ets_Float3DMat(0.6f, 0, 0, 0.8f, 0, 0, 0, 0, 1));
}

TEST(Float3DMatTest, TurnsAboutARotationVector) {
  // The vector has length 1.2091996 * sqrt(3) = 2 pi / 3. A third of a turn about the diagonal
  // passes x to y, y to z and z to x.
  const ets_Float3DMat cycle =
      ets_Float3DMat().rotation(ets_Float3DVec(1, 1, 1) * 1.2091996f);
  expectNear(cycle.mapVec({1, 0, 0}), {0, 1, 0});
  expectNear(cycle.mapVec({0, 1, 0}), {0, 0, 1});
  expectNear(cycle.mapVec({0, 0, 1}), {1, 0, 0});
  expectNear(ets_Float3DMat().rotationZ(kPi / 2).mapVec({1, 0, 0}), {0, 1, 0});
  // This length lies below the 1e-20 at which rotation() stops with the identity.
  EXPECT_EQ(ets_Float3DMat().rotation(ets_Float3DVec(1e-21f, 0, 0)),
            ets_Float3DMat().setIdentity());
}

TEST(Float3DMatTest, TakesRotationsApartIntoThreeAngles) {
  expectNear(ets_Float3DMat().rotation(kPi / 2, kPi / 2).mapVec({0, 0, 1}),
             {0, 1, 0});
  // The azimuths stay within pi on both sides and the polar angles away from 0 and pi, where the
  // azimuth has no meaning.
  for (const float azimuth : {-3.0f, -0.5f, 0.0f, 1.5f, 3.0f}) {
    for (const float polar : {0.1f, 1.5f, 3.0f}) {
      for (const float spin : {-2.0f, 0.0f, 0.7f}) {
        // The right factor acts first: the spin about z, then the tilt. spinAngle() relies on this
        // order.
        const ets_Float3DMat mat = ets_Float3DMat().rotation(azimuth, polar) *
                                   ets_Float3DMat().rotationZ(spin);
        EXPECT_NEAR(mat.azimuthAngle(), azimuth, 1e-3);
        EXPECT_NEAR(mat.polarAngle(), polar, 1e-3);
        EXPECT_NEAR(mat.spinAngle(), spin, 1e-3);
      }
    }
  }
  EXPECT_EQ(ets_Float3DMat().setIdentity().azimuthAngle(), 0);
}

TEST(MatTest, ReadsAndWritesBothForms) {
  const ets_Float3DMat mat(1, 2, 3, 4, 5, 6, 7, 8, 0.5f);
  EXPECT_EQ(written(mat),
            "ets_Float3DMat ( ( 1, 2, 3 ), ( 4, 5, 6 ), ( 7, 8, 0.5 ) )");
  EXPECT_EQ(written(ets_Float2DMat(1, 2, 3, 4)),
            "ets_Float2DMat ( ( 1, 2 ), ( 3, 4 ) )");
  // The binary form takes 6 bytes beyond the nine floats.
  EXPECT_EQ(written(mat, esm_IO_BINARY).size(), 6u + 9 * sizeof(float));

  const ets_Double2DMat turn(0, -1, 1, 0);
  EXPECT_EQ(written(turn), "( ( 0, -1 ), ( 1, 0 ) )");
  // 0 * 2 - 1 * 3 = -3 and 1 * 2 + 0 * 3 = 2.
  EXPECT_EQ(written(turn * ets_Double2DVec(2, 3)), "( -3, 2 )");
  EXPECT_EQ(turn.classId().number, 4101u);

  ets_Double3DMat precise;
  // A third has no short decimal form: the text keeps six digits, while the binary form must
  // return each bit.
  precise.m[2][1] = 1.0 / 3;
  EXPECT_EQ(written(precise),
            "( ( 0, 0, 0 ), ( 0, 0, 0 ), ( 0, 0.333333, 0 ) )");
  ets_Double3DMat read;
  readFrom(written(precise, esm_IO_BINARY), read, esm_IO_BINARY);
  EXPECT_EQ(read.m[2][1], 1.0 / 3);
}

}  // namespace

FACE_NAMESPACE_END
