#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VBFLANDMARKER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VBFLANDMARKER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// As vfr_VdeLandmarker, for detectors of landmarks in grey images.
class vfr_VbfLandmarker : public ebs_TmplRecord<vfr_VbfLandmarker, epi_Module> {
 public:
  FACE_CLASS_ID(vfr_VbfLandmarker)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =  ", selfA.detector);
    visitA("sdk graph = ", selfA.sdkGraph);
  }

  // A vbf_LocalDetector, or a collection of them, of which each refines what
  // the one before found.
  ebs_ObjectRef detector;
  ebs_ObjectRef sdkGraph;  // The landmarks that users get, or none.

 protected:
  void inProcess() override;

 private:
  float place(const eim_ByteImage& imageA, egp_SpatialGraph& faceA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VBFLANDMARKER_H_
