/*
 * Computes extremes, their places and sorted orders for arrays of numbers, as shared code behind
 * the array classes. The four statistics first ask ebs_isEmpty(), which warns in the caller's
 * name, and then give 0. The sorting functions work in place and give no warning.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ARRSTATISTICS_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ARRSTATISTICS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Sort.h"

FACE_NAMESPACE_BEGIN

// What several arrays of numbers offer.

// Whether there is nothing to compute. Warns then; the signature is that of the
// statistic.
template <typename Type>
bool ebs_isEmpty(const ert_TmplArr<Type>& arrA, const char* signatureA) {
  if (arrA.size() > 0) return false;
  ert_warn("%s: array is empty", signatureA);
  return true;
}

template <typename Type>
Type ebs_min(const ert_TmplArr<Type>& arrA, const char* signatureA) {
  if (ebs_isEmpty(arrA, signatureA)) return 0;
  // Starts from an element instead of 0, which would be wrong for { 3, 5 }.
  Type min = arrA[0];
  for (const Type element : arrA) {
    if (!(element > min)) min = element;
  }
  return min;
}

template <typename Type>
Type ebs_max(const ert_TmplArr<Type>& arrA, const char* signatureA) {
  if (ebs_isEmpty(arrA, signatureA)) return 0;
  // Starting from 0 would be wrong for { -3, -5 }.
  Type max = arrA[0];
  for (const Type element : arrA) {
    if (!(element < max)) max = element;
  }
  return max;
}

template <typename Type>
int32 ebs_minIndex(const ert_TmplArr<Type>& arrA, const char* signatureA) {
  if (ebs_isEmpty(arrA, signatureA)) return 0;
  // Of equal elements the first one counts: { 2, 1, 1 } gives 1. A result of 0 may also mean an
  // empty array, which the warning tells apart.
  return static_cast<int32>(std::min_element(arrA.begin(), arrA.end()) -
                            arrA.begin());
}

template <typename Type>
int32 ebs_maxIndex(const ert_TmplArr<Type>& arrA, const char* signatureA) {
  if (ebs_isEmpty(arrA, signatureA)) return 0;
  return static_cast<int32>(std::max_element(arrA.begin(), arrA.end()) -
                            arrA.begin());
}

// Ascending for 0, descending for 1; other orders change nothing.
template <typename Type>
void ebs_sort(ert_TmplArr<Type>& arrA, int32 orderA) {
  // The bounds are the first and the last index, so an empty array passes 0 and -1.
  if (orderA == 0) ebs_heapSortAscend(arrA, 0, arrA.size() - 1);
  if (orderA == 1) ebs_heapSortDescend(arrA, 0, arrA.size() - 1);
}

// The index array receives the places that the elements had.
template <typename Type>
void ebs_sort(ert_TmplArr<Type>& arrA, int32 orderA,
              ert_TmplArr<int32>& indexArrA) {
  indexArrA.size(arrA.size(), false);
  // Starts with each element at its own place; sorting then moves both arrays together. Ascending,
  // { 30, 10, 20 } gives the indexes { 1, 2, 0 }. With another order the indexes stay 0, 1, 2.
  for (int32 i = 0; i < arrA.size(); ++i) indexArrA[i] = i;
  if (orderA == 0) ebs_heapSortAscend(arrA, indexArrA, 0, arrA.size() - 1);
  if (orderA == 1) ebs_heapSortDescend(arrA, indexArrA, 0, arrA.size() - 1);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_ARRSTATISTICS_H_
