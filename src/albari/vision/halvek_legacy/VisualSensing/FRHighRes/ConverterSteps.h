#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CONVERTERSTEPS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CONVERTERSTEPS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

// What the converters of this folder have in common.

// Whether the face is found well enough and large enough. If not, the carrier
// loses its cue. -1 takes every face.
bool vfh_passesGate(epi_CommonDCR& carrierA, float minConfidenceA,
                    float minEyeDistanceA);

// The brightness of the carrier's image, which is converted if need be.
const eim_ByteImage& vfh_brightness(const epi_CommonDCR& carrierA,
                                    eim_ByteImage& convertedA);

// Gives a reference graph the shape of a face, which the map brings there.
void vfh_takeShape(const egp_SpatialGraph& faceA, const ets_Float2DAlt& mapA,
                   egp_SpatialGraph& referenceA);

void vfh_subtractMean(ets_FloatVec& vecA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CONVERTERSTEPS_H_
