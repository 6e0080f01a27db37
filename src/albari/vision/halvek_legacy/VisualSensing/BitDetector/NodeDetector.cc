#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/NodeDetector.h"

#include <algorithm>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/EigenShapeMap.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "float vbf_LocalDetector::process( const eim_ByteImage& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const";

void require(bool isFineA, const char* whatA) {
  if (!isFineA) throw ert_Error("%s:\n%s", kProcess, whatA);
}

vop_EigenShapeMap shapeMapOf(const ebs_ObjectSet& setA, int32 countA) {
  vop_EigenShapeMap map;
  map.refGraph = ebs_convert<egp_SpatialGraph>(setA.object(2));
  map.mean = ebs_convert<ets_FloatVec>(setA.object(516));
  const auto& variations = ebs_convert<ets_FloatVecArr>(setA.object(515));
  for (int32 i = 0; i < std::min(countA, variations.size()); ++i) {
    map.variations.append(variations[i]);
  }
  return map;
}

}  // namespace

void vbf_NodeDetector::writeNodes(esm_OutStream& outA) const {
  if (!outA.isText()) {
    tags.writeBlock(outA);
    names.writeBlock(outA);
    return;
  }
  outA << "nodes = " << scanNodes.size() << "\n";
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    outA << names[i] << " " << tags[i] << " " << scanNodes[i] << "\n";
  }
}

void vbf_NodeDetector::readNodes(esm_InStream& inA) {
  if (inA.isText()) {
    const bool hasEnd = inA.accept("scan nodes:");
    if (!hasEnd) inA.expect("nodes =");
    const int32 count = hasEnd ? 0 : inA.readCount(4);
    scanNodes.clear();
    names.clear();
    tags.clear();
    while (hasEnd ? !inA.accept("end_of_nodes") : scanNodes.size() < count) {
      ets_Float2DVec position;
      inA >> names.append() >> tags.append() >> position;
      scanNodes.add(position);
    }
  } else {
    tags.readBlock(inA);
    names.readBlock(inA);
  }
  const int32 size = scanNodes.size();
  if (names.size() == size && tags.size() == size) return;
  scanNodes.clear();
  names.clear();
  tags.clear();
  inA.raiseParseError("%i nodes, but not as many names", size);
}

vbf_NodeDetector::Features vbf_NodeDetector::features(
    const ebs_ObjectArr& arrA) const {
  require(scanNodes.size() > 0, "there are no nodes");
  require(arrA.size() >= scanNodes.size(), "features are missing");
  Features features;
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    features.push_back(&arrA[i].object<vbf_Feature>());
    require(features.back()->patchWidth() <= patchWidth,
            "a feature needs a larger patch");
  }
  return features;
}

float vbf_NodeDetector::placeNodes(const eim_ByteImage& imageA,
                                   const egp_SpatialGraph& inGraphA,
                                   int32 scaleExpA, const Look& lookA,
                                   egp_SpatialGraph& outGraphA) const {
  constexpr int32 kMaxSize = 1 << 15;
  constexpr int32 kMaxExp = 5;
  require(scanWidth >= 0 && scanWidth <= kMaxSize && scanHeight >= 0 &&
              scanHeight <= kMaxSize && patchWidth > 0 &&
              patchWidth <= kMaxSize && patchHeight > 0 &&
              patchHeight <= kMaxSize,
          "no image has so many pixels to scan");
  require(scaleExpA >= 0 && scaleExpA <= kMaxExp,
          "scale exp must be from 0 to 5");
  scannerE.patchWidth = patchWidth;
  scannerE.patchHeight = patchHeight;
  scannerE.scaleExp = scaleExpA;
  egp_SpatialGraph placed;
  const std::vector<vbs_Landmark> landmarks =
      place(imageA, inGraphA, (patchWidth << scaleExpA) + scanWidth,
            (patchHeight << scaleExpA) + scanHeight, lookA, placed);
  if (shapes.ptr) {
    shapeMapOf(shapes.object<ebs_ObjectSet>(), variationCount)
        .map(placed, outGraphA);
  } else {
    outGraphA = placed;
  }

  activitiesE.clear();
  double sum = 0;
  int32 detected = 0;
  for (const vbs_Landmark& landmark : landmarks) {
    activitiesE.append(landmark.confidence);
    if (!landmark.isDetected) continue;
    sum += landmark.confidence;
    ++detected;
  }
  const double mean = detected > 0 ? sum / detected : 1;
  return static_cast<float>((detected - (1 - mean)) /
                            static_cast<double>(landmarks.size()));
}

bool vbf_NodeDetector::goNear(const vbs_Landmark& landmarkA) const {
  const int32 exp = scannerE.scaleExp;
  scannerE.region(landmarkA.around((patchWidth << exp) + scanWidth,
                                   (patchHeight << exp) + scanHeight));
  return scannerE.keepInside();
}

ets_Float2DVec vbf_NodeDetector::centerOf(int32 indexA) const {
  const auto scale = static_cast<float>(1 << scannerE.scaleExp);
  return scannerE.position(indexA) +
         ets_Float2DVec(ets_Int2DVec(patchWidth, patchHeight)) * (scale / 2);
}

void vbf_NodeDetector::look(const vbf_Feature& featureA,
                            vbs_Landmark& landmarkA) const {
  if (!goNear(landmarkA)) return;
  do {
    const float activity = featureA.activity(scannerE.columnWords());
    if (!(activity > landmarkA.confidence)) continue;
    landmarkA.confidence = activity;
    landmarkA.found = centerOf(scannerE.index());
  } while (scannerE.next());
  landmarkA.isDetected = landmarkA.confidence >= 0;
}

FACE_NAMESPACE_END
