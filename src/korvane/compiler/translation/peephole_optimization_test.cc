/*
 * Runs the optimization on short pieces of code and checks two things through CheckPass: what the
 * program computes and how its code looks afterwards. PassCaseFor puts each piece between common
 * inputs and a common output, so a case has to give only the instructions that lead to t9 and a
 * matcher for the result. One group of cases is about single instructions, the other about
 * expressions of several. Both also hold cases that must stay, mostly because of width or sign.
 */
#include "korvane/compiler/translation/peephole_optimization.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

// t0 and t1 have 16 bits without a sign, s0 and s1 with one, b0 and b1 are
// bytes.
PassCase PassCaseFor(const std::string& code) {
  PassCase pass_case;
  // A case can read t0 and t1 as 16 bits without a sign, t2 and t3 as the same bits with one, and
  // t4 and t5 as their lower bytes. It has to write t9, which is read with 32 bits.
  pass_case.program = R"(
input t0 <- __in[x][y][0];
input t1 <- __in[x+1][y][0];
mov.s t2 <- t0;
mov.s t3 <- t1;
mov.b8 t4 <- t0;
mov.b8 t5 <- t1;
)" + code + "\noutput.s.b32 __out[x][y][0] <- t9;";
  // Spreads the pixels over the whole range of 16 bits, so that wrapping and signs show: x = 1 in
  // row 0 gives 27011, and x = 3 gives 81033 - 65536 = 15497.
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    return (x * 27011 + y * 9773) % 65536;
  };
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  pass_case.pass = [](Program* program) {
    PeepHoleOptimization(program).Translate();
  };
  return pass_case;
}

struct PeepHoleCase {
  const char* name;
  const char* code;
  // Looks at the text of the program after the optimization. A match that ends in terminate shows
  // what the last instruction, the output, reads directly.
  Matcher<std::string> result;
};

class PeepHoleTest : public testing::TestWithParam<PeepHoleCase> {};

TEST_P(PeepHoleTest, ComputesTheSame) {
  PassCase pass_case = PassCaseFor(GetParam().code);
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// In NarrowerResultOfAConstant 300 - 256 = 44 is left. PowersOfTwo shifts by 3 for 8 and by 2 for
// 4, and keeps the lower eight bits for the remainder of 256. In NegativePowerWithoutSign -4 means
// 65532, so the division stays. CarryIn, Fraction and Saturation look like neutral or cheap
// operations, but their modifiers change the result. NarrowerResult and OtherSign keep a mov,
// because t0 cannot be read directly with the other type.
INSTANTIATE_TEST_SUITE_P(
    Identity, PeepHoleTest,
    testing::Values(
        PeepHoleCase{"Neutral",
                     "add t7 <- 0, t0; xor t8 <- t7, 0; or t9 <- t8, t8;",
                     HasSubstr("<- t0;\nterminate")},
        PeepHoleCase{"Absorbing",
                     "mul t7 <- t0, 0; sub t8 <- t1, t1; or t9 <- t7, t8;",
                     HasSubstr("<- 0;\nterminate")},
        PeepHoleCase{"NoBits", "and t9 <- t0, 0;", HasSubstr("and t9 <- t0")},
        PeepHoleCase{"AllBits",
                     "and t7 <- t0, 65535; or t8 <- t1, -1; add t9 <- t7, t8;",
                     HasSubstr("add t9 <- t0, 65535")},
        PeepHoleCase{"NarrowerResultOfAConstant", "add.b8 t9 <- 300, 0;",
                     HasSubstr("<- 44;\nterminate")},
        PeepHoleCase{"NarrowerResult", "add.b8 t9 <- t0, 0;",
                     HasSubstr("mov.b8 t9 <- t0")},
        PeepHoleCase{"OtherSign", "add.s t9 <- t0, 0;",
                     HasSubstr("mov.s t9 <- t0")},
        PeepHoleCase{"CarryIn", "slt p0 <- t0, t1; add.ci t9 <- t0, 0, p0;",
                     HasSubstr("add.ci")},
        PeepHoleCase{"Fraction", "mul.f8 t9 <- 256, 16;", HasSubstr("mul.f8")},
        PeepHoleCase{"Saturation", "mul.sat t9 <- t0, 16;",
                     HasSubstr("mul.sat")},
        PeepHoleCase{"DifferenceFromZero", "absd t9 <- t0, 0;",
                     HasSubstr("<- t0;\nterminate")},
        PeepHoleCase{"SignedDifferenceFromZero", "absd.s t9 <- t2, 0;",
                     HasSubstr("abs.s t9 <- t2")},
        PeepHoleCase{"KnownChoice", "sel t9 <- pf, t0, t1;",
                     HasSubstr("<- t1;\nterminate")},
        PeepHoleCase{"Same", "seq p0 <- t0, t0; sel t9 <- p0, t0, t1;",
                     HasSubstr("<- t0;\nterminate")},
        PeepHoleCase{
            "PowersOfTwo",
            "mul t6 <- t0, 8; div t7 <- t6, 4; rem t9 <- t7, 256;",
            AllOf(HasSubstr("shl t6 <- t0, 3"), HasSubstr("shr t7 <- t6, 2"),
                  HasSubstr("and t9 <- t7, 255"))},
        PeepHoleCase{"NegativePowerOfTwo", "div.s t9 <- t2, -4;",
                     AllOf(HasSubstr("shr.s"), HasSubstr("sub.s t9 <- 0"))},
        PeepHoleCase{"NegativePowerWithoutSign", "div t9 <- t0, -4;",
                     HasSubstr("div t9")},
        PeepHoleCase{"Negation", "mul.s t9 <- t2, -1;",
                     HasSubstr("sub.s t9 <- 0, t2")},
        PeepHoleCase{"NeighbourOfAScalar",
                     "mov st0 <- 7; shift t8 <- st0, 1, 0; add t9 <- t8, t0;",
                     Not(HasSubstr("shift"))},
        // Both ends of a block need a vector.
        PeepHoleCase{"ScalarAtTheEndOfABlock", R"(
add st0 <- sx, 7;
loop handle0, st1, null, null, t7, null <- null, 0, 2, 1, t0, st0;
  or t8 <- st0, st0;
endloop null, st2, null, null, t9, null <- handle0, st1, 2, 1, t8, st0;)",
                     HasSubstr("t8 <- st0")}),
    [](const auto& info) { return std::string(info.param.name); });

// DifferenceOfOtherSigns stays, as t0 may be 65535, which signed 16 bits cannot hold. In
// AverageOfASumThatWraps two bytes of 255 give 254 after the first addition and 127 at the end,
// where avg would give 255. AverageOfOtherSigns has unsigned bytes in a signed expression, where
// 200 would be read as -56. Average has its 1 in front, so it also needs the constants to be moved
// back. In DoubleNegationOfABytes the negation of 1 is 255, and subtracting that from 16 bits does
// not add 1.
INSTANTIATE_TEST_SUITE_P(
    Expression, PeepHoleTest,
    testing::Values(
        PeepHoleCase{"Difference",
                     "sub.b32 t6 <- t0, t1; abs.b32 t7 <- t6; mov t9 <- t7;",
                     HasSubstr("absd.b32 t7 <- t0, t1")},
        PeepHoleCase{
            "DifferenceOfOtherSigns",
            "sub.s.b32 t6 <- t0, t1; abs.s.b32 t7 <- t6; mov t9 <- t7;",
            Not(HasSubstr("absd"))},
        PeepHoleCase{"DifferenceOfALowerByte",
                     "sub.b32 t6 <- t4, t1; abs.b32 t7 <- t6; mov t9 <- t7;",
                     Not(HasSubstr("absd"))},
        PeepHoleCase{"AverageOfASumThatWraps",
                     "add.b8 t6 <- t4, t5; add t7 <- t6, 1; div t8 <- t7, 2; "
                     "mov t9 <- t8;",
                     Not(HasSubstr("avg"))},
        PeepHoleCase{"Average",
                     "add t6 <- t4, t5; add t7 <- 1, t6; div t8 <- t7, 2; "
                     "mov t9 <- t8;",
                     HasSubstr("avg.b8 t8 <- t4, t5")},
        PeepHoleCase{"SignedAverage",
                     "add.s.b32 t6 <- t2, t3; add.s.b32 t7 <- t6, 1; "
                     "div.s.b32 t8 <- t7, 2; mov.s t9 <- t8;",
                     HasSubstr("avg.s t8 <- t2, t3")},
        PeepHoleCase{"AverageOfOtherSigns",
                     "add.s t6 <- t4, t5; add.s t7 <- t6, 1; "
                     "div.s t8 <- t7, 2; mov t9 <- t8;",
                     Not(HasSubstr("avg"))},
        PeepHoleCase{"DoubleNegation", "sub t6 <- 0, t1; sub t9 <- t0, t6;",
                     HasSubstr("add t9 <- t0, t1")},
        PeepHoleCase{"DoubleNegationOfABytes",
                     "sub.b8 t6 <- 0, t1; sub t9 <- t0, t6;",
                     HasSubstr("sub t9 <- t0, t6")}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
