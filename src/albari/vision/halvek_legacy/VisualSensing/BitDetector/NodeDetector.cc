/*
 * Holds what detectors with one feature for each node share. features() checks and collects the
 * features; placeNodes() checks sizes, sets up the scanner, runs the search that the caller passes
 * as lookA and, if there are shapes, maps the result through them. goNear(), centerOf() and look()
 * are steps for such a search and need a scanner that already has an image. The scanner is a
 * member that const methods change, so one detector serves one call at a time.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/NodeDetector.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/EigenShapeMap.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr ert_Require require{
    "float vbf_LocalDetector::process( const eim_ByteImage& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const"};

bool isPlain(const eim_ByteImage& imageA) {
  // An empty image counts as plain, and begin() is not dereferenced then.
  return std::all_of(imageA.begin(), imageA.end(),
                     [&](uint8 greyA) { return greyA == *imageA.begin(); });
}

}  // namespace

vbf_NodeDetector::Features vbf_NodeDetector::features(
    const ebs_ObjectArr& arrA) const {
  require(scanNodes.size() > 0, "there are no nodes");
  require(arrA.size() >= scanNodes.size(), "features are missing");
  Features features;
  for (int32 i = 0; i < scanNodes.size(); ++i) {
    // Points to an object held by arrA, which must outlive the result.
    features.push_back(&arrA[i].object<vbf_Feature>());
    require(features.back()->usedWidth() <= patchWidth,
            "a feature needs a larger patch");
  }
  return features;
}

float vbf_NodeDetector::placeNodes(const eim_ByteImage& imageA,
                                   const egp_SpatialGraph& inGraphA,
                                   int32 scaleExpA, const Look& lookA,
                                   egp_SpatialGraph& outGraphA) const {
  constexpr int32 kMaxExp = 5;
  // Checked before the shifts and sums below, which could overflow with wild values.
  require(scanWidth >= 0 && scanWidth <= eim_MAX_SIDE && scanHeight >= 0 &&
              scanHeight <= eim_MAX_SIDE && patchWidth > 0 &&
              patchWidth <= eim_MAX_SIDE && patchHeight > 0 &&
              patchHeight <= eim_MAX_SIDE,
          "no image has so many pixels to scan");
  require(scaleExpA >= 0 && scaleExpA <= kMaxExp,
          "scale exp must be from 0 to 5");
  scannerE.patchWidth = patchWidth;
  scannerE.patchHeight = patchHeight;
  scannerE.scaleExp = scaleExpA;
  const auto search = [&](const eim_ByteImage& faceA,
                          std::vector<vbs_Landmark>& landmarksA) {
    for (vbs_Landmark& landmark : landmarksA) {
      // What a landmark keeps if the search is skipped.
      landmark.found = landmark.start;
      landmark.confidence = -1;
    }
    // In the dark, the first window would be as good as any.
    if (!isPlain(faceA)) lookA(faceA, landmarksA);
  };
  // The output may be the same object as the input, so the result is gathered apart.
  egp_SpatialGraph placed;
  const std::vector<vbs_Landmark> landmarks =
      place(imageA, inGraphA, (patchWidth << scaleExpA) + scanWidth,
            (patchHeight << scaleExpA) + scanHeight, search, placed,
            require.signature);
  if (shapes.ptr) {
    vop_EigenShapeMap map;
    map.assign(shapes.object<ebs_ObjectSet>());
    map.variationCount = variationCount;
    if (variationCount < 1) map.variations.clear();
    map.map(placed, outGraphA);
  } else {
    outGraphA = placed;
  }
  return confidence(landmarks, activitiesE);
}

bool vbf_NodeDetector::goNear(const vbs_Landmark& landmarkA) const {
  const int32 exp = scannerE.scaleExp;
  // A patch of 8 halved once covers 16 pixels, so with a scan of 8 the region is 24 wide.
  scannerE.region(landmarkA.around((patchWidth << exp) + scanWidth,
                                   (patchHeight << exp) + scanHeight));
  return scannerE.keepInside();
}

ets_Float2DVec vbf_NodeDetector::centerOf(int32 indexA) const {
  const auto scale = static_cast<float>(1 << scannerE.scaleExp);
  // In floats, so that a patch of 9 has its centre 4.5 from the corner.
  return scannerE.position(indexA) +
         ets_Float2DVec(ets_Int2DVec(patchWidth, patchHeight)) * (scale / 2);
}

void vbf_NodeDetector::look(const vbf_Feature& featureA,
                            vbs_Landmark& landmarkA) const {
  if (!goNear(landmarkA)) return;
  do {
    const float activity = featureA.activity(scannerE.columnWords());
    // The first of equal windows wins and NaN never does; continue still goes on to next().
    if (!(activity > landmarkA.confidence)) continue;
    landmarkA.confidence = activity;
    landmarkA.found = centerOf(scannerE.index());
  } while (scannerE.next());
  landmarkA.isDetected = landmarkA.confidence >= 0;
}

FACE_NAMESPACE_END
