/*
 * Checks which fields decide whether two mappings mean the same line buffer.
 */
#include "korvane/compiler/representation/line_buffer_mapping.h"

#include "gtest/gtest.h"

namespace korvane {
namespace {

TEST(LineBufferMappingTest, ReadersShareALineBuffer) {
  LineBufferMapping first;
  first.address.pool_id = 3;
  first.size.type = common::hardware::MAPPING_FULLWIDTH;
  first.size.fb_rows = 4;
  LineBufferMapping second = first;
  second.line_buffer_name = "__in";
  second.address.ptr_id = 1;
  EXPECT_TRUE(IsSameLineBuffer(first, second));
  second.size.fb_rows = 5;
  EXPECT_FALSE(IsSameLineBuffer(first, second));
  // Starts again from first, so that only the slice bit differs and the row count cannot cause the
  // result.
  second = first;
  second.address.slice_id_lsb = 1;
  EXPECT_FALSE(IsSameLineBuffer(first, second));
}

}  // namespace
}  // namespace korvane
