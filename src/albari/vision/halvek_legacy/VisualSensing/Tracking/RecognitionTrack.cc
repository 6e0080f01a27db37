/*
 * Follows a face by its flow, and has the revisor look again once the interval has passed or the
 * flow has just lost the face.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"

FACE_NAMESPACE_BEGIN

float vtr_StdTrack::confidence() const { return currentConfidence(); }

void vtr_StdTrack::follow(const eim_Image& imageA, double timeA, int32,
                          const vde_BoxParam&) {
  State& s = stateE;
  bool looksAgain = timeA - s.startTime > revisionInterval.at(quality);
  if (!isLost()) {
    // The flow scales what the revisor last said: 0.8 and 0.5 make 0.4.
    s.confidence =
        s.baseConfidence * flow.object<vtr_Flow>().process(imageA, s.graph);
    looksAgain = looksAgain || isLost();
  }
  if (!looksAgain) return;
  egp_SpatialGraph found;
  s.baseConfidence =
      revisor.object<vtr_Revisor>().process(imageA, s.graph, found);
  s.confidence = s.baseConfidence;
  s.startTime = timeA;
  // The revisor sets the graph only above 0, so that is tested first. A running flow goes on if
  // the face is still in its place.
  if (s.confidence > 0 && (isElsewhere(found) || !s.isFlowing)) {
    s.graph = found;
    startFlow(imageA);
  }
}

FACE_NAMESPACE_END
