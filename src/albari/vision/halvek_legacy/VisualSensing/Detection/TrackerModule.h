#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKERMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKERMODULE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Tracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/WorkerModule.h"

FACE_NAMESPACE_BEGIN

// Follows faces from frame to frame. Each out() hands one of them out, as a
// vde_DetectorModule does, and with the id of its track. Those that are lost
// come last, without a top flag: hosts stop there.
class vde_TrackerModule
    : public vde_TmplWorkerModule<vde_TrackerModule, vde_Tracker> {
 public:
  FACE_CLASS_ID(vde_TrackerModule)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("tracker =                  ", selfA.tracker);
    visitA("shared data =              ", selfA.sharedData, 102);
    visitA("pass color image =         ", selfA.passColorImage);
    visitA("allow region change =      ", selfA.allowRegionChange);
    visitA("allow roll change =        ", selfA.allowRollChange);
    visitA("allow pan change =         ", selfA.allowPanChange);
    visitA("allow tilt change =        ", selfA.allowTiltChange);
    visitA("allow sensitivity change = ", selfA.allowSensitivityChange);
    visitA("allow smoothness change =  ", selfA.allowSmoothnessChange);
    visitA("allow quality change =     ", selfA.allowQualityChange);
    visitA("box param =                ", selfA.boxParam);
  }

  vde_TrackerModule() = default;
  vde_TrackerModule(const vde_TrackerModule& moduleA) : vde_TrackerModule() {
    *this = moduleA;
  }

  // Does not take allowMaxObjectsChange.
  vde_TrackerModule& operator=(const vde_TrackerModule& moduleA);
  using ebs_TmplRecord::operator=;

  // The tracker forgets all faces.
  void reset() override;

  const vde_Command<vde_TrackerModule>* findCommand(
      const ebs_String& nameA) const;

  ebs_ObjectRef tracker;  // A vde_Tracker.
  static constexpr auto kWorker = &vde_TrackerModule::tracker;
  bool allowRegionChange = false;
  bool allowSmoothnessChange = false;
  bool allowQualityChange = false;
  bool allowMaxObjectsChange = true;  // Files do not hold it.
  vde_BoxParam boxParam;

 protected:
  void dropResults() override;
  void inProcess() override;
  void outProcess() override;

 private:
  vde_Frame frameE;
  vde_TrackInfoArr tracksE;
  int32 nextE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKERMODULE_H_
