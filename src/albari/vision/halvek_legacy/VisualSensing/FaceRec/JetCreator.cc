/*
 * Prepares a face for the creators that use wavelets: it aligns picture and reference graph,
 * improves the picture if asked to, and lists the nodes to look at. It also turns phases from
 * integer steps into radians.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/JetCreator.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/NodeGroup.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ToneDownBckSpp.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"

FACE_NAMESPACE_BEGIN

vfr_JetCreator::Face vfr_JetCreator::align(const eim_Image& imageA,
                                           const egp_SpatialGraph& graphA,
                                           const char* signatureA) const {
  const eim_ByteImage& image = vfr_requireByteImage(imageA, signatureA);
  egp_SpatialGraph reference =
      vfr_centeredReference(refGraph, eyeDistance, workWidth, signatureA);
  Face face;
  vfs_alignFaceAndReference(image, graphA, workWidth, workWidth, face.image,
                            reference);
  if (backgroundSuppression) {
    eim_ToneDownBckSpp().suppress(face.image,
                                  ets_IntPolygon(reference.convexHull()));
  }
  if (histEqualization) vfs_equalizeFace(reference, face.image);
  // Here -1 means no node, but egp_nodeGroup takes it for all nodes, so it must not get there.
  const ebs_BitField mirrored =
      mirrorBit != -1 ? egp_nodeGroup(mirrorBit) : ebs_BitField();
  for (const int32 i : reference.nodeIndices(egp_nodeGroup(filterBit))) {
    // Both lists grow together, so an index means the same node in each.
    face.nodes.add(ets_Float2DVec(reference.position(i)));
    face.isMirrored.push_back(reference.node(i).isIn(mirrored));
  }
  return face;
}

float vfr_JetCreator::radians(ebs_Phase phaseA) {
  // A half turn has 32768 steps, so 16384 steps are pi / 2.
  return static_cast<float>(phaseA.steps * (M_PI / 32768));
}

FACE_NAMESPACE_END
