#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_SCANREVISOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_SCANREVISOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/Detection/BoxParam.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Revisor.h"

FACE_NAMESPACE_BEGIN

// Has the detector look around the face, for one that is about as large and
// turned as it is.
class vtr_ScanRevisor : public ebs_TmplRecord<vtr_ScanRevisor, vtr_Revisor> {
 public:
  FACE_CLASS_ID(vtr_ScanRevisor)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("region =       ", selfA.region);
    visitA("ref distance = ", selfA.refDistance, 101);
    visitA("size ratio =   ", selfA.sizeRatio);
    visitA("roll range =   ", selfA.rollRange);
    visitA("pan range =    ", selfA.panRange);
    visitA("sensitivity =  ", selfA.sensitivity);
  }

  bool needsDetector() const override { return true; }
  vde_Detector* detector() const override { return detectorE.ptr; }
  void setDetector(vde_Detector* detectorA) override {
    detectorE.ptr = detectorA;
  }
  // 0 if there is no face, -1 if there is only something like one, if it has
  // left the image, or if the detector cannot look for it.
  float process(const eim_Image& imageA, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override;
  bool setSensitivity(float sensitivityA) override {
    sensitivity = sensitivityA;
    return true;
  }

  vde_BoxParam region;
  vde_RefDistance refDistance;
  float sizeRatio = 0;  // Of the largest face to the smallest.
  float rollRange = 0;  // These two in degrees.
  float panRange = 0;
  float sensitivity = 0;  // Kept for others; the detector has its own.

 private:
  struct Detector {
    vde_Detector* ptr = nullptr;  // Not owned.
  };

  ebs_Temporary<Detector> detectorE;
};

// The strongest of some detections, the first one of several. Null if there is
// none, or if the first one says that none is a face.
const vde_DetInfo* vtr_strongest(const vde_DetInfoArr& infoArrA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_SCANREVISOR_H_
