/*
 * Checks both projections with unit vectors as the basis, so that each part is simply one
 * coordinate. makeLdpMap gives the vfs_LdpMap that most of its tests start from, and the old file
 * formats have to read as a map that does the same. Errors are compared by their text, where it
 * matters which check raised them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Projector.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(ProjectorTest, KeepsWhatTheRowsSpan) {
  vfs_Projector projector;
  // A matrix without rows has the width 0, and so has the result.
  EXPECT_EQ(projector.map(floatVec({3, 4, 5})).size(), 0);
  projector.copy(floatMat({{1, 0, 0}, {0, 1, 0}}));
  EXPECT_EQ(projector.map(floatVec({3, 4, 5})), floatVec({3, 4, 0}));
  EXPECT_NE(errorOf([&] { projector.map(floatVec({3, 4})); }), "");
  EXPECT_THAT(errorOf([&] { projector.copy(ets_FloatVec()); }),
              HasSubstr("cannot convert class 'ets_FloatVec&' into "
                        "'vfs_Projector&'"));
}

// Doubles the first of three parts.
vfs_LdpMap makeLdpMap() {
  vfs_LdpMap map;
  map.basis.append().set(floatVec({1, 0, 0}));
  map.weights.append(2);
  return map;
}

TEST(LdpMapTest, WeighsTheParts) {
  vfs_LdpMap map = makeLdpMap();
  EXPECT_EQ(map.map(floatVec({1, 1, 1})), floatVec({2, 0, 0}));
  map.bijective = true;
  // The vector itself plus (2 - 1) times its first part.
  EXPECT_EQ(map.map(floatVec({1, 1, 1})), floatVec({2, 1, 1}));
  map.complementary = true;
  // Now 1 - 2 * 1, although bijective is still set.
  EXPECT_EQ(map.map(floatVec({1, 1, 1})), floatVec({-1, 1, 1}));
  map.translation = floatVec({1, 0, 0});
  EXPECT_EQ(map.map(floatVec({1, 1, 1})), floatVec({0, 1, 1}));
  map.weights.free();
  // Without weights, the part counts once: 4 - 4, plus 1 from the translation.
  EXPECT_EQ(map.map(floatVec({4, 1, 1})), floatVec({1, 1, 1}));
}

TEST(LdpMapTest, TakesCompactVectorsAndIgnoresOthers) {
  vfs_LdpMap map;
  // A vector has to come first, since the length to expect is taken from there. The empty place
  // and the array after it add nothing.
  map.basis.append().set(ets_CompactVec(floatVec({0, 1, 0}), 16));
  map.basis.append();
  map.basis.append().set(ebs_FloatArr());
  map.basis.append().set(floatVec({0, 0, 1}));
  EXPECT_EQ(map.map(floatVec({3, 4, 5})), floatVec({0, 4, 5}));
}

TEST(LdpMapTest, RefusesWhatDoesNotFit) {
  vfs_LdpMap map = makeLdpMap();
  EXPECT_THAT(errorOf([&] {
                map.map(floatVec({1, 2}));
              }),
              HasSubstr("inVecA.size() (2) != inDimL (3)"));
  // The lengths fit again below, so that the check of the weights is reached.
  map.basis.append().set(floatVec({0, 1, 0}));
  EXPECT_THAT(errorOf([&] {
                map.map(floatVec({1, 2, 3}));
              }),
              HasSubstr("1 weights for 2 vectors"));
}

TEST(LdpMapTest, ReadsOldFiles) {
  const std::string vecs =
      "ets_FloatVecArr ets_FloatVecArr version = 1.00\nsize = 1 ( ets_FloatVec "
      "( 1 0 0 ) )\n";
  const std::string rest = "diag arr = ebs_FloatArr ( 2 )\n";
  // Each version has one thing more: 1.01 the translation, 1.02 a basis of objects, and the
  // current one, as written, the bijective flag. All have to double the first part and drop the
  // others.
  for (const std::string& text :
       {"vfs_LdpMap 1.00\nvec arr = " + vecs + rest + "complementary = false\n",
        "vfs_LdpMap 1.01\nvec arr = " + vecs + rest +
            "complementary = false\nvec = ets_FloatVec ( )\n",
        "vfs_LdpMap 1.02\nvec arr = ebs_ObjectArr { ets_FloatVec ( 1 0 0 ) "
        "}\n" +
            rest + "complementary = false\nvec = ets_FloatVec ( )\n",
        written(makeLdpMap())}) {
    EXPECT_EQ(readFrom<vfs_LdpMap>(text).map(floatVec({1, 1, 1})),
              floatVec({2, 0, 0}))
        << text;
  }
}

}  // namespace

FACE_NAMESPACE_END
