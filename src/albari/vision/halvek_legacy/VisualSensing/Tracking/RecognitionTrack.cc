#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"

FACE_NAMESPACE_BEGIN

float vtr_StdTrack::confidence() const { return currentConfidence(); }

void vtr_StdTrack::follow(const eim_Image& imageA, double timeA, int32,
                          const vde_BoxParam&) {
  State& s = stateE;
  const bool wasLost = isLost();
  if (!wasLost) {
    s.confidence =
        s.baseConfidence * flow.object<vtr_Flow>().process(imageA, s.graph);
  }
  const bool isLostNow = !wasLost && isLost();
  if (!isLostNow && timeA - s.startTime <= revisionInterval.at(quality)) {
    return;
  }
  egp_SpatialGraph found;
  s.baseConfidence =
      revisor.object<vtr_Revisor>().process(imageA, s.graph, found);
  s.confidence = s.baseConfidence;
  s.startTime = timeA;
  // A face that was lost may be found in its old place: then, too, the flow has
  // to begin anew.
  if (s.confidence > 0 && (wasLost || isLostNow || isElsewhere(found))) {
    s.graph = found;
    startFlow(imageA);
  }
}

FACE_NAMESPACE_END
