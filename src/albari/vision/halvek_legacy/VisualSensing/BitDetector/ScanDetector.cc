/*
 * Searches an image for faces scale by scale and reports positions with activities. Each call
 * first collects the features with their bit parameters in steps(), then makes a Search, which
 * empties the output, and then lets startScanner() prepare the scanner. Search takes the windows
 * of one scale through the steps one after the other, drops what a step rejects, and merges the
 * rest with the results of earlier scales. The scanner belongs to the detector and is shared by
 * its calls, so two searches can't run on one detector at once. finish() ends a search, also one
 * that could not start.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/ScanDetector.h"

#include <algorithm>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Cascade.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

namespace {

// Errors from steps(), startScanner() and scanCoarsely() begin with this text, whichever of them
// raises.
constexpr char kInit[] = "void vbf_ScanDetector::init() const";

}  // namespace

// One search through an image, scale by scale.
class vbf_ScanDetector::Search {
 public:
  // The look is null for detectors of this family.
  Search(const vbf_ScanDetector& detectorA, const std::vector<Step>& stepsA,
         const Look* lookA, ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA)
      : detectorE(detectorA),
        stepsE(stepsA),
        lookE(lookA),
        scannerE(detectorA.scannerE),
        ulsArrE(ulsArrA),
        actArrE(actArrA) {
    // Emptied before anything can fail, so that finish() can tell from the size whether a face was
    // found.
    ulsArrE.size(0, false);
    actArrE.size(0, false);
  }

  // Looks at all windows of the scale.
  void scan() {
    // Needs a scale with at least one window, because the loops below look at a window before they
    // ask for the next.
    begin();
    // confirm() leaves the scanner with the parameters of the last step it tried, so each scale
    // has to return to those of the first.
    scannerE.bitParam(stepsE[0].bitParam);
    if (detectorE.preScanStride >= 2) {
      scanCoarsely();
    } else {
      lookAtAll();
    }
    // The first step has been applied by now, so confirming starts with the second one. With a
    // single step this does nothing.
    confirm(1);
    // A function without a target is skipped here, but the pointer to it still chooses the miss
    // formula in rememberMiss().
    if (lookE != nullptr && *lookE && indexesE.size() > 0) {
      keepWindows(false,
                  [&](int32 indexA) { return (*lookE)(scannerE, indexA); });
    }
    end();
  }
  // Looks at these windows of the scale.
  void verify(const std::vector<int32>& indexesA) {
    // The zeros are placeholders: step 0 runs in confirm() here and overwrites them instead of
    // averaging with them.
    begin();
    for (const int32 index : indexesA) add(index, 0);
    confirm(0);
    end();
  }
  // Returns how many windows were reported.
  int32 finish() {
    // Without a face there is still one entry, the closest miss, so callers have to look at the
    // sign of the activity and not at the count.
    scannerE.freePhoto();
    if (actArrE.size() == 0) {
      ulsArrE.append(closestE);
      actArrE.append(missE);
    }
    return actArrE.size();
  }

 private:
  // Starts with the lowest float, so that a negative activity can become the best one, too.
  struct Window {
    int32 index = 0;
    float activity = std::numeric_limits<float>::lowest();
  };

  // Resets what belongs to one scale. The results, missE and closestE live on across scales.
  void begin() {
    indexesE.size(0, false);
    activitiesE.size(0, false);
    bestE = {};
    lastStepE = 0;
  }
  void add(int32 indexA, float activityA) {
    indexesE.append(indexA);
    activitiesE.append(activityA);
  }
  float activityOf(size_t stepA) const {
    return stepsE[stepA].feature->activity(scannerE.columnWords());
  }

  // Keeps the windows that pass, and knows the best one.
  template <typename Activity>
  void forWindows(int32 strideA, const Activity& activityA) {
    do {
      take(scannerE.index(), activityA());
    } while (scannerE.next(strideA));
  }
  // The best window is noted even if its activity isn't positive, since rememberMiss() needs it
  // when nothing passes.
  void take(int32 indexA, float activityA) {
    if (activityA > 0) add(indexA, activityA);
    if (activityA > bestE.activity) bestE = {indexA, activityA};
  }
  // By the first feature, several windows at a time.
  void lookAtAll() {
    constexpr int32 kCount = vbf_Feature::kNeighbours;
    do {
      // More than kCount have to be left, not just as many, so that the scanner still stands on a
      // window after moveOn(). That one is taken singly below, and next() then goes on from it.
      while (scannerE.leftInRow() > kCount) {
        const auto activities =
            stepsE[0].feature->activities(scannerE.columnWords());
        for (int32 k = 0; k < kCount; ++k) {
          take(scannerE.index() + k, activities[k]);
        }
        scannerE.moveOn(kCount);
      }
      take(scannerE.index(), activityOf(0));
    } while (scannerE.next(1));
  }
  // Looks at every preScanStride-th window with the first stages only, then at the surroundings of
  // each hit with the whole feature. The hit is replaced by the best window found there.
  void scanCoarsely() {
    const auto* const stages =
        dynamic_cast<const vbf_Stages*>(stepsE[0].feature);
    if (stages == nullptr) {
      throw ert_Error("%s:\npre scan needs a feature with stages", kInit);
    }
    forWindows(detectorE.preScanStride, [&] {
      return stages->activity(scannerE.columnWords(), detectorE.preScanLevel);
    });
    // Makes the size odd and never smaller than a positive stride: 2 gives 3, 3 stays 3, 4 gives
    // 5.
    const int32 size = detectorE.preScanStride | 1;
    for (int32 i = 0; i < indexesE.size(); ++i) {
      scannerE.window(indexesE[i], size, size);
      Window best;
      do {
        const float activity = activityOf(0);
        if (activity > best.activity) best = {scannerE.index(), activity};
      } while (scannerE.next(1));
      indexesE[i] = best.index;
      activitiesE[i] = best.activity;
    }
    // window() had confined the scanner to the surroundings of the last hit; the later steps have
    // to reach windows anywhere.
    scannerE.wholeRegion();
  }

  // Drops the windows that one of the steps from this one on rejects.
  void confirm(size_t firstStepA) {
    for (size_t step = firstStepA; step < stepsE.size(); ++step) {
      // Leaves lastStepE at the step that rejected the last windows, which is also the number of
      // steps they passed. rememberMiss() relies on that.
      if (indexesE.size() == 0) return;
      scannerE.bitParam(stepsE[step].bitParam);
      lastStepE = step;
      keepWindows(step == 0, [&](int32 indexA) {
        // A window that the scanner can't go to gets the lowest float. It is dropped, and can't
        // become the best one either.
        return scannerE.goTo(indexA) ? activityOf(step) : Window().activity;
      });
    }
  }
  template <typename Activity>
  void keepWindows(bool isFirstA, const Activity& activityA) {
    // Forgets what earlier steps saw, so that a miss is judged by the step that rejected it.
    bestE = {};
    int32 kept = 0;
    for (int32 i = 0; i < indexesE.size(); ++i) {
      const int32 index = indexesE[i];
      const float activity = activityA(index);
      if (activity > bestE.activity) bestE = {index, activity};
      // Written this way round, it drops NaN as well.
      if (!(activity > 0)) continue;
      indexesE[kept] = index;
      // Packs the survivors to the front in place, which works because kept never exceeds i. Each
      // step averages with the result so far, so later ones weigh more: activities of 1, 0.5 and
      // 0.25 give 0.75 and then 0.5.
      activitiesE[kept++] =
          isFirstA ? activity : (activitiesE[i] + activity) / 2;
    }
    indexesE.size(kept, true);
    activitiesE.size(kept, true);
  }

  void end() {
    if (indexesE.size() == 0) {
      rememberMiss();
      return;
    }
    // First among the windows of this scale, by their indexes. The call below then compares
    // positions, with those of earlier scales included.
    scannerE.removeOverlaps(detectorE.overlapThr, indexesE, activitiesE);
    for (int32 i = 0; i < indexesE.size(); ++i) {
      ulsArrE.append(scannerE.position(indexesE[i]));
      actArrE.append(activitiesE[i]);
    }
    vde_mergeOverlaps(detectorE.overlapThr, scannerE.patchWidth,
                      scannerE.patchHeight, ulsArrE, actArrE);
  }
  // The more steps a window passed, the closer it came.
  void rememberMiss() {
    const auto steps = static_cast<float>(stepsE.size());
    const auto passed = static_cast<float>(lastStepE);
    // For activities from -1 to 0, each step has a range of its own. With three steps, a window
    // that the first one rejects gets -1 to -2/3, the second one -2/3 to -1/3, the third one -1/3
    // to 0. With a look, the activity counts as it is.
    const float miss = lookE != nullptr
                           ? bestE.activity
                           : (bestE.activity + passed + 1 - steps) / steps;
    // Of equal misses the earliest scale stays. One of exactly -1 doesn't beat the initial value,
    // so closestE then keeps its default.
    if (!(miss > missE)) return;
    missE = miss;
    closestE = scannerE.position(bestE.index);
  }

  const vbf_ScanDetector& detectorE;
  const std::vector<Step>& stepsE;
  const Look* const lookE;
  vbf_Scanner& scannerE;
  ets_Float3DVecArr& ulsArrE;
  ebs_FloatArr& actArrE;
  // Of this scale: what is left, and the best that the last step saw.
  ebs_IntArr indexesE;
  // Parallel to indexesE: both have to grow, shrink and move together.
  ebs_FloatArr activitiesE;
  Window bestE;
  size_t lastStepE = 0;
  // Of all scales.
  float missE = -1;
  ets_Float3DVec closestE;
};

esm_InStream& vbf_ScanDetector::read(esm_InStream& inA) {
  // The range was derived from the old graph and landmarks, which reading replaces.
  forgetRange();
  return ebs_TmplRecord::read(inA);
}

// Null without a feature or with an empty collection. Sizes are then 0 instead of an error;
// steps() is what raises.
const vbf_Feature* vbf_ScanDetector::firstFeature() const {
  const ebs_Object* object = feature.object();
  const auto* const features =
      object == nullptr ? nullptr : ebs_cast<ebs_ObjectCollection>(*object);
  if (features != nullptr) {
    object = features->size() == 0 ? nullptr : features->element(0).objectPtr;
  }
  return object == nullptr ? nullptr : ebs_cast<vbf_Feature>(*object);
}

int32 vbf_ScanDetector::width() const {
  if (patchWidth != -1) return patchWidth;
  const vbf_Feature* const first = firstFeature();
  return first == nullptr ? 0 : first->patchWidth();
}

int32 vbf_ScanDetector::height() const {
  if (patchHeight != -1) return patchHeight;
  const vbf_Feature* const first = firstFeature();
  return first == nullptr ? 0 : first->patchHeight();
}

const egp_SpatialGraph& vbf_ScanDetector::refGraph() const {
  return graph.object<egp_SpatialGraph>();
}

float vbf_ScanDetector::refDistance() const {
  return vde_RefDistance(refId1, refId2, 0).distanceInImage(refGraph());
}

void vbf_ScanDetector::setRange(float minDistA, float maxDistA) {
  const float distance = refDistance();
  // Also catches NaN, and keeps the divisions below from dividing by zero.
  if (!(distance > 0)) {
    throw ert_Error(
        "void vbf_ScanDetector::setRange( float minDistA, float maxDistA ):\n"
        "Could not determine reference distance in reference graph");
  }
  maxScaleE = maxDistA / distance;
  // The smaller of both distances is used, so swapped arguments can't put the minimum above
  // maxDistA's scale. With a reference distance of 10, (40, 100) gives scales 4 to 10, and (50,
  // 30) gives 3 to 3. Scales below 1 would enlarge the image, so the minimum stops at 1.
  minScaleE = std::max(1.0f, std::min(minDistA, maxDistA) / distance);
}

// The steps point to the detector's own features but hold copies of the bit parameters, so the
// features must stay in place during a search.
std::vector<vbf_ScanDetector::Step> vbf_ScanDetector::steps() const {
  std::vector<Step> steps;
  const auto add = [&](const vbf_Feature& featureA,
                       const vbf_BitParam& bitParamA) {
    steps.push_back({&featureA, bitParamA});
    if (steps.back().feature->usedWidth() > width()) {
      throw ert_Error("%s:\nfeature needs a larger patch", kInit);
    }
  };
  const ebs_Object* const object = feature.object();
  const auto* const features =
      object == nullptr ? nullptr : ebs_cast<ebs_ObjectCollection>(*object);
  if (features == nullptr) {
    add(feature.object<vbf_Feature>(), bitParam.object<vbf_BitParam>());
    return steps;
  }
  const auto& bitParams = bitParam.object<ebs_ObjectCollection>();
  // Surplus bit parameters are tolerated and ignored; missing ones are not.
  if (features->size() == 0 || bitParams.size() < features->size()) {
    throw ert_Error("%s:\n%i features with %i bit params", kInit,
                    features->size(), bitParams.size());
  }
  for (int32 i = 0; i < features->size(); ++i) {
    add(features->elementAs<vbf_Feature>(i),
        bitParams.elementAs<vbf_BitParam>(i));
  }
  return steps;
}

bool vbf_ScanDetector::startScanner(const eim_ByteImage& imageA,
                                    const std::vector<Step>& stepsA,
                                    float minScaleA) const {
  constexpr int32 kMaxStride = 1024;
  if (preScanStride > kMaxStride) {
    throw ert_Error("%s:\npre scan stride is above 1024", kInit);
  }
  scannerE.patchWidth = width();
  scannerE.patchHeight = height();
  scannerE.minScale = minScaleA;
  scannerE.maxScale = maxScaleE < 0 ? maxDefScale : maxScaleE;
  scannerE.scaleStep = scaleStep;
  scannerE.borderWidth = borderWidth;
  scannerE.borderHeight = borderHeight;
  scannerE.preFilter = preFilter;
  scannerE.family = family;
  // Pictures need room for the boxes of all steps. Up to two pixels less are
  // left of them than a division tells.
  scannerE.minWidth = 0;
  // The scanner keeps its picture while confirm() switches parameters, so the largest radius
  // counts, not the first. A radius of 3 needs 2 * 3 + 3 = 9 pixels. The radius is limited before
  // it is doubled.
  for (const Step& step : stepsA) {
    const int32 radius = std::min(step.bitParam.outerRadius, eim_MAX_SIDE);
    scannerE.minWidth = std::max(scannerE.minWidth, 2 * radius + 3);
  }
  scannerE.minHeight = scannerE.minWidth;
  const auto side =
      static_cast<float>(std::min(imageA.width(), imageA.height()));
  // With 9 pixels needed, 40 x 30 at scale 4 is refused, since 30 / 4 = 7.5. The negated form
  // refuses NaN, too.
  if (!(side / minScaleA >= static_cast<float>(scannerE.minWidth))) {
    return false;
  }
  scannerE.assign(imageA, stepsA[0].bitParam);
  return true;
}

int32 vbf_ScanDetector::process(const eim_ByteImage& imageA,
                                ets_Float3DVecArr& ulsArrA,
                                ebs_FloatArr& actArrA) const {
  return scan(imageA, nullptr, ulsArrA, actArrA);
}

int32 vbf_ScanDetector::process(const eim_ByteImage& imageA, const Look& lookA,
                                ets_Float3DVecArr& ulsArrA,
                                ebs_FloatArr& actArrA) const {
  return scan(imageA, &lookA, ulsArrA, actArrA);
}

int32 vbf_ScanDetector::scan(const eim_ByteImage& imageA, const Look* lookA,
                             ets_Float3DVecArr& ulsArrA,
                             ebs_FloatArr& actArrA) const {
  const std::vector<Step> steps = this->steps();
  Search search(*this, steps, lookA, ulsArrA, actArrA);
  if (!startScanner(imageA, steps, minScaleE < 0 ? minDefScale : minScaleE)) {
    return search.finish();
  }
  while (scannerE.positions() > 0) {
    search.scan();
    if (!scannerE.nextScale()) break;
  }
  return search.finish();
}

int32 vbf_ScanDetector::process(const eim_ByteImage& imageA,
                                const ets_Float3DVecArr& inUlsArrA,
                                ets_Float3DVecArr& outUlsArrA,
                                ebs_FloatArr& outActArrA) const {
  const std::vector<Step> steps = this->steps();
  const ets_Float3DVecArr windows = inUlsArrA;  // May be the output, too.
  Search search(*this, steps, nullptr, outUlsArrA, outActArrA);
  // No windows in means none out: unlike the other ways to end, this adds no miss.
  if (windows.size() == 0) return 0;
  if (!startScanner(imageA, steps, windows[0].z)) return search.finish();
  for (int32 i = 0; i < windows.size();) {
    const float scale = windows[i].z;
    // The scanner starts at the first window's scale and only goes up. The negation lets NaN raise
    // here, too, so the inner loop below takes at least one window and the outer one gets on.
    if (!(scale >= scannerE.scale())) {
      throw ert_Error(
          "int32 %s_ScanDetector::process( const eim_ByteImage& imageA, const "
          "ets_Float3DVecArr& inUlsArrA, ets_Float3DVecArr& outUlsArrA, "
          "ebs_FloatArr& actArrA ) const:\nScales in inUlsArrA are not sorted "
          "in ascending order",
          family);
    }
    // The scanner can't provide this scale, so the window is passed over without an error.
    if (!scannerE.goToScale(scale)) {
      ++i;
      continue;
    }
    std::vector<int32> indexes;
    // Neighbours with exactly the same scale are verified together, so that overlaps among them
    // are removed in one go.
    for (; i < windows.size() && windows[i].z == scale; ++i) {
      indexes.push_back(scannerE.index(windows[i]));
    }
    search.verify(indexes);
  }
  return search.finish();
}

FACE_NAMESPACE_END
