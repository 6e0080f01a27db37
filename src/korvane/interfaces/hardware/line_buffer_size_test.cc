/*
 * Shows that numbers of another type change neither equality nor the text.
 */
#include "korvane/interfaces/hardware/line_buffer_size.h"

#include <sstream>

#include "gtest/gtest.h"

namespace common::hardware {
namespace {

TEST(LineBufferSizeTest, OnlyNumbersOfItsTypeCount) {
  LineBufferSize a, b;
  a.type = b.type = MAPPING_CONSTANT;
  a.cb_num_entries = b.cb_num_entries = 8;
  a.fb_rows = 3;
  EXPECT_EQ(a, b);
  // Under this type fb_rows counts: 3 against the default of -1, which also makes `b` invalid.
  a.type = b.type = MAPPING_FULLWIDTH;
  EXPECT_NE(a, b);
  EXPECT_TRUE(a.IsValid());
  EXPECT_FALSE(b.IsValid());

  a.type = MAPPING_SLIDING;
  b = a;
  // Differs only in the offset, which equality leaves out.
  b.fb_offset = a.fb_offset - 4;
  EXPECT_EQ(a, b);
  b.sb_cols = a.sb_cols + 4;
  EXPECT_NE(a, b);

  a.type = MAPPING_FULLWIDTH;
  std::ostringstream text;
  text << a;
  EXPECT_EQ(text.str(),
            " buffer_type: MAPPING_FULLWIDTH fb_rows: 3 reuse_rows: 0");
}

}  // namespace
}  // namespace common::hardware
