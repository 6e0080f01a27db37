#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETECTORMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETECTORMODULE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/WorkerModule.h"

FACE_NAMESPACE_BEGIN

// Finds the faces in an image. Each out() hands one of them out, the most
// certain first, with its box, pose and graph:
//
//   module.in(carrier);
//   for (epi_CommonDCR face = module.out(); face.topFlag();
//        face = module.out()) {
//     use(face);
//   }
//
// If none is certain, the best guess is handed out without a top flag.
class vde_DetectorModule
    : public vde_TmplWorkerModule<vde_DetectorModule, vde_Detector> {
 public:
  FACE_CLASS_ID(vde_DetectorModule)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("detector =                 ", selfA.detector);
    visitA("shared data =              ", selfA.sharedData, 102);
    visitA("scan region =              ", selfA.scanRegion);
    visitA("pass color image =         ", selfA.passColorImage);
    visitA("allow roll change =        ", selfA.allowRollChange);
    visitA("allow pan change =         ", selfA.allowPanChange);
    visitA("allow tilt change =        ", selfA.allowTiltChange);
    visitA("allow sensitivity change = ", selfA.allowSensitivityChange);
    visitA("allow max objects change = ", selfA.allowMaxObjectsChange, 101);
  }

  vde_DetectorModule() = default;
  vde_DetectorModule(const vde_DetectorModule& moduleA) : vde_DetectorModule() {
    *this = moduleA;
  }

  vde_DetectorModule& operator=(const vde_DetectorModule& moduleA);
  using ebs_TmplRecord::operator=;

  const vde_Command<vde_DetectorModule>* findCommand(
      const ebs_String& nameA) const;

  ebs_ObjectRef detector;  // A vde_Detector.
  static constexpr auto kWorker = &vde_DetectorModule::detector;
  ets_IntRect scanRegion;  // Empty for the whole image.
  bool allowMaxObjectsChange = false;

 protected:
  void dropResults() override;
  void inProcess() override;
  void outProcess() override;

 private:
  vde_Frame frameE;
  vde_DetInfoArr foundE;
  ebs_IntArr orderE;  // Places in foundE.
  int32 nextE = 0;    // In orderE.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_DETECTORMODULE_H_
