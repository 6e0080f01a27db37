/*
 * Pins down the generator's sequence for a seed and the order in which bytes leave a number.
 */
#include "util/random/mt_random.h"

#include <cstdint>
#include <memory>
#include <string>

#include "gtest/gtest.h"

namespace {

TEST(MTRandomTest, SeedDecidesTheNumbers) {
  MTRandom random(0);
  EXPECT_EQ(random.NextUint32(), 859730256u);
  EXPECT_EQ(random.NextUint32(), 3343965735u);
}

TEST(MTRandomTest, BytesOfANumberComeFromLowToHigh) {
  MTRandom numbers(5), bytes(5);
  const uint32_t first = numbers.NextUint32(), second = numbers.NextUint32();
  EXPECT_EQ(
      bytes.RandomBytes(3),
      std::string({static_cast<char>(first), static_cast<char>(first >> 8),
                   static_cast<char>(first >> 16)}));
  // Three bytes are gone, so the high byte is the last of the first number and the low byte begins
  // the second.
  EXPECT_EQ(bytes.NextUint16(), (first >> 24) << 8 | (second & 0xFF));
}

TEST(MTRandomTest, CloneContinuesWithinANumber) {
  MTRandom random(1);
  random.NextUint8();
  const std::unique_ptr<RandomBase> clone = random.Clone();
  // Nine bytes take the three left over, a whole number and two bytes of another.
  for (int i = 0; i < 9; ++i) EXPECT_EQ(clone->NextUint8(), random.NextUint8());
}

}  // namespace
