#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DOTPRODUCT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DOTPRODUCT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// The sum of the products of two runs of equally many elements; 0 for a size
// below 1.
//
// Trained models expect these very sums. Floating-point ones are formed in the
// order of the elements, each step rounded: (1e8, 1, -1e8) times (1, 1, 1) is
// 0. Integer ones wrap around, which takes more than 131,071 products of int8.
int32 ebs_dotProduct(const int8* aA, const int8* bA, int32 sizeA);
int32 ebs_dotProduct(const int16* aA, const int16* bA, int32 sizeA);
float ebs_dotProduct(const float* aA, const float* bA, int32 sizeA);
double ebs_dotProduct(const double* aA, const double* bA, int32 sizeA);

// The same sums of one run with each of several others. No step of one sum has
// to wait for another one.
constexpr int32 ebs_PRODUCTS = 8;
void ebs_dotProducts(const float* aA, const float* const (&bsA)[ebs_PRODUCTS],
                     int32 sizeA, float (&productsA)[ebs_PRODUCTS]);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DOTPRODUCT_H_
