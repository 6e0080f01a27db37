/*
 * Runs the pass over short programs and compares the moves that are left, along with the blocks
 * they lie in, with a short string. Movs makes that string from the program after the pass, so a
 * case shows both whether a write was dropped and whether it left its loop.
 */
#include "korvane/compiler/translation/idempotent_write_optimization.h"

#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/program_verification.h"

namespace korvane::translation {
namespace {

struct WriteCase {
  const char* name;
  const char* code;
  const char* result;  // The code of all movs, with "{" and "}" for blocks.
};

// Only the source of a move is printed, not its register: writing 7 to shg3 and to shg4 gives
// "7;7;". A move in front of two nested loops gives "7;{{}}".
std::string Movs(const Program& program) {
  std::string movs;
  for (const Instruction* instruction : program.instructions()) {
    if (instruction->IsBlockStart()) movs += "{";
    if (instruction->IsBlockEnd()) movs += "}";
    if (instruction->Opcode() == OPCODE_mov) {
      movs += instruction->Input(0)->ToString() + ";";
    }
  }
  return movs;
}

class IdempotentWriteTest : public testing::TestWithParam<WriteCase> {};

// Of two different writes in a loop both must stay, since each round needs the first value again
// after the second. A lone constant leaves both loops around it, whereas st9, which an add
// computes, keeps its move inside although the add stands before the loop.
TEST_P(IdempotentWriteTest, RegistersAreWrittenWhenTheyChange) {
  const std::unique_ptr<Program> program = ReadCode(GetParam().code);
  // The loops below are written with handles and take outer values such as st9 as operands. The
  // flag is set before the pass, which edits across these blocks.
  program->set_has_block_gates(true);
  IdempotentWriteOptimization(program.get()).Translate();
  // Checked before the comparison, as a program can have the expected moves and still be broken by
  // the edits around them.
  VerifyProgram(*program);
  EXPECT_EQ(Movs(*program), GetParam().result) << program->ToString();
}

// What reads the registers stands for a startio.
INSTANTIATE_TEST_SUITE_P(Code, IdempotentWriteTest,
                         testing::Values(WriteCase{"Repeated", R"(
mov shg3 <- 7; memdep <- shg3;
mov shg3 <- 7; memdep <- shg3;)",
                                                   "7;"},
                                         WriteCase{"OtherValue", R"(
mov shg3 <- 7; memdep <- shg3;
mov shg3 <- 8; memdep <- shg3;)",
                                                   "7;8;"},
                                         WriteCase{"OtherRegister", R"(
mov shg3 <- 7; memdep <- shg3;
mov shg4 <- 7; memdep <- shg4;)",
                                                   "7;7;"},
                                         WriteCase{"AloneInLoops", R"(
loop handle0, st0, null, null <- null, 0, 3, 1;
  loop handle1, st1, null, null <- null, 0, 3, 1;
    mov shg3 <- 7; memdep <- shg3;
  endloop null, st2, null, null <- handle1, st1, 3, 1;
endloop null, st3, null, null <- handle0, st0, 3, 1;)",
                                                   "7;{{}}"},
                                         WriteCase{"TwoInALoop", R"(
loop handle0, st0, null, null <- null, 0, 3, 1;
  mov shg3 <- 7; memdep <- shg3;
  mov shg3 <- 8; memdep <- shg3;
endloop null, st3, null, null <- handle0, st0, 3, 1;)",
                                                   "{7;8;}"},
                                         WriteCase{"ComputedValue", R"(
add st9 <- sx, 1;
loop handle0, st0, null, null, null <- null, 0, 3, 1, st9;
  mov shg3 <- st9; memdep <- shg3;
endloop null, st3, null, null, null <- handle0, st0, 3, 1, st9;)",
                                                   "{st9;}"}),
                         [](const auto& info) {
                           // GoogleTest makes this part of the test name, so names have to be
                           // unique and can't contain spaces or dashes.
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace korvane::translation
