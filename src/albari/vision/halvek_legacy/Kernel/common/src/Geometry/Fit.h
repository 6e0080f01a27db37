#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_FIT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_FIT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

FACE_NAMESPACE_BEGIN

// What fits take for zero.
constexpr float ege_tiny = 1e-20f;

// By how much points with one sum of squared distances from their centre have
// to grow to reach another one.
float ege_fitScale(float srcSumA, float dstSumA);

// Whether points lie on a line, so that nothing tells what a linear map does
// beside it. Takes the sums of the products of their coordinates about the
// centre.
bool ege_isFlat(const ets_Float2DMat& productsA);
// Whether points in space are so close to a plane or a line that they tell
// nothing of turns out of the image: landmarks are only found to about a pixel.
bool ege_isShallow(const ets_Float3DMat& productsA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_FIT_H_
