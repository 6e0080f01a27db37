#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_NORMALIZATION_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_NORMALIZATION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Brings faces to the same size before anybody compares them.

// How far the eyes, nodes 0 and 1, are from each other in the image. -1 if one
// is missing.
float vfr_eyeDistance(const egp_SpatialGraph& graphA);

// Scales a graph about its centre until its eyes are that far apart. Raises if
// it has no two; the signature is that of the caller.
void vfr_setEyeDistance(egp_SpatialGraph& graphA, float eyeDistanceA,
                        const char* signatureA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_NORMALIZATION_H_
