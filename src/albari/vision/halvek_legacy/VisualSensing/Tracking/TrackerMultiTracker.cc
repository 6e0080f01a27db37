/*
 * Follows many faces through a video and decides in each frame whether the detector has to look,
 * guided by rectangles that hardware reports. setHwResult() stores these for the coming frame.
 * follow() then moves the tracks on, pairs them with the rectangles, and lets the detector search
 * where some are left over or a track is lost. What it finds is checked, matched to the tracks and
 * handed on to them. The steps share stateE, above all the isFollowed marks, so they depend on
 * their order.
 */
#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kHwFloats = 8;     // For each face.
constexpr int32 kMaxFollowed = 5;  // Faces, before only larger ones are new.
constexpr size_t kMaxReported = 10;
constexpr size_t kHistory = 9;  // Frames.
constexpr int32 kDetectionFrames = 4;

// Of a place that hardware tells.
int32 toPixel(float placeA) {
  // Bounds each side of a rectangle to twice eim_MAX_SIDE, however far out hardware places a face.
  return std::clamp(ebs_toInt32(placeA), -eim_MAX_SIDE, eim_MAX_SIDE);
}

ets_IntRect intersection(const ets_IntRect& aA, const ets_IntRect& bA) {
  ets_IntRect both(
      std::max(aA.vecMin.x, bA.vecMin.x), std::max(aA.vecMin.y, bA.vecMin.y),
      std::min(aA.vecMax.x, bA.vecMax.x), std::min(aA.vecMax.y, bA.vecMax.y));
  // Rectangles that are apart in both directions have two negative sides, whose product would pass
  // for an area.
  return both.width() > 0 && both.height() > 0 ? both : ets_IntRect();
}

double areaOf(const ets_IntRect& rectA) {
  // Widened before the product, which would overflow an int32 for sides of 50000.
  return static_cast<double>(rectA.width()) * rectA.height();
}

// What they share, as a part of the smallest rectangle around both.
double overlap(const ets_IntRect& aA, const ets_IntRect& bA) {
  // Two squares of 60 that are 20 apart share 40 x 60 of 80 x 60, which is 0.5. Asking for at
  // least one shared pixel also keeps empty rectangles from dividing by zero.
  const double shared = areaOf(intersection(aA, bA));
  return shared >= 1 ? shared / areaOf(aA.unite(bA)) : 0;
}

// The middle of a face's box, where hardware sees faces.
ets_IntRect coreOf(const ets_IntRect& boxA) {
  const double x = (boxA.vecMin.x + boxA.vecMax.x) / 2;
  const double y = (boxA.vecMin.y + boxA.vecMax.y) / 2;
  // Leaves the middle 60 percent: a box from 0 to 100 becomes 20 to 80.
  const double halfWidth = 0.3 * boxA.width();
  const double halfHeight = 0.3 * boxA.height();
  return {ebs_toInt32(x - halfWidth), ebs_toInt32(y - halfHeight),
          ebs_toInt32(x + halfWidth), ebs_toInt32(y + halfHeight)};
}

// Quarters a rectangle again and again, and calls the function with the parts
// that no face touches.
template <typename Function>
void forFreeCells(const ets_IntRect& rectA,
                  const std::vector<ets_IntRect>& facesA,
                  const Function& functionA) {
  // Ends the recursion. From 320 x 240 the cells shrink to 160 x 120, 80 x 60 and 40 x 30; one of
  // 40 x 30 that a face touches is not split again, and the function never gets it.
  if (rectA.width() < 50 || rectA.height() < 50) return;
  const ets_Int2DVec low = rectA.vecMin;
  const ets_Int2DVec middle = rectA.center();
  const ets_Int2DVec high = rectA.vecMax;
  for (const ets_IntRect& cell :
       {ets_IntRect(low, middle),
        ets_IntRect(middle.x, low.y, high.x, middle.y),
        ets_IntRect(low.x, middle.y, middle.x, high.y),
        ets_IntRect(middle, high)}) {
    const bool isTouched =
        std::any_of(facesA.begin(), facesA.end(), [&](const ets_IntRect& face) {
          return areaOf(intersection(cell, face)) >= 1;
        });
    if (isTouched) {
      forFreeCells(cell, facesA, functionA);
    } else {
      functionA(cell);
    }
  }
}

// The area that the largest ones have at least, so many of them. 0 if there are
// fewer.
template <typename Areas>
int64 areaOfLargest(Areas areasA, size_t countA) {
  // Of 900, 400 and 400 the two largest have at least 400. Callers that keep all areas from there
  // up may thus keep more than countA where areas are equal.
  if (countA == 0 || areasA.size() < countA) return 0;
  std::sort(areasA.begin(), areasA.end(), std::greater<int64>());
  return areasA[countA - 1];
}

}  // namespace

bool vtr_MultiTracker::setConfThresh(float threshA) {
  confThresh = threshA;
  return true;
}

// Besides the detector's mode, this ends the tracks' warm-up and has isConfirmed() check the
// faces.
bool vtr_MultiTracker::setEnsembleSsdDetector(bool onA) {
  ensembleSsdDetector = onA;
  return true;
}

bool vtr_MultiTracker::setHwResult(const void* resultA) {
  State& s = stateE;
  // follow() counts the frame up first, so this is the number of the next one. findFollowed()
  // tells by it whether the result is fresh.
  s.hwFrame = s.frame + 1;
  s.hwFaces.clear();
  const auto* const numbers = static_cast<const float*>(resultA);
  // Without a result no face is left, but lastHwFaces stays for the next one to be compared with.
  if (numbers == nullptr) return true;
  std::vector<HwFace> faces;
  // The second number counts floats, not faces: 16 are two faces.
  const int32 count = ebs_toInt32(numbers[1]) / kHwFloats;
  for (int32 i = 0; i < count; ++i) {
    const float* const n = numbers + 2 + int64{i} * kHwFloats;
    HwFace& face = faces.emplace_back();
    // The right and bottom sides are raised to the left and top ones if needed, so that no side is
    // negative.
    face.rect =
        ets_IntRect(toPixel(n[0]), toPixel(n[1]), toPixel(std::max(n[0], n[2])),
                    toPixel(std::max(n[1], n[3])));
    face.roll = ebs_toInt32(n[4]);
  }
  s.hwFaces = faces;
  // A face that hardware misses once is kept for one more result. It goes after that, since
  // lastHwFaces takes only what was really reported.
  for (const HwFace& last : s.lastHwFaces) {
    const bool isSeen =
        std::any_of(faces.begin(), faces.end(), [&](const HwFace& face) {
          return overlap(face.rect, last.rect) > 0.5;
        });
    if (!isSeen) s.hwFaces.push_back(last);
  }
  s.lastHwFaces = faces;
  return true;
}

double vtr_MultiTracker::frameTime() const { return 1.0 / 15; }

void vtr_MultiTracker::follow(const eim_Image& imageA, vde_Detector& detectorA,
                              double timeA, const vde_BoxParam& boxParamA,
                              vde_DetInfoArr& infoArrA) {
  State& s = stateE;
  // Tracks get the number of the frame as their time, so their warm-up and their checks count
  // frames, not seconds.
  const double frame = ++s.frame;
  const int32 warmUp = ensembleSsdDetector ? 0 : 2;
  const bool hasLost =
      processTracks(imageA, detectorA, frame, warmUp, boxParamA);
  findFollowed();
  int32 orientation = -1;
  int64 minArea = 0;
  const bool detects = wantsDetector(hasLost, &orientation, &minArea);
  // Each frame has an entry, which stays empty unless propose() fills it. It is added after
  // wantsDetector(), which averages over the earlier frames only.
  if (s.history.size() >= kHistory) s.history.erase(s.history.begin());
  s.history.emplace_back();

  if (detects) {
    s.detectionTime = timeA;
    s.detectionFrame = s.frame;
    prepareDetector(detectorA, sensitivityOffset);
    if (orientation == -1) detectorA.setRollRange(-180, 360);
    detectorA.setOrientation(orientation);
    detectorA.setConfThresh(confThresh);
    detectorA.setEnsembleMode(true);
    detectorA.setEnsembleSsdMode(ensembleSsdDetector);
    // Has to come before propose(): it clears the detector's regions, to which propose() adds
    // more.
    const bool isBlind = excludeTracks(detectorA);
    propose(imageA, detectorA, minArea);
    detectorA.process(imageA, region, infoArrA);
    // Proposals and regions hold for this search only. The revisor may use the same detector in
    // isConfirmed() below and must not inherit them.
    detectorA.setProposals({}, {}, 0, 0);
    detectorA.clearRegions();

    std::vector<Face> faces;
    vde_DetInfoArr confirmed;
    for (const vde_DetInfo& info : infoArrA) {
      // A negative first entry means that there is no face. The list then stays as it is, for the
      // caller to see.
      if (infoArrA[0].act < 0) break;
      const Face face = faceOf(detectorA, info, imageA);
      if (!isConfirmed(imageA, detectorA, info, face)) continue;
      faces.push_back(face);
      confirmed.append(info);
    }
    if (infoArrA.size() > 0 && infoArrA[0].act >= 0) infoArrA = confirmed;
    // A lost track takes back a face that is much less similar, since the face may have moved on
    // meanwhile.
    match(faces, [&](int32 trackA) {
      const bool isLost = tracks()[static_cast<size_t>(trackA)]->isLost();
      return isLost ? 0.2f : matchGraphSimThr;
    });
    updateTracks(faces, imageA, detectorA, frame, isBlind);
  }

  removeDuplicates();
  const auto areaOfTrack = [](const vtr_Track& trackA) {
    const ets_FloatRect box = trackA.graph().boundingBox();
    return ebs_toInt64(double{box.width()} * box.height());
  };
  std::vector<int64> areas;
  for (const TrackPtr& followed : tracks()) {
    areas.push_back(areaOfTrack(*followed));
  }
  // With fewer than ten tracks this is 0 and none goes.
  const int64 least = areaOfLargest(areas, kMaxReported);
  removeTracks(
      [&](const vtr_Track& trackA) { return areaOfTrack(trackA) < least; });
}

void vtr_MultiTracker::findFollowed() {
  // What hardware has found may be older than this frame.
  for (HwFace& face : stateE.hwFaces) face.isFollowed = false;
  // Without a box parameter no hardware face counts as followed.
  if (!blindRegion.ptr) return;
  const auto& boxParam = blindRegion.object<vde_BoxParam>();
  for (const TrackPtr& followed : tracks()) {
    if (followed->isLost()) continue;
    const ets_IntRect core =
        coreOf(ets_IntRect(boxParam.box(followed->graph())));
    HwFace* best = nullptr;
    double largest = 0.2;
    for (HwFace& face : stateE.hwFaces) {
      const double shared = overlap(face.rect, core);
      if (shared <= largest) continue;
      largest = shared;
      best = &face;
    }
    // Each hardware face goes to the first track that claims it; a later one does not turn to its
    // second best.
    if (best == nullptr || best->isFollowed) continue;
    best->isFollowed = true;
    // An old result proves nothing about this frame, so only a fresh one confirms the track.
    if (stateE.hwFrame == stateE.frame) followed->confirm();
  }
}

// Where many faces are, those that the detector has looked at lately are not
// worth another look: they count as followed.
bool vtr_MultiTracker::isNew(HwFace& faceA, double usualCountA) const {
  // The mark set here outlasts the call, and propose() skips the face because of it.
  if (usualCountA >= kMaxFollowed) {
    for (const std::vector<ets_IntRect>& frame : stateE.history) {
      for (const ets_IntRect& rect : frame) {
        if (overlap(faceA.rect, rect) <= 0.8) continue;
        faceA.isFollowed = true;
        return false;
      }
    }
  }
  // A face that is only carried over from an earlier result is not new.
  return std::any_of(
      stateE.lastHwFaces.begin(), stateE.lastHwFaces.end(),
      [&](const HwFace& last) { return overlap(faceA.rect, last.rect) > 0.5; });
}

bool vtr_MultiTracker::wantsDetector(bool hasLostA, int32* orientationA,
                                     int64* minAreaA) {
  State& s = stateE;
  std::vector<int64> newAreas;
  for (const HwFace& face : s.hwFaces) {
    if (!face.isFollowed) newAreas.push_back(face.area());
  }
  const size_t followed = s.hwFaces.size() - newAreas.size();
  // Leaves the orientation at -1 and the area at 0, so the detector looks at all rolls and sizes
  // are not limited.
  if (hasLostA && followed < kMaxFollowed) return true;
  if (newAreas.empty()) return false;

  *orientationA = s.frame / kDetectionFrames % 4;
  // Every fourth frame is due, and each time with another orientation: frames 4, 8, 12 and 16 give
  // 1, 2, 3 and 0.
  const bool isDue = s.frame % kDetectionFrames == 0;
  // In a crowd only faces larger than the fifth largest new one are worth a look between due
  // frames. With fewer than five new ones that limit is 0.
  if (followed >= kMaxFollowed) {
    *minAreaA = areaOfLargest(newAreas, kMaxFollowed);
    const bool hasLarger =
        *std::max_element(newAreas.begin(), newAreas.end()) > *minAreaA;
    if (!hasLarger) return isDue;
  }
  size_t rects = 0;
  for (const std::vector<ets_IntRect>& frame : s.history) rects += frame.size();
  const double usualCount =
      s.history.empty()
          ? 0
          : static_cast<double>(rects) / static_cast<double>(s.history.size());
  // After a detection in frame 10 this holds from frame 15 on.
  bool hasNew = s.detectionFrame + kDetectionFrames < s.frame;
  // Goes through all faces even after a new one is found, because isNew() also marks some as
  // followed.
  for (HwFace& face : s.hwFaces) {
    if (!face.isFollowed && isNew(face, usualCount)) hasNew = true;
  }
  if (hasNew) *orientationA = -1;
  return hasNew || isDue;
}

void vtr_MultiTracker::propose(const eim_Image& imageA, vde_Detector& detectorA,
                               int64 minAreaA) {
  State& s = stateE;
  std::vector<const HwFace*> proposed;
  std::vector<int64> areas;
  std::vector<ets_IntRect> newRects;
  int32 smallest = 0x7fffffff;
  int32 largest = 0;
  for (const HwFace& face : s.hwFaces) {
    if (face.isFollowed) continue;
    newRects.push_back(face.rect);
    smallest = std::min(smallest, face.rect.width());
    largest = std::max(largest, face.rect.width());
    // Too small to be proposed, but its width still counts for the scale range.
    if (face.area() <= minAreaA) continue;
    proposed.push_back(&face);
    areas.push_back(face.area());
  }
  const size_t followed = s.hwFaces.size() - newRects.size();
  // Followed faces use up the places: none leaves ten, two leave three, and five or more leave
  // one.
  const size_t limit = followed == 0             ? kMaxReported
                       : followed < kMaxFollowed ? kMaxFollowed - followed
                                                 : 1;
  const int64 least = areaOfLargest(areas, limit);
  ert_TmplArr<ets_IntRect> rects;
  ebs_IntArr rolls;
  for (const HwFace* const face : proposed) {
    if (face->area() < least) continue;
    rects.append(face->rect);
    rolls.append(face->roll);
  }
  // Fills the entry that follow() has just added, for isNew() to compare with in later frames.
  s.history.back().assign(rects.begin(), rects.end());
  detectorA.setProposals(rects, rolls, imageA.width(), imageA.height());
  if (!newRects.empty()) {
    detectorA.setScaleRange(static_cast<float>(std::max(20, smallest / 3)),
                            static_cast<float>(largest / 2));
  }
  // Once a face is followed, the search is narrowed to the surroundings of the new ones: cells
  // that none of them touches are left out.
  if (followed > 0 && blindRegion.ptr) {
    forFreeCells(imageA.rect(), newRects,
                 [&](const ets_IntRect& cellA) { detectorA.addRegion(cellA); });
  }
}

bool vtr_MultiTracker::isConfirmed(const eim_Image& imageA,
                                   vde_Detector& detectorA,
                                   const vde_DetInfo& infoA,
                                   const Face& faceA) {
  constexpr float kSmall = 48 * 48;
  if (!ensembleSsdDetector) return true;
  const bool isSmall = infoA.extent.x * infoA.extent.y < kSmall;
  // A face of 40 x 40 is small and needs 0.7 to pass unchecked, one of 100 x 100 only 0.5.
  if (faceA.confidence >= (isSmall ? 0.7f : 0.5f)) return true;
  // Not with a copy, which would lack what the tracks share.
  auto* const standard = ebs_cast<vtr_StdTrack>(track.ptr);
  // With no revisor to ask, an unsure face is dropped.
  if (standard == nullptr || !standard->revisor.ptr) return false;
  auto& revisor = standard->revisor.object<vtr_Revisor>();
  if (revisor.needsDetector()) revisor.setDetector(&detectorA);
  prepareRevision(detectorA);
  egp_SpatialGraph found;
  // Only the confidence counts; the graph that the revisor finds is not used.
  return revisor.process(imageA, faceA.graph, found) >= 0.5f;
}

FACE_NAMESPACE_END
