#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"

FACE_NAMESPACE_BEGIN

bool vtr_MultiTracker::setConfThresh(float) { return false; }
bool vtr_MultiTracker::setEnsembleSsdDetector(bool) { return false; }
bool vtr_MultiTracker::setHwResult(const void*) { return false; }

int32 vtr_MultiTracker::maxCount() const { return 0; }
double vtr_MultiTracker::frameTime() const { return 1.0 / frameRate; }

void vtr_MultiTracker::follow(const eim_Image& imageA, vde_Detector& detectorA,
                              double timeA, const vde_BoxParam&,
                              vde_DetInfoArr& infoArrA) {
  bool detects = tracks().empty() ||
                 timeA - stateE.detectionTime > detectionInterval.at(quality);
  for (const TrackPtr& followed : tracks()) {
    prepareRevision(detectorA);
    followed->process(imageA, timeA);
    if (followed->isLost()) detects = true;
  }
  if (!detects) return;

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
  updateTracks(faces, imageA, detectorA, timeA, blindBoxes,
               detectionInterval.at(quality));
}

FACE_NAMESPACE_END
