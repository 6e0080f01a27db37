/*
 * Steps a multiplicative generator modulo 2147483647, on integers or on fractions that stand for
 * the same states.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Random.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr uint32 kModulus = 2147483647;

}  // namespace

uint32 ebs_nextRandom(uint32 stateA) {
  // 64 bits hold the product, which can exceed 32. Unclamped, 0 would stay 0.
  const uint64 state = std::clamp(stateA, 1u, kModulus - 1);
  return static_cast<uint32>(state * 16807 % kModulus);
}

double ebs_random(double stateA) {
  // Rounding undoes the error of the earlier division.
  const int32 state = ebs_toInt32(std::floor(stateA * kModulus + 0.5));
  return static_cast<double>(ebs_nextRandom(static_cast<uint32>(state))) /
         kModulus;
}

FACE_NAMESPACE_END
