#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetectorModule.h"

FACE_NAMESPACE_BEGIN

namespace {

using Module = vde_DetectorModule;

void setRange(Module& moduleA, const void* argumentA) {
  moduleA.worker().setScaleRange(vde_floatOf(argumentA), vde_maxOf(argumentA));
}

void setRegion(Module& moduleA, const void* argumentA) {
  moduleA.scanRegion =
      vde_regionOf(argumentA, vde_executeSignature<Module>().c_str());
}

void setEnsembleDetector(Module& moduleA, const void* argumentA) {
  moduleA.worker().setEnsembleMode(*static_cast<const uint8*>(argumentA) != 0);
}

constexpr vde_Command<Module> kCommands[] = {
    {"set range", nullptr, &setRange},
    {"set scale range", nullptr, &setRange},
    {"set roll", &Module::allowRollChange, &vde_setRoll},
    {"set roll range", &Module::allowRollChange, &vde_setRollRange},
    {"set pan range", &Module::allowPanChange, &vde_setPanRange},
    {"set tilt range", &Module::allowTiltChange, &vde_setTiltRange},
    {"set region", nullptr, &setRegion},
    {"set sensitivity", &Module::allowSensitivityChange, &vde_setSensitivity},
    {"set max objects", &Module::allowMaxObjectsChange, &vde_setMaxObjects},
};
constexpr vde_Command<Module> kTrackingCommands[] = {
    {"set ensemble detector", nullptr, &setEnsembleDetector},
    {"set conf thresh", nullptr, &vde_setConfThresh},
};

}  // namespace

vde_DetectorModule& vde_DetectorModule::operator=(
    const vde_DetectorModule& moduleA) {
  if (this == &moduleA) return *this;
  vde_TmplWorkerModule::operator=(moduleA);
  scanRegion = moduleA.scanRegion;
  allowMaxObjectsChange = moduleA.allowMaxObjectsChange;
  return *this;
}

const vde_Command<vde_DetectorModule>* vde_DetectorModule::findCommand(
    const ebs_String& nameA) const {
  const auto* const command = vde_findCommand(kCommands, *this, nameA);
  if (command != nullptr || !vde_isForTracking) return command;
  return vde_findCommand(kTrackingCommands, *this, nameA);
}

void vde_DetectorModule::dropResults() {
  orderE.clear();
  nextE = 0;
  foundE.free();
}

void vde_DetectorModule::inProcess() {
  constexpr char kFunction[] = "void vde_DetectorModule::inProcess() const";
  if (!detector.ptr) throw ert_Error("%s:\ndetector is missing", kFunction);
  if (ebs_cast<vde_Detector>(*detector.ptr) == nullptr) {
    throw ert_Error(
        "%s:\nincorrect detector attached (%s); must be vde_Detector",
        kFunction, detector.ptr->classId().name);
  }
  frameE.take(commonDCR());
  worker().process(*frameE.image(passColorImage), scanRegion, foundE);
  orderE = foundE.sortIndexes(1);
  if (orderE.size() > 0 && foundE[orderE[0]].act < 0) orderE.size(1, true);
}

void vde_DetectorModule::outProcess() {
  if (nextE >= orderE.size()) {
    commonDCR().setTopFlag(false);
    return;
  }
  const vde_DetInfo& info = foundE[orderE[nextE]];
  const ets_FloatRect box(
      info.uls.x, info.uls.y,
      info.uls.x + info.uls.z * static_cast<float>(worker().width()),
      info.uls.y + info.uls.z * static_cast<float>(worker().height()));
  ebs_ObjectRef graphRef(worker().graphClassId());
  auto& graph = graphRef.object<egp_SpatialGraph>();
  float confidence = 0;
  if (!worker().createGraph(info, *frameE.image(passColorImage), graph,
                            &confidence)) {
    throw ert_Error(
        "void vde_DetectorModule::outProcess() const:\ndetector could not "
        "create graph");
  }
  commonDCR() =
      frameE.result(graph, box, {info.tilt, info.pan, info.roll},
                    static_cast<float>((confidence + 1.0) * 0.5), info.act > 0);
  ++nextE;
}

FACE_NAMESPACE_END
