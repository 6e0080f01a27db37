/*
 * Draws a face anew to fit a reference graph and cuts square patches around its nodes. The
 * constructor does the costly work once: it sizes the reference, fills faceE and keeps the patch
 * centres, and copyTo() then only cuts. Whether the face is bent or aligned, centersE has to be in
 * the coordinates of faceE.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Patches.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/NodeGroup.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/ConverterSteps.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kLargestPatch = 4096;
// So that 16 bits have room for the centres of all patches.
constexpr int32 kLargestFace = 0x7FFF - kLargestPatch;

}  // namespace

vfh_Patches::vfh_Patches(const epi_CommonDCR& carrierA,
                         const vfh_PatchParam& paramA, const char* signatureA)
    : halfWidthE(paramA.width / 2) {
  // A width of 1 would be halved to 0 and leave nothing to cut, hence the lower bound of 2.
  if (paramA.width < 2 || paramA.width > kLargestPatch) {
    throw ert_Error("%s:\npatch width %i is not supported", signatureA,
                    paramA.width);
  }
  eim_ByteImage converted;
  const eim_ByteImage& image = vfh_brightness(carrierA, converted);
  const auto& face = carrierA.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  const ebs_BitField group = egp_nodeGroup(paramA.nodeBit);
  egp_SpatialGraph reference = paramA.refGraph.object<egp_SpatialGraph>();
  vfr_setEyeDistance(reference, paramA.eyeDistance, signatureA);

  const auto half = static_cast<float>(halfWidthE);
  const ets_Float2DVec margin(half, half);
  const ets_FloatRect nodes = reference.boundingBox(group);
  const ets_Float2DVec corner = nodes.vecMin - margin;
  const ets_Int2DVec size(nodes.vecMax + margin - corner);
  if (std::max(size.x, size.y) > kLargestFace) {
    throw ert_Error("%s:\nface of %i x %i pixels", signatureA, size.x, size.y);
  }
  // Puts the smallest node coordinates at (half, half), so that a patch there begins at 0. With
  // patches of 32 and nodes that span 100 pixels, size is 16 + 100 + 16 = 132.
  reference.translate(-corner);
  if (paramA.bendsFace) {
    vfs_bendFace(image, face, reference, size.x, size.y, faceE);
  } else {
    // The patches move, and may need more room.
    reference.translate(margin);
    // With the second margin, a whole patch width surrounds the nodes: 164 pixels in the example.
    // At the limit this is 28671 + 4096 = 32767, the largest value of 16 bits.
    const ets_Float2DAlt map =
        vfs_alignFace(image, face, reference, paramA.width + size.x,
                      paramA.width + size.y, faceE);
    vfh_takeShape(face, map, reference);
  }
  // Comes last, since the steps above still move the reference.
  centersE = reference.cluster2D(group);
}

void vfh_Patches::copyTo(int32 indexA, eim_Image& patchA) const {
  const int32 x = ebs_toInt16(centersE[indexA].x);
  const int32 y = ebs_toInt16(centersE[indexA].y);
  patchA.copy(faceE,
              {x - halfWidthE, y - halfWidthE, x + halfWidthE, y + halfWidthE});
}

FACE_NAMESPACE_END
