/*
 * Checks that ege_create knows the classes of this library by their ids, and that reading damaged
 * data does no worse than raise.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/BallCluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/ClusterArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(GeometryLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  // A new class in this range of ids has to be added to the names here too.
  EXPECT_EQ(createdClasses(&ege_create, 0x3000, 0x300E),
            "ege_Cluster2D ege_BallCluster2D ege_Cluster3D ege_RBFMap3D "
            "ege_Cluster3DArr ege_Cluster2DArr ege_RBFMap2D ");
}

TEST(GeometryLibraryTest, SaysWhatItCannotCreate) {
  // This id belongs to a class with pure virtual methods, so the error names it but no object can
  // be made.
  EXPECT_THAT(errorOf([] { ege_create(0x3001); }), HasSubstr("ege_Object2D"));
  EXPECT_THAT(errorOf([] { ege_create(0x3FFF); }),
              HasSubstr("class is not registred"));
}

// Reads data that may be broken. It raises, or gives an object that works.
template <typename T>
void tryToRead(const std::string& dataA, esm_IOType ioTypeA) {
  // An error raised in here is an accepted outcome, so its text is dropped. What is read without
  // one must also bear being written.
  errorOf([&] {
    const auto read = readFrom<T>(dataA, ioTypeA);
    written(read);
    // Mapping a point uses the numbers read, which writing alone would not put to the test.
    if constexpr (std::is_same_v<T, ege_RBFMap2D>) read.map({3, 4});
  });
}

TEST(GeometryLibraryTest, SurvivesDamagedData) {
  const ege_Cluster2D cluster = cluster2D({{1, 2}, {30, 4}, {5, 60}, {40, 50}});
  forDamagedData(cluster, &tryToRead<ege_Cluster2D>);
  ege_BallCluster2D balls;
  balls.add(cluster);
  forDamagedData(balls, &tryToRead<ege_BallCluster2D>);
  forDamagedData(cluster3D({{1, 2, 3}, {4, 5, 6}}), &tryToRead<ege_Cluster3D>);
  ege_Cluster2DArr arr;
  arr.size(2, false);
  // The first cluster stays empty, so the data hold an empty and a filled one.
  arr[1] = cluster;
  forDamagedData(arr, &tryToRead<ege_Cluster2DArr>);
  ege_RBFMap2D map;
  map.setSrcCluster(cluster);
  map.setDstCluster(cluster2D({{2, 2}, {33, 4}, {5, 55}, {40, 50}}));
  // Comes after both clusters are set, which have four points each.
  map.init();
  forDamagedData(map, &tryToRead<ege_RBFMap2D>);
}

}  // namespace

FACE_NAMESPACE_END
