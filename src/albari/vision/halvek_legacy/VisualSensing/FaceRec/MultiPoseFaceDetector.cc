/*
 * Finds faces with a detector that has one channel for each group of poses, and hands them out one
 * at a time. inProcess() lists the detector's graphs, collects the detections of all channels,
 * raises the activity of frontal ones, sorts them, merges those that overlap and puts the rest
 * into a queue. Each outProcess() takes one face from the queue and places the graph that its
 * detection points to. The graph list and the queue are shared by both steps, so a list must match
 * the detector that filled the queue.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/MultiPoseFaceDetector.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FinderCommands.h"

FACE_NAMESPACE_BEGIN

namespace {

using Finder = vfr_MultiPoseFaceDetector;

constexpr char kInProcess[] =
    "void vfr_MultiPoseFaceDetector::inProcess() const";
// Used as width and height, both for measuring overlaps and for placing graphs; the two have to
// agree on the box of a detection.
constexpr int32 kPatternSize = 28;

// Expects two numbers, the smallest distance first and the largest second.
void setRange(Finder& moduleA, const void* argumentA) {
  moduleA.minRefDistance = vde_floatOf(argumentA, 0);
  moduleA.maxRefDistance = vde_floatOf(argumentA, 1);
}

constexpr vde_Command<Finder> kCommands[] = {
    {"set range", nullptr, &setRange},
    {"set roll", nullptr, &vfr_setRoll},
    {"set roll step range", nullptr, &vfr_setRollStepRange},
    {"set region", nullptr, &vfr_setRegion},
};

}  // namespace

esm_InStream& vfr_MultiPoseFaceDetector::read(esm_InStream& inA) {
  vde_TmplCommandModule::read(inA);
  // A missing detector or one of another type doesn't raise here, but in worker() once an image is
  // processed.
  if (ebs_cast<vpf_PyramidSatDetector>(detector.ptr)) {
    listGraphs();
  }
  return inA;
}

void vfr_MultiPoseFaceDetector::releaseTemporaries() {
  queueE.clear();
  if (detector.ptr) detector.ptr->releaseTemporaries();
}

const vde_Command<Finder>* vfr_MultiPoseFaceDetector::findCommand(
    const ebs_String& nameA) const {
  return vde_findCommand(kCommands, *this, nameA);
}

vpf_PyramidSatDetector& vfr_MultiPoseFaceDetector::worker() {
  if (!detector.ptr) throw ert_Error("%s:\ndetector is missing", kInProcess);
  auto* const pyramid = ebs_cast<vpf_PyramidSatDetector>(*detector.ptr);
  if (pyramid == nullptr) {
    throw ert_Error(
        "%s:\nincorrect detector attached (%s); must be vpf_PyramidSatDetector",
        kInProcess, detector.ptr->classId().name);
  }
  return *pyramid;
}

void vfr_MultiPoseFaceDetector::listGraphs() {
  if (worker().channels() == 0) {
    throw ert_Error(
        "void vfr_MultiPoseFaceDetector::init(), detector has no feature. \n");
  }
  // Emptied first, because detections refer to graphs by their position in this list, counted over
  // the channels in ascending order.
  graphsE.free();
  for (int32 i = 0; i < worker().channels(); ++i) {
    worker().listGraphs(i, graphsE);
  }
}

void vfr_MultiPoseFaceDetector::inProcess() {
  listGraphs();  // The detector may be another one by now.
  queueE.frame.takeAll(commonDCR());
  vde_DetInfoArr found =
      find(commonDCR().object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE));
  // Has to come before the sorting, so that the factor counts for the rank. With a factor of 2, a
  // frontal face of 0.75 gets 1.5 and beats a turned one of 1.
  for (vde_DetInfo& face : found) {
    if (face.tilt == 0 && face.pan == 0) face.act *= frontalAdjustFactor;
  }
  queueE.fill(mergePoses(vfr_sortedFaces(found)));
}

vde_DetInfoArr vfr_MultiPoseFaceDetector::find(const eim_ByteImage& imageA) {
  if (rolls.steps <= 0) {
    worker().setRollRange(0, 0);
  } else if (!worker().setRollRange(rolls.start, rolls.extent())) {
    throw ert_Error("%s: external roll handling is not implemented\n",
                    kInProcess);
  }
  const int32 channels = worker().channels();
  // A list whose length differs from the number of channels is ignored as a whole. Otherwise it
  // scales the lower limit alone: 12 with a scale of 0.5 becomes 6 for that channel.
  const bool hasScales = refDistanceScale.size() == channels;
  vde_DetInfoArr found;
  for (int32 i = 0; i < channels; ++i) {
    worker().setRange(
        i, hasScales ? minRefDistance * refDistanceScale[i] : minRefDistance,
        maxRefDistance);
    vde_DetInfoArr inChannel;
    worker().process(i, imageA, scanRegion, inChannel);
    for (const vde_DetInfo& face : inChannel) found.append(face);
  }
  return found;
}

// Keeps the strongest face of each place. A frontal one takes the place over,
// not the rank.
vde_DetInfoArr vfr_MultiPoseFaceDetector::mergePoses(
    const vde_DetInfoArr& sortedFacesA) const {
  vde_DetInfoArr kept;
  for (const vde_DetInfo& face : sortedFacesA) {
    // The faces come strongest first, so a match was ranked no lower than this face. The
    // comparison is with kept faces only: one that overlaps nothing but a dropped face is kept
    // itself.
    vde_DetInfo* const match =
        std::find_if(kept.begin(), kept.end(), [&](const vde_DetInfo& otherA) {
          return vde_overlap(face.uls, otherA.uls, overlapThreshold,
                             kPatternSize, kPatternSize);
        });
    if (match == kept.end()) {
      kept.append(face);
    } else if (frontalTakeOver && match->pan != 0 && face.pan == 0 &&
               face.act > 0) {
      *match = face;
    }
  }
  return kept;
}

void vfr_MultiPoseFaceDetector::outProcess() {
  const vde_DetInfo* const face = queueE.next();
  // An empty queue clears the top flag, which tells the caller to stop asking for faces.
  if (face == nullptr) {
    commonDCR().setTopFlag(false);
    return;
  }
  // A copy, because several faces may use the same graph of the list.
  egp_SpatialGraph graph =
      vfr_placedGraph(graphsE.elementAs<egp_SpatialGraph>(face->gdx), *face,
                      kPatternSize, kPatternSize);
  graph.principalMat = vfr_poseMat(*face);
  commonDCR() = queueE.resultWithPose(*face, graph, kPatternSize, kPatternSize);
}

FACE_NAMESPACE_END
