#include "albari/vision/halvek_legacy/VisualSensing/Tracking/TracksBase.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GraphSim.h"

FACE_NAMESPACE_BEGIN

void vtr_TracksBase::reset() {
  restartClock();
  tracksE.list.clear();
  tracksE.nextId = 0;
  tracksE.crowdTime = Tracks().crowdTime;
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
  tracksE.sharedData = dataA;
}

void vtr_TracksBase::releaseSharedData(ebs_Object* dataA) {
  if (detector.ptr) detector.object<vde_Detector>().releaseSharedData(dataA);
  if (track.ptr) track.object<vtr_Track>().releaseSharedData(dataA);
  for (const TrackPtr& followed : tracks()) followed->releaseSharedData(dataA);
  if (tracksE.sharedData == dataA) tracksE.sharedData = nullptr;
}

vde_Detector* vtr_TracksBase::findDetector() {
  vde_Detector* const found = vtr_TrackerBase::findDetector();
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
  const size_t count = tracks().size();
  std::vector<float> sims;  // A row for each face. 0 where they do not match.
  for (const Face& face : facesA) {
    for (size_t i = 0; i < count; ++i) {
      const vtr_Track& track = *tracks()[i];
      const float sim = egp_sim(face.graph, track.graph());
      const bool isMatch = sim >= thresholdA(static_cast<int32>(i));
      // Somebody who is lost may be behind the one who is seen there.
      sims.push_back(isMatch ? sim + (track.isLost() ? 0 : 1) : 0);
    }
  }
  while (!sims.empty()) {
    const auto best = std::max_element(sims.begin(), sims.end());
    const auto place = static_cast<size_t>(best - sims.begin());
    const size_t column = place % count;
    if (!(*best > 0)) return;
    facesA[place / count].track = static_cast<int32>(column);
    const auto row = sims.begin() + static_cast<int32>(place - column);
    std::fill(row, row + static_cast<int32>(count), 0.0f);
    for (size_t i = column; i < sims.size(); i += count) sims[i] = 0;
  }
}

std::vector<ets_IntRect> vtr_TracksBase::excludeTracks(
    vde_Detector& detectorA) const {
  if (!blindRegion.ptr || !detectorA.clearRegions()) return {};
  const auto& boxParam = blindRegion.object<vde_BoxParam>();
  std::vector<ets_IntRect> boxes;
  for (const TrackPtr& followed : tracks()) {
    if (followed->isLost()) continue;
    boxes.emplace_back(boxParam.box(followed->graph()));
    detectorA.addRegion(boxes.back());
  }
  return boxes;
}

bool vtr_TracksBase::processTracks(const eim_Image& imageA,
                                   vde_Detector& detectorA, double timeA,
                                   int32 warmUpA,
                                   const vde_BoxParam& boxParamA) {
  const std::vector<Place> before = places();
  for (const TrackPtr& followed : tracks()) {
    prepareRevision(detectorA);
    followed->process(imageA, timeA, warmUpA, boxParamA);
  }
  leaveOthers(before, imageA, detectorA, timeA);
  bool hasLost = false;
  bool seesNobody = true;
  for (size_t i = 0; i < before.size(); ++i) {
    const bool isLost = tracks()[i]->isLost();
    hasLost = hasLost || (isLost && !before[i].isLost);
    seesNobody = seesNobody && isLost;
  }
  return hasLost || seesNobody;
}

std::vector<vtr_TracksBase::Place> vtr_TracksBase::places() const {
  std::vector<Place> places;
  for (const TrackPtr& followed : tracks()) {
    places.push_back(
        {followed->graph(), followed->isLost(), followed->timestamp()});
  }
  return places;
}

void vtr_TracksBase::leaveOthers(const std::vector<Place>& placesA,
                                 const eim_Image& imageA,
                                 vde_Detector& detectorA, double timeA) {
  for (size_t i = 0; i < placesA.size(); ++i) {
    vtr_Track& track = *tracks()[i];
    if (track.isLost() || track.age() > 0) continue;
    const bool isOther = std::any_of(
        tracks().begin(), tracks().end(), [&](const TrackPtr& otherA) {
          return !otherA->isLost() && otherA->age() > 0 &&
                 isSameFace(*otherA, track);
        });
    if (!isOther) continue;
    const Place& place = placesA[i];
    track.initDormant(&detectorA, imageA, place.graph, 0, timeA,
                      track.trackId());
    if (place.isLost) track.setTimestamp(place.time);
  }
}

void vtr_TracksBase::updateTracks(const std::vector<Face>& facesA,
                                  const eim_Image& imageA,
                                  vde_Detector& detectorA, double timeA,
                                  bool isBlindA, double patienceA) {
  std::vector<bool> hasFace(tracks().size());
  for (const Face& face : facesA) {
    if (face.track < 0) continue;
    const auto index = static_cast<size_t>(face.track);
    tracks()[index]->inject(imageA, face.graph, face.confidence, timeA);
    hasFace[index] = true;
  }
  for (size_t i = 0; i < tracks().size(); ++i) {
    if (!hasFace[i] && !isBlindA) tracks()[i]->doubt();
  }
  removeLost(timeA, patienceA);
  for (const Face& face : facesA) {
    if (face.track >= 0 || !makeRoom(face, timeA, patienceA)) continue;
    int32 id;
    addTrack(&id).init(&detectorA, imageA, face.graph, face.confidence, timeA,
                       id);
  }
}

int32 vtr_TracksBase::freePlaces() const {
  if (maxCount() <= 0) return std::numeric_limits<int32>::max();
  const auto seen =
      std::count_if(tracks().begin(), tracks().end(),
                    [](const TrackPtr& trackA) { return !trackA->isLost(); });
  return maxCount() - static_cast<int32>(seen);
}

bool vtr_TracksBase::makeRoom(const Face& faceA, double timeA,
                              double patienceA) {
  if (freePlaces() > 0) return timeA - tracksE.crowdTime >= patienceA;
  const auto areaOf = [](const egp_SpatialGraph& graphA) {
    const ets_FloatRect box = graphA.boundingBox();
    return box.width() * box.height();
  };
  const auto areaOfTrack = [&](const TrackPtr& trackA) {
    return trackA->isLost() ? std::numeric_limits<float>::infinity()
                            : areaOf(trackA->graph());
  };
  const auto smallest =
      std::min_element(tracks().rbegin(), tracks().rend(),
                       [&](const TrackPtr& aA, const TrackPtr& bA) {
                         return areaOfTrack(aA) < areaOfTrack(bA);
                       });
  if (!(areaOf(faceA.graph) > 1.5f * areaOfTrack(*smallest)) ||
      faceA.confidence < (*smallest)->lastConfidence()) {
    tracksE.crowdTime = timeA;
    return false;
  }
  tracks().erase(std::next(smallest).base());
  return true;
}

void vtr_TracksBase::removeExcess() {
  const auto idIfSeen = [](const TrackPtr& trackA) {
    return trackA->isLost() ? -1 : trackA->trackId();
  };
  while (freePlaces() < 0) {
    auto leaving =
        std::max_element(tracks().begin(), tracks().end(),
                         [&](const TrackPtr& aA, const TrackPtr& bA) {
                           return idIfSeen(aA) < idIfSeen(bA);
                         });
    for (auto it = tracks().begin(); it != tracks().end(); ++it) {
      const bool isBack = !(*it)->isLost() && (*it)->age() == 0;
      if (isBack &&
          2 * (*it)->lastConfidence() < (*leaving)->lastConfidence()) {
        leaving = it;
      }
    }
    tracks().erase(leaving);
  }
}

vtr_Track& vtr_TracksBase::addTrack(int32* idA) {
  *idA = tracksE.nextId;
  tracksE.nextId = *idA < 0x7fffffff ? *idA + 1 : 0;
  ebs_ObjectPtr copy = prototype().clone();
  auto& added = dynamic_cast<vtr_Track&>(*copy);
  if (tracksE.sharedData != nullptr) added.setSharedData(tracksE.sharedData);
  tracks().emplace_back(&added);
  return added;
}

void vtr_TracksBase::removeLost(double timeA, double patienceA) {
  const auto firstGone =
      std::remove_if(tracks().begin(), tracks().end(), [&](const TrackPtr& t) {
        return t->isLost() && timeA - t->timestamp() >= patienceA;
      });
  tracks().erase(firstGone, tracks().end());
}

bool vtr_TracksBase::isSameFace(const vtr_Track& track1A,
                                const vtr_Track& track2A) const {
  return track1A.graph().nodeCount() == track2A.graph().nodeCount() &&
         vtr_plainSim(track1A.graph(), track2A.graph()) > identityGraphSimThr;
}

void vtr_TracksBase::removeDuplicates() {
  for (size_t i = 0; i < tracks().size(); ++i) {
    for (size_t j = tracks().size() - 1; j > i; --j) {
      TrackPtr& kept = tracks()[i];
      TrackPtr& other = tracks()[j];
      if (kept->isLost() != other->isLost() || !isSameFace(*kept, *other)) {
        continue;
      }
      if (other->age() > kept->age()) std::swap(kept, other);
      if (kept->isLost()) {  // Since the face was seen last.
        kept->setTimestamp(std::max(kept->timestamp(), other->timestamp()));
      }
      tracks().erase(tracks().begin() + static_cast<int32>(j));
    }
  }
}

void vtr_TracksBase::report(vde_TrackInfoArr& infoArrA) const {
  vde_TrackInfoArr infos;
  for (const TrackPtr& followed : tracks()) {
    if (!followed->isLost()) infos.append(followed->trackInfo());
  }
  infoArrA = infos;
}

FACE_NAMESPACE_END
