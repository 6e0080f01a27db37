#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kPi = 3.14159265f;

const ets_Float2DAlt kAlt2D({2, 4}, {2, 0, 0, 2});
const ets_Float3DAlt kAlt3D({10, 11, 12}, {1, 2, 3, 4, 5, 6, 7, 8, 9});

TEST(AltTest, StartsAsZeroNotAsIdentity) {
  EXPECT_EQ(ets_Float2DAlt().mapVec({3, 4}), ets_Float2DVec());
  EXPECT_EQ(ets_Float2DAlt().setIdentity().mapVec({3, 4}),
            ets_Float2DVec(3, 4));
  EXPECT_EQ(ets_Float3DAlt().mapVec({3, 4, 5}), ets_Float3DVec());
  EXPECT_EQ(ets_Float3DAlt().setIdentity().mapVec({3, 4, 5}),
            ets_Float3DVec(3, 4, 5));
}

TEST(AltTest, InverseLeadsBack) {
  EXPECT_EQ(kAlt2D.mapVec({6, 12}), ets_Float2DVec(14, 28));
  EXPECT_EQ(kAlt2D.inverse().mapVec({14, 28}), ets_Float2DVec(6, 12));
  EXPECT_EQ(ets_Float2DAlt({2, 4}, {1, 2, 2, 4}).inverse(), ets_Float2DAlt());

  const ets_Float3DAlt alt({1, 2, 3}, {2, 0, 0, 0, 0, 4, 0, 1, 0});
  EXPECT_EQ(alt.inverse().mapVec(alt.mapVec({5, 6, 7})),
            ets_Float3DVec(5, 6, 7));
}

TEST(AltTest, ProductAppliesTheRightMapFirst) {
  const ets_Float2DAlt turn = ets_Float2DAlt().setRotation(kPi / 2, {1, 1});
  EXPECT_EQ((kAlt2D * turn).mapVec({3, 2}), kAlt2D.mapVec(turn.mapVec({3, 2})));
  const ets_Float3DAlt scale = ets_Float3DAlt().setScale(3, {0, 1, 0});
  EXPECT_EQ((kAlt3D * scale).mapVec({1, 2, 3}),
            kAlt3D.mapVec(scale.mapVec({1, 2, 3})));
}

TEST(AltTest, TurnsAndScalesAboutACentre) {
  EXPECT_EQ(ets_Float2DAlt().setRotation(kPi / 2, {1, 1}).mapVec({2, 1}),
            ets_Float2DVec(1, 2));
  EXPECT_EQ(ets_Float2DAlt().setScale(3, {1, 1}).mapVec({2, 1}),
            ets_Float2DVec(4, 1));
  EXPECT_EQ(ets_Float3DAlt().setScale(3, {1, 1, 1}).mapVec({2, 1, 0}),
            ets_Float3DVec(4, 1, -2));
}

TEST(AltTest, ConvertsBetweenPlaneAndSpace) {
  ets_Float2DAlt flat;
  static_cast<ebs_Object&>(flat) = kAlt3D;
  EXPECT_EQ(flat, ets_Float2DAlt({10, 11}, {1, 2, 4, 5}));
  ets_Float3DAlt spatial;
  static_cast<ebs_Object&>(spatial) = flat;
  EXPECT_EQ(spatial, ets_Float3DAlt({10, 11, 0}, {1, 2, 0, 4, 5, 0, 0, 0, 1}));
  EXPECT_THAT(
      errorOf([&] { static_cast<ebs_Object&>(spatial) = spatial.mat; }),
      testing::HasSubstr(
          "cannot convert class 'ets_Float3DMat&' into 'ets_Float3DAlt&'"));
}

TEST(AltTest, ComparesTranslationsAndSpatialMatricesWithTolerance) {
  EXPECT_EQ(kAlt2D, ets_Float2DAlt({2.00001f, 4}, {2, 0, 0, 2}));
  EXPECT_FALSE(kAlt2D == ets_Float2DAlt({2, 4}, {2.00001f, 0, 0, 2}));
  ets_Float3DAlt other(kAlt3D);
  other.mat *= 1.00001f;
  EXPECT_EQ(kAlt3D, other);
  other.vec.z = 13;
  EXPECT_FALSE(kAlt3D == other);
}

TEST(AltTest, ReadsWhatItWrote) {
  EXPECT_EQ(written(kAlt2D),
            "ets_Float2DAlt mat = ets_Float2DMat ( ( 2, 0 ), ( 0, 2 ) )\nvec = "
            "( 2, 4 )\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    ets_Float3DAlt alt;
    readFrom(written(kAlt3D, ioType), alt, ioType);
    EXPECT_EQ(alt, kAlt3D);
  }
}

TEST(AltTest, ReadsOldForms) {
  ets_Float3DAlt alt;
  readFrom("ets_Float3DAlt center = ( 1, 1, 1 ) scale = 2", alt);
  EXPECT_EQ(alt, ets_Float3DAlt({-1, -1, -1}, {2, 0, 0, 0, 2, 0, 0, 0, 2}));
  readFrom("ets_Float3DAlt mat = ((1,0,0),(0,1,0),(0,0,1)) vec = ( 1, 2, 3 )",
           alt);
  EXPECT_EQ(alt.mapVec({}), ets_Float3DVec(1, 2, 3));
  EXPECT_THAT(
      errorOf([&] { readFrom("ets_Float3DAlt centre = ( 1, 1, 1 )", alt); }),
      testing::HasSubstr("expected 'mat ='"));
}

}  // namespace

FACE_NAMESPACE_END
