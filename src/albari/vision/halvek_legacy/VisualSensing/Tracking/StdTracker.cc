/*
 * Follows one face from frame to frame, asking the cheapest source that still knows it: first the
 * flow, then the revisor, then the detector. They all write to one state, whose confidence steers
 * the rest: once it is not above 0, the next source has its turn. After a revision or detection
 * the flow begins again from the resulting graph, and the filter smooths what is reported. The
 * confidence is lowered before calls that may raise, so that an error leaves the face lost and the
 * next frame detects.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTracker.h"

#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Filter.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Flow.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScanRevisor.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vtr_StdTracker::read(esm_InStream& inA) {
  vtr_TrackerBase::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  forFields(*this, vtr_TrackerFieldReader{{inA, version}});
  // Only now are both the filter and the smoothness known.
  tellFilter();
  return inA;
}

void vtr_StdTracker::reset() {
  // A new state is lost and has never looked, so the next frame goes to the detector and the flow
  // is not asked before it has a new start.
  static_cast<State&>(stateE) = State();
  restartClock();
  resetFilter();
}

bool vtr_StdTracker::setSmoothness(float smoothnessA) {
  // Raises for values out of range, before the filter hears of them.
  vtr_TrackerBase::setSmoothness(smoothnessA);
  tellFilter();
  return true;
}

void vtr_StdTracker::tellFilter() {
  if (filter.ptr) filter.object<vtr_Filter>().setSmoothness(smoothness);
}

int32 vtr_StdTracker::process(const eim_Image& imageA, double timeStampA,
                              vde_TrackInfoArr& infoArrA, const vde_BoxParam&) {
  vde_Detector* const found = findDetector();
  if (found == nullptr) return 0;
  // May call reset() when time goes back, so what is due must be worked out afterwards.
  const double time = advance(timeStampA, 1.0 / frameRate);
  State& s = stateE;
  const bool detects =
      s.isLost() || time - s.detectionTime > detectionInterval.at(quality);
  const bool hasFlow = flow.object() != nullptr;
  bool revises = time - s.revisionTime > revisionInterval.at(quality);
  if (!s.isLost()) {
    if (hasFlow) {
      s.confidence = 0;  // In case it raises.
      s.confidence = flow.object<vtr_Flow>().process(imageA, s.graph);
    }
    // Without a flow nothing has moved the graph, so each frame needs a look.
    revises = revises || !hasFlow || s.isLost();
  }
  if (revises) {
    revise(imageA, *found);
    s.revisionTime = time;
  }
  if (detects || s.isLost()) {
    resetFilter();
    const bool wasLost = s.isLost();
    // Kept because detect() writes into s.graph.
    const egp_SpatialGraph before = s.graph;
    detect(imageA, *found);
    // If the detector confirms the followed face, its confidence counts but the graph stays.
    // Otherwise its place is taken, which serves as a revision, too.
    if (!s.isLost() && !wasLost && !isElsewhere(before)) {
      s.graph = before;
    } else {
      s.revisionTime = time;
    }
    s.detectionTime = time;
    revises = true;
  }
  // Also when the revisor has kept the graph, the flow starts again from it.
  if (revises && hasFlow && !s.isLost()) {
    // If the flow raises, it follows nothing: the face is lost.
    const float confidence = std::exchange(s.confidence, 0.0f);
    flow.object<vtr_Flow>().init(imageA, s.graph);
    s.confidence = confidence;
  }

  if (s.isLost()) {
    resetFilter();
    // Turns -1 and NaN into a plain 0.
    s.confidence = 0;
    infoArrA.size(0, false);
    return 0;
  }
  // The flow has begun from the unsmoothed graph above, but its next step sets out from the
  // smoothed one.
  smooth(time);
  infoArrA.size(1, false);
  infoArrA[0].graph = s.graph;
  infoArrA[0].id = 0;
  infoArrA[0].conf = s.confidence;
  return 1;
}

bool vtr_StdTracker::isElsewhere(const egp_SpatialGraph& graphA) const {
  return egp_sim(graphA, stateE.graph) < graphSimThr.at(smoothness);
}

void vtr_StdTracker::revise(const eim_Image& imageA, vde_Detector& detectorA) {
  State& s = stateE;
  // Without a revisor or a graph this stays, and process() goes on to the detector.
  s.confidence = -1;
  if (!revisor.ptr || s.graph.nodeCount() == 0) return;
  auto& looker = revisor.object<vtr_Revisor>();
  if (looker.needsDetector()) looker.setDetector(&detectorA);
  prepareRevision(detectorA);
  egp_SpatialGraph found;
  s.confidence = looker.process(imageA, s.graph, found);
  // Small deviations leave the graph as it was. Only the confidence is new.
  if (!s.isLost() && isElsewhere(found)) s.graph = found;
}

void vtr_StdTracker::detect(const eim_Image& imageA, vde_Detector& detectorA) {
  prepareDetector(detectorA, sensitivityOffset);
  // What limits a detector to proposals would find nothing here.
  detectorA.setEnsembleMode(false);
  vde_DetInfoArr infos;
  detectorA.process(imageA, region, infos);
  // Stays if no face is found or placeFace() raises.
  stateE.confidence = 0;
  const vde_DetInfo* const strongest = vtr_strongest(infos);
  if (strongest == nullptr) return;
  stateE.confidence = placeFace(detectorA, *strongest, imageA, stateE.graph);
}

void vtr_StdTracker::smooth(double timeA) {
  if (!filter.ptr) return;
  egp_SpatialGraph smoothed;
  filter.object<vtr_Filter>().process(stateE.confidence, timeA, stateE.graph,
                                      smoothed);
  // A smoothed graph too far from the measured one is dropped, and the filter begins anew.
  if (egp_sim(smoothed, stateE.graph) > graphSimThr.at(smoothness)) {
    stateE.graph = smoothed;
  } else {
    resetFilter();
  }
}

void vtr_StdTracker::resetFilter() {
  if (filter.ptr) filter.object<vtr_Filter>().reset();
}

FACE_NAMESPACE_END
