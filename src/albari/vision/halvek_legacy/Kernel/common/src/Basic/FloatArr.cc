/*
 * Converts, compares, joins, sorts and sums up arrays of floats. Much of the work is left to
 * shared templates, which get the signature of the calling method for their messages. The sorting
 * methods first copy their source into this array and then order it in place; percentile() does
 * the same with a local array, so it leaves its own elements as they are.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStatistics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ComplexArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DoubleArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"

FACE_NAMESPACE_BEGIN

ebs_FloatArr& ebs_FloatArr::operator=(const ebs_DoubleArr& arrA) {
  convertFrom(arrA, [](double element) { return static_cast<float>(element); });
  return *this;
}

ebs_FloatArr& ebs_FloatArr::operator=(const ebs_ComplexArr& arrA) {
  convertFrom(arrA, [](const ebs_Complex& element) { return element.abs(); });
  return *this;
}

ebs_FloatArr& ebs_FloatArr::operator=(const ebs_AbsPhaseArr& arrA) {
  convertFrom(arrA, [](const ebs_AbsPhase& element) { return element.abs; });
  return *this;
}

bool ebs_FloatArr::operator==(const ebs_FloatArr& arrA) const {
  // Both ends are passed, so arrays of different lengths are unequal and neither is read past its
  // end.
  return std::equal(begin(), end(), arrA.begin(), arrA.end(),
                    &ebs_almostEqual<float>);
}

esm_InStream& ebs_FloatArr::read(esm_InStream& inA) {
  return ebs_readArrOrList(ebs_Object::read(inA), *this);
}

ebs_FloatArr& ebs_FloatArr::append(const ebs_FloatArr& arrA) {
  const int32 oldSize = size();
  const int32 count = arrA.size();  // It may be this very array.
  // The old elements have to survive the change of size, since only the new ones are copied below.
  size(oldSize + count, true);
  // The source is asked for its begin only now, because a change of size may have moved the
  // elements if it is this array.
  std::copy_n(arrA.begin(), count, begin() + oldSize);
  return *this;
}

ebs_FloatArr& ebs_FloatArr::operator*=(float factorA) {
  for (float& element : *this) element *= factorA;
  return *this;
}

float ebs_FloatArr::min() const {
  return ebs_min(*this, "float ebs_FloatArr::min() const");
}

float ebs_FloatArr::max() const {
  return ebs_max(*this, "float ebs_FloatArr::max() const");
}

int32 ebs_FloatArr::maxIndex() const {
  return ebs_maxIndex(*this, "int32 ebs_FloatArr::maxIndex() const");
}

float ebs_FloatArr::sum() const {
  // The start value 0.0 makes the sum run in double, so small elements are not lost beside a large
  // float total. It is rounded once, at the end.
  return static_cast<float>(std::accumulate(begin(), end(), 0.0));
}

float ebs_FloatArr::norm2() const { return ebs_dotProduct(data, data, size()); }

float ebs_FloatArr::mean() const {
  if (ebs_isEmpty(*this, "float ebs_FloatArr::mean() const")) return 0;
  return sum() / static_cast<float>(size());
}

float ebs_FloatArr::percentile(float fractionA) const {
  constexpr char kFunction[] =
      "float ebs_FloatArr::percentile( float fractionA ) const";
  if (size() == 0)
    throw ert_Error("%s: size %d is too small", kFunction, size());
  // Written as a negation so that NaN, for which every comparison is false, is refused as well.
  if (!(fractionA >= 0 && fractionA <= 1)) {
    throw ert_RangeError("%s: fractionA ( %f ) is out of range [0, 1]",
                         kFunction, fractionA);
  }
  ebs_FloatArr sorted;
  sorted.sort(*this, 0);
  // Rounds up to a whole place: of 4 elements, 0.5 gives 3 * 0.5 = 1.5, so place 2, the third
  // smallest. 0 gives the minimum and 1 the maximum.
  return sorted[ebs_toInt32(
      std::ceil(static_cast<float>(size() - 1) * fractionA))];
}

int32 ebs_FloatArr::countGreater(float valueA) const {
  return static_cast<int32>(std::count_if(
      begin(), end(), [=](float element) { return element > valueA; }));
}

ebs_FloatArr& ebs_FloatArr::sort(const ebs_FloatArr& srcA, int32 orderA) {
  *this = srcA;
  ebs_sort(*this, orderA);
  return *this;
}

ebs_FloatArr& ebs_FloatArr::sort(const ebs_FloatArr& srcA, int32 orderA,
                                 ebs_IntArr& indexArrA) {
  *this = srcA;
  // Sorting 3, 1, 2 in ascending order gives the places 1, 2, 0.
  ebs_sort(*this, orderA, indexArrA);
  return *this;
}

FACE_NAMESPACE_END
