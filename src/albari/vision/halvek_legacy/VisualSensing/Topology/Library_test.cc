#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(TopologyLibraryTest, CreatesItsClasses) {
  EXPECT_EQ(createdClasses(&vtp_create, 0x42F000, 0x42F00A),
            "vtp_Topology vtp_Detection vtp_TopologyFit vtp_Mesh vtp_Model "
            "vtp_Renderer vtp_RenderImageTrafo vtp_LightEstimator "
            "vtp_LocalTopologyDetector ");
}

}  // namespace

FACE_NAMESPACE_END
