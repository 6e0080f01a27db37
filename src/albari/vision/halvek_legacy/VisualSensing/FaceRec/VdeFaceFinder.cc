#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VdeFaceFinder.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FinderCommands.h"

FACE_NAMESPACE_BEGIN

namespace {

using Finder = vfr_VdeFaceFinder;

constexpr char kInProcess[] = "void vfr_VdeFaceFinder::inProcess() const";

constexpr vde_Command<Finder> kCommands[] = {
    {"set range", nullptr, &vfr_setRange},
    {"set roll", nullptr, &vfr_setRoll},
    {"set roll step range", nullptr, &vfr_setRollStepRange},
    {"set region", nullptr, &vfr_setRegion},
    {"set sensitivity", nullptr, &vde_setSensitivity},
    {"set max objects", nullptr, &vde_setMaxObjects},
};

}  // namespace

const vde_Command<Finder>* vfr_VdeFaceFinder::findCommand(
    const ebs_String& nameA) const {
  return vde_findCommand(kCommands, *this, nameA);
}

bool vfr_VdeFaceFinder::executes(const ebs_String& commandA) const {
  if (commandA != "set max objects") {
    return vde_TmplCommandModule::executes(commandA);
  }
  return detector.ptr &&
         ert_strEqual(detector.ptr->classId().name, "vcf_PrecisionDetector");
}

void vfr_VdeFaceFinder::inProcess() {
  if (!detector.ptr) throw ert_Error("%s:\ndetector is missing", kInProcess);
  if (ebs_cast<vde_Detector>(*detector.ptr) == nullptr) {
    throw ert_Error(
        "%s:\nincorrect detector attached (%s); must be vde_Detector",
        kInProcess, detector.ptr->classId().name);
  }
  queueE.frame.take(commonDCR());
  queueE.fill(vfr_sortedFaces(find(*queueE.frame.image(allowColor))));
}

vde_DetInfoArr vfr_VdeFaceFinder::find(const eim_Image& imageA) {
  const bool looksForRolls = rolls.steps > 0;
  const bool detectorTurns =
      looksForRolls ? worker().setRollRange(rolls.start, rolls.extent())
                    : worker().setRollRange(0, 0);
  if (!looksForRolls || detectorTurns) {
    vde_DetInfoArr found;
    worker().process(imageA, scanRegion, found);
    return found;
  }
  if (allowColor) {
    throw ert_Error(
        "%s:\nDetectors with external roll handling do not support color. Set "
        "allowColorE = false",
        kInProcess);
  }
  if (!scanRegion.isEmpty()) {
    throw ert_Error(
        "%s:\nDetectors with external roll handling do not support "
        "scan-sub-regions. Set region to (0,0,0,0)",
        kInProcess);
  }
  return vfr_findRolled(
      ebs_convert<eim_ByteImage>(imageA, kInProcess), rolls, worker().width(),
      worker().height(),
      [&](const eim_ByteImage& turnedA, vde_DetInfoArr& foundA) {
        worker().process(turnedA, foundA);
      });
}

void vfr_VdeFaceFinder::outProcess() {
  const vde_DetInfo* const face = queueE.next();
  if (face == nullptr) {
    commonDCR().setTopFlag(false);
    return;
  }
  epi_CommonDCR carrier = queueE.resultWithPose(
      *face, graphOf(*face, true), worker().width(), worker().height());
  if (placeGraphListIntoDcr) {
    ebs_ObjectList graphs;
    for (const vde_DetInfo& each : queueE.faces()) {
      if (each.act > 0) graphs.append(graphOf(each, false));
    }
    carrier.set(epi_GRAPH_LIST).set(graphs);
  }
  commonDCR() = carrier;
}

egp_SpatialGraph vfr_VdeFaceFinder::graphOf(const vde_DetInfo& faceA,
                                            bool withPoseA) {
  egp_SpatialGraph graph;
  if (worker().createGraph(faceA, graph)) return graph;
  graph = vfr_placedGraph(worker().refGraph(faceA.gdx), faceA, worker().width(),
                          worker().height());
  if (withPoseA) graph.principalMat = vfr_poseMat(faceA);
  return graph;
}

FACE_NAMESPACE_END
