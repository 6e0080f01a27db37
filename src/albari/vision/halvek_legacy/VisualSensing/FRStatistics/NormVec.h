#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_NORMVEC_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_NORMVEC_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

// The pixels of an image, row by row, as a vector of length 1 and mean 0:
// without its brightness and contrast. A uniform image gives zeros.
ets_FloatVec vfs_normVec(const eim_ByteImage& imageA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_NORMVEC_H_
