/*
 * Sums products of two runs, one pair at a time or one run against eight others. The integer
 * versions add in uint32 and cast the sum back to int32; the floating-point ones add in their own
 * type.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"

FACE_NAMESPACE_BEGIN

namespace {

// Sum is as wide as the result and may wrap around, which only unsigned types
// do.
template <typename Sum, typename Type>
Sum dotProduct(const Type* aA, const Type* bA, int32 sizeA) {
  Sum sum = 0;
  // Small integers are multiplied as int, where even -32768 * -32768 = 2^30 fits. The cast comes
  // before the addition, so that the sum wraps as unsigned.
  for (int32 i = 0; i < sizeA; ++i) sum += static_cast<Sum>(aA[i] * bA[i]);
  return sum;
}

}  // namespace

int32 ebs_dotProduct(const int8* aA, const int8* bA, int32 sizeA) {
  return static_cast<int32>(dotProduct<uint32>(aA, bA, sizeA));
}

int32 ebs_dotProduct(const int16* aA, const int16* bA, int32 sizeA) {
  return static_cast<int32>(dotProduct<uint32>(aA, bA, sizeA));
}

float ebs_dotProduct(const float* aA, const float* bA, int32 sizeA) {
  return dotProduct<float>(aA, bA, sizeA);
}

double ebs_dotProduct(const double* aA, const double* bA, int32 sizeA) {
  return dotProduct<double>(aA, bA, sizeA);
}

void ebs_dotProducts(const float* aA, const float* const (&bsA)[ebs_PRODUCTS],
                     int32 sizeA, float (&productsA)[ebs_PRODUCTS]) {
  const auto [b0, b1, b2, b3, b4, b5, b6, b7] = bsA;
  // One sum for each run, added in the order of the elements as in the single version.
  float s0 = 0, s1 = 0, s2 = 0, s3 = 0, s4 = 0, s5 = 0, s6 = 0, s7 = 0;
  for (int32 i = 0; i < sizeA; ++i) {
    const float a = aA[i];
    s0 += a * b0[i];
    s1 += a * b1[i];
    s2 += a * b2[i];
    s3 += a * b3[i];
    s4 += a * b4[i];
    s5 += a * b5[i];
    s6 += a * b6[i];
    s7 += a * b7[i];
  }
  // Stored after the loop, so the sums stay right even if productsA overlaps an input.
  const float products[] = {s0, s1, s2, s3, s4, s5, s6, s7};
  for (int32 k = 0; k < ebs_PRODUCTS; ++k) productsA[k] = products[k];
}

FACE_NAMESPACE_END
