/*
 * Sorts a range of an array in place with a heap, and lets an index array make the same moves. The
 * public functions choose the order and pass their name on for error messages; the two sort()
 * helpers check the range and hand it to heapSort() as a Run that starts at 0. There siftDown()
 * first builds the heap and then restores it each time the top has gone to the end. Which of two
 * equal elements moves is fixed by the comparisons here, so changing them or the loops can change
 * results.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Sort.h"

#include <functional>

FACE_NAMESPACE_BEGIN

namespace {

// A run of values, maybe with indices that follow them, and a hand that can
// hold one.
template <typename Type>
struct Run {
  // The place it leaves is a hole that move() and put() may overwrite. Each value taken has to be
  // put back once, or it is lost.
  void take(int32 i) {
    value = values[i];
    if (indices != nullptr) index = indices[i];
  }
  void move(int32 fromA, int32 toA) {
    values[toA] = values[fromA];
    if (indices != nullptr) indices[toA] = indices[fromA];
  }
  void put(int32 i) {
    values[i] = value;
    if (indices != nullptr) indices[i] = index;
  }

  // Point into the caller's arrays, so copies of a Run sort the same elements.
  Type* values;
  // Null if no indices follow.
  int32* indices;
  Type value = 0;
  int32 index = 0;
};

// Puts the held value into the heap from holeA to lastA, at holeA or below.
template <typename Type, typename Follows>
void siftDown(Run<Type>& runA, int32 holeA, int32 lastA, Follows follows) {
  const Type* const values = runA.values;
  // The children of i are 2 * i + 1 and 2 * i + 2. lastA is included, so a left child equal to
  // lastA has no sibling.
  for (int32 child = 2 * holeA + 1; child <= lastA; child = 2 * holeA + 1) {
    // Of equal children the left one is taken.
    if (child < lastA && follows(values[child + 1], values[child])) ++child;
    // A held value that equals the child stays above it.
    if (!follows(values[child], runA.value)) break;
    runA.move(child, holeA);
    holeA = child;
  }
  runA.put(holeA);
}

template <typename Type, typename Follows>
void heapSort(Run<Type> runA, int32 lastA, Follows follows) {
  // Places without children need no work; lastA / 2 may be one of them, and then its value is just
  // put back.
  for (int32 i = lastA / 2; i >= 0; --i) {
    runA.take(i);
    siftDown(runA, i, lastA, follows);
  }
  // The top belongs behind all that is left, so it takes the last place, whose value sinks from
  // the top of the shorter heap. From the heap 3, 1, 2 the 3 goes last and the 2 returns to the
  // top, which gives 2, 1, 3; the next round gives 1, 2, 3.
  for (int32 last = lastA; last >= 1; --last) {
    runA.take(last);
    runA.move(0, last);
    siftDown(runA, 0, last - 1, follows);
  }
}

template <typename Type, typename Follows>
void sort(const char* nameA, ert_TmplArr<Type>& arrA, int32 index1A,
          int32 index2A, Follows follows) {
  // Comes before the range check, so an empty or single-element range is accepted even outside the
  // array.
  if (index2A <= index1A) return;
  if (index1A < 0 || index2A >= arrA.size()) {
    throw ert_RangeError(
        "void %s( ert_TmplArr<Type>& arrA, int32 index1A, int32 index2A ): "
        "index invalid or out of range",
        nameA);
  }
  // Shifted so that the heap's root is element 0; the children are computed from there.
  heapSort<Type>({arrA.data + index1A, nullptr}, index2A - index1A, follows);
}

template <typename Type, typename Follows>
void sort(const char* nameA, ert_TmplArr<Type>& arrA,
          ert_TmplArr<int32>& indexArrA, int32 index1A, int32 index2A,
          Follows follows) {
  if (index2A <= index1A) return;
  const char* fault = nullptr;
  // The range is checked first, so its message wins if the sizes differ as well.
  if (index1A < 0 || index2A >= arrA.size()) {
    fault = "index invalid or out of range";
  } else if (arrA.size() != indexArrA.size()) {
    fault = "arrA and indexArrA are different size";
  }
  if (fault != nullptr) {
    throw ert_RangeError(
        "void %s( ert_TmplArr<Type>& arrA, ert_TmplArr<IndexType>& indexArrA, "
        "int32 index1A, int32 index2A ): %s",
        nameA, fault);
  }
  heapSort<Type>({arrA.data + index1A, indexArrA.data + index1A},
                 index2A - index1A, follows);
}

}  // namespace

template <typename Type>
void ebs_heapSortAscend(ert_TmplArr<Type>& arrA, int32 index1A, int32 index2A) {
  // With "greater" the largest value rises to the top and is moved to the end, which leaves the
  // range ascending.
  sort("ebs_heapSortAscend", arrA, index1A, index2A, std::greater<Type>());
}

template <typename Type>
void ebs_heapSortDescend(ert_TmplArr<Type>& arrA, int32 index1A,
                         int32 index2A) {
  sort("ebs_heapSortDescend", arrA, index1A, index2A, std::less<Type>());
}

template <typename Type>
void ebs_heapSortAscend(ert_TmplArr<Type>& arrA, ert_TmplArr<int32>& indexArrA,
                        int32 index1A, int32 index2A) {
  sort("ebs_heapSortAscend", arrA, indexArrA, index1A, index2A,
       std::greater<Type>());
}

template <typename Type>
void ebs_heapSortDescend(ert_TmplArr<Type>& arrA, ert_TmplArr<int32>& indexArrA,
                         int32 index1A, int32 index2A) {
  sort("ebs_heapSortDescend", arrA, indexArrA, index1A, index2A,
       std::less<Type>());
}

// The templates are defined in this file only, so each element type that callers use has to be
// listed below.
#define FACE_SORTS(Type)                                                     \
  template void ebs_heapSortAscend(ert_TmplArr<Type>&, int32, int32);        \
  template void ebs_heapSortDescend(ert_TmplArr<Type>&, int32, int32);       \
  template void ebs_heapSortAscend(ert_TmplArr<Type>&, ert_TmplArr<int32>&,  \
                                   int32, int32);                            \
  template void ebs_heapSortDescend(ert_TmplArr<Type>&, ert_TmplArr<int32>&, \
                                    int32, int32)

FACE_SORTS(float);
FACE_SORTS(int32);

FACE_NAMESPACE_END
