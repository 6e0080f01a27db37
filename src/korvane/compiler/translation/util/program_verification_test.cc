/*
 * Feeds VerifyProgram small programs parsed from text and expects it to return for sound ones and
 * to end the process for broken ones. Broken programs come from a table of faults that one
 * parameterized death test runs: it parses the code, applies the damage in memory, verifies, and
 * matches the message. The faults are grouped into links between instructions, rules of blocks,
 * and limits of the processor. Several block rules need block gates, which parsing leaves to the
 * test to turn on. The last test follows a register through a store to memory and back.
 */
#include "korvane/compiler/translation/util/program_verification.h"

#include <iterator>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

// Counts from 0 in program order, with block heads and ends included: in kBlock, 1 is the if, 2
// the first add, 3 the endif and 4 the last add. The place must exist, as nothing checks it.
Instruction* At(const Program& program, int place) {
  return *std::next(program.instructions().begin(), place);
}

TEST(VerifyProgramTest, IsContentWithSoundPrograms) {
  VerifyProgram(*ReadCode(R"(input t0 <- __in[x*2][y][0];
input t1 <- __in[x*2+1][y][0];
add.s t2 <- t0, t1;
slt.s p0 <- t2, 40;
sel t2 <- p0, t2, 40;
output __out[x][y][0] <- t2;
terminate;
)"));
  // Adding the position to the pointer parses kSumProgram from its first ".set" on. The text has
  // to contain it, since npos would move the pointer out of the string.
  VerifyProgram(*ReadCode(kSumProgram + std::string(kSumProgram).find(".set")));
  // Both ends of a loop may be one register, and it may export what begins in
  // it.
  const auto program = ReadCode(R"(set st0 <- 0;
loop handle0, st1, null, null, null <- null, st0, st0, 1, null;
  mov t0 <- 1;
endloop null, st2, null, null, t1 <- handle0, st1, st0, 1, t0;
mov t2 <- t1;
)");
  // Has to come before the verification, because imports are checked for programs with block
  // gates.
  program->set_has_block_gates(true);
  VerifyProgram(*program);
}

// A sound block that the faults below break in one place. At both the if and the endif, index 2 is
// the data value, behind the handle and the predicate or null: t0 enters as t1, and t2 leaves as
// t3.
constexpr char kBlock[] = R"(mov t0 <- 1;
if handle0, null, t1 <- null, pt, t0;
  add t2 <- t1, 1;
endif null, null, t3 <- handle0, null, t2;
add t4 <- t3, 2;
)";

// One way to break a program. The damage runs after parsing, for faults that text cannot express;
// the message is a pattern for what the dying process prints, so that a death for another reason
// does not pass.
struct Fault {
  const char* name;
  const char* code;
  void (*damage)(Program* program);
  const char* message;
};

class VerifyProgramFaultTest : public testing::TestWithParam<Fault> {};

TEST_P(VerifyProgramFaultTest, EndsTheProcess) {
  const Fault& fault = GetParam();
  const auto program = ReadCode(fault.code);
  // Damage and verification run together inside the death test, thus in the child process. The
  // parent keeps an undamaged program that it can destroy as usual.
  const auto verify = [&] {
    fault.damage(program.get());
    VerifyProgram(*program);
  };
  EXPECT_DEATH(verify(), fault.message);
}

void Nothing(Program*) {}
void AddGates(Program* program) { program->set_has_block_gates(true); }

INSTANTIATE_TEST_SUITE_P(
    Links, VerifyProgramFaultTest,
    testing::Values(
        Fault{"Program", kBlock,
              [](Program* program) {
                // Static, so that it still exists when VerifyProgram runs after this function has
                // returned.
                static Program other;
                At(*program, 2)->set_program(&other);
              },
              "Wrong program in add"},
        Fault{"Pinned", kBlock,
              [](Program* program) { At(*program, 2)->Pin(); }, "IsPinned"},
        Fault{"Consumer", kBlock,
              [](Program* program) { At(*program, 4)->HandOverLinks(); },
              "Missing consumer for input t3"},
        Fault{
            "Bypass", kBlock,
            [](Program* program) {
              At(*program, 2)->AddInput(CreateOperand(OPERAND_REGISTER_Bypass));
            },
            "Only pairs may read"},
        Fault{"Unwritten", "add t1 <- t0, 1;", Nothing,
              "input register 't0' has no producer"},
        Fault{"Producer", "mov t0 <- 1;",
              [](Program* program) {
                Instruction* const mov = program->FirstInstruction();
                mov->DisownOutput(mov->Output(0));
              },
              "NULL producer in output t0"},
        Fault{"UnlinkedReader", kBlock,
              [](Program* program) {
                // Made without a program, this mov reads t4. The last add then has a consumer that
                // the program's instructions do not include.
                CreateInstruction(nullptr, OPCODE_mov)
                    ->AddInput(At(*program, 4)->Output(0));
              },
              "is not part of the program, but is a consumer of add"}),
    [](const auto& info) { return std::string(info.param.name); });

// The three type faults differ in where the kind of register changes: t0 becomes s1 at the if, t1
// becomes s3 at the endif, or t0 enters at the if while s0 enters at the endif.
INSTANTIATE_TEST_SUITE_P(
    Blocks, VerifyProgramFaultTest,
    testing::Values(
        Fault{"Head", kBlock,
              [](Program* program) {
                AddGates(program);
                At(*program, 2)->set_block_head(nullptr);
              },
              "Wrong block in add"},
        Fault{"MissingImport",
              "mov t0 <- 1; if handle0, null <- null, pt; add t1 <- t0, 1; "
              "endif null, null <- handle0, null;",
              AddGates, "Missing import t0 in if"},
        Fault{"LeavesBlockAlone",
              "if handle0, null <- null, pt; mov t1 <- 1; endif null, null <- "
              "handle0, null; add t2 <- t1, 1;",
              AddGates, "direct_input: t1"},
        Fault{"ImportWithoutExport", kBlock,
              [](Program* program) { At(*program, 1)->RemoveOutputAt(2); },
              "GetNumDataOutputs"},
        Fault{"OneEndOnly", kBlock,
              [](Program* program) {
                // Input and output go together, so that the endif agrees with itself and just the
                // comparison with the if, which still imports t0, can fail.
                At(*program, 3)->RemoveInputAt(2);
                At(*program, 3)->RemoveOutputAt(2);
              },
              "block_end: endif"},
        Fault{"TypeInside",
              "mov t0 <- 1; if handle0, null, s1 <- null, pt, t0; endif null, "
              "null, t3 <- handle0, null, t0;",
              Nothing, "Index 2 if"},
        Fault{"TypeBehind",
              "mov t0 <- 1; if handle0, null, t1 <- null, pt, t0; endif null, "
              "null, s3 <- handle0, null, t1;",
              Nothing, "Index 2 t1 endif"},
        Fault{"TypeOfEnds",
              "mov t0 <- 1; mov s0 <- 1; if handle0, null, null <- null, pt, "
              "t0; endif null, null, null <- handle0, null, s0;",
              Nothing, "Index i  : 2"},
        Fault{"ImportedTwice",
              "mov t0 <- 1; if handle0, null, t1, t2 <- null, pt, t0, t0; "
              "endif null, null, t3, t4 <- handle0, null, t1, t2;",
              Nothing, "Imported twice: t0"}),
    [](const auto& info) { return std::string(info.param.name); });

// The sel picks the buffer by a predicate, so the ldsheet may read either one. Both must then be
// configured alike, but __a has b16 elements and __b has b8.
constexpr char kDynamicBuffer[] =
    R"(.buffer __a IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __b IN[1].b8 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 8
set sp0 <- 1;
sel st0 <- sp0, __a, __b;
ldsheet interlock0, s0 <- st0, 0, 0, 0, spt, spf, spf, spf, 0, 0, 4, 4, 0, 0;
)";

INSTANTIATE_TEST_SUITE_P(
    Processor, VerifyProgramFaultTest,
    testing::Values(Fault{"HaloCompute",
                          "mov s0 <- 1; mov s1 <- 2; add s2 <- s0, s1;",
                          Nothing, "Attempt to compute on halo add"},
                    Fault{"DifferentBuffers", kDynamicBuffer, Nothing,
                          "HasSameConfigurations"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(VerifyProgramTest, KnowsWhatIsAllowed) {
  // The same code as in HaloCompute above, where default options end the process.
  const auto halo = ReadCode("mov s0 <- 1; mov s1 <- 2; add s2 <- s0, s1;");
  VerificationOptions options;
  options.allows_halo_compute = true;
  VerifyProgram(*halo, options);
  // Set after the first check, so that the check above passes because of allows_halo_compute and
  // the one below, with default options, because of this property.
  halo->SetOption(kOptionFinalPisa);
  VerifyProgram(*halo);
  // Words of instructions need no imports.
  const auto words = ReadCode(
      "mov t0 <- 1; if handle0, null <- null, pt; add t1 <- t0, 1; endif null, "
      "null <- handle0, null;");
  words->set_has_block_gates(true);
  // The code is that of MissingImport, gates included. The program type alone makes the missing
  // import of t0 acceptable.
  words->set_type(PROGRAM_PISA);
  VerifyProgram(*words);
}

TEST(VerifyProgramTest, FollowsSpilledValues) {
  // Places are 0 for the mov, 1 for the store, 2 for the if, 3 for the load, 4 for the add and 5
  // for the endif. The spill register is handed to both ends of the block, as the gates demand.
  const auto program = ReadCode(R"(mov t0 <- 1;
mmov spill0 <- t0;
if handle0, null, null <- null, pt, spill0;
  mmov t1 <- spill0;
  add t2 <- t1, 1;
endif null, null, null <- handle0, null, spill0;
)");
  program->set_has_block_gates(true);
  VerifyProgram(*program);
  // From t1 the search goes back through the load and spill0 to the store, and ends at t0, which
  // the first mov writes.
  EXPECT_EQ(FindSpillSource(At(*program, 3)->Output(0)),
            program->FirstInstruction()->Output(0));
  // A store on its own is half of the way, and the add computes a new value, so neither has a
  // source in memory.
  EXPECT_EQ(FindSpillSource(At(*program, 1)->Output(0)), nullptr);
  EXPECT_EQ(FindSpillSource(At(*program, 4)->Output(0)), nullptr);
}

}  // namespace
}  // namespace korvane::translation
