/*
 * Converts other numeric arrays to int32 and offers searching, counting, index lists and set-like
 * selection on the result. The methods that fill this array from others return it, so calls can be
 * chained. Those that pick elements or indices build a local array first and assign it last, so an
 * argument may be the very array that is being filled.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStatistics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ComplexArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DoubleArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Int64Arr.h"

FACE_NAMESPACE_BEGIN

namespace {

// Collects the positions whose elements pass the test, in ascending order. For (5, 1, 7) and a
// test for more than 4 it gives (0, 2).
template <typename Test>
void findIndexes(const ebs_IntArr& srcA, ebs_IntArr& indexArrA,
                 const Test& test) {
  ebs_IntArr indexes;
  for (int32 i = 0; i < srcA.size(); ++i) {
    if (test(srcA[i])) indexes.append(i);
  }
  // Assigned only after the loop: indexArrA may be srcA itself, and would otherwise change while
  // it is read.
  indexArrA = indexes;
}

}  // namespace

ebs_Object& ebs_IntArr::operator=(const ebs_Object& objectA) {
  const auto cut = [](auto element) { return ebs_toInt32(element); };
  if (const auto* const int64Arr = ebs_cast<ebs_Int64Arr>(objectA)) {
    // A plain cast instead of cut, so values out of range wrap: 4294967297, which is 2^32 + 1,
    // becomes 1.
    convertFrom(*int64Arr,
                [](int64 element) { return static_cast<int32>(element); });
  } else if (const auto* const floatArr = ebs_cast<ebs_FloatArr>(objectA)) {
    convertFrom(*floatArr, cut);
  } else if (const auto* const byteArr = ebs_cast<ebs_ByteArr>(objectA)) {
    convertFrom(*byteArr, cut);
  } else if (const auto* const doubleArr = ebs_cast<ebs_DoubleArr>(objectA)) {
    convertFrom(*doubleArr, cut);
  } else if (const auto* const complexArr = ebs_cast<ebs_ComplexArr>(objectA)) {
    convertFrom(*complexArr, [](const ebs_Complex& element) {
      return ebs_toInt32(element.abs());
    });
  } else if (const auto* const absPhaseArr =
                 ebs_cast<ebs_AbsPhaseArr>(objectA)) {
    convertFrom(*absPhaseArr, [](const ebs_AbsPhase& element) {
      return ebs_toInt32(element.abs);
    });
  } else {
    // An ebs_IntArr held as an ebs_Object comes here as well, since none of the casts above is for
    // it.
    return ebs_TmplArrObj::operator=(objectA);
  }
  return *this;
}

bool ebs_IntArr::operator==(const ebs_Object& objectA) const {
  const auto* const arr = ebs_cast<ebs_IntArr>(objectA);
  return arr != nullptr && std::equal(begin(), end(), arr->begin(), arr->end());
}

esm_InStream& ebs_IntArr::read(esm_InStream& inA) {
  return ebs_readArrOrList(ebs_Object::read(inA), *this);
}

int32 ebs_IntArr::min() const {
  return ebs_min(*this, "int32 ebs_IntArr::min() const");
}

int32 ebs_IntArr::max() const {
  return ebs_max(*this, "int32 ebs_IntArr::max() const");
}

int32 ebs_IntArr::minIndex() const {
  return ebs_minIndex(*this, "int32 ebs_IntArr::minIndex() const");
}

int32 ebs_IntArr::maxIndex() const {
  return ebs_maxIndex(*this, "int32 ebs_IntArr::maxIndex() const");
}

int32 ebs_IntArr::sum() const {
  // Added up as unsigned, because overflow of a signed integer is undefined. 2147483647 and 1 give
  // -2147483648.
  uint32 sum = 0;
  for (const int32 element : *this) sum += element;
  return static_cast<int32>(sum);
}

int32 ebs_IntArr::find(int32 valueA) const {
  // With no match std::find returns end(), so the difference is size(); contains() relies on this.
  return static_cast<int32>(std::find(begin(), end(), valueA) - begin());
}

int32 ebs_IntArr::count(int32 valueA) const {
  return static_cast<int32>(std::count(begin(), end(), valueA));
}

int32 ebs_IntArr::countGreater(int32 valueA) const {
  return static_cast<int32>(std::count_if(
      begin(), end(), [=](int32 element) { return element > valueA; }));
}

int32 ebs_IntArr::countLess(int32 valueA) const {
  // Each element is either less or not less, so one count gives the other: of 5 elements with 3
  // not less, 2 are less.
  return size() - countNotLess(valueA);
}

int32 ebs_IntArr::countNotLess(int32 valueA) const {
  return static_cast<int32>(std::count_if(
      begin(), end(), [=](int32 element) { return element >= valueA; }));
}

ebs_IntArr& ebs_IntArr::replace(int32 oldA, int32 newA) {
  std::replace(begin(), end(), oldA, newA);
  return *this;
}

ebs_IntArr& ebs_IntArr::indexesGreater(const ebs_IntArr& srcA, int32 valueA) {
  findIndexes(srcA, *this, [=](int32 element) { return element > valueA; });
  return *this;
}

ebs_IntArr& ebs_IntArr::indexesLess(const ebs_IntArr& srcA, int32 valueA) {
  findIndexes(srcA, *this, [=](int32 element) { return element < valueA; });
  return *this;
}

ebs_IntArr& ebs_IntArr::indexesNotLess(const ebs_IntArr& srcA, int32 valueA) {
  findIndexes(srcA, *this, [=](int32 element) { return element >= valueA; });
  return *this;
}

// Keeps the size, which has to be set before. With four elements, order 0 gives 0 1 2 3 and order
// 1 gives 3 2 1 0.
ebs_IntArr& ebs_IntArr::setIndexes(int32 orderA) {
  for (int32 i = 0; i < size(); ++i) {
    if (orderA == 0) data[i] = i;
    if (orderA == 1) data[i] = size() - 1 - i;
  }
  return *this;
}

ebs_IntArr& ebs_IntArr::setRange(int32 fromA, int32 toA) {
  // From 5 to 3 the step is -1 and the size (3 - 5) * -1 + 1 = 3, which gives 5, 4, 3. Equal ends
  // give one element, so the result is never empty. The distance plus one has to fit into int32.
  const int32 step = toA < fromA ? -1 : 1;
  size((toA - fromA) * step + 1, false);
  for (int32 i = 0; i < size(); ++i) data[i] = fromA + i * step;
  return *this;
}

ebs_IntArr& ebs_IntArr::select(const ebs_IntArr& srcA,
                               const ebs_IntArr& indexArrA) {
  // Built apart, as srcA or indexArrA may be this array. From (10, 20, 30) the indices (2, 0)
  // select (30, 10); an index may occur repeatedly.
  ebs_IntArr selected;
  selected.size(indexArrA.size(), false);
  for (int32 i = 0; i < selected.size(); ++i) selected[i] = srcA[indexArrA[i]];
  return *this = selected;
}

ebs_IntArr& ebs_IntArr::subArr(const ebs_IntArr& intArrA, int32 positionA,
                               int32 lengthA) {
  // Only negative arguments raise; those that are too large are cut to what is there.
  if (positionA < 0 || lengthA < 0) {
    throw ert_Error(
        "ebs_IntArr& ebs_IntArr::subArr( const ebs_IntArr& intArrA, int32 "
        "positionA, int32 lengthA ): positionA = %i or lengthA = %i is "
        "smaller 0",
        positionA, lengthA);
  }
  // Cutting the position first keeps the remaining length from becoming negative. Of 5 elements,
  // position 3 and length 10 give 2 elements, and position 9 becomes 5 and gives none.
  const int32 position = std::min(positionA, intArrA.size());
  ebs_IntArr part;
  part.size(std::min(lengthA, intArrA.size() - position), false);
  std::copy_n(intArrA.begin() + position, part.size(), part.begin());
  return *this = part;
}

ebs_IntArr& ebs_IntArr::intersect(const ebs_IntArr& aA, const ebs_IntArr& bA) {
  ebs_IntArr sorted;
  // Order 0 has to be the ascending one, since std::binary_search below needs ascending elements.
  // Only this copy is sorted, so bA stays as it is.
  sorted.sort(bA, 0);
  ebs_IntArr common;
  // Going through aA keeps its order and its duplicates: (3, 1, 3, 5) with (1, 3) gives (3, 1, 3).
  for (const int32 element : aA) {
    if (std::binary_search(sorted.begin(), sorted.end(), element))
      common.append(element);
  }
  return *this = common;
}

ebs_IntArr& ebs_IntArr::sort(const ebs_IntArr& srcA, int32 orderA) {
  *this = srcA;
  // Sorts the copy in place, so srcA keeps its order unless it is this array.
  ebs_sort(*this, orderA);
  return *this;
}

ebs_IntArr& ebs_IntArr::sort(const ebs_IntArr& srcA, int32 orderA,
                             ebs_IntArr& indexArrA) {
  *this = srcA;
  ebs_sort(*this, orderA, indexArrA);
  return *this;
}

FACE_NAMESPACE_END
