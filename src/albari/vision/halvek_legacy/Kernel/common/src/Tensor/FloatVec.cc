/*
 * Does the arithmetic of float vectors and converts other vectors to them. Sums and differences
 * treat an empty operand as zero before they compare sizes, and a mismatch raises before an
 * element changes. normalize() rests on norm(), and that on dotPrd().
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ComplexVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleVec.h"

FACE_NAMESPACE_BEGIN

namespace {

// Raises unless the sizes agree. The caller passes its own signature, which opens the message.
void requireSize(const ets_FloatVec& floatVecA, int32 sizeA,
                 const char* functionA) {
  if (floatVecA.size() == sizeA) return;
  throw ert_Error("%s:\nfloatVecA.sizeE (%i) != sizeE (%i)", functionA,
                  floatVecA.size(), sizeA);
}

}  // namespace

ets_FloatVec& ets_FloatVec::operator=(const ebs_Object& objectA) {
  // ebs_cast gives null where the class does not fit, so the cases are tried in turn. What is left
  // goes to ebs_convert, which raises for a foreign class, even for a plain ebs_FloatArr.
  if (const auto* vecPtr = ebs_cast<ets_DoubleVec>(objectA)) {
    // Naming the base class picks its conversion of the numbers and keeps this operator from
    // calling itself.
    ebs_FloatArr::operator=(*vecPtr);
  } else if (const auto* vecPtr = ebs_cast<ets_ComplexVec>(objectA)) {
    ebs_FloatArr::operator=(*vecPtr);
  } else if (const auto* vecPtr = ebs_cast<ets_AbsPhaseVec>(objectA)) {
    ebs_FloatArr::operator=(*vecPtr);
  } else if (const auto* vecPtr = ebs_cast<ets_CompactVec>(objectA)) {
    vecPtr->expand(*this);
  } else {
    *this = ebs_convert<ets_FloatVec>(
        objectA,
        "ets_FloatVec& ets_FloatVec::operator=( const ebs_Object& objectA )");
  }
  return *this;
}

ets_FloatVec& ets_FloatVec::operator+=(const ets_FloatVec& floatVecA) {
  if (floatVecA.size() == 0) return *this;
  if (size() == 0) return *this = floatVecA;
  requireSize(floatVecA, size(),
              "ets_FloatVec& ets_FloatVec::operator+=( const ets_FloatVec& "
              "floatVecA )");
  for (int32 i = 0; i < size(); ++i) data[i] += floatVecA[i];
  return *this;
}

ets_FloatVec& ets_FloatVec::operator-=(const ets_FloatVec& floatVecA) {
  if (floatVecA.size() == 0) return *this;
  // Zero minus the vector: an empty one minus (1, 2) gives (-1, -2).
  if (size() == 0) return *this = -floatVecA;
  requireSize(floatVecA, size(),
              "ets_FloatVec& ets_FloatVec::operator-=( const ets_FloatVec& "
              "floatVecA )");
  for (int32 i = 0; i < size(); ++i) data[i] -= floatVecA[i];
  return *this;
}

ets_FloatVec ets_FloatVec::operator-() const {
  ets_FloatVec vec(*this);
  for (float& element : vec) element = -element;
  return vec;
}

ets_FloatVec ets_FloatVec::operator*(float factorA) const {
  ets_FloatVec vec(*this);
  vec *= factorA;
  return vec;
}

float ets_FloatVec::dotPrd(const ets_FloatVec& floatVecA) const {
  if (floatVecA.size() < size()) {
    throw ert_Error(
        "%s:\nfloatVecA.sizeE (%i) < sizeE (%i)",
        "float ets_FloatVec::dotPrd( const ets_FloatVec& floatVecA ) const",
        floatVecA.size(), size());
  }
  // Stops at the length of this vector: (1, 2) by (1, 2, 3) gives 1 + 4 = 5.
  return ebs_dotProduct(data, floatVecA.data, size());
}

float ets_FloatVec::norm() const { return std::sqrt(dotPrd(*this)); }

ets_FloatVec& ets_FloatVec::normalize() {
  const float length = norm();
  // Avoids a division by zero. For (3, 4) the length is 5, the factor 0.2 and the result (0.6,
  // 0.8).
  if (length != 0) *this *= 1 / length;
  return *this;
}

ets_FloatVec ets_FloatVec::part(int32 lengthA, int32 startA) const {
  // The start is clamped first, so that size() - start cannot be negative as the upper limit of
  // the length. Of four elements, part(10, 3) gives start 3 and length 1, and part(2, 9) gives
  // start 4 and length 0.
  const int32 start = std::clamp(startA, 0, size());
  const int32 length = std::clamp(lengthA, 0, size() - start);
  ets_FloatVec vec;
  vec.size(length, false);
  std::copy_n(data + start, length, vec.data);
  return vec;
}

FACE_NAMESPACE_END
