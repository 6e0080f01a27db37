/*
 * Keeps a list of tracks for the faces in a stream of frames and decides in each frame whether the
 * detector has to search, and how much of the image. process() first moves the tracks that are not
 * lost, then lets chooseSearch() pick one search, whose detections takeFaces() matches to tracks
 * or turns into new ones. Expired and doubled tracks go last, before the report. The search times
 * in stateE link one frame to the next, and the shared detector is prepared again between uses, as
 * a search changes its settings.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/FastTracker.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

namespace {

// Between the eyes, the nodes 0 and 1. -1 if one is missing.
float sizeOf(const vtr_Track& trackA) {
  return vde_RefDistance().distanceInImage(trackA.graph());
}

// Nothing, if the first one says that none is a face.
void dropRejected(vde_DetInfoArr& infoArrA) {
  if (infoArrA.size() > 0 && infoArrA[0].act < 0) infoArrA.size(0, false);
}

}  // namespace

esm_InStream& vtr_FastTracker::read(esm_InStream& inA) {
  vtr_TrackerBase::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  forFields(*this, vtr_TrackerFieldReader{{inA, version}});
  setSmoothness(smoothness);
  // Goes through the setter because the track gets the quality, too, which filling the member
  // alone does not do.
  setQuality(quality);
  return inA;
}

void vtr_FastTracker::reset() {
  vtr_TracksBase::reset();
  // Otherwise the old search times would still count after a restart: a last search at 2 would
  // hold back a stream that begins again at 1.
  stateE.reset();
}

bool vtr_FastTracker::setMaxObjects(float countA) {
  // The limit is applied only where it is above 0, so 0 and negative counts lift it.
  maxTracks = ebs_roundToInt32(countA);
  return true;
}

int32 vtr_FastTracker::process(const eim_Image& imageA, double timeStampA,
                               vde_TrackInfoArr& infoArrA,
                               const vde_BoxParam&) {
  vde_Detector* const found = findDetector();
  // Without a detector no track moves, and infoArrA keeps what the caller had in it.
  if (found == nullptr) return 0;
  const double time = advance(timeStampA, 1 / frameRate);
  for (const TrackPtr& followed : tracks()) {
    if (followed->isLost()) continue;
    // Searches leave their own sensitivity behind.
    prepareDetector(*found, 0);
    followed->process(imageA, time);
  }
  const Search search = chooseSearch(time);
  if (search != NONE) {
    // This relies on the order of the enum: a FIXED search at time 3 sets IDLE, DORMANT, ADAPT and
    // FIXED to 3 and leaves FULL alone.
    std::fill(stateE.lastTimes, stateE.lastTimes + search + 1, time);
    prepareDetector(*found, 0);
    vde_DetInfoArr infos;
    if (search == DORMANT) {
      searchDormant(imageA, *found, infos);
    } else {
      searchAll(search, imageA, *found, infos);
    }
    takeFaces(facesOf(infos, imageA, *found), imageA, *found, time);
  }
  // Comes after the search, so that a face found in this very frame can still save its old track.
  // With a lifetime of 5, a lost track last stamped 4 goes at 9.
  removeTracks([&](const vtr_Track& trackA) {
    return trackA.isLost() && time - trackA.timestamp() >= maxDormantLifetime;
  });
  mergeTracks();

  vde_TrackInfoArr infos;
  for (const TrackPtr& followed : tracks()) {
    if (!followed->isLost()) infos.append(followed->trackInfo());
  }
  infoArrA = infos;
  return infoArrA.size();
}

vtr_FastTracker::Search vtr_FastTracker::chooseSearch(double timeA) const {
  const struct {
    Search search;
    const vtr_Range& interval;
  } kSearches[] = {
      {FULL, intervalFull}, {FIXED, intervalFixed}, {ADAPT, intervalAdapt}};
  for (const auto& [search, range] : kSearches) {
    const float interval = range.at(quality);
    // The comparison is strict: with interval 0 each later frame qualifies, but not a second one
    // of the same time.
    if (interval >= 0 && timeA - stateE.lastTimes[search] > interval) {
      return search;
    }
  }
  // Without tracks there is no place to look near, so only the idle interval counts, since the
  // last search of whatever kind.
  if (tracks().empty()) {
    return timeA - stateE.lastTimes[IDLE] > minIdleInterval ? IDLE : NONE;
  }
  const auto dormant =
      std::count_if(tracks().begin(), tracks().end(),
                    [](const TrackPtr& trackA) { return trackA->isLost(); });
  if (dormant == 0) return NONE;
  // With a limit of 4, four lost tracks give DORMANT and five give ADAPT, even where intervalAdapt
  // is negative.
  return dormant > maxDormantRegions ? ADAPT : DORMANT;
}

float vtr_FastTracker::minScale(Search searchA, const eim_Image& imageA) const {
  if (searchA == FULL) return scaleRange.min;
  const auto side =
      static_cast<float>(std::max(imageA.width(), imageA.height()));
  const bool isLarge = maxImageSide > 0 && side > maxImageSide;
  // With a minimum of 10 and a maxImageSide of 160, an image of 320 x 240 gives 10 * 320 / 160 =
  // 20.
  const float fixed = scaleRange.min * (isLarge ? side / maxImageSide : 1);
  if (tracks().empty()) return fixed;
  float smallest = sizeOf(*tracks()[0]);
  for (const TrackPtr& followed : tracks()) {
    // Lost tracks count, too. One without both eyes gives -1, and the maximum below then falls
    // back to scaleRange.min.
    smallest = std::min(smallest, sizeOf(*followed));
  }
  const float adapted = std::max(scaleRange.min, smallest * adaptRangeRatio);
  // If the smallest known face measures 60 and the ratio is 0.5, ADAPT starts at 30, but FIXED
  // stays at its own 20. A known face of 20 takes both down to 10.
  return searchA == FIXED ? std::min(adapted, fixed) : adapted;
}

void vtr_FastTracker::searchAll(Search searchA, const eim_Image& imageA,
                                vde_Detector& detectorA,
                                vde_DetInfoArr& infoArrA) const {
  const float offset =
      searchA == IDLE ? std::max(idleSensitivityOffset, 0.0f) : 0;
  detectorA.setScaleRange(minScale(searchA, imageA), scaleRange.max);
  detectorA.setSensitivity(sensitivity + offset);
  excludeTracks(detectorA);
  detectorA.process(imageA, region, infoArrA);
  detectorA.clearRegions();
  dropRejected(infoArrA);
  if (offset == 0) return;
  for (vde_DetInfo& info : infoArrA) {
    // Brings the activities back to the normal sensitivity, so that faces from an idle search
    // compare with those from others.
    info.act =
        detectorA.mapActivity(info.act, sensitivity + offset, sensitivity);
  }
}

void vtr_FastTracker::searchDormant(const eim_Image& imageA,
                                    vde_Detector& detectorA,
                                    vde_DetInfoArr& infoArrA) const {
  excludeTracks(detectorA);
  detectorA.setSensitivity(sensitivity + dormantSensitivityOffset);
  for (const TrackPtr& dormant : tracks()) {
    const float size = sizeOf(*dormant);
    // Written as !(size > 0) to skip NaN along with the -1 of a missing eye.
    if (!dormant->isLost() || !(size > 0)) continue;
    const float side = size * dormantRegionScale;
    const ets_Float2DVec center(dormant->graph().center());
    ets_IntRect section;
    section.import({center, side, side}, ebs_ROUND);
    // A size of 20 and a scale of 8 give a square of 160 pixels, which may reach beyond the image
    // or lie outside it.
    section = section.intersect(imageA.rect());
    if (section.isEmpty()) continue;
    detectorA.setScaleRange(std::max(size * adaptRangeRatio, scaleRange.min),
                            scaleRange.max);
    vde_DetInfoArr infos;
    detectorA.process(imageA, section, infos);
    dropRejected(infos);
    for (const vde_DetInfo& info : infos) infoArrA.append(info);
  }
  detectorA.clearRegions();
  // Of two faces that were lost together, each may be found beside the other.
  infoArrA.mergeOverlaps(0.5f, detectorA.width(), detectorA.height());
}

std::vector<vtr_FastTracker::Face> vtr_FastTracker::facesOf(
    const vde_DetInfoArr& infoArrA, const eim_Image& imageA,
    const vde_Detector& detectorA) const {
  std::vector<Face> faces;
  for (const int32 i : infoArrA.sortIndexes(1)) {
    // Unsure detections use up this limit, too.
    if (maxTracks > 0 && faces.size() >= static_cast<size_t>(maxTracks)) break;
    faces.push_back(faceOf(detectorA, infoArrA[i], imageA));
  }
  return faces;
}

void vtr_FastTracker::takeFaces(std::vector<Face> facesA,
                                const eim_Image& imageA,
                                vde_Detector& detectorA, double timeA) {
  // The others begin dormant.
  const auto firstUnsure = std::stable_partition(
      facesA.begin(), facesA.end(),
      [](const Face& face) { return face.confidence > 0; });
  // A copy, so that the erase below leaves firstUnsure valid for the last loop.
  std::vector<Face> sure(facesA.begin(), firstUnsure);
  match(sure, [&](int32) { return matchGraphSimThr; });
  injectFaces(sure, imageA, timeA);
  if (maxTracks > 0) {
    // Who is followed keeps her place. In larger groups, people would take
    // turns.
    const auto isSeen = [](const TrackPtr& trackA) {
      return !trackA->isLost();
    };
    auto places =
        maxTracks - std::count_if(tracks().begin(), tracks().end(), isSeen);
    // Only new faces take a place, as matched ones stop at the first condition. With a limit of 2
    // and one face followed, the first new face stays and the second is left out. places is
    // captured by reference, so copies of the predicate share the count.
    const auto isLeftOut = [&](const Face& face) {
      return face.track < 0 && --places < 0;
    };
    sure.erase(std::remove_if(sure.begin(), sure.end(), isLeftOut), sure.end());
  }
  addTracks(sure, imageA, detectorA, timeA);
  for (auto face = firstUnsure; face != facesA.end(); ++face) {
    int32 id;
    addTrack(&id).initDormant(&detectorA, imageA, face->graph, face->confidence,
                              timeA, id);
  }
}

void vtr_FastTracker::mergeTracks() {
  // The least confident end up last, where the cut below drops them. Equal ones keep their order.
  std::stable_sort(tracks().begin(), tracks().end(),
                   [](const TrackPtr& aA, const TrackPtr& bA) {
                     return aA->confidence() > bA->confidence();
                   });
  removeDuplicates();
  if (maxTracks > 0 && tracks().size() > static_cast<size_t>(maxTracks)) {
    tracks().resize(static_cast<size_t>(maxTracks));
  }
}

FACE_NAMESPACE_END
