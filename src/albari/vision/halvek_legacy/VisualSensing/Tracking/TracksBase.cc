/*
 * Keeps the list of tracks for trackers of many faces. Faces from the detector are matched to
 * tracks by similarity; those with a track are injected into it, and the others start a new one,
 * cloned from the prototype. Tracks depend on the detector they were started with and on shared
 * data that they do not own, so both are remembered here. Derived trackers call these steps in the
 * order they need.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/TracksBase.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GraphSim.h"

FACE_NAMESPACE_BEGIN

void vtr_TracksBase::reset() {
  // Numbers start again at 0, so they are unique only between resets. The shared data and the
  // detector stay known.
  restartClock();
  tracksE.list.clear();
  tracksE.nextId = 0;
}

bool vtr_TracksBase::setSmoothness(float smoothnessA) {
  vtr_TrackerBase::setSmoothness(smoothnessA);
  track.object<vtr_Track>().setSmoothness(smoothnessA);
  return true;
}

bool vtr_TracksBase::setQuality(float qualityA) {
  vtr_TrackerBase::setQuality(qualityA);
  track.object<vtr_Track>().setQuality(qualityA);
  return true;
}

void vtr_TracksBase::setSharedData(ebs_Object* dataA) {
  if (detector.ptr) detector.object<vde_Detector>().setSharedData(dataA);
  if (track.ptr) track.object<vtr_Track>().setSharedData(dataA);
  // Kept for addTrack(), which hands it to each new copy. Tracks that are already followed are not
  // told.
  tracksE.sharedData = dataA;
}

void vtr_TracksBase::releaseSharedData(ebs_Object* dataA) {
  if (detector.ptr) detector.object<vde_Detector>().releaseSharedData(dataA);
  if (track.ptr) track.object<vtr_Track>().releaseSharedData(dataA);
  // Unlike setSharedData(), this has to reach the followed tracks as well, since they got the
  // pointer when they were added.
  for (const TrackPtr& followed : tracks()) followed->releaseSharedData(dataA);
  if (tracksE.sharedData == dataA) tracksE.sharedData = nullptr;
}

vde_Detector* vtr_TracksBase::findDetector() {
  vde_Detector* const found = vtr_TrackerBase::findDetector();
  // Tracks were started with the address of the old detector, so they must not outlive the change.
  if (found != tracksE.detector) tracks().clear();
  tracksE.detector = found;
  return found;
}

vtr_TracksBase::Face vtr_TracksBase::faceOf(const vde_Detector& detectorA,
                                            const vde_DetInfo& infoA,
                                            const eim_Image& imageA) const {
  Face face;
  face.confidence = placeFace(detectorA, infoA, imageA, face.graph);
  return face;
}

void vtr_TracksBase::match(
    std::vector<Face>& facesA,
    const std::function<float(int32 trackA)>& thresholdA) const {
  // The width of a row: with 3 tracks, place 7 is face 2 and track 1. Without tracks sims stays
  // empty, and nothing is divided by 0.
  const size_t count = tracks().size();
  std::vector<float> sims;  // A row for each face.
  for (const Face& face : facesA) {
    for (const TrackPtr& followed : tracks()) {
      sims.push_back(egp_sim(face.graph, followed->graph()));
    }
  }
  while (!sims.empty()) {
    const auto best = std::max_element(sims.begin(), sims.end());
    const auto place = static_cast<size_t>(best - sims.begin());
    const size_t column = place % count;
    const auto track = static_cast<int32>(column);
    // The best pair that is left decides: if it fails, matching ends. The test for 0 also ends it
    // once all pairs are struck out, even with a threshold of 0.
    if (!(*best > 0) || *best < thresholdA(track)) return;
    facesA[place / count].track = track;
    const auto row = sims.begin() + static_cast<int32>(place - column);
    // Strikes out the face's row and then the track's column, so that neither is given away twice.
    std::fill(row, row + static_cast<int32>(count), 0.0f);
    for (size_t i = column; i < sims.size(); i += count) sims[i] = 0;
  }
}

bool vtr_TracksBase::excludeTracks(vde_Detector& detectorA) const {
  // Old regions are cleared before new ones are added. If there is no box or the detector refuses,
  // the tracks are not left out.
  if (!blindRegion.ptr || !detectorA.clearRegions()) return false;
  const auto& boxParam = blindRegion.object<vde_BoxParam>();
  for (const TrackPtr& followed : tracks()) {
    if (followed->isLost()) continue;
    detectorA.addRegion(ets_IntRect(boxParam.box(followed->graph())));
  }
  return true;
}

bool vtr_TracksBase::processTracks(const eim_Image& imageA,
                                   vde_Detector& detectorA, double timeA,
                                   int32 warmUpA,
                                   const vde_BoxParam& boxParamA) {
  bool hasLost = false;
  for (const TrackPtr& followed : tracks()) {
    // Done again before each track, not once for all.
    prepareRevision(detectorA);
    followed->process(imageA, timeA, warmUpA, boxParamA);
    hasLost = hasLost || followed->isLost();
  }
  return hasLost;
}

void vtr_TracksBase::injectFaces(const std::vector<Face>& facesA,
                                 const eim_Image& imageA, double timeA) const {
  for (const Face& face : facesA) {
    // Faces without a track are left to addTracks().
    if (face.track < 0) continue;
    tracks()[static_cast<size_t>(face.track)]->inject(imageA, face.graph,
                                                      face.confidence, timeA);
  }
}

void vtr_TracksBase::addTracks(const std::vector<Face>& facesA,
                               const eim_Image& imageA, vde_Detector& detectorA,
                               double timeA) {
  for (const Face& face : facesA) {
    if (face.track >= 0) continue;
    int32 id;
    // The id is set in time, since the call of addTrack() comes before the arguments of init() are
    // evaluated.
    addTrack(&id).init(&detectorA, imageA, face.graph, face.confidence, timeA,
                       id);
  }
}

vtr_Track& vtr_TracksBase::addTrack(int32* idA) {
  *idA = tracksE.nextId;
  // Starts again at 0 after the largest int32 instead of overflowing.
  tracksE.nextId = *idA < 0x7fffffff ? *idA + 1 : 0;
  ebs_ObjectPtr copy = prototype().clone();
  // Throws std::bad_cast if the prototype is no vtr_Track, before the list changes.
  auto& added = dynamic_cast<vtr_Track&>(*copy);
  // A clone does not bring the shared data along, and it has to be there before the caller's
  // init().
  if (tracksE.sharedData != nullptr) added.setSharedData(tracksE.sharedData);
  tracks().emplace_back(&added);
  return added;
}

void vtr_TracksBase::removeTracks(
    const std::function<bool(const vtr_Track&)>& isRemovedA) {
  const auto firstGone =
      std::remove_if(tracks().begin(), tracks().end(),
                     [&](const TrackPtr& t) { return isRemovedA(*t); });
  tracks().erase(firstGone, tracks().end());
}

bool vtr_TracksBase::isSameFace(const vtr_Track& track1A,
                                const vtr_Track& track2A) const {
  // Graphs with different numbers of nodes are never the same face, and are not compared node by
  // node.
  return track1A.graph().nodeCount() == track2A.graph().nodeCount() &&
         vtr_plainSim(track1A.graph(), track2A.graph()) > identityGraphSimThr;
}

void vtr_TracksBase::removeDuplicates() {
  for (size_t i = 0; i < tracks().size(); ++i) {
    // Counts down, so that erasing a track does not shift those still to be compared. The earlier
    // track stays and keeps its number.
    for (size_t j = tracks().size() - 1; j > i; --j) {
      vtr_Track& kept = *tracks()[i];
      const vtr_Track& other = *tracks()[j];
      if (!isSameFace(kept, other)) continue;
      if (kept.isLost()) {  // Since the face was seen last.
        kept.setTimestamp(std::max(kept.timestamp(), other.timestamp()));
      }
      tracks().erase(tracks().begin() + static_cast<int32>(j));
    }
  }
}

FACE_NAMESPACE_END
