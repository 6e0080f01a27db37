#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanDetector.h"

#include <algorithm>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/EigenShapeMap.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "float vbf_LocalScanDetector::process( const eim_ByteImage& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const";

void require(bool isFineA, const char* whatA) {
  if (!isFineA) throw ert_Error("%s:\n%s", kProcess, whatA);
}

vpf_EigenShapeMap shapeMapOf(const ebs_ObjectSet& setA, int32 countA) {
  vpf_EigenShapeMap map;
  map.refGraph = ebs_convert<egp_SpatialGraph>(setA.object(2));
  map.mean = ebs_convert<ets_FloatVec>(setA.object(516));
  const auto& variations = ebs_convert<ets_FloatVecArr>(setA.object(515));
  for (int32 i = 0; i < std::min(countA, variations.size()); ++i) {
    map.variations.append(variations[i]);
  }
  return map;
}

}  // namespace

template <typename Self, typename Visitor>
void vbf_LocalScanDetector::forFirstFields(Self& selfA, const Visitor& visitA) {
  visitA("patch width =       ", selfA.patchWidth);
  visitA("patch height =      ", selfA.patchHeight);
  visitA("scan width =        ", selfA.scanWidth);
  visitA("scan height =       ", selfA.scanHeight);
  visitA("ref graph =         ", selfA.refGraph);
}

template <typename Self, typename Visitor>
void vbf_LocalScanDetector::forLastFields(Self& selfA, const Visitor& visitA) {
  visitA("feature arr =       ", selfA.featureArr);
  visitA("bit param =         ", selfA.bitParam);
  visitA("pca map =           ", selfA.shapes);
  visitA("dim pca sub space = ", selfA.variationCount);
}

esm_OutStream& vbf_LocalScanDetector::write(esm_OutStream& outA) const {
  vbf_LocalDetector::write(outA);
  ebs_writeVersion(outA, staticClassId(), kRecord);
  const ebs_FieldWriter writer{outA};
  forFirstFields(*this, writer);
  if (!outA.isText()) outA << scanNodes;
  forLastFields(*this, writer);
  if (!outA.isText()) {
    tags.writeBlock(outA);
    return names.writeBlock(outA);
  }
  outA << "nodes = " << scanNodes.size() << "\n";
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    outA << names[i] << " " << tags[i] << " " << scanNodes[i] << "\n";
  }
  return outA;
}

esm_InStream& vbf_LocalScanDetector::read(esm_InStream& inA) {
  vbf_LocalDetector::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFirstFields(*this, reader);
  if (!inA.isText()) inA >> scanNodes;
  forLastFields(*this, reader);
  if (inA.isText()) {
    readNodes(inA);
  } else {
    tags.readBlock(inA);
    names.readBlock(inA);
  }
  const int32 size = scanNodes.size();
  if (names.size() != size || tags.size() != size) {
    scanNodes.clear();
    names.clear();
    tags.clear();
    inA.raiseParseError("%i nodes, but not as many names", size);
  }
  return inA;
}

void vbf_LocalScanDetector::readNodes(esm_InStream& inA) {
  inA.expect("nodes =");
  const int32 count = inA.readCount(4);
  scanNodes.clear();
  names.clear();
  tags.clear();
  for (int32 i = 0; i < count; ++i) {
    ets_Float2DVec position;
    inA >> names.append() >> tags.append() >> position;
    scanNodes.add(position);
  }
}

std::vector<const vbf_Feature*> vbf_LocalScanDetector::features() const {
  const auto& arr = featureArr.object<ebs_ObjectArr>();
  require(scanNodes.size() > 0, "there are no nodes");
  require(arr.size() >= scanNodes.size(), "features are missing");
  std::vector<const vbf_Feature*> features;
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    features.push_back(&arr[i].object<vbf_Feature>());
    require(features.back()->patchWidth() <= patchWidth,
            "a feature needs a larger patch");
  }
  return features;
}

float vbf_LocalScanDetector::process(const eim_ByteImage& imageA,
                                     const egp_SpatialGraph& inGraphA,
                                     egp_SpatialGraph& outGraphA) const {
  constexpr int32 kMaxSize = 1 << 15;
  require(scanWidth >= 0 && scanWidth <= kMaxSize && scanHeight >= 0 &&
              scanHeight <= kMaxSize && patchWidth <= kMaxSize &&
              patchHeight <= kMaxSize,
          "no image has so many pixels to scan");
  const std::vector<const vbf_Feature*> features = this->features();
  const auto& param = bitParam.object<vbf_BitParam>();
  scannerE.patchWidth = patchWidth;
  scannerE.patchHeight = patchHeight;
  egp_SpatialGraph placed;
  const std::vector<vbs_Landmark> landmarks = place(
      imageA, inGraphA, patchWidth + scanWidth, patchHeight + scanHeight,
      [&](const eim_ByteImage& faceA, std::vector<vbs_Landmark>& landmarksA) {
        scannerE.assign(faceA, param);
        require(scannerE.positions() > 0, "the face is too small");
        for (size_t i = 0; i < landmarksA.size(); ++i) {
          look(*features[i], landmarksA[i]);
        }
      },
      placed);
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

void vbf_LocalScanDetector::look(const vbf_Feature& featureA,
                                 vbs_Landmark& landmarkA) const {
  const ets_Float2DVec reach((patchWidth + scanWidth) * 0.5f,
                             (patchHeight + scanHeight) * 0.5f);
  const ets_Float2DVec first = landmarkA.start - reach;
  const ets_Float2DVec last = landmarkA.start + reach;
  scannerE.region({ebs_roundToInt32(first.x), ebs_roundToInt32(first.y),
                   ebs_roundToInt32(last.x), ebs_roundToInt32(last.y)});
  // The first place counts in any case.
  scannerE.keepInside();
  float best = std::numeric_limits<float>::lowest();
  int32 bestIndex = scannerE.index();
  do {
    const float activity = featureA.activity(scannerE.columnWords());
    if (!(activity > best)) continue;
    best = activity;
    bestIndex = scannerE.index();
  } while (scannerE.next());
  landmarkA.found =
      scannerE.position(bestIndex) +
      ets_Float2DVec(ets_Int2DVec(patchWidth / 2, patchHeight / 2));
  landmarkA.confidence = best;
  landmarkA.isDetected = best >= 0;
}

FACE_NAMESPACE_END
