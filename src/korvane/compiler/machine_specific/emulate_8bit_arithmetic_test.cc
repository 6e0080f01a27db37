/*
 * Checks both passes by what programs compute and by the code they leave. The recipes put a byte
 * instruction or two into kFrame, where the upper halves of inputs can be wrong and the result has
 * readers of several kinds, and let CheckArithmetic judge. The tests behind them look at the code
 * itself, at refusals, and at whole programs with images and blocks, which go through CheckPass.
 */
#include "korvane/compiler/machine_specific/emulate_8bit_arithmetic.h"

#include "absl/strings/str_replace.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/arithmetic_check.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// add and sub can leave carries in the upper halves of $a and $b, so a recipe that needs them
// extended fails without it. The low byte of t5 is odd and so never 0, which makes it fit as a
// divisor.
constexpr char kFrame[] = R"(
def.s.b8 t0; def.b8 t1; def.b8 t2;
add.b8 $a <- t0, t1;
sub.s.b8 $b <- t1, t2;
or.b8 t5 <- $b, 1;
$code;
rem.b8 t7 <- $r, 100;
min.s.b8 t8 <- $r, t1;
mov.s t9 <- $r;
mov.s t10 <- t7;
mov.s t11 <- t8;
dump.s <- t9, t10, t11;
)";

class ByteRecipeTest : public testing::TestWithParam<const char*> {};

// Each result is read by an instruction with 16 bits, and by others with bytes
// of both kinds.
TEST_P(ByteRecipeTest, ComputesAsBytes) {
  for (const bool uses_halves : {false, true}) {
    for (const char* const modifiers : {".b8", ".s.b8"}) {
      ArithmeticCase recipe;
      // The recipe goes in first, as it has placeholders itself. One call with all of them
      // wouldn't fill those in, because StrReplaceAll() doesn't look again at text it has put in.
      recipe.code = absl::StrReplaceAll(
          absl::StrReplaceAll(kFrame, {{"$code", GetParam()}}),
          {{"$m", modifiers}, {"$a", "t3"}, {"$b", "t4"}, {"$r", "t6"}});
      recipe.pass = [uses_halves](Program* program) {
        Emulate8bitArithmetic(program, uses_halves).Translate();
      };
      recipe.result = Not(HasSubstr("b8"));
      recipe.rounds = 25'000;
      CheckArithmetic(recipe);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    Recipes, ByteRecipeTest,
    testing::Values(
        "add$m $r <- $a, $b", "sub$m $r <- $a, $b", "mul$m $r <- $a, $b",
        "mad$m $r <- $a, $b, t0", "msub$m $r <- $a, $b, t0",
        "div$m $r <- $a, t5", "rem$m $r <- $a, t5", "max$m $r <- $a, $b",
        "min$m $r <- $a, $b", "avg$m $r <- $a, $b", "abs$m $r <- $a",
        "absadd$m $r <- $a, $b", "and$m $r <- $a, $b", "not$m $r <- $a",
        "copy$m $r <- $a", "shl$m $r <- 1, $b", "shr$m $r <- $a, 3",
        "shr$m $r <- $a, t2", "slt$m p0 <- $a, $b; sel$m $r <- p0, $a, 200",
        "sel$m $r <- $b, $a, 300"));

// add needs no upper half, and nobody reads t0 or t1 with 16 bits, so no other instruction may
// appear.
TEST(Emulate8bitArithmeticTest, LeavesTheUpperHalfAloneWhereItCan) {
  const auto program = ReadCode("add.b8 t0 <- lx, ly; add.b8 t1 <- t0, 1;");
  Emulate8bitArithmetic(program.get()).Translate();
  EXPECT_THAT(CodeOf(*program), "add t0 <- lx, ly;\nadd t1 <- t0, 1;\n");
}

TEST(Emulate8bitArithmeticTest, RefusesWhatWouldLoseItsMeaning) {
  // clz has no rule. add and mul have one, but not with sat or f4.
  for (const char* const code :
       {"clz.b8 t0 <- x;", "add.sat.b8 t0 <- x, 1;", "mul.b8.f4 t0 <- x, 1;"}) {
    const auto program = ReadCode(code);
    EXPECT_DEATH(Emulate8bitArithmetic(program.get()).Translate(),
                 "Unable to emulate ");
  }
}

TEST(Emulate8bitIOTest, ConvertsBetweenBytesAndOtherNumbers) {
  PassCase sums;
  sums.program = R"(
input.s.b8 t0 <- __in, x, 1, 0, 1, y, 1, 0, 1, 0;
add.s t1 <- t0, 1000;
output.b8 __out[x][y][0] <- t1;
output __wide[x][y][0] <- t1;
set.b8 t2 <- 0;
loop handle0, st0, null, null, t3, null <- null, 0, 4, 1, t2, t0;
  add.s.b8 t4 <- t3, t0;
endloop null, st1, null, null, t5, null <- handle0, st0, 4, 1, t4, t0;
output.b8 __out[x][y][1] <- t5;
output.b8 __out[x][y][2] <- 300;
mov t6 <- 1000;
if handle1, null, t6 <- null, spf, t6;
  add.b8 t7 <- 1, 2;
endif null, null, t8 <- handle1, null, t7;
output.b8 __out[x][y][3] <- t8;
sub.s t9 <- x, 100;
output.b8 __out[x][y][4] <- t9;
sub.s.b8 t10 <- x, 100;
output.b8 __out[x][y][5] <- t10;
)";
  sums.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    // Values from 128 on come in as negative numbers through input.s: 200 as -56.
    return (10 * y + x) % 256;
  };
  sums.prepare = [](Program* program) { program->set_has_block_gates(true); };
  // In this order, since Emulate8bitArithmetic has no rule for input and output and would refuse
  // them with 8 bits.
  sums.pass = [](Program* program) {
    Emulate8bitIO(program).Translate();
    Emulate8bitArithmetic(program).Translate();
  };
  sums.code = Not(HasSubstr(".b8 t"));
  CheckPass(sums);
}

// Extending what goes into a loop may give a register of another type than s, while both ends of
// the loop need the same.
TEST(Emulate8bitArithmeticTest, KeepsTheTypesOfRegistersThatLoopsCarry) {
  PassCase loop;
  loop.program = R"(
set.b8 s0 <- 200;
loop handle0, st0, null, null, s1 <- null, 0, 4, 1, s0;
  shift.b8 s2 <- s1, 1, 0;
endloop null, st1, null, null, s3 <- handle0, st0, 4, 1, s2;
mov t0 <- s3;
output __out[x][y][0] <- t0;
)";
  loop.prepare = [](Program* program) { program->set_has_block_gates(true); };
  loop.pass = [](Program* program) {
    Emulate8bitArithmetic(program).Translate();
  };
  loop.code = Not(HasSubstr("b8"));
  CheckPass(loop);
}

}  // namespace
}  // namespace korvane::translation
