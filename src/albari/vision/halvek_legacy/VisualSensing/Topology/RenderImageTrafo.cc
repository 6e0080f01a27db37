#include "albari/vision/halvek_legacy/VisualSensing/Topology/RenderImageTrafo.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Model.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Renderer.h"

FACE_NAMESPACE_BEGIN

namespace {

bool haveSameNodes(const vtp_Mesh& mesh1A, const vtp_Mesh& mesh2A) {
  return std::equal(mesh1A.ids().begin(), mesh1A.ids().end(),
                    mesh2A.ids().begin(), mesh2A.ids().end());
}

double positiveOr1(double valueA) { return valueA > 0 ? valueA : 1; }

}  // namespace

bool vtp_RenderImageTrafo::accepts(const ebs_ClassId&,
                                   const ebs_ClassId&) const {
  return true;
}

void vtp_RenderImageTrafo::process(const eim_Image& inImageA,
                                   const egp_SpatialGraph& inGraphA,
                                   eim_Image& outImageA) const {
  egp_SpatialGraph unused;
  process(inImageA, inGraphA, outImageA, unused);
}

void vtp_RenderImageTrafo::process(const eim_Image& inImageA,
                                   const egp_SpatialGraph& inGraphA,
                                   eim_Image& outImageA,
                                   egp_SpatialGraph& outGraphA) const {
  if (!refMesh.object()) throw ert_Error("refMeshE not defined");
  if (!renderer.object() || !ebs_cast<vtp_Renderer>(*renderer.object())) {
    throw ert_Error("missing or invalid rendererE");
  }
  if (!(targetDistance.value > 0) || std::min(width, height) <= 0 ||
      std::max(width, height) > eim_MAX_FACE_SIDE) {
    throw ert_Error("cannot show a face %f large in %i x %i pixels",
                    targetDistance.value, width, height);
  }

  // The texture has about twice as many pixels as the new image.
  const double seenDistance = positiveOr1(targetDistance.distance(inGraphA));
  const int32 downscale =
      std::max(1, ebs_roundToInt32(0.5 * seenDistance / targetDistance.value));
  vtp_Mesh face = refMesh.object<vtp_Mesh>();
  const ege_RBFMap3D toFace = face.fitToGraph(inGraphA);
  vtp_Model model(face, inImageA, true, downscale);
  ets_Float3DMat ahead = inGraphA.principalMat.inverted().normalizeDet();
  if (targetMesh.object()) {
    vtp_Mesh target = targetMesh.object<vtp_Mesh>();
    if (!haveSameNodes(face, target)) {
      throw ert_Error("targetMeshE has other nodes than refMeshE");
    }
    if (warpTargetMesh) {
      target.transform(toFace);
    } else {
      ahead.setIdentity();
    }
    model.setShape(target);
  }

  const double distance =
      positiveOr1(model.distance(targetDistance.id1, targetDistance.id2));
  const ets_Float3DMat pose =
      vde_poseMat(targetPose, vde_EULER_ZXY) * ahead *
      static_cast<float>(targetDistance.value / distance);
  const ets_Float3DVec middle(static_cast<float>(width) / 2 + targetOffset.x,
                              static_cast<float>(height) / 2 + targetOffset.y,
                              0);
  model.transform(ets_Float3DAlt(middle - pose.mapVec(model.center()), pose));

  vtp_Renderer painter = renderer.object<vtp_Renderer>();
  if (isMirrored(model, inGraphA)) {
    painter.mirrorTexture = !painter.mirrorTexture;
  }
  painter.render(model, outImageA, width, height);
  outGraphA = model.graph(false);
  outGraphA.principalMat.normalizeDet();
}

bool vtp_RenderImageTrafo::isMirrored(const vtp_Model& modelA,
                                      const egp_SpatialGraph& graphA) const {
  if (mirrorLightLimit > 0 && modelA.light(true)[0] < -mirrorLightLimit) {
    return true;
  }
  return mirrorPanLimit > 0 &&
         vde_poseVec(graphA.principalMat, vde_EULER_ZXY).y < -mirrorPanLimit;
}

FACE_NAMESPACE_END
