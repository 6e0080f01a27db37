/*
 * Compares the class names that vlf_create yields for a range of ids with one fixed string.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Library.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(LandmarksLibraryTest, CreatesItsClasses) {
  // The whole string is compared, so order matters as well as presence, and each name is followed
  // by a space, the last one too. With FACE_NAMESPACE defined, six of the thirty names are
  // expected, in the same order as in the long list.
  EXPECT_EQ(createdClasses(&vlf_create, 0x425000, 0x425023),
#ifdef FACE_NAMESPACE
            "vlf_Specs vlf_Hit vlf_HitLogger vlf_WayPoint vlf_TiledDetector "
            "vlf_TracerRevisor "
#else
            "vlf_Patch vlf_Opinion vlf_Sequence vlf_PatchSize "
            "vlf_CompactRectFeature vlf_CompactQuadFeature "
            "vlf_CompactWaveFeature vlf_Specs vlf_ChannelDetector vlf_AngleMap "
            "vlf_LocalDetector vlf_ChannelArr vlf_AdvancedDetector "
            "vlf_BinClassifier vlf_BinSymClassifier vlf_MclRegSclMap "
            "vlf_PatchImageTrafo vlf_MultiClassifier vlf_SingleLocalDetector "
            "vlf_Branch vlf_Tree vlf_SelectiveGraphMerger "
            "vlf_TwoPointPoseEstimator vlf_LocalTopologyLayer "
            "vlf_LocalTopologyLayerDetector vlf_Hit vlf_HitLogger vlf_WayPoint "
            "vlf_TiledDetector vlf_TracerRevisor "
#endif
  );
}

}  // namespace

FACE_NAMESPACE_END
