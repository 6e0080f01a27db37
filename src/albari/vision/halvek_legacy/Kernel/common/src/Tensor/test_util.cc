/*
 * Builds float vectors and matrices for tests, from listed elements or from pseudo-random numbers
 * that a seed determines.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Random.h"

FACE_NAMESPACE_BEGIN

ets_FloatVec floatVec(std::initializer_list<float> elementsA) {
  ets_FloatVec vec;
  for (const float element : elementsA) vec.append(element);
  return vec;
}

ets_FloatMat floatMat(
    std::initializer_list<std::initializer_list<float>> rowsA) {
  ets_FloatMat mat;
  for (const auto& row : rowsA) mat.append(floatVec(row));
  return mat;
}

ets_FloatMat randomMat(int32 widthA, int32 heightA, uint32 seedA) {
  ets_FloatMat mat(widthA, heightA);
  // Scales the first number by 2 to the 31st less 1, to a fraction. From there each state yields
  // the next, row by row.
  double state = ebs_nextRandom(seedA) / 2147483647.0;
  for (ets_FloatVec& row : mat) {
    for (float& element : row) {
      state = ebs_random(state);
      // Shifts the range to have 0 at its middle.
      element = static_cast<float>(state - 0.5);
    }
  }
  return mat;
}

FACE_NAMESPACE_END
