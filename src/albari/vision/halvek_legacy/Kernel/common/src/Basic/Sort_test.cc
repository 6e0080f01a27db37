/*
 * Checks the sorts and the search in sorted values. For the heap sort, indices show which of the
 * equal elements went where, and the expected orders pin down its exact moves. For the bubble
 * sort, the ids show that equal elements keep their order.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Sort.h"

#include <gmock/gmock.h>

#include <initializer_list>
#include <vector>

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

template <typename Type>
ert_TmplArr<Type> makeArr(std::initializer_list<Type> valuesA) {
  ert_TmplArr<Type> arr;
  for (const Type& value : valuesA) arr.append(value);
  return arr;
}

TEST(HeapSortTest, SortsARangeOnly) {
  ert_TmplArr<float> arr = makeArr<float>({9, 3, 1, 2, 0});
  ebs_heapSortAscend(arr, 1, 3);
  // The 9 and the 0 lie outside the range and stay, though they are out of order.
  EXPECT_THAT(arr, ElementsAre(9, 1, 2, 3, 0));
  ebs_heapSortDescend(arr, 0, 4);
  EXPECT_THAT(arr, ElementsAre(9, 3, 2, 1, 0));
}

// Landmarks of equal confidence are taken in this order.
TEST(HeapSortTest, FixesTheOrderOfEqualElements) {
  ert_TmplArr<int32> ascending = makeArr<int32>({2, 1, 2, 1, 2});
  ert_TmplArr<int32> descending = ascending;
  ert_TmplArr<int32> indices = makeArr<int32>({0, 1, 2, 3, 4});
  ebs_heapSortAscend(ascending, indices, 0, 4);
  EXPECT_THAT(ascending, ElementsAre(1, 1, 2, 2, 2));
  // Equal elements trade places: the 2 of index 0 is on top of the first heap and so goes to the
  // very end, followed by those of indices 4 and 2 in front of it.
  EXPECT_THAT(indices, ElementsAre(1, 3, 2, 4, 0));

  indices = makeArr<int32>({0, 1, 2, 3, 4});
  ebs_heapSortDescend(descending, indices, 0, 4);
  EXPECT_THAT(descending, ElementsAre(2, 2, 2, 1, 1));
  EXPECT_THAT(indices, ElementsAre(4, 2, 0, 3, 1));
}

TEST(HeapSortTest, RefusesRangesOutside) {
  ert_TmplArr<int32> arr = makeArr<int32>({2, 1});
  ert_TmplArr<int32> indices = makeArr<int32>({0});
  EXPECT_THROW(ebs_heapSortAscend(arr, -1, 1), ert_RangeError);
  EXPECT_THROW(ebs_heapSortAscend(arr, 0, 2), ert_RangeError);
  // Allowed although the array has only two elements, since empty ranges return before the check.
  ebs_heapSortAscend(arr, 7, 7);  // Nothing to sort.
  try {
    // The range fits the values, so it is the shorter index array that raises.
    ebs_heapSortDescend(arr, indices, 0, 1);
    FAIL();
  } catch (const ert_RangeError& error) {
    EXPECT_THAT(error.text(),
                HasSubstr("arrA and indexArrA are different size"));
  }
  // The checks come before any move, so the refused calls left the array as it was.
  EXPECT_THAT(arr, ElementsAre(2, 1));
}

struct Detection {
  float confidence;
  int32 id;
};

// Ignores the id, so detections of the same confidence count as equal. The bubble sort needs no
// other operator.
bool operator>(const Detection& aA, const Detection& bA) {
  return aA.confidence > bA.confidence;
}

TEST(BubbleSortTest, KeepsTheOrderOfEqualElements) {
  ert_TmplList<Detection> list;
  for (const Detection& detection :
       {Detection{9, 0}, {1, 1}, {2, 2}, {1, 3}, {2, 4}, {9, 5}}) {
    list.append() = detection;
  }
  // Sorts confidences 1, 2, 1, 2 into 2, 2, 1, 1. The last 9 is outside the range and stays behind
  // them.
  ebs_bubbleSortDescend(list, 1, 4);
  std::vector<int32> ids;
  for (const Detection& detection : list) ids.push_back(detection.id);
  EXPECT_THAT(ids, ElementsAre(0, 2, 4, 1, 3, 5));
  EXPECT_THROW(ebs_bubbleSortDescend(list, 0, 6), ert_RangeError);
}

TEST(SearchSortedTest, FindsOrTellsWhereToInsert) {
  const ert_TmplArr<int32> ascending = makeArr<int32>({1, 3, 5});
  for (const int32 position : {0, 1, 2, 3}) {
    // The values 0, 2, 4 and 6 are all missing. For 4 the search stops at the 3 in position 1, and
    // since 4 follows 3 it gives 2.
    EXPECT_EQ(ebs_searchSorted(2 * position, ascending), position);
  }
  EXPECT_EQ(ebs_searchSorted(3, ascending), 1);
  EXPECT_EQ(ebs_searchSorted(5, ascending), 2);

  const ert_TmplArr<int32> descending = makeArr<int32>({5, 3, 1});
  EXPECT_EQ(ebs_searchSorted(3, descending), 1);
  // Smaller than all in a descending array, so its place is behind the last.
  EXPECT_EQ(ebs_searchSorted(0, descending), 3);

  const ert_TmplArr<int32> mixed = makeArr<int32>({5, 1, 3});
  // The indices 1, 2, 0 give the order 1, 3, 5. The result is a position in that order, not in the
  // array itself.
  EXPECT_EQ(ebs_searchSorted(4, mixed, makeArr<int32>({1, 2, 0})), 2);
  EXPECT_EQ(ebs_searchSorted(4, ert_TmplArr<int32>()), 0);
}

}  // namespace

FACE_NAMESPACE_END
