/*
 * Describes a face by wavelet jets taken at its cues. One creator hands each cue to a shared jet
 * function. The other works in the picture itself: it fits the reference graph to the landmarks,
 * cuts out the section that the cues reach, shrinks it for large faces, and moves the landmarks
 * along. Each cue then adds a jet of length 1, weighted by how far it faces the viewer.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/GaborFvc.h"

#include <cfloat>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Shrinking.h"

FACE_NAMESPACE_BEGIN

namespace {

// All pixels that the wavelets reach. The pose makes the model so many times as
// large.
ets_IntRect reachOf(const std::vector<vfv_CueInfo>& cuesA,
                    const ets_Float3DAlt& poseA, float scaleA) {
  // Starts inside out, so that the first cue sets all four sides.
  ets_FloatRect reach(FLT_MAX, FLT_MAX, -FLT_MAX, -FLT_MAX);
  for (const vfv_CueInfo& cue : cuesA) {
    const float radius = scaleA * cue.effRadius();
    const ets_Float3DVec center = poseA.mapVec(cue.position);
    reach = {std::min(reach.vecMin.x, center.x - radius),
             std::min(reach.vecMin.y, center.y - radius),
             std::max(reach.vecMax.x, center.x + radius),
             std::max(reach.vecMax.y, center.y + radius)};
  }
  return {ebs_toInt32(std::floor(reach.vecMin.x)),
          ebs_toInt32(std::floor(reach.vecMin.y)),
          ebs_toInt32(std::ceil(reach.vecMax.x)),
          ebs_toInt32(std::ceil(reach.vecMax.y))};
}

}  // namespace

ets_FloatVec vfv_AdvancedFvc::featuresOf(const vfv_CueInfo& cueA,
                                         const vfv_CueView& viewA,
                                         const eim_ByteImage& imageA) const {
  return vfv_normalizedJet(cueA, viewA, imageA,
                           "void vfv_AdvancedFvc::getJet(....)");
}

ets_FloatVec vfv_CompactFvc::features(
    const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
    const egp_SpatialGraph& refGraphA,
    const std::vector<vfv_CueInfo>& cuesA) const {
  const ets_Float3DAlt pose = egp_rigidAlt(refGraphA, graphA);
  // The determinant tells how areas grow, so its root is the growth in length: an area of 4 gives
  // a scale of 2. The lower limit keeps the root real and the scale at 0.1 or more.
  const float area = ets_Float2DAlt(pose).mat.det();
  const float scale = std::sqrt(std::max(area, 0.01f));
  ets_IntRect section = reachOf(cuesA, pose, scale);
  // 1 also for faces that are nowhere.
  const int32 factor = ebs_roundToInt32(std::max(1.f, scale - scaleMargin));

  eim_ByteImage image;
  // With a scale of 2.6 and a margin of 0.5, 2.1 is rounded to a factor of 2.
  if (factor == 1) {
    eim_requireFaceSize(int64{section.vecMax.x} - section.vecMin.x,
                        int64{section.vecMax.y} - section.vecMin.y,
                        processSignature().c_str());
    image.copy(imageA, section);
  } else {
    // Clipped first, because the landmarks are shifted by the corner of this section below.
    section = section.intersect(imageA.rect());
    eim_shrink(imageA, section, factor, image);
  }
  egp_SpatialGraph landmarks = graphA;
  // Shift before scaling, as the corner is in pixels of the full picture. With a corner at 10 and
  // a factor of 2, a landmark at 110 lands at 50.
  landmarks.translate(-ets_Float2DVec(section.vecMin));
  landmarks.scale(1 / static_cast<float>(factor), {});
  const vfv_SeenFace face(image, refGraphA, landmarks, histEqualization);

  const auto minFrontality =
      static_cast<float>(std::cos(maxDepthAngle * M_PI / 180));
  ets_FloatVec vec;
  for (const vfv_CueInfo& cue : cuesA) {
    // With a limit of 60 degrees, the least frontality is 0.5. A frontality of 0.9 leaves a weight
    // of 0.4, and an influence of 0.5 turns that into 0.5 + 0.2 = 0.7.
    const float weight = std::max(face.frontality(cue) - minFrontality, 0.f);
    vec.append(vfv_jet(cue, face.view(cue), face.image,
                       "void vfv_CueInfo::getAbsGaborJet(....)")
                   .normalize() *
               (1 - weightInfluence + weight * weightInfluence));
  }
  return vec;
}

FACE_NAMESPACE_END
