#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_LIMITS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_LIMITS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// What files and callers may ask for, where nothing useful lies beyond.

// No picture has more pixels along a side.
constexpr int32 eim_MAX_SIDE = 1 << 15;

// How many pixels along a side files may want an image of a face to have.
// Useful ones ask for some hundred, damaged ones for all memory.
constexpr int32 eim_MAX_FACE_SIDE = 8192;

// How many corners the outline of a face may have to fade what is around it.
// Each costs up to a millisecond.
constexpr int32 eim_MAX_OUTLINE = 16384;

// Raises in the name of a function if it has more.
void eim_requireFaceSize(int64 widthA, int64 heightA, const char* functionA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_LIMITS_H_
