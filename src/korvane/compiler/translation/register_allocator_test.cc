/*
 * Runs the register allocator on handwritten and random programs and has CheckPass judge the
 * result, often with registers or slots so scarce that values must move. Most cases go through
 * Allocate, which first assigns data registers and then memory slots, because the first run
 * creates values that the second has to place. The programs weight their results unevenly, as in 3
 * * a + b, so that two values that change places also change the output: 1 and 2 give 5, but 2 and
 * 1 give 7. Some cases also look at register numbers, at the resulting text or at the message of
 * an allocation that must fail.
 */
#include "korvane/compiler/translation/register_allocator.h"

#include <cstdint>
#include <random>
#include <set>
#include <string>
#include <utility>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/random_programs.h"
#include "korvane/compiler/translation/io_dependency_insertion.h"
#include "korvane/compiler/translation/lower_loops.h"
#include "korvane/compiler/translation/memory_dependency_insertion.h"
#include "korvane/compiler/translation/pointer_update_insertion.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/random_order.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Not;

// Gives the three types of data registers the same count and leaves all else at its default. A
// count of 4 or 6 makes even short programs run out of registers. Predicates are not limited here;
// a test that needs few of them sets their count itself.
common::hardware::StencilProcessorDescription ProcessorWith(int32_t registers) {
  common::hardware::StencilProcessorDescription processor;
  for (const RegisterType type : {OPERAND_REGISTER_Temp, OPERAND_REGISTER_Shift,
                                  OPERAND_REGISTER_ScalarTemp}) {
    processor.number_of_register[type] = registers;
  }
  return processor;
}

// Data registers, and the slots that they need.
void Allocate(const common::hardware::StencilProcessorDescription& processor,
              Program* program) {
  // The order matters: when data registers run out, the first run moves values to memory with
  // mmov, and only the second run gives those values their slots. The second run works with
  // default options.
  RegisterAllocator::Options options;
  options.optimizes_spills = true;
  RegisterAllocator(processor, program, DataRegisters(processor), options)
      .Translate();
  RegisterAllocator(processor, program, MemorySlots(64, 64, 128)).Translate();
}

// The kinds that Allocate assigns, data registers as well as slots. Predicates are missing because
// they take a run of their own; tests with such a run add or name that kind themselves.
const std::set<RegisterType> kAllocated = {
    OPERAND_REGISTER_Temp,  OPERAND_REGISTER_Shift,
    OPERAND_REGISTER_Sheet, OPERAND_REGISTER_ScalarTemp,
    OPERAND_REGISTER_Spill, OPERAND_REGISTER_ScalarSpill};

PassCase MakeCase(const std::string& code, PassCase::Pass pass) {
  PassCase pass_case = MakePreparedCase(code, std::move(pass));
  pass_case.allocated = kAllocated;
  return pass_case;
}

struct RandomCase {
  const char* name;
  int32_t instructions;
  int32_t registers;
  // Then blocks leave their values where they are.
  bool lowers_loops;
  // A case runs 30 seeds from here on, so 70 covers the seeds 70 to 99.
  uint32_t first_seed = 0;
};

class RandomProgramTest : public testing::TestWithParam<RandomCase> {};

TEST_P(RandomProgramTest, FewRegistersSuffice) {
  const common::hardware::StencilProcessorDescription processor =
      ProcessorWith(GetParam().registers);
  for (uint32_t i = 0; i < 30; ++i) {
    const uint32_t seed = GetParam().first_seed + i;
    SCOPED_TRACE("Seed " + std::to_string(seed));
    std::mt19937 random(seed);
    const std::string code = MakeRandomProgram(
        &random, {/*vectors=*/12, /*scalars=*/8, GetParam().instructions});
    // The lambda refers to variables of this iteration, which is fine as long as CheckPass runs it
    // before the iteration ends. Lowering loops has to come before the allocation to make a
    // difference to it. Even seeds also shuffle the allocated program, while odd ones keep the
    // order that the allocator left, so both are covered.
    PassCase pass_case = MakeCase(code, [&](Program* program) {
      if (GetParam().lowers_loops) LowerLoops(program).Translate();
      Allocate(processor, program);
      // Later passes may still move instructions.
      if (seed % 2 == 0) ShuffleInstructions(program, seed);
    });
    // Such a program goes the same way at each position.
    pass_case.region = pass_case.region_after = {16, 16};
    CheckPass(pass_case);
    // One failing seed is enough: its number is in the trace, and further ones would only repeat
    // long output.
    if (HasFailure()) return;
  }
}

INSTANTIATE_TEST_SUITE_P(
    Programs, RandomProgramTest,
    testing::Values(RandomCase{"Small", 20, 6, false},
                    RandomCase{"SmallLowered", 20, 6, true},
                    // Some have two values that one register was meant for.
                    RandomCase{"Medium", 60, 8, true, 70},
                    RandomCase{"Large", 200, 12, true},
                    RandomCase{"LargeWithFew", 200, 6, true}),
    [](const auto& info) { return std::string(info.param.name); });

struct SlotCase {
  const char* name;
  const char* code;  // Writes t0.
};

class FewSlotsTest : public testing::TestWithParam<SlotCase> {};

// There is one slot without a halo.
TEST_P(FewSlotsTest, ValuesTakeThoseOfTheOtherKind) {
  PassCase pass_case;
  // Each case gets sp0 as a condition for its block and must leave its result in t0.
  pass_case.program = std::string(R"(
slt sp0 <- sx, 20;
)") + GetParam().code +
                      "output __out[x][y][0] <- t0;";
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  // Four sheet slots and one spill slot are on offer. Retyping lets a spill value move to a sheet
  // slot, without which two spill values that are alive together could not both be placed.
  pass_case.pass = [](Program* program) {
    RegisterAllocator::Options options;
    options.retypes_registers = true;
    RegisterAllocator(ProcessorWith(4), program, MemorySlots(4, 1, 1), options)
        .Translate();
  };
  // Slots count from 0, so a spill1 in the result would mean that a second slot of this kind was
  // used.
  pass_case.code = Not(HasSubstr("spill1"));
  pass_case.allocated = kAllocated;
  CheckPass(pass_case);
}

// In ThatBlocksPassOn, the if ties spill0, spill2, spill4 and spill6 to one slot, and spill1,
// spill3, spill5 and spill7 to another. Both chains are alive at once, so one of them has to
// become sheets as a whole; changing a single member would break the tie. In OfTheirOwn, the
// sheets form such a chain around the block, and spill0 and spill1 compete for the one spill slot
// inside it.
INSTANTIATE_TEST_SUITE_P(
    Values, FewSlotsTest,
    testing::Values(
        // Behind the if, sheet3 has settled where sheet1 must be, too.
        SlotCase{"OfTheirOwn", R"(
mmov sheet0 <- x;
if handle0, null, sheet1 <- null, sp0, sheet0;
  mmov spill0 <- x;
  mmov spill1 <- y;
  mmov t1 <- sheet1;
  mmov t2 <- spill1;
  mmov t3 <- spill0;
  mad t4 <- t1, 3, t2;
  mad t5 <- t4, 3, t3;
  mmov sheet2 <- t5;
endif null, null, sheet3 <- handle0, sp0, sheet2;
mmov t0 <- sheet3;
)"},
        SlotCase{"ThatBlocksPassOn", R"(
mmov spill0 <- x;
mmov spill1 <- y;
if handle0, null, spill2, spill3 <- null, sp0, spill0, spill1;
  mmov t1 <- spill2;
  mmov t2 <- spill3;
  add t3 <- t1, t2;
  mmov spill4 <- t2;
  mmov spill5 <- t3;
endif null, null, spill6, spill7 <- handle0, sp0, spill4, spill5;
mmov t4 <- spill6;
mmov t5 <- spill7;
mad t0 <- t4, 3, t5;
)"},
        // A vector that is longer than there are slots of its own kind.
        SlotCase{"ThatLanesChooseFrom", R"(
mmov spill0 <- x;
mmov spill1 <- y;
mmov spill2 <- x;
and t1 <- x, 1;
vldpm t0 <- 0, 255, t1, 1, spill0, spill1, spill2;
)"},
        // The vector needs three of four in a row, while sheet3 has the other.
        SlotCase{"ThatLeaveRoomForVectors", R"(
mmov sheet0 <- x;
mmov sheet1 <- y;
mmov sheet2 <- x;
mmov sheet3 <- y;
vldpm t1 <- 0, 255, 1, 1, sheet0, sheet1, sheet2;
mmov t2 <- sheet3;
mmov sheet4 <- t1;
mmov sheet5 <- t2;
mmov t3 <- sheet4;
mmov t4 <- sheet5;
mad t0 <- t3, 3, t4;
)"}),
    [](const auto& info) { return std::string(info.param.name); });

// There are two slots with a halo, and only one value needs it.
TEST(RegisterAllocatorTest, SheetsWithoutNeededHaloTakeOtherSlots) {
  PassCase pass_case;
  pass_case.program = R"([test]
!visa
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
mmov sheet0 <- x;
mmov sheet1 <- y;
mmov sheet2 <- x;
mmov sheet3 <- y;
mmov t0 <- sheet0;
mmov s1 <- sheet1;
mmov t2 <- sheet2;
mmov s3 <- sheet3;
rdnxyi s4 <- s1, 257;
mad t5 <- t0, 3, s4;
mad t6 <- t5, 3, t2;
mad t7 <- t6, 3, s3;
output __out[x][y][0] <- t7;
terminate;
)";
  // All four values are alive before the first is read, with two slots of either kind. So two of
  // them have to leave the sheets, but not sheet1, whose copy s1 goes into rdnxyi and needs its
  // neighbors.
  pass_case.pass = [](Program* program) {
    RegisterAllocator::Options options;
    options.retypes_registers = true;
    RegisterAllocator({}, program, MemorySlots(2, 2, 1), options).Translate();
  };
  // The value of y must still go to a sheet slot, and some spill slot must appear after it.
  pass_case.code = testing::ContainsRegex("mmov sheet[01] <- y;(.|\n)*spill");
  pass_case.allocated = kAllocated;
  CheckPass(pass_case);
}

// 25 values and their weighted sum, all alive at once.
std::string MakeFilter() {
  std::string code;
  // The offsets run through a 5 x 5 window around the position: i = 7 reads x + 0 and y - 1, as 7
  // % 5 - 2 = 0 and 7 / 5 - 2 = -1.
  for (int i = 0; i < 25; ++i) {
    code += "input t" + std::to_string(i) + " <- __in, x, 1, " +
            std::to_string(i % 5 - 2) + ", 1, y, 1, " +
            std::to_string(i / 5 - 2) + ", 1, 0;\n";
  }
  for (int i = 0; i < 5; ++i) {
    code += "mul t" + std::to_string(25 + i) + " <- t" + std::to_string(i) +
            ", " + std::to_string(i + 2) + ";\n";
  }
  code += "mov t40 <- 0;\n";
  // The sum begins after all inputs and products were written, so t0 to t29 wait for it together.
  // Each weight is different, which reveals a mixed-up value.
  for (int i = 0; i < 30; ++i) {
    code += "mad t40 <- t" + std::to_string(i) + ", " + std::to_string(i + 1) +
            ", t40;\n";
  }
  return code + "output __out[x][y][0] <- t40;";
}

TEST(RegisterAllocatorTest, AFilterFitsIntoTheHardware) {
  PassCase pass_case =
      MakeCase(MakeFilter(), [](Program* program) { Allocate({}, program); });
  // The mmov shows that values went through memory. The space after t6 finds it as the last output
  // before an arrow, so no instruction may write a seventh register that way.
  pass_case.code = AllOf(HasSubstr("mmov"), Not(HasSubstr("t6 ")));
  CheckPass(pass_case);
}

// Whatever a scheduler does with a program of sheets.
TEST(RegisterAllocatorTest, AnyOrderComputesTheSame) {
  PassCase pass_case;
  // Both loads go through address 0 of __local, and both scalars through entry 1. A load that
  // slipped behind the second store would return the wrong value, so this program depends on the
  // order that the inserted dependencies preserve.
  pass_case.program = R"(
.property __option_traversal_loops=1
loop.s handle0, sy, null, null <- null, 0, 32, 16;
  loop.s handle1, sx, null, null <- null, 0, 48, 16;
    ldsheet interlock0, sheet0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
    stall sheet1 <- interlock0, sheet0;
    add st0 <- sx, 16;
    ldsheet interlock1, sheet2 <- __in, st0, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
    stall sheet3 <- interlock1, sheet2;
    mmov t0 <- sheet1;
    store __local, 0 <- t0;
    stu 1 <- sx;
    load t1 <- __local, 0;
    ldu st1 <- 1;
    mmov t2 <- sheet3;
    store __local, 0 <- t2;
    stu 1 <- sy;
    load t3 <- __local, 0;
    ldu st2 <- 1;
    mad t4 <- t1, 3, t3;
    add t5 <- t4, st1;
    mad t6 <- t5, 5, st2;
    mmov sheet4 <- t6;
    stsheet interlock2 <- __out, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet4;
    stall <- interlock2, sheet4;
  endloop.s null, sx, null, null <- handle1, sx, 48, 16;
endloop.s null, sy, null, null <- handle0, sy, 32, 16;
)";
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    return 10 * y + x;
  };
  pass_case.symbols["__test.__in.update_bound.top"] = 0;
  pass_case.allocated = kAllocated;
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  for (uint32_t seed = 0; seed < 100 && !HasFailure(); ++seed) {
    SCOPED_TRACE("Seed " + std::to_string(seed));
    // The three insertion passes must run before the shuffle, which would otherwise be free to
    // swap accesses to the same memory. They also come before the allocation, so that it sees
    // their dependencies.
    pass_case.pass = [seed](Program* program) {
      const auto processor = ProcessorWith(4);
      IODependencyInsertion(program).Translate();
      MemoryDependencyInsertion(program).Translate();
      PointerUpdateInsertion(program).Translate();
      Allocate(processor, program);
      ShuffleInstructions(program, seed);
    };
    CheckPass(pass_case);
  }
}

// The block computes the next t4 while it still needs the old one.
TEST(RegisterAllocatorTest, MemoryKeepsAValueUntilItWasRead) {
  PassCase pass_case;
  // The if ties t0, t4, t8 and t11 to one register, and t3, t7, t14 and the last input of the
  // endif to another. That last input is t4 again, so the old t4 has to reach the place of t7
  // although t8 = t7 * t7 takes over its own. With four registers, all of them carried by the
  // block, the value has to wait in memory.
  pass_case.program = R"(
add t0 <- x, 19;
add t1 <- x, 18;
add t2 <- y, 10;
add t3 <- x, 15;
slt sp0 <- sx, 20;
if handle0, null, t4, t5, t6, t7 <- null, sp0, t0, t1, t2, t3;
  mul t8 <- t7, t7;
  add t9 <- t5, 3;
  add t10 <- t6, 5;
endif null, null, t11, t12, t13, t14 <- handle0, sp0, t8, t9, t10, t4;
mad t15 <- t11, 3, t12;
mad t16 <- t15, 3, t13;
mad t17 <- t16, 3, t14;
output __out[x][y][0] <- t17;
)";
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  pass_case.pass = [](Program* program) {
    Allocate(ProcessorWith(4), program);
  };
  pass_case.code = HasSubstr("mmov");
  pass_case.allocated = kAllocated;
  CheckPass(pass_case);
}

// Both read all registers that there are, and what the first one writes is
// needed later.
TEST(RegisterAllocatorTest, InstructionsMayTakeAllRegisters) {
  // After maxw, six values are needed: t0 to t3 for minw, and t4 and t5 for the sum. Only four
  // registers exist, so some values must leave between the two instructions, and the outputs of
  // maxw have to take registers of its own inputs.
  const std::string code = R"(
add t0 <- x, 5;
add t1 <- y, 7;
add t2 <- x, 9;
add t3 <- y, 1;
maxw t4, t5 <- t0, t1, t2, t3;
minw t6, t7 <- t0, t1, t2, t3;
mad t8 <- t4, 3, t5;
mad t8 <- t8, 3, t6;
mad t8 <- t8, 3, t7;
output __out[x][y][0] <- t8;
)";
  CheckPass(MakeCase(
      code, [](Program* program) { Allocate(ProcessorWith(4), program); }));
}

TEST(RegisterAllocatorTest, PredicatesBelongToDataRegisters) {
  const std::string code = R"(
mov t0 <- x;
mov t1 <- y;
slt p0 <- x, 5;
slt p1 <- y, 5;
sel t2 <- p0, t0, t1;
sel t3 <- p1, t1, t2;
output __out[x][y][0] <- t3;
)";
  PassCase pass_case = MakeCase(code, [](Program* program) {
    const common::hardware::StencilProcessorDescription processor;
    Allocate(processor, program);
    // Data registers must have their numbers by now, since each predicate takes its number from
    // the data register beside it.
    RegisterAllocator(processor, program, PredicateRegisters(processor))
        .Translate();
    for (const Instruction* i : program->instructions()) {
      if (i->Opcode() != OPCODE_sel) continue;
      // The predicates of Shift registers come first, four of them here, so a sel that reads t2
      // needs p6.
      EXPECT_EQ(i->Input(0)->Index(), i->Input(1)->Index() + 4) << *i;
    }
  });
  pass_case.allocated.insert(OPERAND_REGISTER_Predicate);
  CheckPass(pass_case);
}

// The block needs each of the three predicates in turn, and two are in use
// around it.
TEST(RegisterAllocatorTest, PredicatesMakeRoomWithinBlocks) {
  PassCase pass_case;
  pass_case.program = R"(
mov t0 <- x;
mov t1 <- y;
mov t2 <- 9;
slt sp0 <- sx, 20;
slt p0 <- x, 5;
slt p1 <- y, 5;
if handle0, null <- null, sp0;
  slt p2 <- x, 3;
  sel t0 <- p2, t0, 4;
  slt p3 <- y, 4;
  sel t1 <- p3, t1, 7;
  slt p4 <- x, 9;
  sel t2 <- p4, t2, 8;
endif null, null <- handle0, null;
sel t0 <- p0, t0, 3;
sel t1 <- p1, t1, 6;
mad t0 <- t0, 3, t1;
mad t0 <- t0, 3, t2;
output __out[x][y][0] <- t0;
)";
  pass_case.pass = [](Program* program) {
    common::hardware::StencilProcessorDescription processor = ProcessorWith(3);
    // Without Shift registers, a predicate has the same number as its Temp register. The block
    // then wants p2, p3 and p4 at the numbers of t0, t1 and t2, while p0 and p1 hold the first two
    // of these for the sel instructions behind the endif.
    processor.number_of_register[OPERAND_REGISTER_Shift] = 0;
    processor.number_of_register[OPERAND_REGISTER_Predicate] = 3;
    RegisterAllocator(processor, program, PredicateRegisters(processor))
        .Translate();
  };
  pass_case.allocated = {OPERAND_REGISTER_Predicate};
  CheckPass(pass_case);
}

// A masked load keeps the other lanes of its register.
TEST(RegisterAllocatorTest, TiedOperandsShareARegister) {
  // The output t2 must take the register of t1, the third input, but the add still reads t1
  // afterwards. One of the two values therefore needs a copy, which the test looks for in the
  // result.
  const std::string code = R"(
mov t0 <- x;
mov t1 <- y;
rdnxyi t2 <- t0, 257, t1;
add t3 <- t2, t1;
output __out[x][y][0] <- t3;
)";
  PassCase pass_case = MakeCase(code, [](Program* program) {
    Allocate({}, program);
    for (const Instruction* i : program->instructions()) {
      if (i->Opcode() != OPCODE_rdnxyi) continue;
      EXPECT_EQ(i->Output(0)->Index(), i->Input(2)->Index()) << *i;
    }
  });
  pass_case.code = HasSubstr("copy");
  CheckPass(pass_case);
}

TEST(RegisterAllocatorTest, TellsWhatTakesTheMemory) {
  const auto program =
      ReadCode("and t50 <- x, 15; lut t51 <- __table, t50; " + MakeFilter() +
               " output __out[x][y][1] <- t51; terminate;");
  const auto processor = ProcessorWith(6);
  PrepareVisaProgram(program.get(), processor, {});
  // The table takes three quarters of the private memory, which the message has to report as 75%.
  program->FindBuffer("__table")->size =
      processor.private_memory_entries * 3 / 4;
  // With six registers for the filter, this run moves several values to memory. The next one
  // offers a single spill slot and must fail; TryTranslate returns the reason. The 20 x 20
  // elements in it are 16 plus the filter's reach of 2 on both sides.
  RegisterAllocator(processor, program.get(), DataRegisters(processor))
      .Translate();
  EXPECT_THAT(
      std::string(
          RegisterAllocator(processor, program.get(), MemorySlots(64, 1, 128))
              .TryTranslate()
              .message()),
      AllOf(HasSubstr("More values are needed at once"),
            HasSubstr("Failed to allocate instruction"),
            HasSubstr("finds no room among 1 of OPERAND_REGISTER_Spill"),
            HasSubstr("Spill: remaining 0, allocated 1"),
            HasSubstr("spill/sheet slots in SRAM (75%)"),
            HasSubstr("If __table is a lookup table, try"),
            HasSubstr("reads 20 x 20 elements of 1 components from __in.")));
}

TEST(RegisterAllocatorTest, OvercrowdedMemoryHasNoSlots) {
  const auto program = ReadCode(
      "mmov spill0 <- x; mmov t0 <- spill0; output __out[x][y][0] <- t0; "
      "terminate;");
  // Negative counts, as when other data already exceeds the memory, have to act like zero: -2
  // spill slots are reported as 0.
  EXPECT_THAT(
      std::string(RegisterAllocator({}, program.get(), MemorySlots(-1, -2, -3))
                      .TryTranslate()
                      .message()),
      HasSubstr("finds no room among 0 of OPERAND_REGISTER_Spill"));
}

}  // namespace
}  // namespace korvane::translation
