#include "korvane/compiler/assembler/instruction_word.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::assembler {
namespace {

TEST(InstructionWordTest, FieldsBeginWithTheirHighestBit) {
  InstructionWord word;
  word.Set({4, 12}, 0xABC);
  word.Set({126, 2}, 0xF);
  uint8_t bytes[InstructionWord::kBytes];
  word.CopyTo(bytes, /*reverse_bytes=*/false);
  EXPECT_EQ(bytes[0], 0x0A);
  EXPECT_EQ(bytes[1], 0xBC);
  EXPECT_EQ(bytes[15], 3);
  EXPECT_EQ(word.Get({8, 4}), 0xBu);
  word.Set({8, 4}, 0);
  EXPECT_EQ(word.Get({4, 12}), 0xA0Cu);
  EXPECT_DEATH(word.Get({120, 9}), "120:9");
}

TEST(InstructionWordTest, BytesMayBeReversed) {
  InstructionWord word;
  word.Set({0, 8}, 0x12);
  uint8_t bytes[InstructionWord::kBytes];
  word.CopyTo(bytes, /*reverse_bytes=*/true);
  EXPECT_EQ(bytes[15], 0x12);
  EXPECT_EQ(InstructionWord(bytes, true).Get({0, 8}), 0x12u);
  EXPECT_EQ(InstructionWord(bytes, false).Get({120, 8}), 0x12u);
}

}  // namespace
}  // namespace korvane::assembler
