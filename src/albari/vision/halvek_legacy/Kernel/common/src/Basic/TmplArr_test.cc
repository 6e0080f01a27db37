/*
 * Checks how the array grows, shrinks, copies and refuses sizes. Several tests look at the
 * allocated size, since it decides whether a call keeps the old memory or moves the elements.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArr.h"

#include <gmock/gmock.h>

#include <string>
#include <utility>

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;

// Holds 1 to sizeA. It grows by append(), so three elements have memory for four.
ert_TmplArr<int32> makeArr(int32 sizeA) {
  ert_TmplArr<int32> arr;
  for (int32 i = 1; i <= sizeA; ++i) arr.append(i);
  return arr;
}

TEST(TmplArrTest, DoublesItsMemory) {
  ert_TmplArr<int32> arr;
  for (const int32 allocated : {1, 2, 4, 4, 8}) {
    arr.append(7);
    EXPECT_EQ(arr.allocatedSize(), allocated);
  }
}

TEST(TmplArrTest, ShowsOldElementsWhenItGrowsBack) {
  ert_TmplArr<int32> arr = makeArr(3);
  // The memory stays, so even without a request to keep them the elements 2 and 3 come back.
  arr.size(1, false);
  arr.size(3, false);
  EXPECT_THAT(arr, ElementsAre(1, 2, 3));
}

TEST(TmplArrTest, KeepsTheFirstElementsOnRequest) {
  ert_TmplArr<int32> arr = makeArr(2);
  arr.size(100, true);
  EXPECT_EQ(arr[0], 1);
  EXPECT_EQ(arr[1], 2);
  arr.exactSize = true;
  // With exactSize set, memory for 100 no longer serves for 1, and the element moves.
  arr.size(1, true);
  EXPECT_EQ(arr.allocatedSize(), 1);
  EXPECT_EQ(arr[0], 1);
  arr.append(5);
  EXPECT_EQ(arr.allocatedSize(), 2);
  arr.size(0, false);
  EXPECT_FALSE(arr.ownData());
}

TEST(TmplArrTest, CopiesElementsAndAppendsItsOwn) {
  ert_TmplArr<std::string> arr;
  arr.append("a string too long to be stored in place");
  const ert_TmplArr<std::string> copy = arr;
  // The memory is full at sizes 1, 2 and 4, where the appended element lies in the memory about to
  // be replaced.
  for (int32 i = 0; i < 4; ++i) arr.append(arr[0]);
  EXPECT_THAT(arr, testing::Each(copy[0]));
  EXPECT_EQ(arr.size(), 5);
  arr = std::as_const(arr);
  EXPECT_EQ(arr.size(), 5);
}

TEST(TmplArrTest, RefusesNegativeSizes) {
  ert_TmplArr<int32> arr = makeArr(2);
  EXPECT_THROW(arr.size(-1, true), ert_RangeError);
  EXPECT_THAT(arr, ElementsAre(1, 2));
}

}  // namespace

FACE_NAMESPACE_END
