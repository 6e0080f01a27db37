/*
 * Checks the fixed numbers, names and attributes of opcodes, and what a set of modifiers means for
 * arithmetic. The modifier tests build a set, change it with Add(), Remove() or ApplyDefaultSize()
 * and read it back, so they also show that width, fraction bits and rounding follow each change.
 * One of them expects the process to die.
 */
#include "korvane/compiler/representation/isa_enums.h"

#include <sstream>

#include "gtest/gtest.h"

namespace korvane {
namespace {

TEST(OpcodeTest, NumbersAndAttributesAreFixed) {
  EXPECT_EQ(OPCODE_nop, 43);
  EXPECT_EQ(OPCODE_absfp, 107);
  EXPECT_EQ(OPCODE_loop, 155);
  EXPECT_STREQ(OpcodeName(OPCODE_and), "and");
  EXPECT_STREQ(OpcodeName(OPCODE_assert), "assert");
  EXPECT_STREQ(OpcodeName(OPCODE_unknown), "unknown");
  EXPECT_EQ(OpcodeAttributes(OPCODE_subw), META_WIDE | META_INVERTED_CARRY);
  EXPECT_EQ(OpcodeAttributes(OPCODE_if), META_HIGH_LEVEL | META_SCALAR |
                                             META_BLOCK_START |
                                             META_SIDE_EFFECTS);
  EXPECT_EQ(OpcodeAttributes(OPCODE_popc), META_BUNDLEABLE);
  // The trait is asked for separately, because the attribute word compared above holds
  // META_BUNDLEABLE and nothing else.
  EXPECT_TRUE(HasTrait(OPCODE_popc, TRAIT_DEPENDS_ON_WIDTH));
}

TEST(InstructionModifiersTest, WidthIs16UnlessSaid) {
  EXPECT_EQ(InstructionModifiers().width(), 16);
  EXPECT_EQ(InstructionModifiers({INSTRUCTION_MODIFIER_b64}).width(), 64);
  EXPECT_EQ(InstructionModifiers::Signed32().width(), 32);
}

TEST(InstructionModifiersTest, PrintsInFixedOrder) {
  std::ostringstream text;
  text << InstructionModifiers(
      {INSTRUCTION_MODIFIER_b16, INSTRUCTION_MODIFIER_s});
  EXPECT_EQ(text.str(), ".s.b16");
}

TEST(InstructionModifiersTest, RoundsOnlyWhatItCutsOff) {
  InstructionModifiers modifiers = {INSTRUCTION_MODIFIER_rtn};
  EXPECT_EQ(modifiers.rounding_addend(), 0);
  modifiers.Add(INSTRUCTION_MODIFIER_f8);
  // f8 cuts off eight bits, so half of the last place left is 1 << 7 = 128. Before f8 was added
  // there was nothing to cut, and rtn alone gave 0.
  EXPECT_EQ(modifiers.rounding_addend(), 128);
  modifiers.Remove(INSTRUCTION_MODIFIER_rtn);
  EXPECT_EQ(modifiers.rounding_addend(), 0);
}

TEST(InstructionModifiersTest, HoldsOneSizeAndOnePrecision) {
  InstructionModifiers modifiers = {INSTRUCTION_MODIFIER_b8,
                                    INSTRUCTION_MODIFIER_f0};
  // A size that is already in the set is no second size.
  EXPECT_TRUE(modifiers.HasRoomFor(INSTRUCTION_MODIFIER_b8));
  EXPECT_FALSE(modifiers.HasRoomFor(INSTRUCTION_MODIFIER_b32));
  // f0 does not take up the place of the precision: f4 still fits, and both then stand in the set.
  EXPECT_TRUE(modifiers.HasRoomFor(INSTRUCTION_MODIFIER_f4));
  modifiers.Add(INSTRUCTION_MODIFIER_f4);
  EXPECT_EQ(modifiers.fraction_bits(), 4);
  EXPECT_FALSE(modifiers.HasRoomFor(INSTRUCTION_MODIFIER_f12));
  // The message names the set as it would be with the refused size, in the order of the
  // enumeration.
  EXPECT_DEATH(modifiers.Add(INSTRUCTION_MODIFIER_b32),
               "Multiple size modifiers specified for .b8.b32.f0.f4");
}

TEST(InstructionModifiersTest, DefaultSizeLeavesAGivenOneAlone) {
  InstructionModifiers modifiers = {INSTRUCTION_MODIFIER_s};
  modifiers.ApplyDefaultSize();
  EXPECT_EQ(modifiers, InstructionModifiers::Signed16());
  modifiers = InstructionModifiers::Signed32();
  modifiers.ApplyDefaultSize();
  EXPECT_EQ(modifiers, InstructionModifiers::Signed32());
}

}  // namespace
}  // namespace korvane
