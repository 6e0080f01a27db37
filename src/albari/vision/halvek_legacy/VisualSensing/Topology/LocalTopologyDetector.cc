/*
 * Runs a sequence of detectors and fits on a cut-out of the image and maps the result back.
 * process() takes the pose from the estimator if there is one, has cut() make the picture and the
 * map into it, and gives the picture and the mapped graph to a Run, whose step() handles one
 * element of the sequence. Run carries graph, sightings and confidence from step to step, so their
 * order matters: detectors add sightings, and a fit turns them into the graph that later steps
 * start from. read() resolves landmark names and settings beforehand, since process() takes
 * neither.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/LocalTopologyDetector.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detector.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kSignature =
    "float vtp_LocalTopologyDetector::process( const eim_Image& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const";

// To a first row of length 1, so that only the rotation is left.
void removeScale(ets_Float3DMat& matA) {
  // The rows of a scaled rotation are equally long, so the first one stands for all. A row of
  // zeros is left alone, as there is nothing to divide by.
  const double length = matA.row(0).norm();
  if (length > 0) matA *= static_cast<float>(1 / length);
}

// What detectors work on: a picture of a face, where its landmarks should be,
// and what was seen of them.
struct Scene {
  eim_ByteImage image;
  egp_SpatialGraph graph;
  vtp_Detection detection;
};

// The other way around.
egp_SpatialGraph mirrored(const egp_SpatialGraph& graphA,
                          const ebs_ObjectISet& partnersA, int32 widthA) {
  egp_SpatialGraph graph = graphA;
  for (int32 i = 0; i < graph.nodeCount(); ++i) {
    egp_SpatialNode& node = graph.node(i);
    // Landmarks without a partner keep their id and just change sides.
    if (partnersA.contains(node.id)) node.id = partnersA.toInt32(node.id);
    node.position.x = static_cast<float>(widthA) - node.position.x;
  }
  float(&m)[3][3] = graph.principalMat.m;
  // Flipping x before and after the rotation negates the first row and the first column; m[0][0]
  // is in both and keeps its sign. The result is a proper rotation again, which flipping just one
  // side would not give.
  for (float* const element : {&m[0][1], &m[0][2], &m[1][0], &m[2][0]}) {
    *element = -*element;
  }
  return graph;
}

// Runs the sequence on a picture, and on the mirrored one if there are
// partners.
class Run {
 public:
  // Keeps references to the topology and the partners, so both must outlive the Run. Without
  // partners the mirror scene stays empty and is never given to a detector.
  Run(const vtp_Topology& topologyA, const ebs_ObjectISet* partnersA,
      const eim_ByteImage& imageA, const egp_SpatialGraph& graphA)
      : topology(topologyA), partners(partnersA) {
    scene.image = imageA;
    scene.graph = graphA;
    scene.detection.ids(topology.idArr);
    if (partners == nullptr) return;
    mirror.image = imageA;
    mirror.image.mirrorX();
    mirror.detection.ids(topology.idArr);
    mirrorGraph();
  }

  void step(const ebs_Object& stepA) {
    if (const auto* const detector = ebs_cast<vtp_Detector>(stepA)) {
      detect(*detector, scene);
      if (partners != nullptr && detector->allowMirroring()) {
        detect(*detector, mirror);
      }
    } else if (const auto* const fitter = ebs_cast<vtp_TopologyFit>(stepA)) {
      fit(*fitter);
    } else if (const auto* const command = ebs_cast<ebs_StringObj>(stepA)) {
      if (command->value != "reset detection") {
        throw ert_Error("%s:\ninvalid command '%s'", kSignature,
                        command->value.c_str());
      }
      scene.detection.clear();
      mirror.detection.clear();
    } else {
      throw ert_Error("%s:\ninvalid object in sequence '%s'", kSignature,
                      stepA.classId().name);
    }
  }

  Scene scene;
  float confidence = 0;

 private:
  void mirrorGraph() {
    mirror.graph = mirrored(scene.graph, *partners, mirror.image.width());
  }

  void detect(const vtp_Detector& detectorA, Scene& sceneA) {
    confidence +=
        detectorA.process(sceneA.image, sceneA.graph, sceneA.detection);
  }

  void fit(const vtp_TopologyFit& fitterA) {
    // A copy, because setTopology() adapts it to this scene and the sequence must not change.
    vtp_TopologyFit scaled = fitterA;
    scaled.setTopology(topology, scene.graph);
    if (partners != nullptr) {
      // Brings the mirrored sightings back to the scene before merging: mirror() restores the
      // places, and relabel() the sides. In a picture 200 wide, a left eye seen at x = 30 in the
      // mirror counts as a right eye at 170.
      mirror.detection.mirror(mirror.image.width());
      mirror.detection.relabel(*partners);
      scene.detection.merge(mirror.detection);
      // relabel() has swapped the ids, so the mirror gets those of the topology again before more
      // detectors add to it.
      mirror.detection.ids(topology.idArr);
    }
    ets_Float3DMat pose;
    // Written so that a result that is not a number counts as no fit, too. The pose is not taken
    // over then, and the mirrored graph not rebuilt.
    if (!(scaled.process(scene.detection, pose, scene.graph) < vtp_NO_FIT)) {
      return;
    }
    removeScale(pose);
    scene.graph.principalMat = pose;
    // Later detectors should look in the mirror where this fit has put the landmarks.
    if (partners != nullptr) mirrorGraph();
  }

  const vtp_Topology& topology;
  const ebs_ObjectISet* const partners;
  Scene mirror;
};

}  // namespace

esm_InStream& vtp_LocalTopologyDetector::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  if (symmetryMap.ptr) {
    if (const auto* const names = ebs_cast<ebs_IntAssoc>(*symmetryMap.ptr)) {
      symmetryMap.set(vtp_symmetryMap(*names));
    }
  }
  if (!sequence.ptr) return inA;
  const auto& steps = sequence.object<ebs_ObjectCollection>();
  ebs_ObjectArr prepared(steps, ebs_CLONE);
  for (ebs_ObjectRef& step : prepared) {
    const auto* const pair = ebs_cast<ebs_ObjectCollection>(step.ptr);
    if (pair != nullptr && pair->size() == 2 && pair->element(0) &&
        pair->element(1) && ebs_cast<vtp_Detector>(*pair->element(0)) &&
        ebs_cast<ebs_ObjectSSet>(*pair->element(1))) {
      // Taken out first, because pair points at what step.ptr holds, and the next line replaces
      // that.
      const ebs_ObjectPtr settings = pair->element(1);
      step.ptr = ebs_ObjectPtr(pair->element(0));
      *step.ptr = *settings;
    }
    // Comes after the settings from the pair, so overrides win where both set the same thing.
    if (detectorOverrides.ptr && step.ptr &&
        ebs_cast<vtp_Detector>(*step.ptr)) {
      *step.ptr = *detectorOverrides.ptr;
    }
  }
  sequence.set(prepared);
  detectorOverrides.ptr.release();
  return inA;
}

float vtp_LocalTopologyDetector::process(const eim_Image& imageA,
                                         const egp_SpatialGraph& inGraphA,
                                         egp_SpatialGraph& outGraphA) const {
  const auto* const image = ebs_cast<eim_ByteImage>(imageA);
  if (image == nullptr) {
    throw ert_Error("%s:\nimageA (%s) must be eim_ByteImage", kSignature,
                    imageA.classId().name);
  }
  const auto& steps = sequence.object<ebs_ObjectCollection>();
  const ebs_ObjectISet* const partners =
      symmetryMap.ptr ? &symmetryMap.object<ebs_ObjectISet>() : nullptr;
  egp_SpatialGraph graph = inGraphA;
  if (poseEstimator.ptr) {
    poseEstimator.object<vde_PoseEstimator>().process(imageA, inGraphA,
                                                      graph.principalMat);
  }
  const Crop crop = cut(*image, graph);
  if (crop.image.pixelCount() == 0) {  // The face is outside.
    outGraphA = inGraphA;
    return 0;
  }
  // Put back after map(), which is meant for the positions here: the crop's scale should not get
  // into the pose.
  const ets_Float3DMat pose = graph.principalMat;
  graph.map(crop.alt);
  graph.principalMat = pose;
  Run run(topology.object<vtp_Topology>(), partners, crop.image, graph);
  for (int32 i = 0; i < steps.size(); ++i) {
    run.step(steps.elementAs<ebs_Object>(i));
  }
  graph = run.scene.graph;
  ets_Float3DMat found = graph.principalMat;
  // Needed even after fits, which may all have failed: the pose is then still the one that came
  // in, with whatever scale it had.
  removeScale(found);
  graph.map(crop.alt.inverse());
  graph.principalMat = found;
  // Set last, so that an error in a step leaves the caller's graph as it was.
  outGraphA = graph;
  return run.confidence;
}

vtp_LocalTopologyDetector::Crop vtp_LocalTopologyDetector::cut(
    const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const {
  eim_requireFaceSize(cropWidth, cropHeight, kSignature);
  // The face as large as it should be, and how it gets from there to the image.
  egp_SpatialGraph model = topology.object<vtp_Topology>().graph();
  const auto& reference = cropDistance.object<vde_RefDistance>();
  const float distance = reference.distance(model);
  if (!(distance > 0 && reference.value > 0)) {
    throw ert_Error("%s:\nno distance between nodes %i and %i", kSignature,
                    reference.id1, reference.id2);
  }
  // Makes the reference distance equal to the wanted value: 80 in the topology and a value of 40
  // give a factor of 0.5. The center stays in place.
  model.scale(reference.value / distance, model.center());
  const ets_Float3DAlt toImage = egp_rigidAlt(model, graphA);
  // Image pixels for each pixel of the cut-out: above 1 the face is shrunk.
  const auto scale = static_cast<float>(toImage.mat.row(0).norm());
  // The offset is added before mapping, so it turns and grows with the face.
  const ets_Float3DVec middle = toImage.mapVec(model.center() + cropOffset);
  const float halfWidth = static_cast<float>(cropWidth) / 2;
  const float halfHeight = static_cast<float>(cropHeight) / 2;

  // With a middle at x = 320, a scale of 2 and a width of 200, this spans 120 to 520. What is left
  // after clipping to the image also tells whether the face is outside.
  const ets_IntRect section =
      ets_IntRect(ebs_roundToInt32(middle.x - scale * halfWidth),
                  ebs_roundToInt32(middle.y - scale * halfHeight),
                  ebs_roundToInt32(middle.x + scale * halfWidth),
                  ebs_roundToInt32(middle.y + scale * halfHeight))
          .intersect(imageA.rect());

  Crop crop;
  crop.alt.setIdentity();
  if (section.width() <= 0 || section.height() <= 0) return crop;
  if (scale < 1) {  // Small faces are not made larger.
    // Copied pixel by pixel, so the picture is smaller than the crop size, about 100 wide for a
    // scale of 0.5 and a width of 200. The way there is a mere shift by the clipped corner.
    crop.image.copy(imageA, section);
    crop.alt.vec = ets_Float3DVec(ets_Int2DVec() - section.vecMin);
    return crop;
  }
  // Divides by the scale and puts the middle of the face at the middle of the picture: for a scale
  // of 2, a middle at 320 and a width of 200 the shift is 100 - 160 = -60, and 320 goes to 160 -
  // 60 = 100.
  crop.alt.mat *= 1 / scale;
  crop.alt.vec = ets_Float3DVec(halfWidth - middle.x / scale,
                                halfHeight - middle.y / scale, 0);
  eim_filterWarp(crop.image, imageA, ets_Float2DAlt(crop.alt), cropWidth,
                 cropHeight, 3, true, filterWarpCoordAdjust);
  return crop;
}

ebs_ObjectISet vtp_symmetryMap(const ebs_IntAssoc& nodeRegistryA) {
  ebs_ObjectISet map;
  const ebs_IntArr ids = vde_leftRightIds(nodeRegistryA);
  // The ids come in pairs, left and right side by side. Each pair is entered both ways, so that
  // either side finds the other: 4 and 7 give 4 to 7 and 7 to 4.
  for (int32 i = 0; i < ids.size(); i += 2) {
    map.set(ids[i], ebs_makeObj<ebs_IntObj>(ids[i + 1]));
    map.set(ids[i + 1], ebs_makeObj<ebs_IntObj>(ids[i]));
  }
  return map;
}

FACE_NAMESPACE_END
