/*
 * Runs vfs_KernelMap, vfs_KernelScalarMap and vfs_BiMap on vectors small enough to work out by
 * hand. Many of the maps are built from their text form, through readFrom and mapOf, so reading is
 * exercised along with mapping. Tests change the fields of one map between calls, so a later
 * expectation builds on the settings made before it. Failures are told apart by the message that
 * errorOf returns.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/KernelMap.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Two local maps that change nothing. To (1, 2), their kernels say 1 and 3.
vfs_KernelMap twoLocalMaps() {
  // One kernel serves both reference vectors here.
  return readFrom<vfs_KernelMap>(
      "vfs_KernelMap 1.00\n"
      "vec arr = ets_FloatVecArr ets_FloatVecArr version = 1.00\n"
      "size = 2 ( ets_FloatVec ( 1 0 ), ets_FloatVec ( 1 1 ) )\n"
      "kernel arr = ebs_ObjectArr { est_IdentityKernel 1.00 }\n"
      "map arr = ebs_ObjectArr { vfs_IdentityMap 1.00 vfs_IdentityMap 1.00 }\n"
      "spheric = false\nadditive = false\nmain pre map = NULL\n"
      "weight pre map = NULL\nfixed map = NULL\nfixed weight = 1\n"
      "bypass weight = 0\n");
}

ebs_ObjectRef mapOf(const std::string& textA) {
  ebs_ObjectRef ref;
  readFrom(textA, ref);
  return ref;
}

TEST(KernelMapTest, WeighsLocalMapsByTheirKernels) {
  vfs_KernelMap map = twoLocalMaps();
  const ets_FloatVec vec = floatVec({1, 2});
  // The kernels add up to 4, so the weights are 1/4 and 3/4, and the weighted copies of (1, 2)
  // stand one after the other.
  EXPECT_EQ(map.map(vec), floatVec({0.25f, 0.5f, 0.75f, 1.5f}));
  map.additive = true;
  EXPECT_EQ(map.map(vec), vec);
  map.fixedMap = mapOf("vfs_TransVecMap 1.00 vec = ets_FloatVec ( -1 -2 )");
  map.fixedWeight = 4;  // As much as both others.
  // The fixed map gives (0, 0) with 4 of 8 parts of the weight, which halves the (1, 2) that the
  // others add up to.
  EXPECT_EQ(map.map(vec), floatVec({0.5f, 1}));
  map.spheric = true;
  EXPECT_NEAR(map.map(vec).norm(), 1, 1e-6);
}

TEST(KernelMapTest, PreparesWeightsAndVectorsApart) {
  vfs_KernelMap map = twoLocalMaps();
  // The kernels see (2, 0) and say 2 and 2.
  map.weightPreMap = mapOf("vfs_TransVecMap 1.00 vec = ets_FloatVec ( 1 -2 )");
  map.mainPreMap = mapOf("vfs_SubVecMap 1.00 offset = 1 size = 1");
  // Each local map gets (2), the part from offset 1, and weighs it by 2/4.
  EXPECT_EQ(map.map(floatVec({1, 2})), floatVec({1, 1}));
}

TEST(KernelMapTest, BypassKeepsItsLength) {
  vfs_KernelMap map;
  map.bypassWeight = 1;
  // Without local maps, the bypass has all the weight.
  EXPECT_EQ(map.map(floatVec({3, 4})), floatVec({3, 4}));
  map = twoLocalMaps();
  map.spheric = true;
  map.bypassWeight = 7;  // Of 3 + 7 + 7 = 17, by the kernels below.
  const ets_FloatVec joined = map.map(floatVec({3, 4}));
  // The parts had the lengths 3/17, 7/17 and 7/17 * 5.
  EXPECT_NEAR(joined.part(2, 4).norm() / joined.part(2, 2).norm(), 5, 1e-5);
  EXPECT_NEAR(joined.norm(), 1, 1e-6);
}

TEST(KernelMapTest, GivesZerosWithoutWeights) {
  // Both kernels give 0, so the weights have no sum to be divided by.
  EXPECT_THAT(twoLocalMaps().map(floatVec({0, 0})), testing::Each(0));
}

TEST(KernelMapTest, RefusesMapsWithoutVectorOrKernel) {
  vfs_KernelMap map = twoLocalMaps();
  map.vecArr.size(1, true);
  EXPECT_THAT(errorOf([&] {
                map.map(floatVec({1, 2}));
              }),
              HasSubstr("2 maps, but only 1 reference vectors and 1 kernels"));
  map = twoLocalMaps();
  // One kernel for two vectors is enough above, none is not.
  map.kernelArr.free();
  EXPECT_THAT(errorOf([&] {
                map.map(floatVec({1, 2}));
              }),
              HasSubstr("2 reference vectors and 0 kernels"));
}

constexpr char kQuarter[] =
    "vfs_KernelScalarMap 1.00\nkernel = est_IdentityKernel 1.00\n"
    "vec = ets_FloatVec ( 0.25 0 )\n";

TEST(KernelScalarMapTest, ComparesWithItsVector) {
  const ebs_ObjectRef map = mapOf(kQuarter);
  EXPECT_EQ(map.object<ets_ScalarMap>().map(floatVec({2, 7})), 0.5f);
  EXPECT_NE(errorOf([] { vfs_KernelScalarMap().map(floatVec({1})); }), "");
}

TEST(BiMapTest, BlendsTwoMaps) {
  vfs_BiMap map;
  // Captures by reference, so each call sees the map as it is by then.
  const auto error = [&] {
    return errorOf([&] { map.map(floatVec({1, 2})); });
  };
  EXPECT_THAT(error(), HasSubstr("Missing or incorrect scalar map"));
  map.scalarMap = mapOf(kQuarter);
  EXPECT_THAT(error(), HasSubstr("Missing or incorrect vector map 1"));
  map.mapQ = mapOf("vfs_IdentityMap 1.00");
  map.mapR = mapOf(kQuarter);  // No map of vectors.
  EXPECT_THAT(error(), HasSubstr("Missing or incorrect vector map 2"));
  map.mapR = mapOf("vfs_TransVecMap 1.00 vec = ets_FloatVec ( 4 0 )");
  // The scalar map gives 0.25 * 1 = 0.25, the share of mapQ, and mapR has the other 0.75: 0.25 *
  // (1, 2) + 0.75 * (5, 2).
  EXPECT_EQ(map.map(floatVec({1, 2})), floatVec({4, 2}));
  map.free();
  EXPECT_THAT(error(), HasSubstr("Missing or incorrect scalar map"));
}

}  // namespace

FACE_NAMESPACE_END
