#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PATCHCODE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PATCHCODE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/TmplImage.h"

FACE_NAMESPACE_BEGIN

// A compressed form of byte images that loses nothing. The image is cut into
// patches of 4 x 4 pixels, row by row, smaller ones at the right and at the
// bottom. Each takes a byte for the number of bits per pixel, from 0 to 8, and
// a byte for its smallest pixel; then come the differences to that, highest bit
// first, and zeros up to a whole byte.
ebs_ByteArr eim_encodePatches(const eim_TmplImage<uint8>& imageA);

// Fills an image of that size. Raises for codes that are none or too short, for
// these before it takes any memory.
void eim_decodePatches(const ebs_ByteArr& codeA, int32 widthA, int32 heightA,
                       eim_TmplImage<uint8>& imageA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PATCHCODE_H_
