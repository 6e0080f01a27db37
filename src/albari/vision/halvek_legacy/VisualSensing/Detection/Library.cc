#include "albari/vision/halvek_legacy/VisualSensing/Detection/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/BoxParam.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetectorModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/DownscaleImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LandmarkerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LinearPoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorPrlArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorSequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalPoseDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/StdGraphMerger.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/StdSurfaceEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackInfo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackerModule.h"

FACE_NAMESPACE_BEGIN

namespace {

bool isForRecognition(uint32 classIdA) {
  for (const ebs_ClassId* const cid :
       {&vde_DownscaleImageTrafo::staticClassId(),
        &vde_LocalDetectorPrlArr::staticClassId(),
        &vde_LocalDetectorSequence::staticClassId(),
        &vde_LocalPoseDetector::staticClassId(),
        &vde_StdGraphMerger::staticClassId()}) {
    if (cid->number == classIdA) return true;
  }
  return false;
}

}  // namespace

void vde_initLib() {
  static ebs_Once once;
  once.run([] {
    epi_initLib();
    vbs_initLib();
    ebs_registerCatalogued("vde", &vde_create);
  });
}

// One class a line.
ebs_Object* vde_create(uint32 classIdA) {
  if (vde_isForTracking && isForRecognition(classIdA)) {
    ebs_raiseNotCreated("vde_create", classIdA);
  }
  return ebs_createOneOf<         //
      vde_BoxParam,               //
      vde_DetInfo,                //
      vde_DetInfoArr,             //
      vde_DetectorModule,         //
      vde_DownscaleImageTrafo,    //
      vde_LandmarkerModule,       //
      vde_LinearPoseEstimator,    //
      vde_LocalDetectorPrlArr,    //
      vde_LocalDetectorSequence,  //
      vde_LocalPoseDetector,      //
      vde_RefDistance,            //
      vde_StdGraphMerger,         //
      vde_StdSurfaceEstimator,    //
      vde_TrackInfoArr,           //
      vde_TrackerModule>("vde_create", classIdA);
}

FACE_NAMESPACE_END
