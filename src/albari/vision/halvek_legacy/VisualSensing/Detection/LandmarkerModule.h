#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LANDMARKERMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LANDMARKERMODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Places the landmarks of the face in a carrier, and tells what follows from
// them: pose, light, surface and box. All of it gets into the carrier that
// came in, too.
class vde_LandmarkerModule
    : public ebs_TmplRecord<vde_LandmarkerModule, epi_Module> {
 public:
  FACE_CLASS_ID(vde_LandmarkerModule)
  static constexpr ebs_RecordTraits kRecord{103, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("allow color =       ", selfA.allowColor);
    visitA("local detector =    ", selfA.localDetector);
    visitA("graph operator =    ", selfA.graphOperator, 103);
    visitA("pose estimator =    ", selfA.poseEstimator);
    visitA("light estimator =   ", selfA.lightEstimator, 101);
    visitA("surface estimator = ", selfA.surfaceEstimator, 102);
    visitA("conf map =          ", selfA.confMap);
    visitA("sdk graph =         ", selfA.sdkGraph);
    visitA("box param =         ", selfA.boxParam);
  }

  bool allowColor = false;
  ebs_ObjectRef localDetector;  // A vde_LocalDetector.
  // All others may be empty.
  ebs_ObjectRef graphOperator;     // An egp_GraphOperator.
  ebs_ObjectRef poseEstimator;     // A vde_PoseEstimator.
  ebs_ObjectRef lightEstimator;    // A vde_LightEstimator.
  ebs_ObjectRef surfaceEstimator;  // A vde_SurfaceEstimator.
  ebs_ObjectRef confMap;           // An ets_ScalarOperator.
  ebs_ObjectRef sdkGraph;          // The landmarks that users get.
  ebs_ObjectRef boxParam;          // A vde_BoxParam.

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LANDMARKERMODULE_H_
