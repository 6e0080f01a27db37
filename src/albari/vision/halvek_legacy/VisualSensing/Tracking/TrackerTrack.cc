/*
 * Moves one face's track into the next image. The flow carries the graph along, and the revisor
 * checks it while the track is young, when the flow is unsure, or when the face has drifted or
 * gone unconfirmed for long.
 */
#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kUnsure = 0.15f;     // Of what a flow says.
constexpr double kCheckFrames = 32;  // After which it looks again.

// Whether a face has changed much in size or place since it was looked at.
bool hasDrifted(const ets_FloatRect& boxA, const ets_FloatRect& lastBoxA) {
  // For a last box of 50 x 50 that is an area above 3000 or below 2000, or a center more than 10
  // pixels away.
  const float area = boxA.width() * boxA.height();
  const float lastArea = lastBoxA.width() * lastBoxA.height();
  return area > 1.2f * lastArea || area < 0.8f * lastArea ||
         (boxA.center() - lastBoxA.center()).norm() >
             0.2f * std::sqrt(lastArea);
}

}  // namespace

float vtr_StdTrack::confidence() const {
  return isLost() ? -1 : stateE.baseConfidence;
}

void vtr_StdTrack::follow(const eim_Image& imageA, double timeA, int32 warmUpA,
                          const vde_BoxParam& boxParamA) {
  State& s = stateE;
  // Whom the revisor has missed, only the detector finds again.
  if (!(s.baseConfidence > 0)) return;
  float certainty = 0;
  bool looksAgain = timeA - s.startTime <= warmUpA;
  if (!isLost()) {
    certainty = flow.object<vtr_Flow>().process(imageA, s.graph);
    if (!(certainty > 0)) {
      s.confidence = certainty * s.baseConfidence;
      looksAgain = true;
    }
  }
  if (timeA - s.revisionTime > kCheckFrames) {
    looksAgain = looksAgain || s.confirmations == 0;
    s.confirmations = 0;
    s.revisionTime = std::trunc(timeA);
  }
  if (!looksAgain && certainty >= kUnsure &&
      !hasDrifted(boxParamA.box(s.graph), boxParamA.box(s.revisionGraph))) {
    return;
  }

  egp_SpatialGraph found;
  const float confidence =
      revisor.object<vtr_Revisor>().process(imageA, s.graph, found);
  s.revisionTime = std::trunc(timeA);
  if (!(confidence > 0)) {
    s.baseConfidence = confidence;
    s.confidence = confidence;
    return;
  }
  s.confidence = s.baseConfidence;
  // If the revisor agrees with a running flow, revisionGraph stays too, so drift still counts from
  // the older place and the next frame looks again.
  if (isElsewhere(found) || !s.isFlowing) {
    s.graph = found;
    s.revisionGraph = found;
    startFlow(imageA);
  }
}

FACE_NAMESPACE_END
