#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VDELANDMARKER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VDELANDMARKER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Places the landmarks of the face in a carrier more exactly. Files may add a
// graph of other landmarks for users, which goes along.
class vfr_VdeLandmarker : public ebs_TmplRecord<vfr_VdeLandmarker, epi_Module> {
 public:
  FACE_CLASS_ID(vfr_VdeLandmarker)
  static constexpr ebs_RecordTraits kRecord{105};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =        ", selfA.detector);
    visitA("pose estimator =  ", selfA.poseEstimator, 104);
    visitA("sdk graph =       ", selfA.sdkGraph);
    visitA("depth sdk graph = ", selfA.depthSdkGraph, 105);
    visitA("conf exp =        ", selfA.confExp, 101);
    visitA("allow color =     ", selfA.allowColor, 103);
  }

  // Old files hold a collection in place of the detector.
  esm_InStream& read(esm_InStream& inA) override;

  ebs_ObjectRef detector;       // A vde_LocalDetector.
  ebs_ObjectRef poseEstimator;  // A vde_PoseEstimator, or none.
  ebs_ObjectRef sdkGraph;       // The landmarks that users get, or none.
  bool depthSdkGraph = false;   // Whether these have a depth.
  float confExp = 1;            // A power for the detector's confidence.
  bool allowColor = false;

 protected:
  void inProcess() override;

 private:
  egp_SpatialGraph graphForUsers(const egp_SpatialGraph& faceA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VDELANDMARKER_H_
