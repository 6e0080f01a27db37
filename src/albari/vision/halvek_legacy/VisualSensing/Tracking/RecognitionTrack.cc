#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"

FACE_NAMESPACE_BEGIN

float vtr_StdTrack::confidence() const { return stateE.confidence; }

void vtr_StdTrack::follow(const eim_Image& imageA, double timeA, int32,
                          const vde_BoxParam&) {
  const bool wasFound = stateE.confidence > 0;
  if (wasFound) {
    stateE.confidence = stateE.baseConfidence *
                        flow.object<vtr_Flow>().process(imageA, stateE.graph);
  }
  const bool isLostNow = wasFound && stateE.confidence <= 0;
  if (!isLostNow && timeA - stateE.startTime <= revisionInterval.at(quality)) {
    return;
  }
  egp_SpatialGraph found;
  stateE.baseConfidence =
      revisor.object<vtr_Revisor>().process(imageA, stateE.graph, found);
  stateE.confidence = stateE.baseConfidence;
  stateE.startTime = timeA;
  // A face that was lost may be found in its old place: then, too, the flow has
  // to begin anew.
  if (stateE.confidence > 0 && (!wasFound || isLostNow || isElsewhere(found))) {
    stateE.graph = found;
    startFlow(imageA);
  }
}

FACE_NAMESPACE_END
