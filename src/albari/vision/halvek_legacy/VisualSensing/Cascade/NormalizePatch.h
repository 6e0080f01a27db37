#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_NORMALIZEPATCH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_NORMALIZEPATCH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"

FACE_NAMESPACE_BEGIN

// Prepare pieces of faces for a look at their texture.

// Blends a square patch into its mean towards the border, so that its spectrum
// shows the patch and not the cut.
void vfr_fadeToMean(eim_FloatImage& patchA);

// To mean 0 and standard deviation 1. A uniform patch becomes 0.
void vfr_standardize(eim_FloatImage& patchA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_NORMALIZEPATCH_H_
