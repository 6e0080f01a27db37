/*
 * Fills an array of doubles from other kinds of arrays, compares it with a tolerance and computes
 * simple statistics. Assignment tries one source class after another and converts element by
 * element, leaving other sources to the base class. The extremes come from shared helpers, which
 * get the caller's signature as text.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DoubleArr.h"

#include <algorithm>
#include <numeric>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStatistics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ComplexArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ebs_DoubleArr::operator=(const ebs_Object& objectA) {
  // Generic, so that it serves the float, byte and int elements alike.
  const auto widen = [](auto element) { return static_cast<double>(element); };
  if (const auto* const floatArr = ebs_cast<ebs_FloatArr>(objectA)) {
    convertFrom(*floatArr, widen);
  } else if (const auto* const byteArr = ebs_cast<ebs_ByteArr>(objectA)) {
    convertFrom(*byteArr, widen);
  } else if (const auto* const intArr = ebs_cast<ebs_IntArr>(objectA)) {
    convertFrom(*intArr, widen);
  } else if (const auto* const complexArr = ebs_cast<ebs_ComplexArr>(objectA)) {
    // Keeps the magnitude and drops the phase; the abs-phase branch below reads a magnitude that
    // is already stored.
    convertFrom(*complexArr,
                [](const ebs_Complex& element) { return element.abs(); });
  } else if (const auto* const absPhaseArr =
                 ebs_cast<ebs_AbsPhaseArr>(objectA)) {
    convertFrom(*absPhaseArr,
                [](const ebs_AbsPhase& element) { return element.abs; });
  } else {
    return ebs_TmplArrObj::operator=(objectA);
  }
  return *this;
}

bool ebs_DoubleArr::operator==(const ebs_DoubleArr& arrA) const {
  // With both ends given, arrays of different lengths are unequal, and two empty ones equal. The
  // tolerance isn't transitive: 1 equals 1.00008, which equals 1.00016, but 1 doesn't equal
  // 1.00016. An array with a not-a-number doesn't even equal itself.
  return std::equal(begin(), end(), arrA.begin(), arrA.end(),
                    &ebs_almostEqual<double>);
}

double ebs_DoubleArr::min() const {
  return ebs_min(*this, "double ebs_DoubleArr::min() const");
}

double ebs_DoubleArr::max() const {
  return ebs_max(*this, "double ebs_DoubleArr::max() const");
}

int32 ebs_DoubleArr::minIndex() const {
  return ebs_minIndex(*this, "int32 ebs_DoubleArr::minIndex() const");
}

double ebs_DoubleArr::sum() const {
  if (ebs_isEmpty(*this, "float ebs_DoubleArr::sum() const")) return 0;
  // The start value sets the type of the sum: an integer 0 would cut off fractions at each step.
  return std::accumulate(begin(), end(), 0.0);
}

FACE_NAMESPACE_END
