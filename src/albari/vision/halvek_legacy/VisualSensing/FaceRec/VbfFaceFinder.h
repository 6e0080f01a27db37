#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VBFFACEFINDER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VBFFACEFINDER_H_

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/CommandModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FaceQueue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/RollFan.h"

FACE_NAMESPACE_BEGIN

// As vfr_VdeFaceFinder, for detectors of upright heads in grey images. Does not
// tell poses.
class vfr_VbfFaceFinder : public vde_TmplCommandModule<vfr_VbfFaceFinder> {
 public:
  FACE_CLASS_ID(vfr_VbfFaceFinder)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =  ", selfA.detector);
    vfr_RollFan::forFields(selfA.rolls, visitA, 101);
  }

  const vde_Command<vfr_VbfFaceFinder>* findCommand(
      const ebs_String& nameA) const;

  // Raises if there is none.
  vbf_Detector& worker() { return detector.object<vbf_Detector>(); }

  ebs_ObjectRef detector;  // A vbf_Detector.
  vfr_RollFan rolls{0, 0, 0};

 protected:
  void dropResults() override { queueE.clear(); }
  void inProcess() override;
  void outProcess() override;

 private:
  void findUpright(const eim_ByteImage& imageA, vde_DetInfoArr& facesA);

  ebs_Temporary<vfr_FaceQueue> queueE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_VBFFACEFINDER_H_
