#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatFeature.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatDetector.h"

FACE_NAMESPACE_BEGIN

namespace {

const ebs_ObjectCollection* collectionIn(const ebs_ObjectRef& refA) {
  return refA.ptr ? ebs_cast<ebs_ObjectCollection>(*refA.ptr) : nullptr;
}

// Old files have detectors in place of what these hold.
void unwrap(ebs_ObjectRef& refA, ebs_ObjectRef vpf_SatDetector::*fieldA) {
  if (!refA.ptr) return;
  if (const auto* const detector = ebs_cast<vpf_SatDetector>(*refA.ptr)) {
    refA = ebs_ObjectRef(detector->*fieldA);
  }
}

void unwrapFeatures(ebs_ObjectRef& refA) {
  unwrap(refA, &vpf_SatDetector::feature);
  const ebs_ObjectCollection* const collection = collectionIn(refA);
  if (collection == nullptr) return;
  ebs_ObjectArr features(*collection, ebs_SHARE);
  for (ebs_ObjectRef& ref : features) unwrap(ref, &vpf_SatDetector::feature);
  refA.set(features);
}

// The one for a step from 0 degrees on.
ert_TmplPtr<vpf_Feature> featureAt(const ebs_ObjectRef& refA, int32 stepA) {
  const ebs_ObjectCollection* const collection = collectionIn(refA);
  return vpf_featureOf(collection ? collection->element(stepA) : refA.ptr);
}

// Adds what a feature sees at one place.
void look(const vpf_SatScanner& scannerA, const vpf_Feature& featureA, int32 xA,
          int32 yA, float minContrastA, float rollA, vde_DetInfoArr& infoArrA,
          vde_DetInfo& strongestA) {
  const float activity = scannerA.activity(featureA, xA, yA, minContrastA);
  if (activity < 0 && activity <= strongestA.act) return;
  const vde_DetInfo info(scannerA.position(xA, yA), activity, 0, 0, rollA);
  if (activity >= 0) infoArrA.append(info);
  if (activity > strongestA.act) strongestA = info;
}

}  // namespace

esm_InStream& vpf_SatFeature::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  unwrap(graphRef, &vpf_SatDetector::graph);
  unwrapFeatures(preFeatureRef);
  unwrapFeatures(mainFeatureRef);
  if (preScanStride > 1 && !preFeatureRef.ptr) {
    throw ert_Error(
        "esm_InStream& vpf_SatFeature::read( esm_InStream& inA "
        "):\npreScanStrideE > 1 but no pre feature attached");
  }
  return inA;
}

int32 vpf_SatFeature::patchWidth() const {
  return featureAt(mainFeatureRef, 0)->patchWidth();
}

int32 vpf_SatFeature::patchHeight() const {
  return featureAt(mainFeatureRef, 0)->patchHeight();
}

const egp_SpatialGraph& vpf_SatFeature::graph() const {
  if (hasGraph()) return graphRef.object<egp_SpatialGraph>();
  throw ert_Error(
      "const egp_SpatialGraph& vpf_SatFeature::graph() const:\nno graph "
      "available");
}

float vpf_SatFeature::activity(const vpf_Pixels&, float, float) const {
  raiseNotImplemented(
      "float vpf_SatFeature::activity( const vpf_Pixels& pixelsA, float meanA, "
      "float invDevA ) const");
}

int32 vpf_SatFeature::rollFeatures() const {
  const ebs_ObjectCollection* const collection = collectionIn(mainFeatureRef);
  return collection != nullptr ? collection->size() : 0;
}

std::vector<vpf_RollVariant> vpf_SatFeature::variants(float rollStartA,
                                                      float rollExtentA,
                                                      bool compactA) const {
  std::vector<vpf_RollVariant> variants;
  const auto append = [&](float rollA, int32 stepA, int32 turnsA) {
    const auto variantOf = [&](const ebs_ObjectRef& refA) {
      const ert_TmplPtr<vpf_Feature> feature = featureAt(refA, stepA);
      return vpf_turned(compactA ? vpf_compacted(feature) : feature, turnsA);
    };
    vpf_RollVariant variant = {rollA, variantOf(mainFeatureRef), {}};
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
  const float step = 90.0f / steps;
  for (int32 i = -2 * steps; i < 2 * steps; ++i) {
    const float roll = step * i;
    if (roll <= rollStartA - step / 2 ||
        roll >= rollStartA + rollExtentA + step / 2) {
      continue;
    }
    append(roll, (i + 2 * steps) % steps, (i + 4 * steps) / steps % 4);
  }
  return variants;
}

void vpf_SatFeature::scan(const vpf_SatScanner& scannerA,
                          const std::vector<vpf_RollVariant>& variantsA,
                          float overlapThrA, float minContrastA,
                          vde_DetInfoArr& infoArrA,
                          vde_DetInfo& strongestA) const {
  for (const auto& [roll, main, pre] : variantsA) {
    scannerA.requireFits(*main);
    if (!pre) {
      vpf_scan(scannerA, *main, minContrastA, roll, infoArrA, strongestA);
      continue;
    }
    scannerA.requireFits(*pre);
    // Each place stands for the square about it.
    const int32 half = preScanStride / 2;
    for (int32 y = half; y < scannerA.rows(); y += preScanStride) {
      for (int32 x = half; x < scannerA.columns(); x += preScanStride) {
        if (scannerA.activity(*pre, x, y, minContrastA) <= preScanActivity) {
          continue;
        }
        const int32 endX =
            std::min(x - half + preScanStride, scannerA.columns());
        const int32 endY = std::min(y - half + preScanStride, scannerA.rows());
        for (int32 nearY = y - half; nearY < endY; ++nearY) {
          for (int32 nearX = x - half; nearX < endX; ++nearX) {
            look(scannerA, *main, nearX, nearY, minContrastA, roll, infoArrA,
                 strongestA);
          }
        }
      }
    }
  }
  infoArrA.mergeOverlaps(overlapThrA, scannerA.patchWidth,
                         scannerA.patchHeight);
  if (!hasRollFeatures() || !rollEstimatorRef.ptr) return;
  for (vde_DetInfo& info : infoArrA) {
    const ets_Int2DVec place = scannerA.placeOf(info.uls);
    info.roll =
        scannerA.roll(rollEstimatorRef.object<vpf_RollEstimator>(), place.x,
                      place.y, info.roll, 90.0f / rollFeatures());
  }
}

void vpf_scan(const vpf_SatScanner& scannerA, const vpf_Feature& featureA,
              float minContrastA, float rollA, vde_DetInfoArr& infoArrA,
              vde_DetInfo& strongestA) {
  for (int32 y = 0; y < scannerA.rows(); ++y) {
    for (int32 x = 0; x < scannerA.columns(); ++x) {
      look(scannerA, featureA, x, y, minContrastA, rollA, infoArrA, strongestA);
    }
  }
}

FACE_NAMESPACE_END
