/*
 * Provides assignment from other vector types and the arithmetic of double vectors, with the norm
 * and normalizing built on the dot product. The operations differ in how they treat lengths:
 * subtraction takes an empty vector as zeros and otherwise wants equal lengths, while the dot
 * product accepts a longer argument.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleVec.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ComplexVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

ets_DoubleVec& ets_DoubleVec::operator=(const ebs_Object& objectA) {
  if (ebs_cast<ets_FloatVec>(objectA) != nullptr ||
      ebs_cast<ets_ComplexVec>(objectA) != nullptr ||
      ebs_cast<ets_AbsPhaseVec>(objectA) != nullptr) {
    // Named with its class, because a plain assignment of objectA would call this operator again.
    ebs_DoubleArr::operator=(objectA);
    return *this;
  }
  return *this = ebs_convert<ets_DoubleVec>(
             objectA,
             "ets_DoubleVec& ets_DoubleVec::operator=( const ebs_Object& "
             "objectA )");
}

ets_DoubleVec& ets_DoubleVec::operator-=(const ets_DoubleVec& doubleVecA) {
  if (doubleVecA.size() == 0) return *this;
  // An empty vector minus (1, -2) gives (-1, 2). Two empty vectors have already returned above.
  if (size() == 0) return *this = -doubleVecA;
  if (size() != doubleVecA.size()) {
    throw ert_Error("%s:\ndoubleVecA.sizeE (%i) != sizeE (%i)",
                    "ets_DoubleVec& ets_DoubleVec::operator-=( const "
                    "ets_DoubleVec& doubleVecA )",
                    doubleVecA.size(), size());
  }
  std::transform(begin(), end(), doubleVecA.begin(), begin(),
                 std::minus<double>());
  return *this;
}

ets_DoubleVec& ets_DoubleVec::operator*=(double factorA) {
  for (double& element : *this) element *= factorA;
  return *this;
}

double ets_DoubleVec::dotPrd(const ets_DoubleVec& doubleVecA) const {
  if (doubleVecA.size() < size()) {
    throw ert_Error(
        "%s:\ndoubleVecA.sizeE (%i) < sizeE (%i)",
        "double ets_DoubleVec::dotPrd( const ets_DoubleVec& doubleVecA ) const",
        doubleVecA.size(), size());
  }
  // Only size() elements count, so the rest of a longer argument has no effect.
  return ebs_dotProduct(data, doubleVecA.data, size());
}

double ets_DoubleVec::norm() const { return std::sqrt(dotPrd(*this)); }

ets_DoubleVec& ets_DoubleVec::normalize() {
  const double length = norm();
  // The test avoids dividing by zero. The vector (3, 4) has length 5 and becomes (0.6, 0.8).
  if (length != 0) *this *= 1 / length;
  return *this;
}

FACE_NAMESPACE_END
