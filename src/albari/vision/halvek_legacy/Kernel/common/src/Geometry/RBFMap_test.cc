#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

const ege_Cluster2D kSquare = cluster2D({{0, 0}, {4, 0}, {0, 4}, {4, 4}});
const ege_Cluster2D kPulledSquare = cluster2D({{0, 0}, {4, 0}, {0, 4}, {5, 6}});

template <typename Map, typename Cluster>
Map rbfMap(const Cluster& srcA, const Cluster& dstA, ege_RBFType typeA) {
  Map map;
  map.setSrcCluster(srcA);
  map.setDstCluster(dstA);
  map.setType(typeA);
  map.setAltType(ets_IDENTITY);
  map.setSigma(8);
  return map;
}

TEST(RBFMapTest, PullsWhatLiesBetween) {
  const struct {
    ege_RBFType type;
    ets_Float2DVec center;
  } cases[] = {{ege_RBF_IDENTITY, {2, 2}},
               {ege_RBF_LINEAR, {2.2071f, 2.4142f}},
               {ege_RBF_THIN_PLATE_SPLINE, {2.0833f, 2.1667f}}};
  for (const auto& c : cases) {
    const ets_Float2DVec center =
        rbfMap<ege_RBFMap2D>(kSquare, kPulledSquare, c.type).map({2, 2});
    EXPECT_NEAR(center.x, c.center.x, 1e-4) << ets_string(c.type).c_str();
    EXPECT_NEAR(center.y, c.center.y, 1e-4) << ets_string(c.type).c_str();
  }
}

TEST(RBFMapTest, TakesSourceToDestination) {
  ege_Cluster3D src =
      cluster3D({{0, 0, 0}, {4, 0, 1}, {0, 4, 2}, {4, 4, 0}, {1, 2, 5}});
  ege_Cluster3D dst = src;
  dst[2] += ets_Float3DVec(1, -1, 2);
  for (int32 type = 2; type <= 11; ++type) {
    const auto rbfType = static_cast<ege_RBFType>(type);
    // Those with local widths only come close.
    if (rbfType == ege_RBF_GAUSSIAN_AUTO_LOCAL ||
        rbfType == ege_RBF_HAIRY_AUTO_LOCAL) {
      continue;
    }
    const auto map2D = rbfMap<ege_RBFMap2D>(kSquare, kPulledSquare, rbfType);
    const auto map3D = rbfMap<ege_RBFMap3D>(src, dst, rbfType);
    ege_Cluster2D mapped2D;
    ege_Cluster3D mapped3D;
    map2D.project(kSquare, mapped2D);
    map3D.project(src, mapped3D);
    for (int32 i = 0; i < kSquare.size(); ++i) {
      EXPECT_LT((mapped2D[i] - kPulledSquare[i]).norm(), 1e-4) << type;
      EXPECT_LT((mapped3D[i] - dst[i]).norm(), 1e-4) << type;
    }
  }
}

TEST(RBFMapTest, FitsLandmarksOfClosedLips) {
  // At one place, or with some rounding between them.
  for (const float gap : {0.0f, 1e-6f}) {
    ege_Cluster2D src = kSquare;
    ege_Cluster2D dst = kPulledSquare;
    src.add({0, 4 + gap});
    dst.add({0, 4.5f});
    for (const ege_RBFType type :
         {ege_RBF_LINEAR, ege_RBF_THIN_PLATE_SPLINE, ege_RBF_GAUSSIAN_AUTO}) {
      const auto map = rbfMap<ege_RBFMap2D>(src, dst, type);
      for (int32 i = 0; i < kSquare.size(); ++i) {
        EXPECT_LT((map.map(kSquare[i]) - kPulledSquare[i]).norm(), 1e-4)
            << ets_string(type).c_str() << " " << gap;
      }
    }
  }
}

TEST(RBFMapTest, SetsAutomaticWidths) {
  for (const ege_RBFType type : {ege_RBF_GAUSSIAN_AUTO, ege_RBF_HAIRY_AUTO}) {
    const auto map = rbfMap<ege_RBFMap2D>(kSquare, kPulledSquare, type);
    map.init();
    EXPECT_EQ(map.sigma(), 4);
  }
}

TEST(RBFMapTest, IsFittedAgainAfterChanges) {
  auto map = rbfMap<ege_RBFMap2D>(kSquare, kPulledSquare, ege_RBF_LINEAR);
  EXPECT_EQ(map.map({4, 4}), ets_Float2DVec(5, 6));
  map.setDstCluster(kSquare);
  EXPECT_EQ(map.map({4, 4}), ets_Float2DVec(4, 4));
  map.free();
  EXPECT_EQ(map.map({4, 4}), ets_Float2DVec(4, 4));
}

TEST(RBFMapTest, MapsAfterReading) {
  const auto map = rbfMap<ege_RBFMap3D>(cluster3D({{0, 0, 0}}),
                                        cluster3D({{1, 2, 3}}), ege_RBF_LINEAR);
  EXPECT_THAT(written(map),
              testing::AllOf(
                  testing::StartsWith("ege_RBFMap3D ege_RBFMap3D version = "
                                      "1.01 \nsrc cluster = ege_Cluster3D "),
                  testing::EndsWith("\ntype = ege_RBF_LINEAR\n"
                                    "alt type = ets_IDENTITY\nsigma = 8\n")));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    auto read = rbfMap<ege_RBFMap2D>(kSquare, kSquare, ege_RBF_LINEAR);
    read.init();
    const auto pulled =
        rbfMap<ege_RBFMap2D>(kSquare, kPulledSquare, ege_RBF_LINEAR);
    readFrom(written(pulled, ioType), read, ioType);
    EXPECT_EQ(read, pulled);
    EXPECT_EQ(read.map({4, 4}), ets_Float2DVec(5, 6));
  }
}

TEST(RBFMapTest, SaysWhatItCannotFit) {
  EXPECT_THAT(errorOf([] {
                rbfMap<ege_RBFMap2D>(kSquare, cluster2D({{1, 1}}),
                                     ege_RBF_LINEAR)
                    .init();
              }),
              HasSubstr("incompatible size '4' '1'"));
  const ege_Cluster2D onePlace = cluster2D({{1, 1}, {1, 1}, {1, 1}, {1, 1}});
  EXPECT_THAT(errorOf([&] {
                rbfMap<ege_RBFMap2D>(onePlace, kSquare, ege_RBF_LINEAR).init();
              }),
              HasSubstr("inversion failed"));
  ege_Cluster2D torn = kSquare;
  torn.add({0, 4});
  ege_Cluster2D apart = kSquare;
  apart.add({0, 5});
  EXPECT_THAT(errorOf([&] {
                rbfMap<ege_RBFMap2D>(torn, apart, ege_RBF_LINEAR).init();
              }),
              HasSubstr("init: matrix inversion failed for xCoeffs.\n"));
  ege_Cluster2D many;
  many.grid(0, 0, 300, 300, 1);
  EXPECT_THAT(
      errorOf([&] { rbfMap<ege_RBFMap2D>(many, many, ege_RBF_LINEAR).init(); }),
      HasSubstr("'90000' points are too many"));
}

}  // namespace

FACE_NAMESPACE_END
