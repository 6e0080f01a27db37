#include "albari/vision/halvek_legacy/VisualSensing/Cascade/LandmarkSearch.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"

FACE_NAMESPACE_BEGIN

ets_IntRect vbs_Landmark::around(int32 widthA, int32 heightA) const {
  const ets_Float2DVec reach(widthA * 0.5f, heightA * 0.5f);
  const ets_Float2DVec first = start - reach;
  const ets_Float2DVec last = start + reach;
  return {ebs_roundToInt32(first.x), ebs_roundToInt32(first.y),
          ebs_roundToInt32(last.x), ebs_roundToInt32(last.y)};
}

std::vector<vbs_Landmark> vbs_LandmarkSearch::place(
    const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA, int32 widthA,
    int32 heightA, const Look& lookA, egp_SpatialGraph& outGraphA,
    const char* signatureA) const {
  const auto& reference = refGraph.object<egp_SpatialGraph>();

  // The face upright, and the reference as it would look there.
  ets_Float2DAlt upright = egp_alt(inGraphA, reference, ets_RIGID_MIRROR);
  egp_SpatialGraph shape = inGraphA;
  shape.mapXY(upright);
  const ege_RBFMap2D bend =
      egp_rbfMap(reference, shape, ets_RIGID_MIRROR, ege_RBF_LINEAR);
  ege_Cluster2D starts = scanNodes;
  starts.map(bend);
  shape = reference;
  shape.mapXY(bend);

  // Only what the features will look at.
  ets_FloatRect rect = starts.boundingBox();
  const ets_Float2DVec margin(widthA * 0.5f + 1, heightA * 0.5f + 1);
  rect.vecMin -= margin;
  rect.vecMax += margin;
  starts.translate(-rect.vecMin);
  shape.translate(-rect.vecMin);
  upright.vec -= rect.vecMin;
  eim_ByteImage face;
  eim_filterWarp(face, imageA, upright, ebs_toInt32(rect.width()),
                 ebs_toInt32(rect.height()), warpScaleThreshold,
                 interpolatedWarping, false);

  std::vector<vbs_Landmark> landmarks(starts.size());
  for (int32 i = 0; i < starts.size(); ++i) landmarks[i].start = starts[i];
  lookA(face, landmarks);
  dropOutliers(landmarks);
  const std::vector<vbs_Landmark> result = landmarks;
  keepReliable(landmarks);

  ege_RBFMap2D move;
  ege_Cluster2D from, to;
  for (const vbs_Landmark& landmark : landmarks) {
    from.add(landmark.start);
    to.add(landmark.found);
  }
  move.setAltType(ets_RIGID_MIRROR);
  move.setSrcCluster(from, true);
  move.setDstCluster(to, true);
  shape.mapXY(move);
  shape.mapXY(upright.inverse());
  if (keepInputNodes) {
    for (int32 i = 0; i < inGraphA.nodeCount(); ++i) {
      const egp_SpatialNode& node = inGraphA.node(i);
      if (shape.nodeIndex(node.id) < 0) shape.addNode() = node;
    }
  }
  if (shapeMap.ptr) {
    const auto* const map = ebs_cast<egp_SpatialMap>(*shapeMap.ptr);
    if (map == nullptr) {
      throw ert_Error("%s:\nwrong shape map attached (%s)", signatureA,
                      shapeMap.ptr->classId().name);
    }
    egp_SpatialGraph mapped;
    map->map(shape, mapped);
    shape = mapped;
  }
  outGraphA = shape;
  return result;
}

float vbs_LandmarkSearch::confidence(
    const std::vector<vbs_Landmark>& landmarksA, ebs_FloatArr& activitiesA) {
  activitiesA.clear();
  double sum = 0;
  int32 detected = 0;
  for (const vbs_Landmark& landmark : landmarksA) {
    activitiesA.append(landmark.confidence);
    if (!landmark.isDetected) continue;
    sum += landmark.confidence;
    ++detected;
  }
  const double mean = detected > 0 ? sum / detected : 1;
  return static_cast<float>((detected - (1 - mean)) /
                            static_cast<double>(landmarksA.size()));
}

void vbs_LandmarkSearch::dropOutliers(
    std::vector<vbs_Landmark>& landmarksA) const {
  if (outlierDistance <= 0) return;
  ege_Cluster2D from, to;
  for (const vbs_Landmark& landmark : landmarksA) {
    from.add(landmark.start);
    to.add(landmark.found);
  }
  const ets_Float2DAlt move = from.alt(to, ets_RIGID_MIRROR);
  for (vbs_Landmark& landmark : landmarksA) {
    const double distance =
        (landmark.found - move.mapVec(landmark.start)).norm();
    if (distance <= outlierDistance) continue;
    landmark.isDetected = false;
    if (doubtsOutliersE) landmark.confidence = -1;
  }
}

// The more confident half always counts, and those that follow until one was
// not detected.
void vbs_LandmarkSearch::keepReliable(
    std::vector<vbs_Landmark>& landmarksA) const {
  if (resetUndetectedPositions) {
    for (vbs_Landmark& landmark : landmarksA) {
      if (!landmark.isDetected) landmark.found = landmark.start;
    }
    return;
  }
  std::stable_sort(landmarksA.begin(), landmarksA.end(),
                   [](const vbs_Landmark& aA, const vbs_Landmark& bA) {
                     return aA.confidence > bA.confidence;
                   });
  landmarksA.erase(
      std::find_if(landmarksA.begin() + landmarksA.size() / 2, landmarksA.end(),
                   [](const vbs_Landmark& markA) { return !markA.isDetected; }),
      landmarksA.end());
}

FACE_NAMESPACE_END
