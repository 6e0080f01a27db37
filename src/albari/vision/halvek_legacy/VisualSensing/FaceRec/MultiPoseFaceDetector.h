#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_MULTIPOSEFACEDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_MULTIPOSEFACEDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/CommandModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FaceQueue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/RollFan.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PyramidSatDetector.h"

FACE_NAMESPACE_BEGIN

// Finds faces in all poses that its detector has channels for, and keeps one of
// those that overlap. Hands them out as vfr_VdeFaceFinder does.
class vfr_MultiPoseFaceDetector
    : public vde_TmplCommandModule<vfr_MultiPoseFaceDetector> {
 public:
  FACE_CLASS_ID(vfr_MultiPoseFaceDetector)
  static constexpr ebs_RecordTraits kRecord{103, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector ref = ", selfA.detector);
    visitA("ref distance scale = ", selfA.refDistanceScale);
    visitA("overlap threshold = ", selfA.overlapThreshold);
    visitA("frontal adjust factor = ", selfA.frontalAdjustFactor);
    vfr_RollFan::forFields(selfA.rolls, visitA);
    visitA("scan region = ", selfA.scanRegion, 102);
    visitA("frontal take over = ", selfA.frontalTakeOver, 102);
    visitA("min ref distance = ", selfA.minRefDistance, 103);
    visitA("max ref distance = ", selfA.maxRefDistance, 103);
  }

  // Raises for a detector without features.
  esm_InStream& read(esm_InStream& inA) override;
  void releaseTemporaries() override;

  const vde_Command<vfr_MultiPoseFaceDetector>* findCommand(
      const ebs_String& nameA) const;

  ebs_ObjectRef detector;         // A vpf_PyramidSatDetector.
  ebs_FloatArr refDistanceScale;  // Of the smallest faces, by channel, or none.
  // Two faces are one if they share more than this part of the smaller box.
  float overlapThreshold = 0.25f;
  float frontalAdjustFactor = 2;  // Of the activity of frontal faces.
  vfr_RollFan rolls;              // The detector has to look for them itself.
  ets_IntRect scanRegion;         // Empty for the whole image.
  // Whether a frontal face wins over a stronger one that is turned.
  bool frontalTakeOver = false;
  float minRefDistance = 0;   // Between the eyes, in pixels.
  float maxRefDistance = -1;  // Below 0 for no limit.

 protected:
  void dropResults() override { queueE.clear(); }
  void inProcess() override;
  void outProcess() override;

 private:
  vpf_PyramidSatDetector& worker();
  void listGraphs();
  vde_DetInfoArr find(const eim_ByteImage& imageA);
  vde_DetInfoArr mergePoses(const vde_DetInfoArr& sortedFacesA) const;

  ebs_Temporary<ebs_ObjectList> graphsE;  // By which detections name them.
  ebs_Temporary<vfr_FaceQueue> queueE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_MULTIPOSEFACEDETECTOR_H_
