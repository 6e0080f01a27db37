/*
 * Places the landmarks of a face by sliding a small window around the expected position of each
 * and asking that landmark's own feature how much it sees. process() checks the settings, fetches
 * the features and hands place() a callback, in which look() scans one landmark after the other.
 * Features, scan nodes and the columns of names belong together by index, so reading, merging and
 * dropping have to change them alike. The rest stores detectors and turns a collection of them
 * into one.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/LocalDetector.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/EigenShapeMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatScanner.h"

FACE_NAMESPACE_BEGIN

namespace {

// Errors of process() start with this signature, and place() gets it for the same use.
constexpr char kProcess[] =
    "float vpf_LocalDetector::process( const eim_ByteImage& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const";

// Of each landmark its name, and two more words, which are only stored.
constexpr vbs_LandmarkTable::Columns kColumns = {
    {&vbs_LandmarkTable::names, &vbs_LandmarkTable::tags,
     &vbs_LandmarkTable::notes},
    {&vbs_LandmarkTable::tags, &vbs_LandmarkTable::names,
     &vbs_LandmarkTable::notes}};

}  // namespace

// write() and read() both go through this list, so the order here is the stored order, and a field
// that is moved or inserted changes the format.
template <typename Self, typename Visitor>
void vpf_LocalDetector::forFirstFields(Self& selfA, const Visitor& visitA) {
  visitA("patch width =          ", selfA.patchWidth);
  visitA("patch height =         ", selfA.patchHeight);
  visitA("scan width =           ", selfA.scanWidth);
  visitA("scan height =          ", selfA.scanHeight);
  visitA("interpolated warping = ", selfA.interpolatedWarping);
  visitA("warp scale threshold = ", selfA.warpScaleThreshold);
  visitA("ref graph =         ", selfA.refGraph);
}

// As above, for the fields behind the nodes. read() gives its reader the stored version, and the
// last argument, such as 101 for 1.01, ties a field to one.
template <typename Self, typename Visitor>
void vpf_LocalDetector::forLastFields(Self& selfA, const Visitor& visitA) {
  visitA("weighted position =          ", selfA.weightedPosition);
  visitA("reset undetected positions = ", selfA.resetUndetectedPositions);
  visitA("keep input nodes =           ", selfA.keepInputNodes);
  visitA("compact features =           ", selfA.compactFeatures, 101);
  visitA("min contrast =               ", selfA.minContrast, 101);
  visitA("ref pose =                   ", selfA.refPose, 103);
}

// A collection becomes one detector: the first entry is taken as it is, with its settings, and the
// others are merged into it. Anything else is copied as a record.
ebs_Object& vpf_LocalDetector::operator=(const ebs_Object& objectA) {
  const auto* const detectors = ebs_cast<ebs_ObjectCollection>(objectA);
  if (detectors == nullptr) return ebs_TmplRecord::operator=(objectA);
  constexpr ert_Require require{
      "void vpf_LocalDetector::create( const ebs_ObjectCollection& "
      "detectorArrE ) const"};
  // The first entry supplies the settings that merge() compares the others with, so there has to
  // be one.
  require(detectors->size() > 0, "array is empty");
  *this = detectors->elementAs<vpf_LocalDetector>(0);
  for (int32 i = 1; i < detectors->size(); ++i) {
    const auto* const detector =
        ebs_cast<vpf_LocalDetector>(detectors->element(i));
    // Null stands for an empty entry as well as for an object of another class, and the message
    // tells them apart.
    if (detector == nullptr) {
      throw ert_Error("%s:\ninvalid detector in array (%s)", require.signature,
                      detectors->element(i)
                          ? detectors->element(i)->classId().name
                          : "none");
    }
    merge(*detector);
  }
  return *this;
}

// Has to keep step with read(), field by field. In particular, both handle scanNodes at this place
// for binary data only.
esm_OutStream& vpf_LocalDetector::write(esm_OutStream& outA) const {
  vde_LocalDetector::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  const ebs_FieldWriter writer{outA};
  forFirstFields(*this, writer);
  if (!outA.isText()) outA << scanNodes;
  writer("feature arr =       ", featureArr);
  writer("outlier distance =  ", outlierDistance);
  writer("shape map =         ", shapeMap);
  writeNodes(outA, kColumns);
  forLastFields(*this, writer);
  return outA;
}

esm_InStream& vpf_LocalDetector::read(esm_InStream& inA) {
  vde_LocalDetector::read(inA);
  // Text may hold a whole list of detectors instead of one record. This has to be known before the
  // version is read, as a list has none here.
  if (inA.isText() && inA.lookAhead("ebs_ObjectList")) {
    readList(inA);
    return inA;
  }
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  forFirstFields(*this, reader);
  if (!inA.isText()) inA >> scanNodes;
  reader("feature arr =", featureArr);
  reader("outlier distance =", outlierDistance);
  readShapeMap(inA, version);
  readNodes(inA, kColumns);
  forLastFields(*this, reader);
  // Comes last because it needs the names, the scan nodes and the features, all of which have been
  // read by now.
  dropUnnamed();
  return inA;
}

// Up to 1.01 its parts stand in a set.
void vpf_LocalDetector::readShapeMap(esm_InStream& inA, int32 versionA) {
  const ebs_FieldReader reader{inA, versionA};
  if (versionA > 101) return reader("shape map =", shapeMap);
  vpf_EigenShapeMap map;
  ebs_ObjectRef parts;
  reader("pca map =", parts);
  reader("dim pca sub space =", map.variationCount);
  // Clears a map from before, so that a detector stored without parts ends up without a map.
  shapeMap = ebs_ObjectRef();
  if (!parts.ptr) return;
  map.assign(parts.object<ebs_ObjectSet>());
  shapeMap.set(map);
}

void vpf_LocalDetector::readList(esm_InStream& inA) {
  ebs_ObjectList detectors;
  inA >> detectors;
  copy(detectors);
  // These settings stand behind the list and hold for all its detectors. Being read after copy(),
  // they replace what came from the single ones.
  const ebs_FieldReader reader{inA};
  reader("weighted position =", weightedPosition);
  reader("reset undetected positions =", resetUndetectedPositions);
  reader("keep input nodes =", keepInputNodes);
  reader("compact features =", compactFeatures);
  reader("min contrast =", minContrast);
  reader("shape map =", shapeMap);
  reader("ref pose =", refPose);
}

void vpf_LocalDetector::dropUnnamed() {
  if (names.find("-") == names.size()) return;
  // Has to come before dropUnnamedNodes(): features() takes one feature for each scan node, and
  // with fewer nodes it would return the first ones instead of those that belong to the nodes
  // kept.
  const Features all = featureArr.ptr ? features() : Features();
  ebs_ObjectArr kept;
  // The indices are those from before the dropping. Of the names "dot", "-", "dot", the features 0
  // and 2 stay.
  for (const int32 i : dropUnnamedNodes()) {
    if (!all.empty()) kept.append().set(*all[i]);
  }
  if (featureArr.ptr) featureArr.set(kept);
}

// One set of sizes and warping settings serves all landmarks, so these have to be equal. Settings
// that are not compared here, such as minContrast or weightedPosition, stay those of this
// detector.
void vpf_LocalDetector::merge(const vpf_LocalDetector& detectorA) {
  constexpr ert_Require require{
      "void vpf_LocalDetector::merge( const vde_LocalDetector& detectorA )"};
  require(patchWidth == detectorA.patchWidth, "patchWidthE differs");
  require(patchHeight == detectorA.patchHeight, "patchHeightE differs");
  require(scanWidth == detectorA.scanWidth, "scanWidthE differs");
  require(scanHeight == detectorA.scanHeight, "scanHeightE differs");
  require(interpolatedWarping == detectorA.interpolatedWarping,
          "interpolatedWarpingE differs");
  require(warpScaleThreshold == detectorA.warpScaleThreshold,
          "warpScaleThresholdE differs");
  ebs_ObjectArr merged;
  for (const auto& feature : features()) merged.append().set(*feature);
  for (const auto& feature : detectorA.features()) {
    merged.append().set(*feature);
  }
  // Follows the calls of features(), which would otherwise miss features for the nodes just added
  // and raise. The other one's nodes go behind the present ones, as its features do.
  appendNodes(detectorA);
  featureArr.set(merged);
}

vpf_LocalDetector::Features vpf_LocalDetector::features() const {
  const auto* const collection = ebs_cast<ebs_ObjectCollection>(featureArr.ptr);
  if (collection == nullptr) {
    throw ert_Error(
        "void vpf_LocalDetector::init() const:\nfeatureArrE contains wrong "
        "object (%s)",
        featureArr.ptr ? featureArr.ptr->classId().name : "none");
  }
  // More features than nodes are accepted and the surplus is ignored, but each node needs one: 2
  // features for 3 nodes raise.
  if (collection->size() < scanNodes.size()) {
    throw ert_Error(
        "void vpf_LocalDetector::init() const:\n%i features for %i nodes",
        collection->size(), scanNodes.size());
  }
  Features features;
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    features.push_back(vpf_featureOf(collection->element(i)));
  }
  return features;
}

float vpf_LocalDetector::process(const eim_ByteImage& imageA,
                                 const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  ebs_FloatArr activities;
  return process(imageA, inGraphA, outGraphA, activities);
}

float vpf_LocalDetector::process(const eim_ByteImage& imageA,
                                 const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA,
                                 ebs_FloatArr& activitiesA) const {
  constexpr ert_Require require{kProcess};
  require(patchWidth > 0 && patchWidth <= eim_MAX_SIDE && patchHeight > 0 &&
              patchHeight <= eim_MAX_SIDE,
          "patch size is empty");
  // A scan size of 0 is allowed and leaves the window at the expected position.
  require(scanWidth >= 0 && scanWidth <= eim_MAX_SIDE && scanHeight >= 0 &&
              scanHeight <= eim_MAX_SIDE,
          "no image has so many pixels to scan");
  vpf_requireContrast(compactFeatures, minContrast,
                      "void vpf_LocalDetector::init() const");
  Features features = this->features();
  require(!features.empty(), "there are no nodes");
  for (auto& feature : features) {
    // Replaces the pointer in the local list, so featureArr keeps the feature as it was stored.
    // The size check below then applies to the one that is really used.
    if (compactFeatures) feature = vpf_compacted(feature);
    require(feature->patchWidth() <= patchWidth &&
                feature->patchHeight() <= patchHeight,
            "a feature needs a larger patch");
  }

  const std::vector<vbs_Landmark> landmarks = place(
      imageA, inGraphA, patchWidth + scanWidth, patchHeight + scanHeight,
      [&](const eim_ByteImage& faceA, std::vector<vbs_Landmark>& landmarksA) {
        vpf_LocalScanner scanner;
        // The sizes have to be set before assign(), which raises if the image has no room for such
        // a window.
        scanner.patchWidth = patchWidth;
        scanner.patchHeight = patchHeight;
        scanner.assign(faceA);
        // One scanner serves all landmarks, as they share the image and the patch size. look()
        // moves it to a new region each time.
        for (size_t i = 0; i < landmarksA.size(); ++i) {
          look(*features[i], scanner, landmarksA[i]);
        }
      },
      outGraphA, kProcess);
  outGraphA.principalMat = poseOf(outGraphA, refPose);
  return confidence(landmarks, activitiesA);
}

// Visits each window of the landmark's region and sets the landmark's position, confidence and
// whether it was detected.
void vpf_LocalDetector::look(const vpf_Feature& featureA,
                             vpf_LocalScanner& scannerA,
                             vbs_Landmark& landmarkA) const {
  scannerA.region(
      landmarkA.around(patchWidth + scanWidth, patchHeight + scanHeight));
  float total = 0;
  float best = std::numeric_limits<float>::lowest();
  float worst = std::numeric_limits<float>::max();
  ets_Float2DVec sum, bestPlace;
  do {
    // Maps the activity to between -1 and 1: 300 gives tanh(1.5) = 0.905, and -1 gives -0.005.
    const float activity = static_cast<float>(
        std::tanh(0.5 * 0.01 * scannerA.activity(featureA, minContrast)));
    const ets_Float2DVec place(scannerA.position());
    // Windows that see nothing have no weight in the mean. Activities of 0.9 at x = 10 and 0.3 at
    // x = 14 give (9 + 4.2) / 1.2 = 11.
    if (activity > 0) {
      total += activity;
      sum += place * activity;
    }
    // Of equally good windows, the first one visited is kept.
    if (activity > best) {
      best = activity;
      bestPlace = place;
    }
    worst = std::min(worst, activity);
  } while (scannerA.next());
  const bool isMean = weightedPosition && total > 0;
  landmarkA.found = landmarkA.start;
  // Otherwise all windows look alike, as in the dark.
  if (total > 0 || best > worst) {
    // Positions are upper left corners, and half a patch leads to the centre: a window of 8 x 8 at
    // (16, 16) puts the landmark at (20, 20).
    landmarkA.found = (isMean ? sum * (1 / total) : bestPlace) +
                      ets_Float2DVec(patchWidth * 0.5f, patchHeight * 0.5f);
  }
  // The total grows with the number of windows that see the landmark and may exceed 1. If none
  // does, the best activity, 0 or less, tells how far off it was.
  landmarkA.confidence = total > 0 ? total : best;
  landmarkA.isDetected = landmarkA.confidence >= 0;
}

FACE_NAMESPACE_END
