#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/LocalDetector.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/EigenShapeMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatScanner.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "float vpf_LocalDetector::process( const eim_ByteImage& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const";

void select(ebs_StringList& listA, const ebs_IntArr& positionsA) {
  ebs_StringList selected;
  for (const int32 position : positionsA) selected.append(listA[position]);
  listA = selected;
}

}  // namespace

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

template <typename Self, typename Visitor>
void vpf_LocalDetector::forLastFields(Self& selfA, const Visitor& visitA) {
  visitA("weighted position =          ", selfA.weightedPosition);
  visitA("reset undetected positions = ", selfA.resetUndetectedPositions);
  visitA("keep input nodes =           ", selfA.keepInputNodes);
  visitA("compact features =           ", selfA.compactFeatures, 101);
  visitA("min contrast =               ", selfA.minContrast, 101);
  visitA("ref pose =                   ", selfA.refPose, 103);
}

ebs_Object& vpf_LocalDetector::operator=(const ebs_Object& objectA) {
  const auto* const detectors = ebs_cast<ebs_ObjectCollection>(objectA);
  if (detectors == nullptr) return ebs_TmplRecord::operator=(objectA);
  if (detectors->size() == 0) {
    throw ert_Error(
        "void vpf_LocalDetector::create( const ebs_ObjectCollection& "
        "detectorArrE ) const:\narray is empty");
  }
  *this = detectors->elementAs<vpf_LocalDetector>(0);
  for (int32 i = 1; i < detectors->size(); ++i) {
    merge(detectors->elementAs<vpf_LocalDetector>(i));
  }
  return *this;
}

esm_OutStream& vpf_LocalDetector::write(esm_OutStream& outA) const {
  vde_LocalDetector::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  const ebs_FieldWriter writer{outA};
  forFirstFields(*this, writer);
  if (!outA.isText()) outA << scanNodes;
  writer("feature arr =       ", featureArr);
  writer("outlier distance =  ", outlierDistance);
  writer("shape map =         ", shapeMap);
  if (outA.isText()) {
    outA << "nodes = " << scanNodes.size() << "\n";
    for (int32 i = 0; i < scanNodes.size(); ++i) {
      outA << names[i] << " " << tags[i] << " " << notes[i] << " "
           << scanNodes[i] << "\n";
    }
  } else {
    for (const ebs_StringList* const list : {&tags, &names, &notes}) {
      list->writeBlock(outA);
    }
  }
  forLastFields(*this, writer);
  return outA;
}

esm_InStream& vpf_LocalDetector::read(esm_InStream& inA) {
  vde_LocalDetector::read(inA);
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
  if (inA.isText()) {
    readNodes(inA);
  } else {
    for (ebs_StringList* const list : {&tags, &names, &notes}) {
      list->readBlock(inA);
    }
  }
  const int32 size = scanNodes.size();
  if (names.size() != size || tags.size() != size || notes.size() != size) {
    scanNodes.clear();
    for (ebs_StringList* const list : {&tags, &names, &notes}) list->clear();
    inA.raiseParseError("%i nodes, but not as many names", size);
  }
  forLastFields(*this, reader);
  dropUnnamed();
  return inA;
}

void vpf_LocalDetector::readNodes(esm_InStream& inA) {
  const bool hasEnd = inA.accept("scan nodes:");
  int32 count = 0;
  if (!hasEnd) {
    inA.expect("nodes =");
    count = inA.readCount(4);
  }
  scanNodes.clear();
  for (ebs_StringList* const list : {&tags, &names, &notes}) list->clear();
  while (hasEnd ? !inA.accept("end_of_nodes") : scanNodes.size() < count) {
    ets_Float2DVec position;
    inA >> names.append() >> tags.append() >> notes.append() >> position;
    scanNodes.add(position);
  }
}

// Up to 1.01 its parts stand in a set.
void vpf_LocalDetector::readShapeMap(esm_InStream& inA, int32 versionA) {
  const ebs_FieldReader reader{inA, versionA};
  if (versionA > 101) return reader("shape map =", shapeMap);
  vpf_EigenShapeMap map;
  ebs_ObjectRef parts;
  reader("pca map =", parts);
  reader("dim pca sub space =", map.variationCount);
  shapeMap = ebs_ObjectRef();
  if (!parts.ptr) return;
  const auto& set = parts.object<ebs_ObjectSet>();
  map.refGraph = ebs_convert<egp_SpatialGraph>(set.object(2));
  map.mean = ebs_convert<ets_FloatVec>(set.object(516));
  map.variations = ebs_convert<ets_FloatMat>(set.object(515));
  shapeMap.set(map);
}

void vpf_LocalDetector::readList(esm_InStream& inA) {
  ebs_ObjectList detectors;
  inA >> detectors;
  copy(detectors);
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
  ebs_IntArr named;
  ege_Cluster2D nodes;
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    if (names[i] == "-") continue;
    named.append(i);
    nodes.add(scanNodes[i]);
  }
  if (nodes.size() == scanNodes.size()) return;
  if (featureArr.ptr) {
    const Features all = features();
    ebs_ObjectArr kept;
    for (const int32 i : named) kept.append().set(*all[i]);
    featureArr.set(kept);
  }
  scanNodes = nodes;
  for (ebs_StringList* const list : {&tags, &names, &notes}) {
    select(*list, named);
  }
}

void vpf_LocalDetector::merge(const vpf_LocalDetector& detectorA) {
  const auto require = [](bool isSameA, const char* nameA) {
    if (isSameA) return;
    throw ert_Error(
        "void vpf_LocalDetector::merge( const vde_LocalDetector& detectorA "
        "):\n%s differs",
        nameA);
  };
  require(patchWidth == detectorA.patchWidth, "patchWidthE");
  require(patchHeight == detectorA.patchHeight, "patchHeightE");
  require(scanWidth == detectorA.scanWidth, "scanWidthE");
  require(scanHeight == detectorA.scanHeight, "scanHeightE");
  require(interpolatedWarping == detectorA.interpolatedWarping,
          "interpolatedWarpingE");
  require(warpScaleThreshold == detectorA.warpScaleThreshold,
          "warpScaleThresholdE");
  ebs_ObjectArr merged;
  for (const auto& feature : features()) merged.append().set(*feature);
  for (const auto& feature : detectorA.features()) {
    merged.append().set(*feature);
  }
  for (int32 i = 0; i < detectorA.scanNodes.size(); ++i) {
    scanNodes.add(detectorA.scanNodes[i]);
  }
  names.append(detectorA.names);
  tags.append(detectorA.tags);
  notes.append(detectorA.notes);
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
  const auto require = [](bool isFineA, const char* whatA) {
    if (!isFineA) throw ert_Error("%s:\n%s", kProcess, whatA);
  };
  constexpr int32 kMaxSize = 1 << 15;
  require(patchWidth > 0 && patchWidth <= kMaxSize && patchHeight > 0 &&
              patchHeight <= kMaxSize,
          "patch size is empty");
  require(scanWidth >= 0 && scanWidth <= kMaxSize && scanHeight >= 0 &&
              scanHeight <= kMaxSize,
          "no image has so many pixels to scan");
  require(!compactFeatures || minContrast >= 1,
          "Use of compact features but minContrastE < 1.0When using compact "
          "features keep the contrast limit at or above 1.0 to avoid overflow");
  Features features = this->features();
  require(!features.empty(), "there are no nodes");
  for (auto& feature : features) {
    if (compactFeatures) feature = vpf_compacted(feature);
    require(feature->patchWidth() <= patchWidth &&
                feature->patchHeight() <= patchHeight,
            "a feature needs a larger patch");
  }

  const std::vector<vbs_Landmark> landmarks = place(
      imageA, inGraphA, patchWidth + scanWidth, patchHeight + scanHeight,
      [&](const eim_ByteImage& faceA, std::vector<vbs_Landmark>& landmarksA) {
        vpf_LocalScanner scanner;
        scanner.patchWidth = patchWidth;
        scanner.patchHeight = patchHeight;
        scanner.assign(faceA);
        for (size_t i = 0; i < landmarksA.size(); ++i) {
          look(*features[i], scanner, landmarksA[i]);
        }
      },
      outGraphA);
  outGraphA.principalMat = vde_poseMat(refPose, vde_EULER_ZYX);
  activitiesA.clear();
  double sum = 0;
  int32 detected = 0;
  for (const vbs_Landmark& landmark : landmarks) {
    activitiesA.append(landmark.confidence);
    if (!landmark.isDetected) continue;
    sum += landmark.confidence;
    ++detected;
  }
  const double mean = detected > 0 ? sum / detected : 1;
  return static_cast<float>((detected - (1 - mean)) /
                            static_cast<double>(landmarks.size()));
}

void vpf_LocalDetector::look(const vpf_Feature& featureA,
                             vpf_LocalScanner& scannerA,
                             vbs_Landmark& landmarkA) const {
  scannerA.region(
      landmarkA.around(patchWidth + scanWidth, patchHeight + scanHeight));
  float total = 0;
  float best = std::numeric_limits<float>::lowest();
  ets_Float2DVec sum, bestPlace;
  do {
    const float activity =
        std::tanh(0.5f * 0.01f * scannerA.activity(featureA, minContrast));
    const ets_Float2DVec place(scannerA.position());
    if (activity > 0) {
      total += activity;
      sum += place * activity;
    }
    if (activity > best) {
      best = activity;
      bestPlace = place;
    }
  } while (scannerA.next());
  const bool isMean = weightedPosition && total > 0;
  landmarkA.found = (isMean ? sum * (1 / total) : bestPlace) +
                    ets_Float2DVec(patchWidth * 0.5f, patchHeight * 0.5f);
  landmarkA.confidence = total > 0 ? total : best;
  landmarkA.isDetected = landmarkA.confidence >= 0;
}

FACE_NAMESPACE_END
