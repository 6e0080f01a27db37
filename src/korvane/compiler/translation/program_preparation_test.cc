/*
 * Checks what PrepareVisaProgram leaves behind: the buffers it declares with their offsets and
 * components, and a program that computes the same as before. One case is written by hand, a table
 * of short programs covers the inferred number of components, and random programs cover nested
 * blocks. CheckPass runs the cases that compare results.
 */
#include "korvane/compiler/translation/program_preparation.h"

#include <cstdint>
#include <random>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/random_programs.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"

namespace korvane::translation {
namespace {

TEST(ProgramPreparationTest, ProgramsOfPeopleBecomeReadyForPasses) {
  PassCase rows =
      MakePreparedCase(R"(
mov st0 <- 0;
mov t0 <- 0;
loop st1 <- st0, 3, 1;
input t1 <- __in[x][y+st1][0];
add t0 <- t0, t1;
endloop;
output __out[x][y][0] <- t0;
)",
                       [](Program* program) {
                         // The loop counts 0, 1, 2, so the rows read are y to y + 2. That gives
                         // the offsets 0 and 2 below.
                         ASSERT_EQ(program->buffers().size(), 2u);
                         const ProgramBuffer& in = program->GetBuffer(0);
                         EXPECT_EQ(in.name, "__in");
                         EXPECT_EQ(in.type, IO_INPUT);
                         EXPECT_EQ(in.y.min_offset, 0);
                         EXPECT_EQ(in.y.max_offset, 2);
                         const ProgramBuffer& out = program->GetBuffer(1);
                         EXPECT_EQ(out.name, "__out");
                         EXPECT_EQ(out.type, IO_OUTPUT);
                         EXPECT_EQ(out.y.max_offset, 0);
                       });
  // This fits an input of x + 10 * y: three rows add up to 3 * x + 10 * (3 * y + 0 + 1 + 2).
  rows.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    return 30 * y + 3 * x + 30;
  };
  CheckPass(rows);
}

struct ComponentCase {
  const char* name;
  const char* code;
  int64_t last;  // Component of __a.
};

class ComponentsTest : public testing::TestWithParam<ComponentCase> {};

// Hosts need as many, and no more.
TEST_P(ComponentsTest, AreKnown) {
  const auto program = ReadCode(GetParam().code);
  PrepareVisaProgram(program.get(), {}, {});
  // The next line follows the pointer, so the test has to stop here if the buffer is missing.
  ASSERT_NE(program->FindBuffer("__a"), nullptr);
  EXPECT_EQ(program->FindBuffer("__a")->max_z, GetParam().last);
}

// The last component follows from the bounds of its index. Histogram: bytes differ by at most 255,
// 255 >> 3 is 31, and 31 * 2 + 1 is 63. NumberMinusRound: the first round is -2, and 1 + 2 is 3.
// CountOfRounds expects the 15 of its mask although nine rounds count to 9 at most, and
// LaterRounds likewise 31.
INSTANTIATE_TEST_SUITE_P(
    ProgramPreparation, ComponentsTest,
    testing::Values(
        ComponentCase{
            "Histogram",
            "input.b8 t0 <- __in[x][y][0]; input.b8 t1 <- __in[x+1][y][0]; "
            "absd t1 <- t0, t1; shr t1 <- t1, 3; and t2 <- y, 1; mad t1 <- t1, "
            "2, t2; aadd __a[x/16][y/16][t1] <- 1;",
            63},
        ComponentCase{
            "CountOfRounds",
            "mov t1 <- 0; loop.s st0 <- -4, 5, 1; input.b8 t0 <- "
            "__in[x+st0][y][0]; and t0 <- t0, 1; add t1 <- t1, t0; endloop; "
            "and t1 <- t1, 15; aadd __a[x/16][y/16][t1] <- 1;",
            15},
        ComponentCase{"RoundsBelow0",
                      "loop.s st0 <- -2, 2, 1; abs st1 <- st0; input t0 <- "
                      "__a[x][y][st1]; output __out[x][y][0] <- t0; endloop;",
                      2},
        ComponentCase{
            "NumberMinusRound",
            "loop.s st0 <- -2, 2, 1; sub.s st1 <- 1, st0; input t0 <- "
            "__a[x][y][st1]; output __out[x][y][0] <- t0; endloop;",
            3},
        // Numbers below 0 have all bits.
        ComponentCase{"MaskOfDifference",
                      "input.b8 t0 <- __in[x][y][0]; sub t0 <- 4, t0; and t0 "
                      "<- t0, 15; aadd __a[x/16][y/16][t0] <- 1;",
                      15},
        ComponentCase{
            "LaterRounds",
            "mov st1 <- 0; loop st0 <- 0, 20, 1; aadd __a[x/16][y/16][st1] <- "
            "x; add st1 <- st1, 1; and st1 <- st1, 31; endloop;",
            31}),
    [](const auto& info) { return std::string(info.param.name); });

// Blocks in blocks, with registers that change everywhere.
TEST(ProgramPreparationTest, RandomProgramsKeepTheirResults) {
  // A fixed seed repeats the same 50 programs. The loop ends at the first failure, and the trace
  // shows the program that caused it.
  std::mt19937 random(1);
  for (int i = 0; i < 50 && !HasFailure(); ++i) {
    PassCase pass_case;
    pass_case.program = MakeRandomProgram(&random);
    SCOPED_TRACE(pass_case.program);
    pass_case.prepare = ProcessLoops;
    pass_case.pass = [](Program* program) {
      PrepareVisaProgram(program, {}, {});
    };
    CheckPass(pass_case);
  }
}

}  // namespace
}  // namespace korvane::translation
