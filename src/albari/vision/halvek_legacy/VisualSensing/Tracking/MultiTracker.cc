/*
 * Holds what both builds of the tracker share: reading settings, starting afresh, reporting faces
 * and updating tracks after a detection. process() leaves the frame to follow(), which each build
 * defines for itself, then drops duplicates and reports the tracks, or the bare detections when
 * there are no tracks.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vtr_MultiTracker::read(esm_InStream& inA) {
  vtr_TrackerBase::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  forFields(*this, vtr_TrackerFieldReader{{inA, version}});
  // Files may have settings from outside the usual range.
  auto& prototype = track.object<vtr_Track>();
  prototype.setQuality(quality);
  prototype.setSmoothness(smoothness);
  return inA;
}

void vtr_MultiTracker::reset() {
  vtr_TracksBase::reset();
  // Of the state only this time goes back to its first value. The frame counters and the
  // hardware's faces stay.
  stateE.detectionTime = State().detectionTime;
}

int32 vtr_MultiTracker::process(const eim_Image& imageA, double timeStampA,
                                vde_TrackInfoArr& infoArrA,
                                const vde_BoxParam& boxParamA) {
  vde_Detector* const found = findDetector();
  if (found == nullptr) return 0;
  vde_DetInfoArr infos;
  follow(imageA, *found, advance(timeStampA, frameTime()), boxParamA, infos);
  removeDuplicates();
  if (!tracks().empty()) {
    infoArrA.size(static_cast<int32>(tracks().size()), false);
    for (int32 i = 0; i < infoArrA.size(); ++i) {
      infoArrA[i] = tracks()[static_cast<size_t>(i)]->trackInfo();
    }
    return infoArrA.size();
  }
  // Without detections the list is empty and the result still 1, so callers have to go by the size
  // of the list.
  infoArrA.size(infos.size(), false);
  for (int32 i = 0; i < infos.size(); ++i) {
    const Face face = faceOf(*found, infos[i], imageA);
    infoArrA[i].graph = face.graph;
    infoArrA[i].id = -1;
    infoArrA[i].conf = face.confidence;
  }
  return 1;  // 0 says that there is no detector.
}

void vtr_MultiTracker::updateTracks(const std::vector<Face>& facesA,
                                    const eim_Image& imageA,
                                    vde_Detector& detectorA, double timeA,
                                    bool isBlindA) {
  injectFaces(facesA, imageA, timeA);
  // face.track is an index into tracks(), so the list must keep its order until the marks are
  // used. New tracks are added last, as they have no mark and would be dropped.
  std::vector<bool> isFound(tracks().size());
  for (const Face& face : facesA) {
    if (face.track >= 0) isFound[static_cast<size_t>(face.track)] = true;
  }
  std::vector<TrackPtr> kept;
  for (size_t i = 0; i < isFound.size(); ++i) {
    // A blind detector proves nothing by missing a face, so a track that is not lost stays. One
    // that is lost ends all the same unless it was found.
    const bool isHidden = isBlindA && !tracks()[i]->isLost();
    if (isFound[i] || isHidden) kept.push_back(tracks()[i]);
  }
  tracks() = kept;
  addTracks(facesA, imageA, detectorA, timeA);
}

FACE_NAMESPACE_END
