#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(GraphLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  std::string created;
  for (uint32 number = 0x7000; number <= 0x7019; ++number) {
    ebs_ObjectPtr ptr;
    const std::string error = errorOf([&] { ptr.adopt(egp_create(number)); });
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
            "egp_ObjGraph egp_ObjNode egp_RawGraph egp_RawNode "
            "egp_SpatialGraph egp_SpatialNode egp_StdGraphMetric "
            "egp_StdRigidFit ");
  EXPECT_THAT(errorOf([] { egp_create(0x701A); }),
              HasSubstr("'28698' class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
