/*
 * Finds landmarks by warping the face into a small upright frame, letting features look around the
 * place where a turned shape has each node, and fitting that shape to the weighted means and
 * covariances of what they saw. The detector runs its layers in order and hands one graph and one
 * detection from each to the next. Within a layer the detections are in coordinates of the frame
 * from the warp until the fit is done, and in those of the image before and after. The features
 * must have been gathered by initFeatures() before, which read() does by itself.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalTopologyLayer.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detection.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Topology.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/TopologyFit.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kScaleThreshold = 3;  // See eim_filterWarp.
// What counts less does not count at all.
constexpr double kLeastWeight = 1e-5;

// From how many missed stages on a window does not count.
int32 maxMissedStages(float stageBaseA) {
  // The logarithm is 0 for a base of 1 and positive above, so the quotient below would give no
  // usable limit. No window is then dropped for its stages.
  if (stageBaseA >= 1) return std::numeric_limits<int32>::max();
  // The quotient solves stageBaseA ^ n = kLeastWeight: for 0.3 it is -11.51 / -1.20, about 9.56.
  // For a base of 0 it is 0, and the lower limit of 1 still lets windows count that missed no
  // stage.
  return std::max(ebs_toInt32(std::log(kLeastWeight) / std::log(stageBaseA)),
                  1);
}

void addFeature(const ebs_ObjectPtr& objectA, int32 idA,
                const ebs_IntAssoc* partnersA, vlf_NodeFeatures& featuresA) {
  const vlf_Feature* const feature =
      objectA ? ebs_cast<vlf_Feature>(*objectA) : nullptr;
  if (feature == nullptr) {
    throw ert_Error(
        "void vlf_LocalTopologyLayerDetector::initFeatures():\nunhandled "
        "feature (%s)",
        objectA ? objectA->classId().name : "NULL");
  }
  featuresA[idA].emplace_back(static_cast<vlf_Feature*>(objectA.objectPtr));
  if (partnersA == nullptr || feature->specs().pan == 0) return;
  // A copy is mirrored because the feature itself stays in use for its own node. With a pan of 0
  // it serves that node alone.
  const vlf_FeaturePtr mirrored = vbs_clone(*feature);
  mirrored->mirror(0);
  featuresA[vde_mirrorId(*partnersA, idA)].push_back(mirrored);
}

// How a face is turned in the image of a map. Of a face that vde_mirrorFace()
// made a mirror image, as that has it.
ets_Float3DMat poseIn(const ets_Float2DMat& toImageA,
                      const ets_Float3DMat& poseA) {
  const ets_Float3DMat roll = vde_rollMat(toImageA);
  if (toImageA.det() >= 0) return roll * poseA;
  const ets_Float3DMat mirror(-1, 0, 0, 0, 1, 0, 0, 0, 1);
  // The mirror stands on both sides of the pose, so that its two determinants of -1 cancel and the
  // product is as much a rotation as roll * poseA.
  ets_Float3DMat pose = roll * mirror * poseA * mirror;
  vde_mirrorPose(pose, vde_EULER_ZYX);
  return pose;
}

// What features saw near a place, weighted: sums of distances from there, and
// of their products.
struct Sums {
  // Distances instead of coordinates let look() add its prior at distance 0: that raises the
  // weight but leaves x and y as they are.
  void add(double weightA, double dxA, double dyA) {
    weight += weightA;
    x += weightA * dxA;
    y += weightA * dyA;
    xx += weightA * dxA * dxA;
    xy += weightA * dxA * dyA;
    yy += weightA * dyA * dyA;
  }

  double weight = 0, x = 0, y = 0, xx = 0, xy = 0, yy = 0;
};

}  // namespace

// The face as features see it.
struct vlf_LocalTopologyLayer::Frame {
  eim_ByteImage image;
  vlf_IntegralImages sums;
  egp_SpatialGraph graph;  // Where the shape has its nodes.
  ets_Float3DVec pose;
};

vlf_NodeFeatures vlf_LocalTopologyLayer::features(
    const ebs_IntAssoc* partnersA) const {
  vlf_NodeFeatures features;
  for (const auto& [key, ref] : featureSet) {
    const int32 id = static_cast<int32>(key);
    const auto* const several = ebs_cast<ebs_ObjectCollection>(ref.ptr);
    if (several == nullptr) {
      addFeature(ref.ptr, id, partnersA, features);
      continue;
    }
    // An empty collection makes no entry for its node. If the set holds nothing else, the map
    // stays empty and process() refuses it.
    for (int32 i = 0; i < several->size(); ++i) {
      addFeature(several->element(i), id, partnersA, features);
    }
  }
  return features;
}

float vlf_LocalTopologyLayer::process(const eim_ByteImage& imageA,
                                      const vtp_Topology& topologyA,
                                      const vlf_NodeFeatures& featuresA,
                                      egp_SpatialGraph& graphA,
                                      vtp_Detection& detectionA) const {
  const char* const signature =
      "float vlf_LocalTopologyLayer::process( .... ) const";
  if (featuresA.empty()) {
    throw ert_Error(
        "%s:\nno working features available (was initFeatures() executed?)",
        signature);
  }
  // look() divides by the square of half the scan height, rounded, which is at least 1 from a
  // height of 2 on, and by the precision. Written as a negation, the test of the precision also
  // catches NaN.
  if (scanWidth < 0 || scanHeight < 2 || !(precision > 0)) {
    throw ert_Error("%s:\nscan height or precision leads nowhere", signature);
  }
  vtp_Topology shape = topologyA;
  shape.scale(refDistance);
  // search() uses indices into idArr, so the ids must be those of the shape. If they are already,
  // the detections stay as earlier layers left them.
  if (detectionA.idArr != shape.idArr) detectionA.ids(shape.idArr);
  if (resetDetection) detectionA.clear();

  egp_requireCommonNode(graphA, shape.graph(), signature);

  // The shape turned like the face, but upright, with room for the features.
  Frame frame;
  frame.pose = vde_poseVec(graphA.principalMat, vde_EULER_ZXY);
  frame.graph = shape.graph();
  // The roll, pose.z, is left out, as the warp by toFrame turns the image upright instead.
  // search() still compares pan and tilt with frame.pose.
  frame.graph.transform(
      vde_poseMat({frame.pose.x, frame.pose.y, 0}, vde_EULER_ZXY), {});
  ebs_IntArr nodes;
  int32 patchWidth = 0, patchHeight = 0;  // Of the largest feature.
  for (const auto& [id, features] : featuresA) {
    const int32 index = frame.graph.nodeIndex(id);
    if (index >= 0) nodes.append(index);
    for (const vlf_FeaturePtr& feature : features) {
      // The maximum is taken over all features, even those that search() will pass over for their
      // pan or tilt, so the frame may be larger than needed.
      patchWidth = std::max(patchWidth, feature->patchWidth());
      patchHeight = std::max(patchHeight, feature->patchHeight());
    }
  }
  const ets_FloatRect box = frame.graph.cluster2D(nodes).boundingBox();
  // Half a patch and half the scan must fit on either side of the outermost nodes, with a pixel to
  // spare. A box 40 wide, patches of 16 and a scan of 12 give 40 + 16 + 12 + 2 = 70.
  const int32 width = ebs_toInt32(box.width() + patchWidth + scanWidth + 2.0);
  const int32 height =
      ebs_toInt32(box.height() + patchHeight + scanHeight + 2.0);
  eim_requireFaceSize(width, height, signature);
  frame.graph.translate(ets_Float2DVec(0.5f * width, 0.5f * height) -
                        box.center());

  const ets_Float2DAlt toFrame = vde_uprightAlt(graphA, frame.graph);
  eim_filterWarp(frame.image, imageA, toFrame, width, height, kScaleThreshold,
                 true, false);
  frame.sums.build(frame.image);
  // What earlier layers saw is in coordinates of the image and must be brought into the frame
  // before search() adds to it and the fit uses both.
  detectionA.map(toFrame);
  const float activity = search(frame, featuresA, detectionA);

  // The shape in the size of this layer replaces whatever topology the record holds, so that fit
  // and detections have the same scale.
  vtp_TopologyFit fit = topologyFit.object<vtp_TopologyFit>();
  fit.topology.set(shape);
  ets_Float3DMat rigid;
  const bool fits = fit.process(detectionA, rigid, graphA) < vtp_NO_FIT;
  const ets_Float2DAlt toImage = toFrame.inverse();
  // The detections go back to the image even if nothing fits, since the next layer expects them
  // there.
  detectionA.map(toImage);
  if (fits) {
    ets_Float3DAlt toImage3D(toImage);
    // Depth is scaled like the image plane. The first row of a rotation scaled by s has length s:
    // for (3, 4) that is 5.
    toImage3D.mat.m[2][2] =
        std::hypot(toImage.mat.m[0][0], toImage.mat.m[0][1]);
    graphA.map(toImage3D);
    graphA.principalMat = poseIn(toImage.mat, rigid);
  }
  return activity;
}

float vlf_LocalTopologyLayer::search(const Frame& frameA,
                                     const vlf_NodeFeatures& featuresA,
                                     vtp_Detection& detectionA) const {
  double activity = 0;
  for (const auto& [id, features] : featuresA) {
    const int32 index = detectionA.idArr.find(id);
    if (index == detectionA.idArr.size()) continue;
    // This happens once per node and before its features look, so that what several of them see
    // still adds up.
    if (replaceDetections) detectionA.remove(id);
    const ets_Float2DVec place(
        frameA.graph.position(frameA.graph.nodeIndex(id)));
    for (const vlf_FeaturePtr& feature : features) {
      const vlf_Specs& specs = feature->specs();
      // If this rules out all features of a node, nothing is added for it, not even the prior of
      // look(), though its old detections may be gone by now.
      if (std::abs(specs.pan - frameA.pose.y) <= maxPanDev &&
          std::abs(specs.tilt - frameA.pose.x) <= maxTiltDev) {
        activity += look(frameA, *feature, place, index, detectionA);
      }
    }
  }
  return static_cast<float>(activity);
}

double vlf_LocalTopologyLayer::look(const Frame& frameA,
                                    const vlf_Feature& featureA,
                                    const ets_Float2DVec& placeA, int32 indexA,
                                    vtp_Detection& detectionA) const {
  const int32 maxMissed = maxMissedStages(stageBase);
  const int32 reachX = ebs_roundToInt32(0.5 * scanWidth);
  const int32 reachY = ebs_roundToInt32(0.5 * scanHeight);
  vlf_Patch patch(featureA.patchWidth(), featureA.patchHeight());
  const ets_Float2DVec middle(0.5f * patch.width, 0.5f * patch.height);
  const int32 x = ebs_roundToInt32(placeA.x - middle.x);
  const int32 y = ebs_roundToInt32(placeA.y - middle.y);
  Sums sums;
  const bool hasRoom = patch.setImage(frameA.image, frameA.sums);
  // With reaches of 6 and 6, a row at dy = 0 goes 6 to either side, at dy = 3 it goes 6 - 9 * 6 /
  // 36 = 5, and at dy = 6 only the middle is left. The product is formed in 64 bits. Without room
  // for the patch only the prior counts.
  for (int32 dy = -reachY; hasRoom && dy <= reachY; ++dy) {
    // The corners are left out.
    const int32 reach = reachX - static_cast<int32>(int64{dy} * dy * reachX /
                                                    (reachY * reachY));
    for (int32 dx = -reach; dx <= reach; ++dx) {
      if (!patch.moveTo(x + dx, y + dy)) continue;
      vlf_Opinion opinion;
      const float weight = vlf_weigh(featureA, patch, stageBase, opinion);
      // The opinion is filled in by vlf_weigh(), so this cannot be asked any earlier.
      if (vlf_missedStages(featureA, opinion) >= maxMissed) continue;
      // This undoes the rounding of x and y: for a place at 20.3 and a patch 16 wide, x is 12, and
      // at dx = 0 the distance is 12 + 8 - 20.3 = -0.3.
      sums.add(weight, patch.x + middle.x - placeA.x,
               patch.y + middle.y - placeA.y);
    }
  }

  // The prior acts like a sighting at the place itself. If windows of weight 3 lie at a distance
  // of 4 and the prior weighs 1, the mean is 12 / 4 = 3.
  sums.weight += inputActivity;
  const double spread = 0.5 * inputStdDev * inputStdDev * inputActivity;
  // The weight is 0 if nothing was seen and there is no prior. A norm of 1 then avoids the
  // division.
  const double norm = sums.weight > 0 ? 1 / sums.weight : 1;
  const double meanX = sums.x * norm;
  const double meanY = sums.y * norm;
  const auto covariance = [&](double productsA, double meansA) {
    return static_cast<float>((productsA * norm - meansA) / precision);
  };
  detectionA.addCovariance(indexA, static_cast<float>(placeA.x + meanX),
                           static_cast<float>(placeA.y + meanY),
                           covariance(sums.xx + spread, meanX * meanX),
                           covariance(sums.xy, meanX * meanY),
                           covariance(sums.yy + spread, meanY * meanY));
  // This includes the prior, so with a positive inputActivity the result is above 0 even where
  // nothing was seen.
  return sums.weight;
}

esm_InStream& vlf_LocalTopologyLayerDetector::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  // The features are derived from the fields and not read themselves.
  initFeatures();
  return inA;
}

void vlf_LocalTopologyLayerDetector::initFeatures() {
  // Cleared first and filled last, so that an error in between leaves no features of the old
  // layers behind.
  featuresE.clear();
  if (layerArr.size() == 0) return;
  const auto* const names = ebs_cast<ebs_IntAssoc>(idAssoc.ptr);
  if (names == nullptr) {
    throw ert_Error(
        "void vlf_LocalTopologyLayerDetector::initFeatures():\nmissing or "
        "incorrect idAssocE");
  }
  std::vector<vlf_NodeFeatures> features;
  for (const ebs_ObjectRef& layer : layerArr) {
    features.push_back(layer.object<vlf_LocalTopologyLayer>().features(
        mirrorPan ? names : nullptr));
  }
  featuresE = std::move(features);
}

float vlf_LocalTopologyLayerDetector::process(
    const eim_ByteImage& imageA, const egp_SpatialGraph& inGraphA,
    egp_SpatialGraph& outGraphA) const {
  const auto* const shape = ebs_cast<vtp_Topology>(topology.ptr);
  if (shape == nullptr) {
    throw ert_Error(
        "float vlf_LocalTopologyLayerDetector::process( const eim_ByteImage& "
        "imageA, const egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA "
        ") const:\nmissing or incorrect topologyE");
  }
  vtp_Detection detection(shape->idArr);
  // Working on a copy lets inGraphA and outGraphA be the same graph, and leaves outGraphA as it
  // was if a layer raises.
  egp_SpatialGraph graph = inGraphA;
  float activity = 0;
  for (size_t i = 0; i < featuresE.size(); ++i) {
    const auto& layer =
        layerArr[static_cast<int32>(i)].object<vlf_LocalTopologyLayer>();
    activity += layer.process(imageA, *shape, featuresE[i], graph, detection);
  }
  // Without the size of the face.
  const ets_Float3DMat& mat = graph.principalMat;
  // A rotation scaled by s has rows of length s, so one row is enough. A matrix whose first row is
  // 0 is left as it is.
  const float size =
      std::sqrt(mat.m[0][0] * mat.m[0][0] + mat.m[0][1] * mat.m[0][1] +
                mat.m[0][2] * mat.m[0][2]);
  outGraphA = graph;
  if (size > 0) outGraphA.principalMat *= 1 / size;
  return activity;
}

FACE_NAMESPACE_END
