/*
 * Tests that IndexedList keeps the order of insertion while it finds and erases members by value,
 * with 7 as the repeated value.
 */
#include "korvane/base/indexed_list.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace base {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

TEST(IndexedListTest, KeepsItsOrderAndItsRepeats) {
  IndexedList<int> list;
  for (int value : {7, 3, 7, 1}) list.push_back(value);
  EXPECT_THAT(list, ElementsAre(7, 3, 7, 1));
  EXPECT_EQ(list.count(7), 2u);
  EXPECT_FALSE(list.contains(2));
}

TEST(IndexedListTest, ErasesTheFirstOfEqualMembers) {
  IndexedList<int> list;
  for (int value : {7, 3, 7, 1}) list.push_back(value);
  // The remaining 7 must be the one behind 3, which shows that the first was erased.
  EXPECT_TRUE(list.EraseOne(7));
  EXPECT_THAT(list, ElementsAre(3, 7, 1));
  EXPECT_FALSE(list.EraseOne(8));
}

TEST(IndexedListTest, ErasesAllEqualMembers) {
  IndexedList<int> list;
  for (int value : {7, 3, 7}) list.push_back(value);
  EXPECT_EQ(list.EraseAll(7), 2u);
  EXPECT_EQ(list.EraseAll(3), 1u);
  EXPECT_THAT(list, IsEmpty());
  // Erasing what is already gone is no error.
  EXPECT_EQ(list.EraseAll(3), 0u);
}

}  // namespace
}  // namespace base
