#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(GeometryLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  EXPECT_EQ(createdClasses(&ege_create, 0x3000, 0x300E),
            "ege_Cluster2D ege_BallCluster2D ege_Cluster3D ege_RBFMap3D "
            "ege_Cluster3DArr ege_Cluster2DArr ege_RBFMap2D ");
}

TEST(GeometryLibraryTest, SaysWhatItCannotCreate) {
  EXPECT_THAT(errorOf([] { ege_create(0x3001); }), HasSubstr("ege_Object2D"));
  EXPECT_THAT(errorOf([] { ege_create(0x300F); }),
              HasSubstr("class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
