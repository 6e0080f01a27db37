/*
 * Checks which classes egp_create() makes over a range of ids, and that an id without a class
 * raises.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(GraphLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  // A class that gets an id in this range has to be added to the expected names.
  EXPECT_EQ(createdClasses(&egp_create, 0x7000, 0x7019),
            "egp_ObjGraph egp_ObjNode egp_RawGraph egp_RawNode "
            "egp_SpatialGraph egp_SpatialNode egp_StdGraphMetric "
            "egp_StdRigidFit ");
  // 0x7FFF is 32767, the number in the message.
  EXPECT_THAT(errorOf([] { egp_create(0x7FFF); }),
              HasSubstr("'32767' class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
