/*
 * Looks for faces of several poses and rolls with features that see sums of pixels. A
 * vpf_PyramidSatFeature keeps its main features, poses, graphs and weights in parallel, so index i
 * means the same pose in each of them, and complete() checks this after reading. A vpf_PoseFeature
 * holds such features by roll: variants() prepares turned copies for the rolls asked for, and
 * scan() runs them over an image and merges what they find. listGraphs() gives the graphs numbers
 * in a common list, which detections then carry, so it belongs before scan().
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PoseFeature.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatFeature.h"

FACE_NAMESPACE_BEGIN

namespace {

// A mirror shows the opposite roll, which a quarter turn brings back between 0
// and 90 degrees. Those for upright heads may be a little off 0.
int32 turnsInMirror(float rollA) { return rollA > 5 ? 1 : 0; }

ert_TmplPtr<vpf_Feature> mirrored(const vpf_Feature& featureA, float rollA) {
  const ert_TmplPtr<vpf_Feature> copy = vbs_clone(featureA);
  // Turns a clone, so whoever else holds the feature keeps it as it was. The quarter turns after
  // it have to agree with the new roll that vpf_PyramidSatFeature::turn() writes into the pose.
  copy->turn(vbs_MIRROR_X);
  return vpf_turned(copy, turnsInMirror(rollA));
}

}  // namespace

esm_InStream& vpf_PyramidSatFeature::read(esm_InStream& inA) {
  try {
    ebs_TmplRecord::read(inA);
    // Both have to be unwrapped before complete(), which looks at what is inside of them.
    vpf_unwrapFeatures(preFeatureRef, staticClassId());
    vpf_unwrapFeatures(mainFeatureRef, staticClassId());
    // With a stride above 1, variant() takes the first pre feature without asking whether there is
    // one.
    if (preScanStride > 1 && !preFeatureRef.ptr) {
      throw ert_Error(
          "esm_InStream& vpf_PyramidSatFeature::read( esm_InStream& inA "
          "):\npreScanStrideE > 1 but no pre feature attached");
    }
    complete();
  } catch (...) {
    mainFeatureRef = ebs_ObjectRef();
    throw;
  }
  return inA;
}

void vpf_PyramidSatFeature::complete() {
  constexpr ert_Require require{"void vpf_PyramidSatFeature::init() const"};
  require(ebs_cast<ebs_ObjectCollection>(preFeatureRef.ptr) == nullptr,
          " there can only be one pre feature in \n");
  // Without a main feature, poses and graphs have to be empty as well.
  require(mainFeatureRef.ptr || (poses.size() == 0 && graphs.size() == 0),
          " no main feature attached\n");
  const auto count = static_cast<int32>(mainFeatures().size());
  require(poses.size() == count && graphs.size() == count,
          " mismatch in main feature size with pose and/or graph \n");
  for (int32 i = 0; i < count; ++i) graphs.elementAs<egp_SpatialGraph>(i);
  // Weights that do not match in number are no error. They are replaced by ones, which leave
  // activities as they are: three main features with no weights get 1, 1 and 1.
  if (weights.size() == count) return;
  weights.size(count, false);
  weights.fill(1);
}

std::vector<ert_TmplPtr<vpf_Feature>> vpf_PyramidSatFeature::mainFeatures()
    const {
  return vpf_featuresIn(mainFeatureRef);
}

int32 vpf_PyramidSatFeature::patchWidth() const {
  return vpf_mainFeature(mainFeatureRef,
                         "int32 vpf_PyramidSatFeature::patchWidth() const")
      ->patchWidth();
}

int32 vpf_PyramidSatFeature::patchHeight() const {
  return vpf_mainFeature(mainFeatureRef,
                         "int32 vpf_PyramidSatFeature::patchHeight() const")
      ->patchHeight();
}

bool vpf_PyramidSatFeature::hasRollFeatures() const {
  return ebs_cast<ebs_ObjectCollection>(mainFeatureRef.ptr) != nullptr;
}

void vpf_PyramidSatFeature::turn(vbs_Turn turnA) {
  if (turnA != vbs_MIRROR_X) return vpf_Feature::turn(turnA);
  const int32 width = patchWidth();
  if (preFeatureRef.ptr) {
    // Has to happen before the loop, which overwrites the roll of the first pose.
    preFeatureRef.set(*mirrored(*vpf_featureAt(preFeatureRef, 0), poses[0].z));
  }
  ebs_ObjectArr features;
  ebs_ObjectList mirroredGraphs;
  for (const auto& feature : mainFeatures()) {
    const int32 i = features.size();
    // Needs the old roll, so it comes before the pose changes. A roll of 30 becomes 90 - 30 = 60
    // with one quarter turn, while 3 becomes -3 with none.
    features.append().set(*mirrored(*feature, poses[i].z));
    poses[i].y = -poses[i].y;
    poses[i].z = 90.0f * turnsInMirror(poses[i].z) - poses[i].z;
    egp_SpatialGraph graph = graphs.elementAs<egp_SpatialGraph>(i);
    vpf_mirror(graph, width);
    mirroredGraphs.append(graph);
  }
  // Replaced after the loop, which still reads the old graphs.
  mainFeatureRef.set(features);
  graphs = mirroredGraphs;
}

vpf_PyramidSatFeature::Variant vpf_PyramidSatFeature::variant(
    float rollA, int32 turnsA, bool compactA) const {
  const auto turned = [&](const ert_TmplPtr<vpf_Feature>& featureA) {
    return vpf_turned(compactA ? vpf_compacted(featureA) : featureA, turnsA);
  };
  Variant variant;
  variant.roll = rollA;
  for (const auto& feature : mainFeatures()) {
    variant.main.push_back(turned(feature));
  }
  // Otherwise variant.pre stays null, and scan() goes on without a pre feature.
  if (preScanStride > 1) variant.pre = turned(vpf_featureAt(preFeatureRef, 0));
  return variant;
}

void vpf_PyramidSatFeature::scan(const vpf_SatScanner& scannerA,
                                 const Variant& variantA, float minContrastA,
                                 vde_DetInfoArr& infoArrA,
                                 vde_DetInfo& strongestA) const {
  // Checked once per feature here, so the loop over places need not do it.
  for (const auto& feature : variantA.main) scannerA.requireFits(*feature);
  vpf_forPlaces(scannerA, variantA.pre.objectPtr, preScanStride,
                preScanActivity, minContrastA, [&](int32 xA, int32 yA) {
                  for (int32 i = 0; i < poses.size(); ++i) {
                    const float activity = scannerA.activity(
                        *variantA.main[i], xA, yA, minContrastA);
                    // Below 0 it is no detection, but it may still be the strongest so far, which
                    // callers learn even if nothing was found. With strongestA.act at -3, an
                    // activity of -5 is skipped, while -1 takes its place without entering
                    // infoArrA.
                    if (activity < 0 && activity <= strongestA.act) continue;
                    // The last value is the number of the graph for this pose in the list that
                    // listGraphs() filled.
                    const vde_DetInfo info(
                        scannerA.position(xA, yA), weights[i] * activity,
                        poses[i].x, poses[i].y, variantA.roll, firstGraph + i);
                    if (activity >= 0) infoArrA.append(info);
                    if (activity > strongestA.act) strongestA = info;
                  }
                });
}

const vpf_PyramidSatFeature& vpf_PoseFeature::feature(
    int32 indexA, const char* signatureA) const {
  if (features.size() == 0) {
    throw ert_Error("%s\n:empty pyramidFeatureList\n", signatureA);
  }
  // Null if the element is of another class, which raises below.
  const auto* const feature =
      ebs_cast<vpf_PyramidSatFeature>(features.element(indexA));
  if (feature != nullptr) return *feature;
  throw ert_Error("%s\n:only vpf_PyramidSatFeature is supported\n", signatureA);
}

void vpf_PoseFeature::turn(vbs_Turn turnA) {
  if (turnA != vbs_MIRROR_X) return vpf_Feature::turn(turnA);
  vpf_mirror(refGraph, patchWidth());
  ebs_ObjectList mirroredFeatures;
  const int32 count = features.size();
  // Goes backwards, except for the first. With three features for 0, 30 and 60 degrees the order
  // is 0, 2, 1: the one for 60 sees 30 in the mirror and so moves to the second place.
  for (int32 i = 0; i < count; ++i) {
    // That for what is left to 90 degrees now sees this roll.
    vpf_PyramidSatFeature copy = feature((count - i) % count);
    copy.turn(turnA);
    mirroredFeatures.append(copy);
  }
  features = mirroredFeatures;
  // One eye and the landmark 45, which both sides share.
  if (refId2 == 45 && (refId1 == 0 || refId1 == 1)) refId1 = 1 - refId1;
  needsMirror = false;
}

std::vector<vpf_PoseFeature::Variant> vpf_PoseFeature::variants(
    float rollStartA, float rollExtentA, bool compactA) const {
  feature(0);  // Raises if there is none.
  std::vector<Variant> variants;
  // A step names the feature to use and the quarter turns it needs, so features for a quarter of
  // the circle can serve rolls beyond it.
  for (const vpf_RollStep& step :
       vpf_rollSteps(features.size(), rollStartA, rollExtentA)) {
    const vpf_PyramidSatFeature& seen = feature(step.index);
    // Keeps a pointer into the list of features. turn() and listGraphs() replace that list, so
    // variants have to be made anew after them.
    variants.push_back({&seen, seen.variant(step.roll, step.turns, compactA)});
  }
  return variants;
}

void vpf_PoseFeature::scan(const vpf_SatScanner& scannerA,
                           const std::vector<Variant>& variantsA,
                           float overlapThrA, float minContrastA,
                           vde_DetInfoArr& infoArrA,
                           vde_DetInfo& strongestA) const {
  // The variants share both results, so strongestA ends up as the strongest over the rolls
  // scanned, and what it held before the call counts too.
  for (const Variant& variant : variantsA) {
    variant.feature->scan(scannerA, variant.variant, minContrastA, infoArrA,
                          strongestA);
  }
  // Waits for the last variant, since neighboring rolls may find the same face. Rolls are refined
  // after that, for what merging leaves.
  infoArrA.mergeOverlapsSamePose(overlapThrA, scannerA.patchWidth,
                                 scannerA.patchHeight);
  vpf_refineRolls(scannerA, rollEstimatorRef, features.size(), infoArrA);
}

void vpf_PoseFeature::listGraphs(ebs_ObjectList& graphsA) {
  constexpr char kFunction[] =
      "void vpf_PoseFeature::setGraphId( ebs_ObjectList &graphListA ) const";
  feature(0, kFunction);  // Raises if there is none.
  ebs_ObjectList listed;
  for (int32 i = 0; i < features.size(); ++i) {
    vpf_PyramidSatFeature copy = feature(i, kFunction);
    // Taken before its own graphs are appended, so firstGraph + k is the place of graph k. If the
    // list holds 5 graphs and the first feature brings 3, it starts at 5 and the next one at 8.
    copy.firstGraph = graphsA.size();
    for (int32 k = 0; k < copy.graphs.size(); ++k) {
      graphsA.append(copy.graphs.elementAs<egp_SpatialGraph>(k));
    }
    listed.append(copy);
  }
  // The copies carry the new numbers, so they have to replace the old features. Variants made
  // earlier still point to those.
  features = listed;
}

FACE_NAMESPACE_END
