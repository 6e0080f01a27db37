/*
 * Measures how far apart the eyes of a graph are, and scales graphs to a wanted eye distance.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

float vfr_eyeDistance(const egp_SpatialGraph& graphA) {
  return vde_RefDistance(0, 1, 0).distanceInImage(graphA);
}

void vfr_setEyeDistance(egp_SpatialGraph& graphA, float eyeDistanceA,
                        const char* signatureA) {
  const float distance = vfr_eyeDistance(graphA);
  // Negated so that NaN is refused as well, along with the -1 of a missing eye and the 0 of
  // coinciding ones, which can't be divided by.
  if (!(distance > 0)) {
    throw ert_Error("%s:\nreference graph has no eye nodes", signatureA);
  }
  graphA.scale(eyeDistanceA / distance, graphA.center());
}

FACE_NAMESPACE_END
