/*
 * Checks a translation after which one lane writes a 2 by 2 block of pixels where it wrote a
 * single pixel before. The parameterised cases run SuperPixel on small programs and count the
 * inputs that remain outside of blocks. A table of programs asks CanUseSuperPixels for its verdict
 * without translating anything, and the last test looks at what outputs take as their value after
 * the pass. In the first two, DeclareBuffersAgain comes after the program was made or changed and
 * before anything is checked.
 */
#include "korvane/compiler/translation/super_pixel.h"

#include <utility>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

// The name becomes part of the test's name, so it has to be unique in the suite and made of
// letters and digits. The code is written for one lane as it is before the pass.
struct SuperPixelCase {
  const char* name;
  const char* code;
  int inputs;  // Outside of loops, where a block is loaded at first.
};

class SuperPixelTest : public testing::TestWithParam<SuperPixelCase> {};

TEST_P(SuperPixelTest, LanesWriteWholeBlocks) {
  const SuperPixelCase& c = GetParam();
  PassCase pass_case = MakePreparedCase(c.code, [&c](Program* program) {
    SuperPixel(program, {2, 2}).Translate();
    DeclareBuffersAgain(program);
    int inputs = 0;
    // An instruction without a block head is outside of loops and branches, so inputs that end up
    // within a loop do not count. PixelWithOffset expects 4, as many as a 2 by 2 block has pixels.
    for (const Instruction* instruction : program->instructions()) {
      inputs += instruction->Opcode() == OPCODE_input &&
                        instruction->block_head() == nullptr
                    ? 1
                    : 0;
    }
    EXPECT_EQ(inputs, c.inputs);
  });
  pass_case.region = {32, 32};
  // A lane covers two pixels in both directions after the pass, so 32 / 2 = 16 lanes a side write
  // the same 32 by 32 pixels.
  pass_case.region_after = {16, 16};
  CheckPass(pass_case);
}

// A count of 0 stands for two things: programs that have no input, and Neighbours, whose two
// inputs must not remain outside of a block. TwoPixelsForEach writes two columns for a lane
// already, which makes 4 by 2 pixels for a lane after the pass.
INSTANTIATE_TEST_SUITE_P(
    Programs, SuperPixelTest,
    testing::Values(
        SuperPixelCase{"Positions",
                       "shl t0 <- y, 6; add t0 <- t0, x; output "
                       "__out[x][y][0] <- t0;",
                       0},
        SuperPixelCase{"PixelWithOffset",
                       "input t0 <- __in[x+3][y][0]; output __out[x][y][0] <- "
                       "t0;",
                       4},
        SuperPixelCase{"WideSteps",
                       "input t0 <- __in[x*2][y][0]; output __out[x][y][0] <- "
                       "t0;",
                       4},
        SuperPixelCase{"Neighbours",
                       "input t0 <- __in[x+-1][y][0]; input t1 <- __in[x][y+1]"
                       "[0]; shl t1 <- t1, 1; add t0 <- t0, t1; output "
                       "__out[x][y][0] <- t0;",
                       0},
        SuperPixelCase{"TwoPixelsForEach",
                       "output __out[x*2][y][0] <- y; output __out[x*2+1][y][0]"
                       " <- x;",
                       0},
        SuperPixelCase{"WrittenAgainInABranch",
                       "output __out[x][y][0] <- x; slt sp0 <- 3, 5; "
                       "if <- sp0; output __out[x][y][0] <- y; endif;",
                       0},
        SuperPixelCase{"OwnLoop",
                       "mov t0 <- 0; loop st1 <- 0, 3, 1; add t0 <- t0, x; "
                       "add t0 <- t0, st1; endloop; output __out[x][y][0] <- "
                       "t0;",
                       0}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SuperPixelTest, EveryPixelMustBeWritten) {
  // The flag is the answer expected for blocks of 2 by 2. Small differences decide: an input at
  // x/2 is refused if the output is at x, but accepted if the output is at x/2 and y/2 as well.
  const std::pair<const char*, bool> kPrograms[] = {
      {"input t0 <- __in[x][y][0]; output __out[x][y][0] <- t0;", true},
      {"input.b32 t0 <- __in[x][y][0]; output __out[x][y][0] <- t0;", false},
      {"input t0 <- __in[x/2][y][0]; output __out[x][y][0] <- t0;", false},
      {"input t0 <- __in[x/2][y][0]; output __out[x/2][y/2][0] <- t0;", true},
      {"input t0 <- __in, x, 1, 1, 2, y, 1, 0, 1, 0; "
       "output __out[x/2][y/2][0] <- t0;",
       false},
      {"aadd __out[x/2][y/2][0] <- x;", false},
      {"load t0 <- __table, 0; output __out[x][y][0] <- t0;", false},
      {"input.flip_x t0 <- __in[x][y][0]; output __out[x][y][0] <- t0;", false},
      {"input.flip_y t0 <- __in[x][y][0]; output __out[x/2][y/2][0] <- t0;",
       false},
      // A block has too much for its lane to choose from.
      {"input t0 <- __in[x][y][0]; and t1 <- t0, 3; "
       "input t0 <- __in2[x][y][t1]; output __out[x][y][0] <- t0;",
       false},
      {"input t0 <- __in[x][y][0]; and t1 <- t0, 3; "
       "input t0 <- __in2[x+t1][y+t1][0]; output __out[x][y][0] <- t0;",
       false},
      // More places than a lane can choose among.
      {"loop st0 <- 0, 5, 1; input t0 <- __in[x+st0][y+st0][0]; endloop; "
       "output __out[x][y][0] <- t0;",
       false},
  };
  for (const auto& [code, can_translate] : kPrograms) {
    // Each entry gets a program of its own, so no answer depends on the entries before it.
    const auto program = ReadCode(code);
    DeclareBuffersAgain(program.get());
    EXPECT_EQ(CanUseSuperPixels(*program, {2, 2}), can_translate) << code;
  }
}

// Registers of a block have their order, and transfers want another one.
TEST(SuperPixelTest, TransfersGetCopiesOfTheBlock) {
  const auto program = ReadCode("output __out[x][y][0] <- x; terminate;");
  SuperPixel(program.get(), {2, 2}).Translate();
  for (const Instruction* output : program->instructions()) {
    if (output->Opcode() != OPCODE_output) continue;
    // Any other register type here would mean that a transfer takes a register of the block
    // directly, without a copy in between.
    EXPECT_EQ(output->Input(GRID_INPUT_VALUE)->RegisterType(),
              OPERAND_REGISTER_Temp);
  }
}

}  // namespace
}  // namespace korvane::translation
