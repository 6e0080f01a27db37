#include "korvane/compiler/translation/program_preparation.h"

#include <random>

#include "gtest/gtest.h"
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
  rows.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    return 30 * y + 3 * x + 30;
  };
  CheckPass(rows);
}

// Blocks in blocks, with registers that change everywhere.
TEST(ProgramPreparationTest, RandomProgramsKeepTheirResults) {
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
