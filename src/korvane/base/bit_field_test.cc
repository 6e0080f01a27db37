/*
 * Checks the bit functions with worked numbers, a sweep over offsets and widths, and arguments
 * that must end the program.
 */
#include "korvane/base/bit_field.h"

#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace base {
namespace {

using testing::ElementsAre;

TEST(BitFieldTest, InsertsAcrossBytesAndKeepsTheRest) {
  std::vector<uint8_t> bytes(2);
  InsertBits(bytes.data(), 4, 8, 0xab);
  EXPECT_THAT(bytes, ElementsAre(0xb0, 0x0a));
  // The field covers bits 15 to 46, five bytes in part or whole. Bits 8 to 14 survive as 0x7f and
  // bit 47 as 0x80.
  bytes.assign(6, 0xff);
  InsertBits(bytes.data(), 15, 32, 0);
  EXPECT_THAT(bytes, ElementsAre(0xff, 0x7f, 0, 0, 0, 0x80));
  InsertBits(bytes.data(), 0, 0, 0);
  EXPECT_EQ(bytes[0], 0xff);
}

TEST(BitFieldTest, ExtractsWhatWasInserted) {
  for (int32_t offset = 0; offset < 16; ++offset) {
    for (int32_t width = 0; width <= 32; ++width) {
      // The array is just long enough for the field. Its 0xa5 pattern puts ones and zeros around
      // the field, which would show in the result if the masks were wrong.
      std::vector<uint8_t> bytes((offset + width + 7) / 8, 0xa5);
      const auto value =
          static_cast<uint32_t>(0x9e3779b9 & ((1ull << width) - 1));
      InsertBits(bytes.data(), offset, width, value);
      EXPECT_EQ(ExtractBits(bytes.data(), offset, width), value)
          << offset << " " << width;
    }
  }
}

TEST(BitFieldTest, SetsWholeWordsToo) {
  uint64_t word = ~uint64_t{0};
  SetBits(&word, 8, 16, 0x1234);
  EXPECT_EQ(word, 0xffffffffff1234ff);
  SetBits(&word, 0, 64, 5);
  EXPECT_EQ(word, 5);
  // Offset 64 is allowed as long as the length is 0, and the word stays as it is.
  SetBits(&word, 64, 0, 0);
  EXPECT_EQ(word, 5);
}

TEST(BitFieldTest, ReordersBytesOfTheLowBits) {
  EXPECT_EQ(ReverseBytes(0x1234, 16), 0x3412);
  // The 0xff lies above the 24 bits and is dropped.
  EXPECT_EQ(ReverseBytes(0xff123456, 24), 0x563412);
  EXPECT_EQ(SwapBytesIn16(0x04030201, 32), 0x03040102);
  EXPECT_EQ(SwapBytesIn16(0x04030201, 16), 0x0102);
}

TEST(BitFieldDeathTest, RefusesWhatDoesNotFit) {
  uint8_t bytes[8] = {};
  uint64_t word = 0;
  EXPECT_DEATH(InsertBits(bytes, 0, 8, 256), "value < 1ull << width");
  EXPECT_DEATH(ExtractBits(bytes, 0, 33), "width <= 32");
  // 60 + 5 = 65 is one bit too many. The plus is escaped because the expected message is a regular
  // expression.
  EXPECT_DEATH(SetBits(&word, 60, 5, 0), "offset \\+ length <= 64");
  EXPECT_DEATH(SetBits(&word, 0, 4, 16), "value < 1ll << length");
  EXPECT_DEATH(ReverseBytes(0, 12), "0 == width % 8");
}

}  // namespace
}  // namespace base
