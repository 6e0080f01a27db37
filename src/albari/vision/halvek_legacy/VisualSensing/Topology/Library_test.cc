#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(TopologyLibraryTest, CreatesItsClasses) {
  EXPECT_EQ(createdClasses(&vtp_create, 0x42F000, 0x42F00A),
#ifdef FACE_NAMESPACE
            "vtp_Topology vtp_Detection vtp_TopologyFit vtp_Mesh "
            "vtp_LightEstimator vtp_LocalTopologyDetector ");
#else
            "vtp_Topology vtp_Detection vtp_TopologyFit vtp_Mesh vtp_Model "
            "vtp_Renderer vtp_RenderImageTrafo vtp_LightEstimator "
            "vtp_LocalTopologyDetector ");
#endif
}

#ifndef FACE_NAMESPACE
TEST(TopologyLibraryTest, SurvivesDamagedData) {
  for (const uint32 number : {0x42F006, 0x42F007, 0x42F008}) {
    ebs_ObjectPtr ptr;
    ptr.adopt(vtp_create(number));
    forDamagedData(*ptr, [number](const std::string& data, esm_IOType ioType) {
      ebs_ObjectPtr read;
      read.adopt(vtp_create(number));
      errorOf([&] { readFrom(data, *read, ioType); });
    });
  }
}
#endif

}  // namespace

FACE_NAMESPACE_END
