/*
 * Takes a face from its landmarks to a stored bit picture. inProcess() has the landmarks placed,
 * stops without a cue if the gate refuses the face, and fits a copy of the reference graph. Two
 * nodes of that copy give the size of the section that is cut out of the image and binarized.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgConverter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/ConverterSteps.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kSignature =
    "void vfh_BitImgConverter::inProcess() const";

ets_Float2DVec position(const egp_SpatialGraph& graphA, int32 idA) {
  const int32 index = graphA.nodeIndex(idA);
  if (index >= 0) return ets_Float2DVec(graphA.position(index));
  throw ert_Error("%s:\nreference graph has no node %i", kSignature, idA);
}

// Moves one corner of a rectangle to the origin, and returns where the other
// one is then.
ets_Float2DVec moveToCorner(egp_SpatialGraph& graphA, int32 upperLeftIdA,
                            int32 lowerRightIdA) {
  // The whole graph moves, so the position of the other corner is the size of the rectangle:
  // corners at (10, 20) and (74, 100) give 64 by 80.
  graphA.translate(-position(graphA, upperLeftIdA));
  return position(graphA, lowerRightIdA);
}

}  // namespace

void vfh_BitImgConverter::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  vcv_placeLandmarks(landmarker, carrier);
  if (!vfh_passesGate(carrier, minConfidence, minEyeDistance)) return;

  eim_ByteImage converted;
  const eim_ByteImage& image = vfh_brightness(carrier, converted);
  const auto& face = carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  // A copy, since the steps below change the graph, and refGraph has to serve further faces.
  egp_SpatialGraph reference = refGraph.object<egp_SpatialGraph>();
  if (!warpImage && warpGraph) {
    vfh_takeShape(face, egp_alt(face, reference, ets_RIGID_MIRROR), reference);
  }
  // Has to come before the corners are measured, as the size of the section depends on it.
  vfr_setEyeDistance(reference, eyeDistance, kSignature);
  const ets_Int2DVec size(moveToCorner(reference, upperLeftId, lowerRightId));
  eim_ByteImage section;
  if (warpImage) {
    vfs_bendFace(image, face, reference, size.x, size.y, section);
  } else {
    vfs_alignFace(image, face, reference, size.x, size.y, section);
  }

  vfh_BitImgCue cue;
  cue.binarize(section, filterRadius);
  if (storeGraph) cue.refGraph.set(reference);
  vcv_storeCue(cue, carrier);
}

FACE_NAMESPACE_END
