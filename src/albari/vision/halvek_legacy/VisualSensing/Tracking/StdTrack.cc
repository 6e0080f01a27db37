/*
 * Keeps one face from frame to frame. init() or initDormant() gives it a graph and a detector,
 * process() then follows and smooths it, and inject() takes in a graph found by others. They share
 * stateE: restart() puts a new graph there and marks the flow as stopped, and startFlow() sets the
 * flow going from that graph. The track cannot be initialized without a revisor, but does without
 * a filter.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vtr_StdTrack::read(esm_InStream& inA) {
  vtr_Track::read(inA);
  vtr_readFields(*this, inA);
  // The fields are read as plain values, so the filter has yet to be told the smoothness of the
  // track.
  setSmoothness(smoothness);
  return inA;
}

vde_TrackInfo vtr_StdTrack::trackInfo() const {
  vde_TrackInfo info;
  info.graph = stateE.graph;
  info.id = stateE.id;
  info.conf = currentConfidence();
  return info;
}

float vtr_StdTrack::currentConfidence() const {
  // Parts may say what is no number.
  return isLost() ? std::min(0.0f, stateE.confidence) : stateE.confidence;
}

void vtr_StdTrack::setSmoothness(float smoothnessA) {
  smoothness = smoothnessA;
  if (!filter.ptr) return;
  filter.object<vtr_Filter>().setSmoothness(smoothnessA);
}

void vtr_StdTrack::init(vde_Detector* detectorPtrA, const eim_Image& imageA,
                        const egp_SpatialGraph& graphA, float confidenceA,
                        double timeA, int32 idA) {
  requireRevisor("init");
  initDormant(detectorPtrA, imageA, graphA, confidenceA, timeA, idA);
  startFlow(imageA);
}

// The flow stays stopped. follow() starts it once the revisor has found the face, even if that is
// in the same place.
void vtr_StdTrack::initDormant(vde_Detector* detectorPtrA, const eim_Image&,
                               const egp_SpatialGraph& graphA,
                               float confidenceA, double timeA, int32 idA) {
  requireRevisor("initDormant");
  revisor.object<vtr_Revisor>().setDetector(detectorPtrA);
  // A null detector is accepted here, but process() will raise.
  stateE.hasDetector = detectorPtrA != nullptr;
  stateE.id = idA;
  restart(graphA, confidenceA, timeA);
}

void vtr_StdTrack::requireRevisor(const char* functionA) const {
  if (revisor.ptr) return;
  throw ert_Error(
      "void vtr_StdTrack::%s( vde_Detector* detectorPtrA, const eim_Image& "
      "imageA, const egp_SpatialGraph& graphA, float confidenceA, double "
      "timeA, int32 idA ):\nno revisor\n",
      functionA);
}

float vtr_StdTrack::process(const eim_Image& imageA, double timeA,
                            int32 warmUpA, const vde_BoxParam& boxParamA) {
  if (!stateE.hasDetector) {
    throw ert_Error("%s:\nno detector pointer set",
                    "float vtr_StdTrack::process( const eim_Image& imageA, "
                    "double timeA )");
  }
  // Smoothing needs the graph and confidence of this frame, so it comes second.
  follow(imageA, timeA, warmUpA, boxParamA);
  smooth(timeA);
  return currentConfidence();
}

void vtr_StdTrack::inject(const eim_Image& imageA,
                          const egp_SpatialGraph& graphA, float confidenceA,
                          double timeA) {
  // A face that is still followed in about the same place keeps its graph, its flow and its
  // filter.
  if (!isLost() && !isElsewhere(graphA)) return;
  restart(graphA, confidenceA, timeA);
  startFlow(imageA);
  // Otherwise the filter would draw the face back to where it was before.
  if (filter.ptr) filter.object<vtr_Filter>().reset();
}

bool vtr_StdTrack::isElsewhere(const egp_SpatialGraph& graphA) const {
  return egp_sim(graphA, stateE.graph) < graphSimThr.at(smoothness);
}

void vtr_StdTrack::restart(const egp_SpatialGraph& graphA, float confidenceA,
                           double timeA) {
  stateE.startTime = timeA;
  stateE.revisionTime = timeA;
  stateE.graph = graphA;
  stateE.revisionGraph = graphA;
  // follow() multiplies this one by what the flow returns, so it must be set along with the
  // confidence itself.
  stateE.baseConfidence = confidenceA;
  stateE.confidence = confidenceA;
  // The flow still belongs to the graph before.
  stateE.isFlowing = false;
}

void vtr_StdTrack::startFlow(const eim_Image& imageA) {
  stateE.isFlowing = false;  // In case it raises.
  flow.object<vtr_Flow>().init(imageA, stateE.graph);
  stateE.isFlowing = true;
}

void vtr_StdTrack::smooth(double timeA) {
  if (!filter.ptr) return;
  auto& smoother = filter.object<vtr_Filter>();
  if (!isLost()) {
    egp_SpatialGraph smoothed;
    smoother.process(stateE.confidence, timeA, stateE.graph, smoothed);
    // Smoothing may not carry the graph too far from the face. If it does, the graph stays as
    // followed and the filter begins anew, as it does for a lost face. A similarity that is no
    // number also ends there.
    if (egp_sim(smoothed, stateE.graph) > graphSimThr.at(smoothness)) {
      // From here on the revisor and isElsewhere() work with the smoothed graph.
      stateE.graph = smoothed;
      return;
    }
  }
  smoother.reset();
}

// Needs no initialized track, so either part may still be unset.
void vtr_StdTrack::setSharedData(ebs_Object* dataA) {
  if (revisor.ptr) {
    revisor.object<vtr_Revisor>().setSharedData(dataA);
  }
  if (flow.ptr) flow.object<vtr_Flow>().setSharedData(dataA);
}

void vtr_StdTrack::releaseSharedData(ebs_Object* dataA) {
  if (revisor.ptr) {
    revisor.object<vtr_Revisor>().releaseSharedData(dataA);
  }
  if (flow.ptr) {
    flow.object<vtr_Flow>().releaseSharedData(dataA);
  }
}

FACE_NAMESPACE_END
