/*
 * Checks which classes vfh_create() makes over a range of class numbers. Numbers without a class
 * add nothing to the string: the range spans some 30 numbers, yet 16 names are expected.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(BitImageLibraryTest, CreatesItsClasses) {
  // The names do not come in the alphabetical order of the list in vfh_create().
  EXPECT_EQ(createdClasses(&vfh_create, 0x415000, 0x41501E),
            "vfh_Converter vfh_BitCue vfh_ClassifierCascade "
            "vfh_AdvancedConverter vfh_TwinRelator vfh_TwinCue "
            "vfh_TwinConverter vfh_BitImgCue vfh_BitImgConverter "
            "vfh_BitImgRelator vfh_BitImgRigid32Relator vfh_TwinArrRelator "
            "vfh_TwinCue1Relator vfh_TwinCue2Relator vfh_BitVecArrCue "
            "vfh_BitVecArrCueRelator ");
}

}  // namespace

FACE_NAMESPACE_END
