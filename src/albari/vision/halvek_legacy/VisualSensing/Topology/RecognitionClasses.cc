#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/LightEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/LocalTopologyDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Mesh.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Model.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/RenderImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Renderer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Topology.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/TopologyFit.h"

FACE_NAMESPACE_BEGIN

// One class a line.
ebs_Object* vtp_create(uint32 classIdA) {
  return ebs_createOneOf<         //
      vtp_Detection,              //
      vtp_LightEstimator,         //
      vtp_LocalTopologyDetector,  //
      vtp_Mesh,                   //
      vtp_Model,                  //
      vtp_RenderImageTrafo,       //
      vtp_Renderer,               //
      vtp_Topology,               //
      vtp_TopologyFit>("vtp_create", classIdA);
}

FACE_NAMESPACE_END
