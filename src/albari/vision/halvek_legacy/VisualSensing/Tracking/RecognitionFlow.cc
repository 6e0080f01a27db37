/*
 * Sets the anchors on the cue image when a flow starts and later follows them, keeping the map in
 * stateE and handing out a copy.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GaborFlow.h"

FACE_NAMESPACE_BEGIN

void vtr_GaborFlow::start() {
  stateE.anchors.init(initCluster, stateE.cueImage);
}

float vtr_GaborFlow::follow(ets_Float2DAlt& faceMapA) {
  const float similarity =
      follow(stateE.anchors, initCluster, stateE.cueImage, stateE.map);
  faceMapA = stateE.map;
  return similarity;
}

FACE_NAMESPACE_END
