/*
 * Samples codes inside the size table and beyond it.
 */
#include "base/data_type_size.h"

#include "gtest/gtest.h"

namespace {

TEST(DataTypeSizeTest, FollowsTheCodeAndKnowsItsEnd) {
  EXPECT_EQ(DataTypeSize(0), 0);
  EXPECT_EQ(DataTypeSize(1), 2);
  EXPECT_EQ(DataTypeSize(2), 4);
  EXPECT_EQ(DataTypeSize(4), 1);
  EXPECT_EQ(DataTypeSize(11), 8);
  // The table's last code is 11, so 12 is the first unknown one.
  EXPECT_EQ(DataTypeSize(12), 0);
  EXPECT_EQ(DataTypeSize(0xffffffff), 0);
}

}  // namespace
