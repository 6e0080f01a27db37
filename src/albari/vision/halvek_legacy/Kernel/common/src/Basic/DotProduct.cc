#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"

FACE_NAMESPACE_BEGIN

namespace {

// Sum is as wide as the result and may wrap around, which only unsigned types
// do.
template <typename Sum, typename Type>
Sum dotProduct(const Type* aA, const Type* bA, int32 sizeA) {
  Sum sum = 0;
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

FACE_NAMESPACE_END
