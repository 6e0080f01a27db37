/*
 * Scans the places of one scale with a feature that knows several rolls. A collection of features
 * covers a quarter turn in equal steps, and variants() gets the other rolls by turning these by 90
 * degrees at a time. scan() takes the variants, lets a coarser feature look first if there is one,
 * merges what was found and then refines the rolls. Main features, those that look first and the
 * roll estimator share the count of steps, which comes from the main ones. The functions at the
 * end get features out of references that hold one, several or, in old files, a whole detector.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatFeature.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PoseRange.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PyramidSatDetector.h"

FACE_NAMESPACE_BEGIN

namespace {

// Old files have detectors in place of what these hold.
void unwrap(ebs_ObjectRef& refA, ebs_ObjectRef vpf_SatDetector::*fieldA) {
  if (!refA.ptr) return;
  const auto* detector = ebs_cast<vpf_SatDetector>(*refA.ptr);
  if (const auto* const other = ebs_cast<vpf_PyramidSatDetector>(*refA.ptr)) {
    detector = &other->detector();
  }
  // The field belongs to the detector that refA holds, so it is copied before refA lets go of that
  // detector.
  if (detector != nullptr) refA = ebs_ObjectRef(detector->*fieldA);
}

template <typename Class>
bool isNoneOr(const ebs_ObjectRef& refA) {
  return !refA.ptr || ebs_cast<Class>(*refA.ptr) != nullptr;
}

// Needs an object in refA, which holds after isNoneOr() has failed, since that accepts an empty
// reference.
[[noreturn]] void refuse(const ebs_ObjectRef& refA,
                         const ebs_ClassId& containerA, const char* functionA) {
  throw ert_Error(
      "void %s_%s( esm_InStream& inA, ebs_ObjectRef& refA ):\nreading feature "
      "object (%s)",
      containerA.name, functionA, refA.ptr->classId().name);
}

// Adds what a feature saw at one place.
void report(const vpf_SatScanner& scannerA, int32 xA, int32 yA, float activity,
            float rollA, vde_DetInfoArr& infoArrA, vde_DetInfo& strongestA) {
  // Most places end here, before an entry is made for them. With a strongest of -2, an activity of
  // -3 is dropped, -1 only becomes the new strongest, and 0 or more is also added as a find. Among
  // equals the first stays.
  if (activity < 0 && activity <= strongestA.act) return;
  const vde_DetInfo info(scannerA.position(xA, yA), activity, 0, 0, rollA);
  if (activity >= 0) infoArrA.append(info);
  if (activity > strongestA.act) strongestA = info;
}

void look(const vpf_SatScanner& scannerA, const vpf_Feature& featureA, int32 xA,
          int32 yA, float minContrastA, float rollA, vde_DetInfoArr& infoArrA,
          vde_DetInfo& strongestA) {
  report(scannerA, xA, yA, scannerA.activity(featureA, xA, yA, minContrastA),
         rollA, infoArrA, strongestA);
}

}  // namespace

esm_InStream& vpf_SatFeature::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  unwrap(graphRef, &vpf_SatDetector::graph);
  if (!isNoneOr<egp_SpatialGraph>(graphRef)) {
    refuse(graphRef, staticClassId(), "readGraph");
  }
  vpf_unwrapFeatures(preFeatureRef, staticClassId());
  vpf_unwrapFeatures(mainFeatureRef, staticClassId());
  // variants() takes the feature that looks first whenever the stride is above 1, so it has to be
  // there.
  if (preScanStride > 1 && !preFeatureRef.ptr) {
    throw ert_Error(
        "esm_InStream& vpf_SatFeature::read( esm_InStream& inA "
        "):\npreScanStrideE > 1 but no pre feature attached");
  }
  return inA;
}

int32 vpf_SatFeature::patchWidth() const {
  return vpf_mainFeature(mainFeatureRef,
                         "int32 vpf_SatFeature::patchWidth() const")
      ->patchWidth();
}

int32 vpf_SatFeature::patchHeight() const {
  return vpf_mainFeature(mainFeatureRef,
                         "int32 vpf_SatFeature::patchHeight() const")
      ->patchHeight();
}

const egp_SpatialGraph& vpf_SatFeature::graph() const {
  if (hasGraph()) return graphRef.object<egp_SpatialGraph>();
  throw ert_Error(
      "const egp_SpatialGraph& vpf_SatFeature::graph() const:\nno graph "
      "available");
}

// 0 means a single feature without rolls. A collection of one counts as 1 and does handle rolls,
// in steps of 90 degrees.
int32 vpf_SatFeature::rollFeatures() const {
  const auto* const collection =
      ebs_cast<ebs_ObjectCollection>(mainFeatureRef.ptr);
  return collection != nullptr ? collection->size() : 0;
}

void vpf_SatFeature::turn(vbs_Turn turnA) {
  // Only mirroring left to right is done here. Other turns go to the base class.
  if (turnA != vbs_MIRROR_X) return vpf_Feature::turn(turnA);
  const int32 width = patchWidth();
  const int32 steps = rollFeatures();
  const auto mirrored = [](const ert_TmplPtr<vpf_Feature>& featureA) {
    // The feature may be shared with others, so a copy is mirrored.
    const ert_TmplPtr<vpf_Feature> copy = vbs_clone(*featureA);
    copy->turn(vbs_MIRROR_X);
    return copy;
  };
  // Both references are taken apart by the count of the main features, so a collection that looks
  // first needs as many.
  const auto mirror = [&](ebs_ObjectRef& refA) {
    if (!refA.ptr) return;
    if (steps == 0) {
      refA.set(*mirrored(vpf_featureAt(refA, 0)));
      return;
    }
    ebs_ObjectArr features;
    for (int32 i = 0; i < steps; ++i) {
      // That for what is left to 90 degrees, turned back by these.
      const auto opposite =
          vpf_turned(vpf_featureAt(refA, (steps - i) % steps), i == 0 ? 0 : 3);
      features.append().set(*mirrored(opposite));
    }
    // Set only when all are made, as each one is taken from the old collection.
    refA.set(features);
  };
  mirror(preFeatureRef);
  mirror(mainFeatureRef);
  if (!hasGraph()) return;
  egp_SpatialGraph mirroredGraph = graph();
  vpf_mirror(mirroredGraph, width);
  graphRef.set(mirroredGraph);
}

// Gives one entry for each roll that the range touches. A feature without rolls has a single
// upright one, and raises if a range is asked for.
std::vector<vpf_RollVariant> vpf_SatFeature::variants(float rollStartA,
                                                      float rollExtentA,
                                                      bool compactA) const {
  std::vector<vpf_RollVariant> variants;
  const auto append = [&](float rollA, int32 stepA, int32 turnsA) {
    const auto variantOf = [&](const ebs_ObjectRef& refA) {
      const ert_TmplPtr<vpf_Feature> feature = vpf_featureAt(refA, stepA);
      // Compacted first and turned afterwards, so one compact form serves all four quarter turns.
      return vpf_turned(compactA ? vpf_compacted(feature) : feature, turnsA);
    };
    vpf_RollVariant variant = {rollA, variantOf(mainFeatureRef), {}};
    // Left empty otherwise, which tells scan() to look at all places.
    if (preScanStride > 1) variant.pre = variantOf(preFeatureRef);
    variants.push_back(variant);
  };
  const int32 steps = rollFeatures();
  if (steps == 0) {
    if (rollStartA != 0 || rollExtentA != 0) {
      throw ert_Error(
          "void vpf_SatFeature::init() const:\nSatFeature is not configured "
          "for roll handling");
    }
    append(0, 0, 0);
    return variants;
  }
  for (const vpf_RollStep& step :
       vpf_rollSteps(steps, rollStartA, rollExtentA)) {
    append(step.roll, step.index, step.turns);
  }
  return variants;
}

// Merges the whole array, so it should come in with nothing but finds of this feature at this
// scale.
void vpf_SatFeature::scan(const vpf_SatScanner& scannerA,
                          const std::vector<vpf_RollVariant>& variantsA,
                          float overlapThrA, float minContrastA,
                          vde_DetInfoArr& infoArrA,
                          vde_DetInfo& strongestA) const {
  for (const vpf_RollVariant& variant : variantsA) {
    scannerA.requireFits(*variant.main);
    if (!variant.pre) {
      vpf_scan(scannerA, *variant.main, minContrastA, variant.roll, infoArrA,
               strongestA);
      continue;
    }
    vpf_forPlaces(scannerA, variant.pre.objectPtr, preScanStride,
                  preScanActivity, minContrastA, [&](int32 xA, int32 yA) {
                    look(scannerA, *variant.main, xA, yA, minContrastA,
                         variant.roll, infoArrA, strongestA);
                  });
  }
  // Merging comes before refining, so that the estimator runs once for each face and not for each
  // window.
  infoArrA.mergeOverlaps(overlapThrA, scannerA.patchWidth,
                         scannerA.patchHeight);
  vpf_refineRolls(scannerA, rollEstimatorRef, rollFeatures(), infoArrA);
}

// Counts in steps from -180 up to, but without, 180. A roll is kept if the sector about it, one
// step wide, overlaps the range. With a count of 1 and a range from 0 to 90, the middle is 45 and
// the limit 90: 0 and 90 are both 45 away and stay, -90 and -180 are 135 away and go.
std::vector<vpf_RollStep> vpf_rollSteps(int32 countA, float rollStartA,
                                        float rollExtentA) {
  std::vector<vpf_RollStep> steps;
  // A count of 0 makes no steps, and the lower limit keeps it from being a divisor.
  const float step = 90.0f / std::max(countA, 1);
  const float middle = rollStartA + rollExtentA / 2;
  for (int32 i = -2 * countA; i < 2 * countA; ++i) {
    const float roll = step * i;
    // Wrapped, so that a range about 180 also finds the roll at -180.
    const float distance = std::abs(vbs_wrapRoll(roll - middle));
    if (distance >= (rollExtentA + step) / 2) continue;
    steps.push_back(
        {roll, (i + 2 * countA) % countA, (i + 4 * countA) / countA % 4});
  }
  return steps;
}

// Replaces the coarse roll of each find by a finer one, looked for within one step about it.
// Without rolls or an estimator, the finds stay as they are.
void vpf_refineRolls(const vpf_SatScanner& scannerA,
                     const ebs_ObjectRef& estimatorA, int32 countA,
                     vde_DetInfoArr& infoArrA) {
  if (countA == 0 || !estimatorA.ptr) return;
  for (vde_DetInfo& info : infoArrA) {
    // Positions turn back into places only while the scanner is still at the scale that found
    // them, so this has to come before its next().
    const ets_Int2DVec place = scannerA.placeOf(info.uls);
    info.roll = scannerA.roll(estimatorA.object<vpf_RollEstimator>(), place.x,
                              place.y, info.roll, 90.0f / countA);
  }
}

// Each place stands for the square about it.
void vpf_forPlaces(const vpf_SatScanner& scannerA, const vpf_Feature* preA,
                   int32 strideA, float preActivityA, float minContrastA,
                   const std::function<void(int32 xA, int32 yA)>& functionA) {
  const auto callFor = [&](int32 leftA, int32 topA, int32 rightA,
                           int32 bottomA) {
    for (int32 y = topA; y < bottomA; ++y) {
      for (int32 x = leftA; x < rightA; ++x) functionA(x, y);
    }
  };
  const int32 columns = scannerA.columns();
  const int32 rows = scannerA.rows();
  if (preA == nullptr) return callFor(0, 0, columns, rows);
  scannerA.requireFits(*preA);
  // With a stride of 4, the place at 2 stands for 0 to 3 and the one at 6 for 4 to 7. The stride
  // must be at least 1, or the loops would not move on.
  const int32 half = strideA / 2;
  for (int32 y = half; y <= rows - half; y += strideA) {
    for (int32 x = half; x <= columns - half; x += strideA) {
      const float activity = scannerA.activity(*preA, x, y, minContrastA);
      // An activity equal to the threshold is not enough, nor is one that is not a number.
      if (!(activity > preActivityA)) continue;
      callFor(x - half, y - half, x - half + strideA,
              std::min(y - half + strideA, rows));
    }
  }
}

// Takes neighbouring places in blocks as long as a whole block fits, and the rest of the row one
// by one, since a block there would go past the last column. With 23 columns and blocks of 8, two
// blocks cover 16 and 7 places are left.
void vpf_scan(const vpf_SatScanner& scannerA, const vpf_Feature& featureA,
              float minContrastA, float rollA, vde_DetInfoArr& infoArrA,
              vde_DetInfo& strongestA) {
  constexpr int32 kCount = vpf_Feature::kNeighbours;
  for (int32 y = 0; y < scannerA.rows(); ++y) {
    int32 x = 0;
    for (; x + kCount <= scannerA.columns(); x += kCount) {
      const auto activities = scannerA.activities(featureA, x, y, minContrastA);
      for (int32 i = 0; i < kCount; ++i) {
        report(scannerA, x + i, y, activities[i], rollA, infoArrA, strongestA);
      }
    }
    for (; x < scannerA.columns(); ++x) {
      look(scannerA, featureA, x, y, minContrastA, rollA, infoArrA, strongestA);
    }
  }
}

// An empty reference gives no features and a single feature gives one, so callers can loop without
// asking which it is.
std::vector<ert_TmplPtr<vpf_Feature>> vpf_featuresIn(
    const ebs_ObjectRef& refA) {
  std::vector<ert_TmplPtr<vpf_Feature>> features;
  if (!refA.ptr) return features;
  const auto* const collection = ebs_cast<ebs_ObjectCollection>(refA.ptr);
  if (collection == nullptr) return {vpf_featureOf(refA.ptr)};
  for (int32 i = 0; i < collection->size(); ++i) {
    features.push_back(vpf_featureOf(collection->element(i)));
  }
  return features;
}

// The index counts only in a collection. A single feature is given for any index, which lets one
// feature that looks first serve all steps.
ert_TmplPtr<vpf_Feature> vpf_featureAt(const ebs_ObjectRef& refA,
                                       int32 indexA) {
  const auto* const collection = ebs_cast<ebs_ObjectCollection>(refA.ptr);
  return vpf_featureOf(collection ? collection->element(indexA) : refA.ptr);
}

ert_TmplPtr<vpf_Feature> vpf_mainFeature(const ebs_ObjectRef& refA,
                                         const char* signatureA) {
  ert_Require{signatureA}(bool(refA.ptr), "main feature missing");
  return vpf_featureAt(refA, 0);
}

void vpf_unwrapFeatures(ebs_ObjectRef& refA, const ebs_ClassId& containerA) {
  unwrap(refA, &vpf_SatDetector::feature);
  // Asked after unwrapping, as the detector may itself have held a collection.
  const auto* const collection = ebs_cast<ebs_ObjectCollection>(refA.ptr);
  if (collection == nullptr) {
    if (!isNoneOr<vpf_Feature>(refA)) refuse(refA, containerA, "readFeature");
    return;
  }
  // The elements are shared and not copied. Unwrapping changes the references in this new array,
  // and the old collection keeps its own.
  ebs_ObjectArr features(*collection, ebs_SHARE);
  for (ebs_ObjectRef& ref : features) unwrap(ref, &vpf_SatDetector::feature);
  refA.set(features);
}

// Mirrors places about the middle of a window of this width: x = 1 in a width of 8 becomes 7.
// Nodes that come in pairs also swap their ids, so that the left one is still on the left.
void vpf_mirror(egp_SpatialGraph& graphA, int32 widthA) {
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    egp_SpatialNode& node = graphA.node(i);
    node.position.x = widthA - node.position.x;
    for (const auto& [left, right] : {std::pair(0, 1), std::pair(240, 241)}) {
      if (node.id == left || node.id == right) {
        // The sum less one id is the other: 240 + 241 - 240 = 241.
        node.id = left + right - node.id;
        break;
      }
    }
  }
}

FACE_NAMESPACE_END
