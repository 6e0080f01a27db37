/*
 * Turns a face into a feature vector by looking at the cues of a model. vfv_RefGraphFvc::process
 * fetches the cues, brings the reference graph to the centre and scale in which they count, and
 * leaves the rest to features(). In vfv_PairFvc that warps the face upright into a small image,
 * wraps it in a vfv_SeenFace and joins the weighted features of cues and their mirror images. Both
 * steps rely on the order that vfv_ModelFvc::cues gives the list.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/ModelFvc.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/HistEqualization.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

namespace {

// Of the cues on a model that is turned.
ets_FloatRect boundingBox(const std::vector<vfv_CueInfo>& cuesA,
                          const ets_Float3DMat& poseA) {
  egp_SpatialGraph places;
  for (const vfv_CueInfo& cue : cuesA) {
    places.addNode(-1, poseA.mapVec(cue.position));
  }
  return places.boundingBox();
}

}  // namespace

std::string vfv_ModelFvc::processSignature() const {
  return std::string("float ") + classId().name +
         "::process( const eim_Image& imageA, const egp_SpatialGraph& graphA, "
         "ets_FloatVec& vecA ) const";
}

std::vector<vfv_CueInfo> vfv_ModelFvc::cues(const char* functionA,
                                            bool inPairsA,
                                            float xCenterA) const {
  if (!model.ptr) {
    throw ert_Error("%s:\ncue model missing", functionA);
  }
  const auto* const cueModel = ebs_cast<vfv_CueModel>(*model.object());
  if (cueModel == nullptr) {
    throw ert_Error("%s:\ninvalid cue model", functionA);
  }
  // With inPairsA the order is cue 0, its mirror image, cue 1, its mirror image and so on, so
  // three cues give six entries. vfv_PairFvc::features depends on that.
  std::vector<vfv_CueInfo> cues;
  for (int32 i = 0; i < cueModel->size(); ++i) {
    cues.push_back(cueModel->cue(i));
    if (inPairsA) cues.push_back(cueModel->cue(i).mirror(xCenterA));
  }
  return cues;
}

vfv_SeenFace::vfv_SeenFace(const eim_ByteImage& imageA, egp_SpatialGraph modelA,
                           const egp_SpatialGraph& graphA, bool equalizeA)
    : image(imageA), pose(egp_rigidAlt(modelA, graphA)) {
  // The pose was found with the model as passed in. Only now is the model moved, so that the map
  // has just the remaining difference to the landmarks to bridge.
  modelA.map(pose);
  egp_rbfMap(modelA, graphA, map, ets_RIGID_MIRROR, ege_RBF_LINEAR);
  if (equalizeA) eim_HistEqualization().equalize(image, image);
}

float vfv_RefGraphFvc::process(const eim_Image& imageA,
                               const egp_SpatialGraph& graphA,
                               ets_FloatVec& vecA) const {
  // Must live as long as function, which points into it.
  const std::string signature = processSignature();
  const char* const function = signature.c_str();
  const eim_ByteImage& image = vfr_requireByteImage(imageA, function);
  const std::vector<vfv_CueInfo> cues = usedCues(function);
  egp_SpatialGraph reference = refGraph.object<egp_SpatialGraph>();
  // The cues count from the centre of the reference, and vfv_PairFvc mirrors them at x = 0, so the
  // centre has to lie at the origin before scaling.
  reference.translate(-reference.center());
  reference.scale(
      vde_RefDistance(0, 1, eyeDistance).factor(reference, function), {});
  ets_FloatVec vec;
  // Without cues there is no box to look at: vecA becomes empty and the vector map is not asked.
  if (!cues.empty()) {
    vec = features(image, graphA, reference, cues);
    ets_mapVector(vectorMap, vec);
  }
  // Assigned last, so vecA keeps its old content if something above throws.
  vecA = vec;
  return 1;
}

ets_FloatVec vfv_PairFvc::features(
    const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
    const egp_SpatialGraph& refGraphA,
    const std::vector<vfv_CueInfo>& cuesA) const {
  // Only the matrix is kept. The shift is not needed, as the box around the turned cues decides
  // the position below.
  ets_Float3DMat pose = egp_rigidAlt(refGraphA, graphA).mat;
  vde_uprightPose(pose, vde_EULER_ZXY);
  const ets_FloatRect box = boundingBox(cuesA, pose).grow(border);
  const int32 width = ebs_roundToInt32(box.width());
  const int32 height = ebs_roundToInt32(box.height());
  eim_requireFaceSize(width, height, processSignature().c_str());
  egp_SpatialGraph target = refGraphA;
  // Puts the corner of the box at the origin, so that the box fills the warped image.
  target.transform(pose, {}).translate(-box.vecMin);

  const ets_Float2DAlt toTarget = egp_alt(graphA, target, ets_RIGID_MIRROR);
  eim_ByteImage image;
  eim_filterWarp(image, imageA, toTarget, width, height, 3, true, false);
  egp_SpatialGraph landmarks = graphA;
  landmarks.mapXY(toTarget);
  const vfv_SeenFace face(image, refGraphA, landmarks, histEqualization);

  ets_FloatVec vec;
  const auto append = [&](const vfv_CueInfo& cueA, float weightA) {
    const vfv_CueView view = face.view(cueA, maxDepthAngle);
    vec.append(featuresOf(cueA, view, face.image) * weightA);
  };
  // Takes two entries at a time, so the list must have even length. The weights are a logistic
  // function of the lead and add up to 1: with weightExp = 1, a lead of 0 gives 0.5 and 0.5, a
  // lead of 1 about 0.73 and 0.27. A weightExp of 0 ignores the direction.
  for (size_t i = 0; i < cuesA.size(); i += 2) {
    const float lead =
        face.frontality(cuesA[i]) - face.frontality(cuesA[i + 1]);
    const float weight = 1 / (1 + std::exp(-lead * weightExp));
    append(cuesA[i], weight);
    append(cuesA[i + 1], 1 - weight);
  }
  return vec;
}

FACE_NAMESPACE_END
