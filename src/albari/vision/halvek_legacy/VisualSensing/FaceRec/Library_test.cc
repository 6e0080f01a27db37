/*
 * Checks which classes vfr_create can make, and how it fails for ids that it can't serve. One
 * expected string pins the names for two ranges of ids, so adding or removing a class in the
 * factory's list has to be followed here.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// vfr_AdvancedSowGrowRelator, vfr_SimMapClusterRelator and vfr_SowGrowClusterRelator are in the
// factory's list but not in this text; the gap between the two ranges skips ids.
TEST(FaceRecLibraryTest, CreatesObjectsThatAreClonedAndStored) {
  // Default objects of the classes left out can't be read.
  EXPECT_EQ(createdClasses(&vfr_create, 0x401000, 0x401030) +
                createdClasses(&vfr_create, 0x401033, 0x401038),
            "vfr_VdeFaceFinder "
            "vfr_SivCue "
            "vfr_ToolkitGraphCreator "
            "vfr_VbfLandmarker "
            "vfr_VdeLandmarker "
            "vfr_Converter "
            "vfr_LiveCheckModule "
            "vfr_GroupCue "
            "vfr_GroupRelator "
            "vfr_FusedConverter "
            "vfr_FusedCue "
            "vfr_FusedRelator "
            "vfr_QualityFilter "
            "vfr_GaborFeatureVectorCreator "
            "vfr_DirectFeatureVectorCreator "
            "vfr_FeatureVectorCreatorArr "
            "vfr_HighResFeatureVectorCreator "
            "vfr_AdvancedConverter "
            "vfr_ScalarMapRelator "
            "vfr_VbfFaceFinder "
            "vfr_MultiPoseFaceDetector "
            "vfr_SowGrowClusterer "
            "vfr_StdClusterRelator "
            "vfr_SdkRelator "
            "vfr_GradPhaseFeatureVectorCreator "
            "vfr_SowGrowStampClusterer ");
  // This id has a known name but no line in the factory's list, so the message can still name the
  // class.
  EXPECT_THAT(errorOf([] { vfr_create(0x401009); }),
              HasSubstr("creation of class 'vfr_Identifier' is disabled or not "
                        "implemented"));
  // No class has this id, so the message can give just the number, in decimal: 0x401FFF is
  // 4202495.
  EXPECT_THAT(errorOf([] { vfr_create(0x401FFF); }),
              HasSubstr("'4202495' class is not registred"));
}

}  // namespace

FACE_NAMESPACE_END
