/*
 * Checks the transfer helpers on small programs written as text. Read parses a test's code behind
 * three shared buffer declarations, and At then picks instructions by their place. Existing code
 * is checked through values that can be read off the text, new instructions mostly through how
 * they print. What a helper leaves unlinked, the test links at its end.
 */
#include "korvane/compiler/representation/io_instruction.h"

#include <iterator>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

using testing::ElementsAre;
using testing::MatchesRegex;

// Their order gives the indices 0, 1 and 2. Only __c has the x scale 2/1, so its configuration
// differs from the other two.
constexpr char kBuffers[] =
    R"(.buffer __a IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __b IN[1].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __c IN[2].b16 2/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
)";

class IoInstructionTest : public testing::Test {
 protected:
  void Read(const std::string& code) { program_ = ReadCode(kBuffers + code); }
  // Declarations are not counted, so place 0 is the first line of a test's code. Linking something
  // before an instruction shifts its place.
  Instruction* At(int place) const {
    return *std::next(program_->instructions().begin(), place);
  }

  std::unique_ptr<Program> program_;
};

TEST_F(IoInstructionTest, BuffersAreFoundThroughMovesAndStalls) {
  Read(R"(mov st0 <- __b;
ldsheet interlock0, s0 <- st0, 0, 0, 0, spt, spf, spf, spf, 1, 2, 20, st1, 2, 2;
stall s0 <- interlock0, s0;
)");
  EXPECT_EQ(GetIoBufferIndex(At(1)), 1);
  EXPECT_EQ(GetIoBufferRecord(At(2)).name, "__b");
  // Asked at the stall, which stands for its ldsheet. The width 20 is a constant, so the default 7
  // is not used; the height is in st1, which nothing here writes, so it becomes 9.
  const IoRectangle rectangle = GetIoRectangle(At(2), 7, 9);
  EXPECT_THAT((std::vector{rectangle.skip_x, rectangle.skip_y, rectangle.width,
                           rectangle.height}),
              ElementsAre(1, 2, 20, 9));
  EXPECT_EQ(GetStallOfIoInstruction(At(1)), At(2));
  EXPECT_FALSE(HasNonZeroIoFlags(At(1)));
}

TEST_F(IoInstructionTest, ATreeOfSelectsNamesAllCandidates) {
  Read(R"(sel st0 <- sp0, __a, __b;
sel st1 <- sp1, st0, __b;
mov st2 <- st1;
input t0 <- st2, x, 1, 0, 1, y, 1, 0, 1, 0;
sel st3 <- sp0, __a, __c;
input t0 <- st3, x, 1, 0, 1, y, 1, 0, 1, 0;
)");
  EXPECT_TRUE(HasDynamicBufferId(At(3)));
  // st2 leads to st1, which chooses between st0 and __b, and st0 chooses between __a and __b. That
  // gives 0, 1 and 1: duplicates stay.
  EXPECT_THAT(GetCandidateBufferIndices(At(3)), ElementsAre(0, 1, 1));
  EXPECT_EQ(&GetIoBufferConfiguration(At(3)), program_->FindBuffer("__a"));
  EXPECT_DEATH(GetIoBufferConfiguration(At(5)), "HasSameConfigurations");
}

TEST_F(IoInstructionTest, FlagsAreToldApart) {
  Read(R"(consume interlock0 <- __a, 0, 0, 0, spt, spt, spf, spf;
commit interlock1 <- __a, 0, 0, 0, spt, sp3, spt, spf;
)");
  EXPECT_TRUE(HasOnlyFirstIoFlag(At(0)));
  EXPECT_FALSE(HasFirstTwoIoFlags(At(0)));
  EXPECT_TRUE(HasFirstTwoIoFlags(At(1)));
}

TEST_F(IoInstructionTest, NewTransfersComeWithTheirStall) {
  Read("nop;\n");
  IoInstructionOperands operands;
  operands.buffer = program_->GetSymbolOperand("__a");
  operands.x = operands.y = program_->GetConstantOperand(4);
  operands.width = operands.height = program_->GetConstantOperand(20);
  operands.output_type = OPERAND_REGISTER_Shift;
  operands.output_count = 1;
  operands.extra_inputs = {program_->GetConstantOperand(7)};
  const StalledIo io = MakeIoInstruction(At(0), OPCODE_ldsheet, {}, operands);
  EXPECT_EQ(At(0), io.io);
  EXPECT_EQ(At(1), io.stall);
  EXPECT_THAT(io.io->ToString(),
              MatchesRegex("ldsheet interlock[0-9]+, s[0-9]+ <- __a, 4, 4, 0, "
                           "spt, spf, spf, spf, 0, 0, 20, 20, 0, 0, 7"));
  EXPECT_THAT(io.stall->ToString(),
              MatchesRegex("stall s[0-9]+ <- interlock[0-9]+, s[0-9]+, 7"));
  // Output 0 of the transfer is the interlock, so its data starts at output 1. The stall writes
  // the same register.
  EXPECT_EQ(io.stall->Output(0)->Index(), io.io->Output(1)->Index());
  EXPECT_EQ(GetStallOfIoInstruction(io.io), io.stall);
}

TEST_F(IoInstructionTest, LanesAreLoadedOneAfterTheOther) {
  Read("ldp t0 <- t1;\n");
  Instruction* const last =
      MakeLaneMaskedChain(4, At(0), OPCODE_ldpm, At(0)->Input(0), {});
  // Three of the four lanes are linked, and the ldp is the fourth instruction. The masks go 1, 2,
  // 4, 8, the last one on the instruction that is still unlinked.
  ASSERT_EQ(program_->instructions().size(), 4u);
  EXPECT_THAT(At(1)->ToString(),
              MatchesRegex("ldpm.b16 t[0-9]+ <- t[0-9]+, 2, t1"));
  EXPECT_EQ(last->Input(0), At(2)->Output(0));
  EXPECT_TRUE(last->IsConstantInt(1, 8));
  program_->InsertInstructionListBefore(At(3), {last});
}

TEST_F(IoInstructionTest, VectorsAreReadByNumber) {
  Read("nop;\n");
  RegisterVector vector(2);
  for (int i = 0; i < 3; ++i) vector.Add(CreateSpillOperand(i));
  vector.Add(program_->GetOperand(SIMPLE_OPERAND_Null, 0));
  EXPECT_DEATH(vector.Add(CreateTempOperand()), "register_type_");

  // The stride is 2, so address 4 means element 4 / 2 = 2. A constant address needs only a move.
  Instruction* const move =
      vector.MakeLoadOrZero(At(0), {}, program_->GetConstantOperand(4));
  EXPECT_THAT(move->ToString(), MatchesRegex("mmov t[0-9]+ <- spill2"));
  Operand* const address = program_->GetOperand(SIMPLE_OPERAND_ScalarTemp, 0);
  Instruction* const load = vector.MakeLoadOrZero(At(0), {}, address);
  EXPECT_THAT(load->ToString(),
              MatchesRegex("vldpm t[0-9]+ <- zero, memimm.255., st0, "
                           "internal2, spill0, spill1, spill2, null"));
  Instruction* const store = vector.MakeStoreInPlace(
      At(0), {}, address, program_->GetConstantOperand(9));
  // The store still reads the old register, but the vector already holds the new one.
  EXPECT_EQ(store->Input(4)->Index(), 0);
  EXPECT_EQ(store->Output(0), vector.operands()[0]);
  program_->InsertInstructionListBefore(At(0), {move, load, store});
}

}  // namespace
}  // namespace korvane
