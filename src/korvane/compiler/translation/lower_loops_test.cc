/*
 * Runs short programs of loops and conditions through loop lowering and looks at the code that
 * remains. The fixture surrounds each snippet with an input value in t1, a position in st9 and an
 * output of t1, so that what a block does to t1 reaches the result. Lowering runs between bounds
 * inference and register allocation, and the final text must have block ends but no loops or ends
 * of conditions.
 */
#include "korvane/compiler/translation/lower_loops.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/register_allocator.h"
#include "korvane/compiler/translation/util/bounds_inference.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

struct LoweringCase {
  const char* name;
  const char* code;
  // Matches any text, for cases that look for nothing beyond what all of them must have.
  Matcher<std::string> result = testing::_;
};

class LowerLoopsTest : public testing::TestWithParam<LoweringCase> {};

// Lowered blocks only make sense once what they carry has one register.
TEST_P(LowerLoopsTest, BlocksWithoutMovesDoTheSame) {
  PassCase pass_case = MakePreparedCase(
      "mov t1 <- y; mov st9 <- sx;" + std::string(GetParam().code) +
          "output __out[x][y][0] <- t1;",
      [](Program* program) {
        InferBounds(program);
        LowerLoops(program).Translate();
        const common::hardware::StencilProcessorDescription processor;
        RegisterAllocator(processor, program, DataRegisters(processor))
            .Translate();
      });
  pass_case.allocated = {OPERAND_REGISTER_Temp, OPERAND_REGISTER_Shift,
                         OPERAND_REGISTER_ScalarTemp};
  pass_case.code = AllOf(Not(HasSubstr("loop")), Not(HasSubstr("endif")),
                         HasSubstr("block_end"), GetParam().result);
  CheckPass(pass_case);
}

// The first two cases differ in what is known beforehand. From 0 to 5 in steps of 2, the loop
// visits 0, 2 and 4 at any position, so no comparison is expected before the first round. From 20
// up to st9, it depends on sx whether there is a round, so the comparison must be there.
INSTANTIATE_TEST_SUITE_P(
    Code, LowerLoopsTest,
    testing::Values(
        LoweringCase{"RunsAtLeastOnce",
                     "loop st0 <- 0, 5, 2; add t1 <- t1, st0; endloop; "
                     "add t1 <- t1, st0;",
                     Not(HasSubstr("sle"))},
        LoweringCase{"MayNotRun",
                     "loop st0 <- 20, st9, 1; add t1 <- t1, st0; endloop;",
                     HasSubstr("sle")},
        LoweringCase{"StartThatALoopInsideReads",
                     "min st8 <- st9, 1; loop st0 <- st8, 4, 1; "
                     "loop st1 <- st8, 4, 1; add t1 <- t1, st1; endloop; "
                     "endloop;"},
        LoweringCase{"Nested",
                     "loop st0 <- 0, 3, 1; loop st1 <- 0, 2, 1; "
                     "slt sp0 <- st1, st0; if <- sp0; add t1 <- t1, st1; "
                     "endif; endloop; shl t1 <- t1, 1; endloop;"},
        LoweringCase{"Condition",
                     "slt sp0 <- st9, 16; if <- sp0; add t1 <- t1, 7; endif;",
                     HasSubstr("pnot")}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
