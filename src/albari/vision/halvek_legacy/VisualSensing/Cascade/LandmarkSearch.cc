#include "albari/vision/halvek_legacy/VisualSensing/Cascade/LandmarkSearch.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

namespace {

// From where the landmarks should be to where they are.
struct Movement {
  explicit Movement(const std::vector<vbs_Landmark>& landmarksA) {
    for (const vbs_Landmark& landmark : landmarksA) {
      from.add(landmark.start);
      to.add(landmark.found);
    }
  }

  ege_Cluster2D from, to;
};

void addMissingNodes(const egp_SpatialGraph& fromA, egp_SpatialGraph& graphA) {
  for (int32 i = 0; i < fromA.nodeCount(); ++i) {
    const egp_SpatialNode& node = fromA.node(i);
    if (graphA.nodeIndex(node.id) < 0) graphA.addNode() = node;
  }
}

}  // namespace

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
  egp_requireCommonNode(inGraphA, refGraph.object<egp_SpatialGraph>(),
                        signatureA);
  const UprightFace face = turnUpright(imageA, inGraphA, widthA, heightA);
  std::vector<vbs_Landmark> landmarks(face.starts.size());
  for (int32 i = 0; i < face.starts.size(); ++i) {
    landmarks[i].start = face.starts[i];
  }
  lookA(face.image, landmarks);
  dropOutliers(landmarks);

  const Movement movement(reliable(landmarks));
  ege_RBFMap2D move;
  move.setAltType(ets_RIGID_MIRROR);
  move.setSrcCluster(movement.from, true);
  move.setDstCluster(movement.to, true);
  egp_SpatialGraph shape = face.shape;
  shape.mapXY(move);
  shape.mapXY(face.fromPicture.inverse());
  if (keepInputNodes) addMissingNodes(inGraphA, shape);
  outGraphA = shapeMap.ptr ? mapped(shape, signatureA) : shape;
  return landmarks;
}

vbs_LandmarkSearch::UprightFace vbs_LandmarkSearch::turnUpright(
    const eim_ByteImage& imageA, const egp_SpatialGraph& graphA, int32 widthA,
    int32 heightA) const {
  const auto& reference = refGraph.object<egp_SpatialGraph>();
  UprightFace face;
  face.fromPicture = vde_uprightAlt(graphA, reference);
  egp_SpatialGraph upright = graphA;
  upright.mapXY(face.fromPicture);
  const ege_RBFMap2D bend =
      egp_rbfMap(reference, upright, ets_RIGID_MIRROR, ege_RBF_LINEAR);
  face.starts = scanNodes;
  face.starts.map(bend);
  face.shape = reference;
  face.shape.mapXY(bend);

  // Only what the features will look at.
  ets_FloatRect rect = face.starts.boundingBox();
  const ets_Float2DVec margin(widthA * 0.5f + 1, heightA * 0.5f + 1);
  rect.vecMin -= margin;
  rect.vecMax += margin;
  face.starts.translate(-rect.vecMin);
  face.shape.translate(-rect.vecMin);
  face.fromPicture.vec -= rect.vecMin;
  eim_filterWarp(face.image, imageA, face.fromPicture,
                 ebs_toInt32(rect.width()), ebs_toInt32(rect.height()),
                 warpScaleThreshold, interpolatedWarping, false);
  return face;
}

egp_SpatialGraph vbs_LandmarkSearch::mapped(const egp_SpatialGraph& graphA,
                                            const char* signatureA) const {
  const auto* const map = ebs_cast<egp_SpatialMap>(*shapeMap.ptr);
  if (map == nullptr) {
    throw ert_Error("%s:\nwrong shape map attached (%s)", signatureA,
                    shapeMap.ptr->classId().name);
  }
  egp_SpatialGraph result;
  map->map(graphA, result);
  return result;
}

ets_Float3DMat vbs_LandmarkSearch::poseOf(const egp_SpatialGraph& faceA,
                                          const ets_Float3DVec& anglesA) const {
  const ets_Float2DAlt toPicture =
      vde_uprightAlt(faceA, refGraph.object<egp_SpatialGraph>()).inverse();
  return vde_rollMat(toPicture.mat) * vde_poseMat(anglesA, vde_EULER_ZYX);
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
  const Movement movement(landmarksA);
  const ets_Float2DAlt move = movement.from.alt(movement.to, ets_RIGID_MIRROR);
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
std::vector<vbs_Landmark> vbs_LandmarkSearch::reliable(
    std::vector<vbs_Landmark> landmarksA) const {
  if (resetUndetectedPositions) {
    for (vbs_Landmark& landmark : landmarksA) {
      if (!landmark.isDetected) landmark.found = landmark.start;
    }
    return landmarksA;
  }
  std::stable_sort(landmarksA.begin(), landmarksA.end(),
                   [](const vbs_Landmark& aA, const vbs_Landmark& bA) {
                     return aA.confidence > bA.confidence;
                   });
  landmarksA.erase(
      std::find_if(landmarksA.begin() + landmarksA.size() / 2, landmarksA.end(),
                   [](const vbs_Landmark& markA) { return !markA.isDetected; }),
      landmarksA.end());
  return landmarksA;
}

FACE_NAMESPACE_END
