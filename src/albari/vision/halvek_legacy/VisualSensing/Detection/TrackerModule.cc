#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackerModule.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

namespace {

using Module = vde_TrackerModule;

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

void setHwResult(Module& moduleA, const void* argumentA) {
  moduleA.worker().setHwResult(argumentA);
}

void setEnsembleSsdDetector(Module& moduleA, const void* argumentA) {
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
    {"set hw result", nullptr, &setHwResult},
    {"set ensemble ssd detector", nullptr, &setEnsembleSsdDetector},
};
constexpr vde_Command<Module> kRecognitionCommands[] = {
    {"set max objects", &Module::allowMaxObjectsChange, &vde_setMaxObjects},
};

const vde_Command<Module>* findCommand(const Module& moduleA,
                                       const ebs_String& nameA) {
  const auto* const command = vde_findCommand(kCommands, moduleA, nameA);
  if (command != nullptr) return command;
  return vde_isForTracking
             ? vde_findCommand(kTrackingCommands, moduleA, nameA)
             : vde_findCommand(kRecognitionCommands, moduleA, nameA);
}

}  // namespace

vde_TrackerModule& vde_TrackerModule::operator=(
    const vde_TrackerModule& moduleA) {
  if (this == &moduleA) return *this;
  epi_Module::operator=(moduleA);
  tracker = moduleA.tracker;
  sharedData = moduleA.sharedData;
  passColorImage = moduleA.passColorImage;
  allowRegionChange = moduleA.allowRegionChange;
  allowRollChange = moduleA.allowRollChange;
  allowPanChange = moduleA.allowPanChange;
  allowTiltChange = moduleA.allowTiltChange;
  allowSensitivityChange = moduleA.allowSensitivityChange;
  allowSmoothnessChange = moduleA.allowSmoothnessChange;
  allowQualityChange = moduleA.allowQualityChange;
  boxParam = moduleA.boxParam;
  shareData();
  return *this;
}

esm_InStream& vde_TrackerModule::read(esm_InStream& inA) {
  epi_Module::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  forFields(*this, [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
    const void* const field = &fieldA;
    if (!inA.isText() || field != &sharedData) {
      reader(labelA, fieldA, sinceA);
    } else if (inA.lookAhead("shared data")) {
      reader(labelA, fieldA);
    }
  });
  shareData();
  return inA;
}

void vde_TrackerModule::shareData() {
  if (tracker.ptr && sharedData.ptr) {
    if (auto* const object = ebs_cast<vde_Tracker>(*tracker.ptr)) {
      object->setSharedData(sharedData.object());
    }
  }
}

void vde_TrackerModule::collectivate() {
  if (tracker.ptr) tracker.ptr->collectivate();
}

void vde_TrackerModule::releaseTemporaries() {
  if (tracker.ptr) tracker.ptr->releaseTemporaries();
}

bool vde_TrackerModule::executes(const ebs_String& commandA) const {
  return findCommand(*this, commandA) != nullptr;
}

const void* vde_TrackerModule::execute(const ebs_String& commandA,
                                       const void* argumentA) {
  const auto* const command = findCommand(*this, commandA);
  if (command == nullptr) return epi_Module::execute(commandA, argumentA);
  command->run(*this, argumentA);
  return nullptr;
}

void vde_TrackerModule::inProcess() {
  constexpr char kFunction[] = "void vde_TrackerModule::inProcess() const";
  nextE = 0;  // First, because the tracker may raise.
  tracksE.free();
  if (!tracker.ptr) throw ert_Error("%s:\ndetector is missing", kFunction);
  if (ebs_cast<vde_Tracker>(*tracker.ptr) == nullptr) {
    throw ert_Error("%s:\nincorrect tracker attached (%s); must be vde_Tracker",
                    kFunction, tracker.ptr->classId().name);
  }
  frameE.take(commonDCR());
  const bool hasTime = frameE.carrier().contains(epi_ACQUISITION_TIME);
  worker().process(*frameE.image(passColorImage),
                   hasTime ? frameE.carrier().acquisitionTime() : -1, tracksE,
                   boxParam);
}

void vde_TrackerModule::outProcess() {
  epi_CommonDCR& carrier = commonDCR();
  if (nextE >= tracksE.size()) {
    carrier.unshareEntries();
    vde_setOwnConfidence(carrier, 0);
    carrier.setTopFlag(false);
    return;
  }
  const vde_TrackInfo& track = tracksE[nextE++];
  const float confidence = vde_isForTracking
                               ? track.conf
                               : static_cast<float>((track.conf + 1.0) * 0.5);
  carrier = frameE.result(track.graph, boxParam.box(track.graph),
                          vde_poseVec(track.graph.principalMat, vde_EULER_ZXY),
                          confidence, track.conf > 0);
  carrier.set(epi_TRACK_ID).set(ebs_makeObj<ebs_IntObj>(track.id));
}

FACE_NAMESPACE_END
