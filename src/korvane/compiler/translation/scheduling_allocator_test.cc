/*
 * Runs SchedulingAllocator on programs that have more transfers under way than there are
 * interlocks. A transfer takes its interlock at the ldsheet and gives it back at the stall that
 * reads it, so the pass has to move stalls and transfers until the number suffices. Each test sets
 * that number on an otherwise default processor; the results are then verified, or, where no order
 * exists, an error is expected.
 */
#include "korvane/compiler/translation/scheduling_allocator.h"

#include <memory>
#include <set>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/program_verification.h"

namespace korvane::translation {
namespace {

// Four transfers begin before the first stall.
constexpr char kEagerCode[] = R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..3][0..-1][0..-1] 0 4 16
ldsheet interlock10, s10 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock11, s11 <- __in, sx, sy, 1, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock12, s12 <- __in, sx, sy, 2, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock13, s13 <- __in, sx, sy, 3, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
stall s0 <- interlock10, s10;
stall s1 <- interlock11, s11;
stall s2 <- interlock12, s12;
stall s3 <- interlock13, s13;
add t0 <- s0, s1;
add t1 <- s2, s3;
add t2 <- t0, t1;
memdep <- t2;
)";

class InterlockTest : public testing::TestWithParam<int32_t> {};

// As written, the code needs four interlocks at once. No transfer depends on another, so an order
// exists even for a single one: each ldsheet is followed by its own stall before the next begins.
TEST_P(InterlockTest, TransfersWaitUntilOneIsFree) {
  const std::unique_ptr<Program> program = ReadCode(kEagerCode);
  program->set_has_block_gates(true);
  common::hardware::StencilProcessorDescription processor;
  processor.number_of_register[OPERAND_REGISTER_Interlock] = GetParam();
  SchedulingAllocator(processor, program.get()).Translate();
  VerifyProgram(*program);

  // Replays the new order with the interlocks that are taken at each point. A failed insert means
  // that two transfers under way share one, and a stall that erases nothing waits for an interlock
  // that no transfer holds.
  std::set<int64_t> busy;
  for (const Instruction* instruction : program->instructions()) {
    if (instruction->Opcode() == OPCODE_ldsheet) {
      const int64_t interlock = instruction->Output(0)->Index();
      EXPECT_LT(interlock, GetParam());
      EXPECT_TRUE(busy.insert(interlock).second) << program->ToString();
    } else if (instruction->Opcode() == OPCODE_stall) {
      EXPECT_EQ(busy.erase(instruction->Input(0)->Index()), 1u);
    }
  }
  // Each transfer has met its stall.
  EXPECT_TRUE(busy.empty());
}

// One interlock forces strict turns, two allow some overlap, and eight are more than the four
// transfers can use.
INSTANTIATE_TEST_SUITE_P(Registers, InterlockTest, testing::Values(1, 2, 8));

// The last transfer needs an interlock before the others can begin.
TEST(SchedulingAllocatorTest, KeepsAnInterlockForWhatOthersWaitFor) {
  // Both dep0 and dep1 lead to the third ldsheet, so s0 or s1 must be waited for before it begins.
  // The scheduler works from the end: if the stalls of s1 and s0 took both interlocks there, none
  // would be left for s2, and the first two transfers could not be placed before the third either.
  const std::unique_ptr<Program> program = ReadCode(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..3][0..-1][0..-1] 0 4 16
ldsheet interlock10, s10, dep0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock11, s11, dep1 <- __in, sx, sy, 1, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock12, s12 <- __in, sx, sy, 2, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0, dep0, dep1;
stall s2 <- interlock12, s12;
stall s0 <- interlock10, s10;
stall s1 <- interlock11, s11;
add t0 <- s0, s1;
add t1 <- s2, t0;
memdep <- t1;
)");
  program->set_has_block_gates(true);
  common::hardware::StencilProcessorDescription processor;
  processor.number_of_register[OPERAND_REGISTER_Interlock] = 2;
  SchedulingAllocator(processor, program.get()).Translate();
  VerifyProgram(*program);
}

// The loop cannot begin before the first transfer, but the others can.
TEST(SchedulingAllocatorTest, KeepsAnInterlockForTransfersInBlocks) {
  // Only dep0 leads into the loop, and the transfer inside needs one interlock. At most one other
  // may thus be under way across the loop, whereas the code as written has three: the transfers of
  // s11 and s13 have to move or finish early.
  const std::unique_ptr<Program> program = ReadCode(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..3][0..-1][0..-1] 0 4 16
ldsheet interlock10, s10, dep0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock11, s11 <- __in, sx, sy, 1, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock13, s13 <- __in, sx, sy, 3, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
loop handle0, st0, null, null, nulldep0 <- null, 0, 4, 1, dep0;
  ldsheet interlock12, s12 <- __in, sx, sy, 2, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
  stall s2 <- interlock12, s12;
  memdep <- s2;
endloop null, st1, null, null, nulldep1 <- handle0, st0, 4, 1, nulldep0;
stall s1 <- interlock11, s11;
stall s0 <- interlock10, s10;
stall s3 <- interlock13, s13;
add t0 <- s0, s1;
memdep <- t0, s3;
)");
  program->set_has_block_gates(true);
  common::hardware::StencilProcessorDescription processor;
  processor.number_of_register[OPERAND_REGISTER_Interlock] = 2;
  SchedulingAllocator(processor, program.get()).Translate();
  VerifyProgram(*program);
}

// The loop can only begin behind both others.
TEST(SchedulingAllocatorTest, KeepsAnInterlockForBlocksThatWait) {
  // With dep0 and dep1 both read by the loop, two transfers begin before it and hold both
  // interlocks. One of their stalls has to move in front of the loop to leave an interlock for the
  // transfer inside.
  const std::unique_ptr<Program> program = ReadCode(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..2][0..-1][0..-1] 0 4 16
ldsheet interlock10, s10, dep0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock11, s11, dep1 <- __in, sx, sy, 1, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
loop handle0, st0, null, null, nulldep0, nulldep0 <- null, 0, 4, 1, dep0, dep1;
  ldsheet interlock12, s12 <- __in, sx, sy, 2, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
  stall s2 <- interlock12, s12;
  memdep <- s2;
endloop null, st1, null, null, nulldep1, nulldep1 <- handle0, st0, 4, 1, nulldep0, nulldep0;
stall s1 <- interlock11, s11;
stall s0 <- interlock10, s10;
memdep <- s0, s1;
)");
  program->set_has_block_gates(true);
  common::hardware::StencilProcessorDescription processor;
  processor.number_of_register[OPERAND_REGISTER_Interlock] = 2;
  SchedulingAllocator(processor, program.get()).Translate();
  VerifyProgram(*program);
}

// dep0 puts the second transfer behind the first, and dep1 puts the first stall behind the second
// transfer. Both are therefore under way at once in every order, which one interlock cannot serve.
TEST(SchedulingAllocatorTest, RefusesTransfersThatWaitForEachOther) {
  const std::unique_ptr<Program> program = ReadCode(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..3][0..-1][0..-1] 0 4 16
ldsheet interlock10, s10, dep0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
ldsheet interlock11, s11, dep1 <- __in, sx, sy, 1, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0, dep0;
stall s0 <- interlock10, s10, dep1;
stall s1 <- interlock11, s11;
memdep <- s0, s1;
)");
  program->set_has_block_gates(true);
  common::hardware::StencilProcessorDescription processor;
  processor.number_of_register[OPERAND_REGISTER_Interlock] = 1;
  // TryTranslate hands the error back as a status, so that its code can be compared.
  EXPECT_EQ(SchedulingAllocator(processor, program.get())
                .TryTranslate()
                .CanonicalCode(),
            util::error::RESOURCE_EXHAUSTED);
}

}  // namespace
}  // namespace korvane::translation
