#include "albari/vision/halvek_legacy/VisualSensing/Tracking/TracksBase.h"

#include <algorithm>
#include <cmath>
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
    if (face.track >= 0) hasFace[static_cast<size_t>(face.track)] = true;
  }
  for (size_t i = 0; i < tracks().size(); ++i) {
    if (!hasFace[i] && !isBlindA) tracks()[i]->doubt();
  }
  givePlaces(facesA, imageA, detectorA, timeA, patienceA);
  removeLost(timeA, patienceA);
}

int32 vtr_TracksBase::freePlaces() const {
  if (maxCount() <= 0) return std::numeric_limits<int32>::max();
  const auto seen =
      std::count_if(tracks().begin(), tracks().end(),
                    [](const TrackPtr& trackA) { return !trackA->isLost(); });
  return maxCount() - static_cast<int32>(seen);
}

void vtr_TracksBase::givePlaces(std::vector<Face> facesA,
                                const eim_Image& imageA,
                                vde_Detector& detectorA, double timeA,
                                double patienceA) {
  std::stable_partition(facesA.begin(), facesA.end(),
                        [](const Face& face) { return face.track >= 0; });
  for (const Face& face : facesA) {
    const bool isKnown = face.track >= 0;
    const auto index = static_cast<size_t>(face.track);
    const bool hasPlace = isKnown && !tracks()[index]->isLost();
    if (!hasPlace && !makeRoom(face, imageA, detectorA, timeA, patienceA)) {
      continue;
    }
    if (isKnown) {
      tracks()[index]->inject(imageA, face.graph, face.confidence, timeA);
      continue;
    }
    int32 id;
    addTrack(&id).init(&detectorA, imageA, face.graph, face.confidence, timeA,
                       id);
  }
}

bool vtr_TracksBase::makeRoom(const Face& faceA, const eim_Image& imageA,
                              vde_Detector& detectorA, double timeA,
                              double patienceA) {
  if (freePlaces() > 0) {
    const bool isSomebodyLost =
        std::any_of(tracks().begin(), tracks().end(),
                    [](const TrackPtr& trackA) { return trackA->isLost(); });
    return faceA.track >= 0 || !isSomebodyLost ||
           timeA - tracksE.crowdTime >= patienceA;
  }
  vtr_Track& least = **leastWorth();
  const egp_SpatialGraph graph = least.graph();
  if (!(worthOf(faceA.graph, faceA.confidence) >
        7 * worthOf(graph, least.lastConfidence()))) {
    tracksE.crowdTime = timeA;
    return false;
  }
  least.initDormant(&detectorA, imageA, graph, 0, timeA, least.trackId());
  return true;
}

float vtr_TracksBase::worthOf(const egp_SpatialGraph& graphA,
                              float confidenceA) {
  const ets_FloatRect box = graphA.boundingBox();
  const float size = std::hypot(box.width(), box.height());
  return std::pow(size, 4.0f) * confidenceA;
}

std::vector<vtr_TracksBase::TrackPtr>::iterator vtr_TracksBase::leastWorth() {
  const auto worthIfFollowed = [](const TrackPtr& trackA) {
    return trackA->isLost()
               ? std::numeric_limits<float>::infinity()
               : worthOf(trackA->graph(), trackA->lastConfidence());
  };
  return std::min_element(tracks().begin(), tracks().end(),
                          [&](const TrackPtr& aA, const TrackPtr& bA) {
                            return worthIfFollowed(aA) < worthIfFollowed(bA);
                          });
}

void vtr_TracksBase::removeExcess() {
  while (freePlaces() < 0) tracks().erase(leastWorth());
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
