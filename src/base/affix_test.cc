/*
 * Tries affixes against texts that are longer, equal or shorter.
 */
#include "base/affix.h"

#include "gtest/gtest.h"

namespace {

TEST(AffixTest, TextMayBeShorterOrEqual) {
  EXPECT_TRUE(base::starts_with("mem:zone", "mem:"));
  EXPECT_FALSE(base::starts_with("me", "mem:"));
  // The affix is there, but not at the very start.
  EXPECT_FALSE(base::starts_with("a mem:", "mem:"));
  EXPECT_TRUE(base::ends_with(".buffer", ".buffer"));
  EXPECT_FALSE(base::ends_with("a", ".buffer"));
  EXPECT_FALSE(base::ends_with("x.buffer ", ".buffer"));
}

}  // namespace
