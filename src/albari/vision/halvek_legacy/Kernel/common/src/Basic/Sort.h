#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_SORT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_SORT_H_

#include <iterator>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplList.h"

FACE_NAMESPACE_BEGIN

// Sort the elements from index1A to index2A, both included, of floats and
// int32s. Equal elements trade places, but always in the same way, on which
// results depend. An index array follows its values.
template <typename Type>
void ebs_heapSortAscend(ert_TmplArr<Type>& arrA, int32 index1A, int32 index2A);
template <typename Type>
void ebs_heapSortDescend(ert_TmplArr<Type>& arrA, int32 index1A, int32 index2A);
template <typename Type>
void ebs_heapSortAscend(ert_TmplArr<Type>& arrA, ert_TmplArr<int32>& indexArrA,
                        int32 index1A, int32 index2A);
template <typename Type>
void ebs_heapSortDescend(ert_TmplArr<Type>& arrA, ert_TmplArr<int32>& indexArrA,
                         int32 index1A, int32 index2A);

// The same for short lists of anything that has an order. Equal elements stay
// in theirs.
template <typename Type>
void ebs_bubbleSortDescend(ert_TmplList<Type>& listA, int32 index1A,
                           int32 index2A) {
  if (index2A <= index1A) return;
  if (index1A < 0 || index2A >= listA.size()) {
    throw ert_RangeError(
        "void ebs_bubbleSortDescend( ert_TmplList<Type>& listA, int32 index1A, "
        "int32 index2A ): index invalid or out of range");
  }
  const auto first = std::next(listA.begin(), index1A);
  const auto last = std::next(first, index2A - index1A);
  for (bool hasSwapped = true; hasSwapped;) {
    hasSwapped = false;
    for (auto element = last; element != first; --element) {
      const auto previous = std::prev(element);
      if (!(*element > *previous)) continue;
      std::swap(*element, *previous);
      hasSwapped = true;
    }
  }
}

// Where a value stands among sorted ones, or where it would have to be
// inserted; they may ascend or descend. valueAtA( i ) is the i-th of them.
template <typename Type, typename ValueAt>
int32 ebs_searchSortedBy(const Type& valueA, int32 sizeA,
                         const ValueAt& valueAtA) {
  if (sizeA < 1) return 0;
  const bool descending = valueAtA(0) > valueAtA(sizeA - 1);
  const auto follows = [&](const Type& firstA, const Type& secondA) {
    return descending ? secondA > firstA : firstA > secondA;
  };
  int32 step = 1;
  while (step < sizeA - step) step *= 2;
  int32 position = 0;
  for (; step >= 1; step /= 2) {
    const int32 next = position + step;
    if (next < sizeA && !follows(valueAtA(next), valueA)) position = next;
  }
  return follows(valueA, valueAtA(position)) ? position + 1 : position;
}

template <typename Type>
int32 ebs_searchSorted(const Type& valueA, const ert_TmplArr<Type>& arrA) {
  return ebs_searchSortedBy(valueA, arrA.size(),
                            [&](int32 i) -> const Type& { return arrA[i]; });
}

// Through an index array that puts the values in order.
template <typename Type>
int32 ebs_searchSorted(const Type& valueA, const ert_TmplArr<Type>& arrA,
                       const ert_TmplArr<int32>& indexArrA) {
  return ebs_searchSortedBy(valueA, arrA.size(), [&](int32 i) -> const Type& {
    return arrA[indexArrA[i]];
  });
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_SORT_H_
