/*
 * Runs a tracker on a frame and hands out its tracks one by one. inProcess() keeps the frame in
 * frameE and fills tracksE, with the tracks of positive confidence in front. Each outProcess()
 * turns the track at nextE into a carrier and moves on. Between frames, dropResults() has to
 * rewind nextE, since inProcess() does not. Commands reach the tracker through tables of names and
 * functions.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackerModule.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

namespace {

using Module = vde_TrackerModule;

// The result of the tracker is dropped, here and in the functions below, so a setting that it does
// not have passes without an error.
void setRange(Module& moduleA, const void* argumentA) {
  moduleA.worker().setRange(vde_floatOf(argumentA), vde_maxOf(argumentA));
}

void setRegion(Module& moduleA, const void* argumentA) {
  moduleA.worker().setRegion(vde_regionOf(
      argumentA,
      "const void* vde_TrackerModule::execute( const ebs_String& commandA, "
      "const void* argPtrA )"));
}

void setSmoothness(Module& moduleA, const void* argumentA) {
  moduleA.worker().setSmoothness(vde_floatOf(argumentA));
}

void setQuality(Module& moduleA, const void* argumentA) {
  moduleA.worker().setQuality(vde_floatOf(argumentA));
}

// Hands on the pointer itself, unread: only the tracker knows what it points to.
void setHwResult(Module& moduleA, const void* argumentA) {
  moduleA.worker().setHwResult(argumentA);
}

void setEnsembleSsdDetector(Module& moduleA, const void* argumentA) {
  // Reads a single byte, so the argument must not be null.
  moduleA.worker().setEnsembleSsdDetector(
      *static_cast<const uint8*>(argumentA) != 0);
}

constexpr vde_Command<Module> kCommands[] = {
    {"set range", nullptr, &setRange},
    {"set scale range", nullptr, &setRange},
    {"set roll", &Module::allowRollChange, &vde_setRoll},
    {"set roll range", &Module::allowRollChange, &vde_setRollRange},
    {"set pan range", &Module::allowPanChange, &vde_setPanRange},
    {"set tilt range", &Module::allowTiltChange, &vde_setTiltRange},
    {"set region", &Module::allowRegionChange, &setRegion},
    {"set sensitivity", &Module::allowSensitivityChange, &vde_setSensitivity},
    {"set smoothness", &Module::allowSmoothnessChange, &setSmoothness},
    {"set quality", &Module::allowQualityChange, &setQuality},
};
constexpr vde_Command<Module> kTrackingCommands[] = {
    {"set conf thresh", nullptr, &vde_setConfThresh},
    {"set hw result", nullptr, &setHwResult, true},
    {"set ensemble ssd detector", nullptr, &setEnsembleSsdDetector},
};
constexpr vde_Command<Module> kRecognitionCommands[] = {
    {"set max objects", &Module::allowMaxObjectsChange, &vde_setMaxObjects},
};

}  // namespace

vde_TrackerModule& vde_TrackerModule::operator=(
    const vde_TrackerModule& moduleA) {
  if (this == &moduleA) return *this;
  // Takes the tracker, the shared data and the settings that all worker modules have. The frame
  // and the tracks are not assigned here.
  vde_TmplWorkerModule::operator=(moduleA);
  allowRegionChange = moduleA.allowRegionChange;
  allowSmoothnessChange = moduleA.allowSmoothnessChange;
  allowQualityChange = moduleA.allowQualityChange;
  boxParam = moduleA.boxParam;
  return *this;
}

const vde_Command<vde_TrackerModule>* vde_TrackerModule::findCommand(
    const ebs_String& nameA) const {
  // The common table goes first and wins. "set hw result" is found only when vde_isForTracking is
  // true, "set max objects" only when it is false.
  const auto* const command = vde_findCommand(kCommands, *this, nameA);
  if (command != nullptr) return command;
  return vde_isForTracking
             ? vde_findCommand(kTrackingCommands, *this, nameA)
             : vde_findCommand(kRecognitionCommands, *this, nameA);
}

void vde_TrackerModule::reset() {
  dropResults();
  // worker() raises without a tracker, but a reset has to work without one.
  if (tracker.ptr) worker().reset();
}

void vde_TrackerModule::dropResults() {
  nextE = 0;
  tracksE.free();
}

void vde_TrackerModule::inProcess() {
  constexpr char kFunction[] = "void vde_TrackerModule::inProcess() const";
  if (!tracker.ptr) throw ert_Error("%s:\ndetector is missing", kFunction);
  if (ebs_cast<vde_Tracker>(*tracker.ptr) == nullptr) {
    throw ert_Error("%s:\nincorrect tracker attached (%s); must be vde_Tracker",
                    kFunction, tracker.ptr->classId().name);
  }
  // Image and time are read from frameE from here on, and outProcess() builds its carriers from
  // it.
  frameE.take(commonDCR());
  const bool hasTime = frameE.carrier().contains(epi_ACQUISITION_TIME);
  worker().process(*frameE.image(passColorImage),
                   hasTime ? frameE.carrier().acquisitionTime() : -1, tracksE,
                   boxParam);
  // Confidences of -0.5, 0.5, 0 and 0.8 become 0.5, 0.8, -0.5 and 0. A host that stops at the
  // first carrier without a top flag would otherwise miss the 0.8.
  std::stable_partition(tracksE.begin(), tracksE.end(),
                        [](const vde_TrackInfo& t) { return t.conf > 0; });
}

void vde_TrackerModule::outProcess() {
  epi_CommonDCR& carrier = commonDCR();
  // Also the first answer if there are no tracks. nextE stays put, so further calls end here, too.
  if (nextE >= tracksE.size()) {
    carrier.unshareEntries();
    carrier.confidence(0);
    carrier.setTopFlag(false);
    return;
  }
  const vde_TrackInfo& track = tracksE[nextE++];
  // Outside tracking, -1 to 1 becomes 0 to 1: -0.5 gives 0.25. The top flag must therefore come
  // from track.conf, as 0.25 would pass for a found face.
  const float confidence = vde_isForTracking
                               ? track.conf
                               : static_cast<float>((track.conf + 1.0) * 0.5);
  carrier = frameE.result(track.graph, boxParam.box(track.graph),
                          vde_poseVec(track.graph.principalMat, vde_EULER_ZXY),
                          confidence, track.conf > 0);
  // Set after the assignment above, which replaces the carrier.
  carrier.set(epi_TRACK_ID).set(ebs_makeObj<ebs_IntObj>(track.id));
}

FACE_NAMESPACE_END
