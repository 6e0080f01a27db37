/*
 * Compares the list with a std::vector under random changes, then checks that elements keep their
 * addresses and that bad positions are handled. Addresses matter because callers may hold
 * references while the list changes.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplList.h"

#include <gmock/gmock.h>

#include <random>
#include <vector>

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;

TEST(TmplListTest, InsertsAndRemovesAnywhere) {
  // The fixed seed repeats the same steps in every run.
  std::mt19937 random(1);
  std::vector<int32> expected;
  ert_TmplList<int32> list;
  for (int32 i = 0; i < 2000; ++i) {
    // One more than the elements, so that insertion at the end occurs, too.
    const int32 position = random() % (expected.size() + 1);
    if (random() % 3 > 0) {
      expected.insert(expected.begin() + position, i);
      list.insert(position) = i;
    } else if (position < list.size()) {
      expected.erase(expected.begin() + position);
      list.remove(position);
    }
    if (!expected.empty()) {
      const int32 other = random() % expected.size();
      ASSERT_EQ(list[other], expected[other]);
    }
  }
  EXPECT_THAT(list, testing::ElementsAreArray(expected));
}

TEST(TmplListTest, ElementsStayWhereTheyAre) {
  ert_TmplList<int32> list;
  const int32* const first = &(list.append() = 1);
  list.append() = 2;
  list.insert(0) = 0;
  EXPECT_EQ(&list[1], first);
  ert_TmplList<int32> copy = list;
  copy.setSize(4);
  // The element that setSize() adds is value-initialised, hence 0.
  EXPECT_THAT(copy, ElementsAre(0, 1, 2, 0));
  copy.setSize(1);
  const int32* const zeroth = &list[0];
  // Drops two elements and gives the remaining one a new value in its old place.
  list = copy;
  EXPECT_THAT(list, ElementsAre(0));
  EXPECT_EQ(&list[0], zeroth);
}

TEST(TmplListTest, ChecksPositions) {
  ert_TmplList<int32> list;
  EXPECT_THROW(list[0], ert_RangeError);
  // Insertion takes positions up to the size, so an empty list takes only 0.
  EXPECT_THROW(list.insert(1), ert_RangeError);
  list.append();
  list.remove(-1);
  list.remove(1);
  EXPECT_EQ(list.size(), 1);
}

}  // namespace

FACE_NAMESPACE_END
