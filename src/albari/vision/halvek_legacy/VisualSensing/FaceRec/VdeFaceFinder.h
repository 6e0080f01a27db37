#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VDEFACEFINDER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VDEFACEFINDER_H_

#include "albari/vision/halvek_legacy/VisualSensing/Detection/CommandModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FaceQueue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/RollFan.h"

FACE_NAMESPACE_BEGIN

// Finds the faces in an image with any detector. Each out() hands one of them
// out, the most certain first, with its box, pose and graph. If none is
// certain, the best guess comes without a top flag.
//
// For detectors that only see upright heads, it turns the image.
class vfr_VdeFaceFinder : public vde_TmplCommandModule<vfr_VdeFaceFinder> {
 public:
  FACE_CLASS_ID(vfr_VdeFaceFinder)
  static constexpr ebs_RecordTraits kRecord{104};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =  ", selfA.detector);
    vfr_RollFan::forFields(selfA.rolls, visitA, 101);
    visitA("allow color =           ", selfA.allowColor, 104);
    visitA("place graph list into dcr = ", selfA.placeGraphListIntoDcr, 102);
    visitA("scan region = ", selfA.scanRegion, 103);
  }

  void collectivate() override {
    if (detector.ptr) detector.ptr->collectivate();
  }
  void releaseTemporaries() override { queueE.clear(); }

  const vde_Command<vfr_VdeFaceFinder>* findCommand(
      const ebs_String& nameA) const;
  // Of "set max objects", which all take, only some detectors make use.
  bool executes(const ebs_String& commandA) const override;

  // Raises if there is none.
  vde_Detector& worker() { return detector.object<vde_Detector>(); }

  ebs_ObjectRef detector;  // A vde_Detector.
  vfr_RollFan rolls;
  bool allowColor = false;
  // Also hands out the graphs of all faces with each of them.
  bool placeGraphListIntoDcr = false;
  ets_IntRect scanRegion;  // Empty for the whole image.

 protected:
  void dropResults() override { queueE.clear(); }
  void inProcess() override;
  void outProcess() override;

 private:
  vde_DetInfoArr find(const eim_Image& imageA);
  egp_SpatialGraph graphOf(const vde_DetInfo& faceA, bool withPoseA);

  ebs_Temporary<vfr_FaceQueue> queueE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VDEFACEFINDER_H_
