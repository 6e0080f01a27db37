/*
 * Checks which instructions BitWidthOptimization narrows and that the results stay the same. Each
 * case puts its code between an 8-bit input t0 and a 32-bit output of t9, with bounds inferred
 * before the pass.
 */
#include "korvane/compiler/translation/bit_width_optimization.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/util/bounds_inference.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;

struct BitWidthCase {
  const char* name;
  const char* code;
  // Text without .b32 means 16 bits: "add.s t9" can't match while the width stands between the
  // opcode and the register.
  Matcher<std::string> result;
};

class BitWidthTest : public testing::TestWithParam<BitWidthCase> {};

TEST_P(BitWidthTest, IsKeptOnlyWhereItIsNeeded) {
  PassCase pass_case;
  pass_case.program = std::string(R"(
input.b8 t0 <- __in[x][y][0];
)") + GetParam().code +
                      "\noutput.s.b32 __out[x][y][0] <- t9;";
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    return (x * 37 + y * 11) % 256;
  };
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
    InferBounds(program);
  };
  pass_case.pass = [](Program* program) {
    BitWidthOptimization(program).Translate();
  };
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// t0 runs from 0 to 255. SmallNumbers gives -100 to 155, which fits with a sign. In
// ToTheEndOfTheRange the product reaches 65535 and still fits, but adding 1 doesn't. In
// NegativeInputWithoutASign t1 may be -1, which fits the signed sub but not the unsigned add.
// GrowsInALoop keeps even its mov wide, as t1 enters a loop that multiplies it by 100 each time.
INSTANTIATE_TEST_SUITE_P(
    Instruction, BitWidthTest,
    testing::Values(
        BitWidthCase{"SmallNumbers", "add.s.b32 t9 <- t0, -100;",
                     HasSubstr("add.s t9")},
        BitWidthCase{"ToTheEndOfTheRange",
                     "mul.b32 t1 <- t0, 257; add.b32 t9 <- t1, 1;",
                     AllOf(HasSubstr("mul t1"), HasSubstr("add.b32 t9"))},
        BitWidthCase{"NegativeInputWithoutASign",
                     "sub.s.b32 t1 <- t0, 1; add.b32 t9 <- t1, 1;",
                     AllOf(HasSubstr("sub.s t1"), HasSubstr("add.b32 t9"))},
        BitWidthCase{"SignThatAbsReads", "mul t1 <- t0, 257; abs.b32 t9 <- t1;",
                     HasSubstr("abs.b32 t9")},
        BitWidthCase{"Fraction", "mul.f8.b32 t9 <- t0, 2;",
                     HasSubstr("mul.b32.f8 t9")},
        BitWidthCase{"LeadingZeros", "clz.b32 t9 <- t0;", HasSubstr("clz.b32")},
        BitWidthCase{"GrowsInALoop", R"(
mov.b32 t1 <- t0;
loop handle0, st0, null, null, t2 <- null, 0, 3, 1, t1;
  mul.b32 t3 <- t2, 100;
endloop null, st1, null, null, t9 <- handle0, st0, 3, 1, t3;)",
                     AllOf(HasSubstr("mov.b32 t1"), HasSubstr("mul.b32"))}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
