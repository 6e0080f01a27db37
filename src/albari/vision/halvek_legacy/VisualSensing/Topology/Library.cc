#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/LocalTopologyDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Mesh.h"

FACE_NAMESPACE_BEGIN

// One class a line.
ebs_Object* vtp_create(uint32 classIdA) {
  return ebs_createOneOf<         //
      vtp_Detection,              //
      vtp_LocalTopologyDetector,  //
      vtp_Mesh,                   //
      vtp_Topology,               //
      vtp_TopologyFit>("vtp_create", classIdA);
}

void vtp_initLib() {
  static ebs_Once once;
  once.run([] {
    vde_initLib();
    ebs_registerCatalogued(1071, &vtp_create);
  });
}

FACE_NAMESPACE_END
