#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(FaceRecLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  EXPECT_EQ(
      createdClasses(&vfr_create, 0x401000, 0x401039),
      "vfr_SivCue vfr_DirectFeatureVectorCreator vfr_FeatureVectorCreatorArr ");
  EXPECT_THAT(errorOf([] { vfr_create(0x401009); }),
              HasSubstr("creation of class 'vfr_Identifier' is disabled or not "
                        "implemented"));
  EXPECT_THAT(errorOf([] { vfr_create(0x40103A); }),
              HasSubstr("'4198458' class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
