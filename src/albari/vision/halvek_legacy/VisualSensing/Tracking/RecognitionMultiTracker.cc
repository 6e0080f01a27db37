#include <algorithm>

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"

FACE_NAMESPACE_BEGIN

bool vtr_MultiTracker::setConfThresh(float) { return false; }
bool vtr_MultiTracker::setEnsembleSsdDetector(bool) { return false; }
bool vtr_MultiTracker::setHwResult(const void*) { return false; }

int32 vtr_MultiTracker::maxCount() const { return 0; }
double vtr_MultiTracker::frameTime() const { return 1.0 / frameRate; }

void vtr_MultiTracker::follow(const eim_Image& imageA, vde_Detector& detectorA,
                              double timeA, const vde_BoxParam& boxParamA,
                              vde_DetInfoArr& infoArrA) {
  const float interval = detectionInterval.at(quality);
  const bool isDue = timeA - stateE.detectionTime > interval;
  if (!processTracks(imageA, detectorA, timeA, 0, boxParamA) && !isDue) return;

  stateE.detectionTime = timeA;
  prepareDetector(detectorA, sensitivityOffset);
  const std::vector<ets_IntRect> blindBoxes = excludeTracks(detectorA);
  detectorA.process(imageA, region, infoArrA);
  if (!blindBoxes.empty()) detectorA.clearRegions();
  std::vector<Face> faces;
  if (infoArrA.size() > 0 && infoArrA[0].act >= 0) {
    for (const vde_DetInfo& info : infoArrA) {
      faces.push_back(faceOf(detectorA, info, imageA));
    }
  }
  match(faces, [&](int32) { return matchGraphSimThr; });
  // It may miss a lost face once more.
  updateTracks(faces, imageA, detectorA, timeA, !blindBoxes.empty(),
               std::max(2.0 * interval, kPatience));
}

FACE_NAMESPACE_END
