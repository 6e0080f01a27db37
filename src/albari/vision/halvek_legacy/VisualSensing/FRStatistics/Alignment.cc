/*
 * Fits faces and graphs to each other through the nodes whose ids they share. Aligning uses one
 * rigid map for the whole face, while bending adds a radial basis map that carries single nodes to
 * their places. The functions that make a face check their input before they write to it, so a
 * refused call leaves the face as it was.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/HistEqualization.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"

FACE_NAMESPACE_BEGIN

namespace {

void check(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
           const egp_SpatialGraph& referenceA, int32 widthA, int32 heightA,
           const char* functionA) {
  if (imageA.pixelCount() == 0 || widthA == 0 || heightA == 0) {
    throw ert_Error("%s: array is empty", functionA);
  }
  eim_requireFaceSize(widthA, heightA, functionA);
  const int32 common = egp_CommonNodes(graphA, referenceA).indices1.size();
  // A single common node would fix a shift, but neither turn nor scale.
  if (common < 2) {
    throw ert_Error("%s: only %i nodes of the reference graph are in the face",
                    functionA, common);
  }
}

ege_RBFMap2D bending(const egp_SpatialGraph& fromA,
                     const egp_SpatialGraph& toA) {
  return egp_rbfMap(fromA, toA, ets_RIGID_MIRROR, ege_RBF_LINEAR);
}

}  // namespace

ets_Float2DAlt vfs_alignFace(const eim_ByteImage& imageA,
                             const egp_SpatialGraph& graphA,
                             const egp_SpatialGraph& referenceA, int32 widthA,
                             int32 heightA, eim_ByteImage& faceA) {
  check(imageA, graphA, referenceA, widthA, heightA, "vfs_alignFace");
  const ets_Float2DAlt toFace = egp_alt(graphA, referenceA, ets_RIGID_MIRROR);
  faceA.warp(imageA, toFace, widthA, heightA);
  return toFace;
}

void vfs_alignFaceAndReference(const eim_ByteImage& imageA,
                               const egp_SpatialGraph& graphA, int32 widthA,
                               int32 heightA, eim_ByteImage& faceA,
                               egp_SpatialGraph& referenceA) {
  // The copy is moved into the pixels of the aligned face, since the reference has to be bent to
  // the nodes as they lie there and not in the image. The reference changes last, because the
  // alignment still needs it as it was.
  egp_SpatialGraph graph = graphA;
  graph.mapXY(
      vfs_alignFace(imageA, graphA, referenceA, widthA, heightA, faceA));
  vfs_bendGraph(graph, referenceA);
}

void vfs_bendGraph(const egp_SpatialGraph& faceA, egp_SpatialGraph& graphA) {
  // Set aside, so that whatever mapXY does to the pose does not last.
  const ets_Float3DMat pose = graphA.principalMat;
  graphA.mapXY(bending(graphA, faceA));
  graphA.principalMat = pose;
}

void vfs_bendFace(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
                  const egp_SpatialGraph& referenceA, int32 widthA,
                  int32 heightA, eim_ByteImage& faceA) {
  check(imageA, graphA, referenceA, widthA, heightA, "vfs_bendFace");
  // This map runs from the reference to the image, against the direction in vfs_alignFace: it
  // tells for a pixel of the face where to look in the image.
  faceA.warpInverse(imageA, bending(referenceA, graphA), widthA, heightA);
}

void vfs_equalizeFace(const egp_SpatialGraph& nodesA, eim_ByteImage& faceA) {
  const ets_FloatRect box = nodesA.boundingBox();
  // Rounding would decide whether such a box has a row of pixels.
  if (box.width() < 1 || box.height() < 1) return;
  eim_HistEqualization().equalize(faceA, ets_IntRect(box), faceA);
}

FACE_NAMESPACE_END
