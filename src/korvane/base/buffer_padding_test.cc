/*
 * Checks the printed method names against their numbers, and that comparison takes the region into
 * account.
 */
#include "korvane/base/buffer_padding.h"

#include <sstream>

#include "gtest/gtest.h"

namespace common::hardware {
namespace {

TEST(BufferPaddingTest, MethodNamesFollowTheStoredNumbers) {
  std::ostringstream text;
  // -1 and 7 lie just outside the named methods. They print nothing, which leaves only their
  // spaces at both ends of the text.
  for (int32_t number = -1; number <= 7; ++number) {
    text << static_cast<PaddingMethod>(number) << " ";
  }
  EXPECT_EQ(text.str(),
            " no_pad constant periodic symmetric mirror_image mirror_interior "
            "repeat_image  ");
}

TEST(BufferPaddingTest, PaddingsDifferByTheirRegion) {
  const BufferPadding a = {PaddingMethod::CONSTANT, 7, {0, 9, 0, 9}};
  BufferPadding b = a;
  EXPECT_EQ(a, b);
  b.padding_region.bottom = 8;
  EXPECT_NE(a, b);
}

}  // namespace
}  // namespace common::hardware
