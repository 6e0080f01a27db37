#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_FITSCALE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_FITSCALE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// What fits take for zero.
constexpr float ege_tiny = 1e-20f;

// By how much points with one sum of squared distances from their centre have
// to grow to reach another one.
float ege_fitScale(float srcSumA, float dstSumA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_FITSCALE_H_
