/*
 * Reads and evaluates a scaled logistic curve.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/LogitSclOp.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vop_LogitSclOp::read(esm_InStream& inA) {
  ets_ScalarOperator::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFields(*this, [&](const char* labelA, float& fieldA) {
    // A field that is absent keeps the value the object had before, which is the default only in a
    // fresh object.
    if (ebs_hasField(inA, labelA)) reader(labelA, fieldA);
  });
  return inA;
}

float vop_LogitSclOp::map(float valueA) const {
  // Equals 1 / (1 + exp(-z)) for z = offset + factor * x, and levels off at 0 and 1 for large z.
  const double share = 0.5 + 0.5 * std::tanh(0.5 * (offset + factor * valueA));
  return static_cast<float>(minOut + share * (maxOut - minOut));
}

FACE_NAMESPACE_END
