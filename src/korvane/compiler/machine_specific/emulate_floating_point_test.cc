/*
 * Small programs, written as text, go through Emulate, and the tests look at the code that comes
 * out or at what it computes. Recipes are checked by CheckArithmetic within a tolerance, a loop by
 * CheckPass against its expected sums, and constants as printed code. What the translation refuses
 * must end the process.
 */
#include "korvane/compiler/machine_specific/emulate_floating_point.h"

#include <cmath>
#include <string>

#include "absl/base/casts.h"
#include "absl/strings/str_replace.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/arithmetic_check.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Not;

// Calls Translate() rather than TryTranslate(), so that a refusal ends the process instead of
// returning a status.
void Emulate(Program* program) { EmulateFloatingPoint(program).Translate(); }

// Computes with $a and $b, which are whole numbers or parts of them.
class FloatRecipeTest : public testing::TestWithParam<const char*> {};

TEST_P(FloatRecipeTest, IsCloseEnough) {
  ArithmeticCase recipe;
  // The recipe goes in first and the names are replaced afterwards, because StrReplaceAll doesn't
  // look again at text it has just put in: in a single step, the $a of a recipe would stay. The
  // `or` with 1 keeps the divisor t11 from being zero.
  recipe.code = absl::StrReplaceAll(
      absl::StrReplaceAll(R"(
def.s t0; def.s t1; def.s.b32 t2;
or.s t3 <- t1, 1;
i2f.s.b32 $a <- t0, 16;
i2f.s.b32 t11 <- t3, 16;
i2f.s.b32 $c <- t2, 32;
divfp.b32 $b <- $c, t11;
$code;
)",
                          {{"$code", GetParam()}}),
      {{"$a", "t10"}, {"$b", "t12"}, {"$c", "t13"}, {"$r", "t14"}});
  recipe.pass = Emulate;
  // Dropping what doesn't fit behind the 14 bits of a mantissa costs less than 1/16384 of the
  // value, so this leaves room for about eight such errors.
  recipe.tolerance = 1.0 / 2000;
  CheckArithmetic(recipe);
}

INSTANTIATE_TEST_SUITE_P(
    Recipes, FloatRecipeTest,
    testing::Values(
        "dump.fp.b32 <- $a", "dump.fp.b32 <- $b", "dump.fp.b32 <- $c",
        "addfp.b32 $r <- $a, $b; dump.fp.b32 <- $a, $b, $r",
        "subfp.b32 $r <- $a, $b; dump.fp.b32 <- $a, $b, $r",
        "mulfp.b32 $r <- $a, $c; dump.fp.b32 <- $r",
        "mulfp.b32 t15 <- $a, $a; madfp.b32 $r <- $a, $a, $c; "
        "dump.fp.b32 <- t15, $r",
        "absfp.b32 $r <- $b; dump.fp.b32 <- $r",
        "absfp.b32 $r <- $c; f2i.s.b32 t15 <- $r, 32; dump.s.b32 <- t15",
        // The numbers are exact here, so the order is, too.
        "shr.s t16 <- t0, 1; i2f.s.b32 $r <- t16, 16; "
        "sltfp.b32 p0 <- $r, t11; sel t15 <- p0, 1, 0; dump <- t15",
        "sltfp.b32 p0 <- $a, 0; sel.fp.b32 $r <- p0, $b, $a; dump.fp.b32 <- $r",
        "i2f.s.b32 $r <- 0, 16; sltfp.b32 p0 <- $r, 1048576000; "
        "sel t15 <- p0, 1, 0; dump <- t15"));

TEST(EmulateFloatingPointTest, SplitsConstants) {
  // 1 is 16384 * 2^(127 - 141), and -2.5 is -20480 * 2^(128 - 141). 1e-40 is too small for a
  // normal float and becomes zero.
  struct {
    float value;
    const char* pair;
  } const kCases[] = {{1.0f, "127, 16384"},     {-2.5f, "128, -20480"},
                      {0.0f, "0, 0"},           {1e-40f, "0, 0"},
                      {INFINITY, "255, 16384"}, {NAN, "255, 32767"}};
  for (const auto& [value, pair] : kCases) {
    const auto program =
        ReadCode("dump.fp.b32 <- " +
                 std::to_string(absl::bit_cast<uint32_t>(value)) + ";");
    Emulate(program.get());
    EXPECT_EQ(CodeOf(*program), "dumpswfp <- " + std::string(pair) + ";\n");
  }
}

TEST(EmulateFloatingPointTest, ReadsConstantsAsTheirInstructionsDo) {
  for (const char* number : {"2.5", "2.5f"}) {
    const auto program = ReadCode("dump.fp <- " + std::string(number) + ";");
    Emulate(program.get());
    EXPECT_EQ(CodeOf(*program), "dumpswfp <- 128, 20480;\n") << number;
  }
}

TEST(EmulateFloatingPointTest, CarriesFloatsThroughBlocks) {
  PassCase sums;
  sums.program = R"(
i2f.s.b32 t0 <- x, 16;
set.fp.b32 t1 <- 0;
loop handle0, st0, null, null, t2, null <- null, 0, 4, 1, t1, t0;
  addfp.b32 t3 <- t2, t0;
endloop null, st1, null, null, t4, null <- handle0, st0, 4, 1, t3, t0;
f2i.s t5 <- t4, 32;
output __out[x][y][0] <- t5;
)";
  sums.prepare = [](Program* program) { program->set_has_block_gates(true); };
  sums.pass = Emulate;
  sums.code = Not(HasSubstr("fp"));
  // Four rounds each add x to a sum that starts with 0, so x = 3 gives 12.
  sums.results["__out"] = [](int64_t x, int64_t, int64_t) { return 4 * x; };
  CheckPass(sums);
}

TEST(EmulateFloatingPointTest, RefusesWhatItDoesNotKnow) {
  const auto emulate = [](const char* code) { Emulate(ReadCode(code).get()); };
  EXPECT_DEATH(emulate("i2f.b32 t0 <- x, 16;"), "Unsigned i2f");
  EXPECT_DEATH(emulate("roundfp.b32 t0 <- 1;"), "Don't know how to emulate");
}

}  // namespace
}  // namespace korvane::translation
