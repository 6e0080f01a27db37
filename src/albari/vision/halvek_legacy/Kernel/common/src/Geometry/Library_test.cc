#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Library.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(GeometryLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  std::string created;
  for (uint32 number = 0x3000; number <= 0x300E; ++number) {
    ebs_ObjectPtr ptr;
    const std::string error = errorOf([&] { ptr.adopt(ege_create(number)); });
    if (!ptr) {
      EXPECT_THAT(error, HasSubstr("is disabled or not implemented"));
      continue;
    }
    created += ptr->classId().name + std::string(" ");
    EXPECT_EQ(ptr->classId().number, number);
    EXPECT_EQ(*ptr->clone(), *ptr);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      ebs_ObjectRef ref;
      readFrom(written(*ptr, ioType), ref, ioType);
      EXPECT_EQ(*ref.object(), *ptr);
    }
  }
  EXPECT_EQ(created,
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
