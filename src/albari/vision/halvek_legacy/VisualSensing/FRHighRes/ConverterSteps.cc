/*
 * Holds steps shared by the converters: the gate that turns faces away, access to a grey image,
 * bending a reference graph to a face, and removing the mean of a vector.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/ConverterSteps.h"

#include <numeric>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

FACE_NAMESPACE_BEGIN

bool vfh_passesGate(epi_CommonDCR& carrierA, float minConfidenceA,
                    float minEyeDistanceA) {
  // Put off until needed, so that with a limit of -1 the graph is not looked up here.
  const auto eyeDistance = [&] {
    return vfr_eyeDistance(
        carrierA.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH));
  };
  const bool fails =
      (minConfidenceA != -1 && carrierA.confidence() < minConfidenceA) ||
      (minEyeDistanceA != -1 && eyeDistance() < minEyeDistanceA);
  // A cue from an earlier run must not survive for a face that is turned away.
  if (fails) carrierA.remove(epi_MAIN_VISUAL_CUE);
  return !fails;
}

const eim_ByteImage& vfh_brightness(const epi_CommonDCR& carrierA,
                                    eim_ByteImage& convertedA) {
  const auto& image = carrierA.object<eim_Image>(epi_MAIN_BYTE_IMAGE);
  const auto* const brightness = ebs_cast<eim_ByteImage>(image);
  // The result refers either to the carrier's own image or to convertedA, so both must outlive its
  // use.
  return brightness != nullptr ? *brightness : convertedA = image;
}

void vfh_takeShape(const egp_SpatialGraph& faceA, const ets_Float2DAlt& mapA,
                   egp_SpatialGraph& referenceA) {
  egp_SpatialGraph face = faceA;
  // Works on a copy, so the caller's face keeps its coordinates.
  face.mapXY(mapA);
  referenceA.mapXY(egp_rbfMap(referenceA, face, ets_RIGID_MIRROR,
                              ege_RBF_THIN_PLATE_SPLINE));
}

void vfh_subtractMean(ets_FloatVec& vecA) {
  if (vecA.size() == 0) return;
  const double sum = std::accumulate(vecA.begin(), vecA.end(), 0.0);
  const auto mean = static_cast<float>(sum / vecA.size());
  for (float& element : vecA) element -= mean;
}

FACE_NAMESPACE_END
