/*
 * Follows the known faces in every image, but runs the detector only if there are no tracks, its
 * interval has passed or processTracks() asks for it. What it finds is matched with the tracks
 * before they are updated. The three setters change nothing and say so by returning false.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"

FACE_NAMESPACE_BEGIN

bool vtr_MultiTracker::setConfThresh(float) { return false; }
bool vtr_MultiTracker::setEnsembleSsdDetector(bool) { return false; }
bool vtr_MultiTracker::setHwResult(const void*) { return false; }

double vtr_MultiTracker::frameTime() const { return 1.0 / frameRate; }

void vtr_MultiTracker::follow(const eim_Image& imageA, vde_Detector& detectorA,
                              double timeA, const vde_BoxParam& boxParamA,
                              vde_DetInfoArr& infoArrA) {
  const bool isDue = tracks().empty() || timeA - stateE.detectionTime >
                                             detectionInterval.at(quality);
  // processTracks() must stand first: behind isDue it would be skipped whenever a detection is
  // due. On this return infoArrA stays as the caller gave it.
  if (!processTracks(imageA, detectorA, timeA, 0, boxParamA) && !isDue) return;

  stateE.detectionTime = timeA;
  prepareDetector(detectorA, sensitivityOffset);
  const bool isBlind = excludeTracks(detectorA);
  detectorA.process(imageA, region, infoArrA);
  detectorA.clearRegions();
  std::vector<Face> faces;
  if (infoArrA.size() > 0 && infoArrA[0].act >= 0) {
    for (const vde_DetInfo& info : infoArrA) {
      faces.push_back(faceOf(detectorA, info, imageA));
    }
  }
  match(faces, [&](int32) { return matchGraphSimThr; });
  updateTracks(faces, imageA, detectorA, timeA, isBlind);
}

FACE_NAMESPACE_END
