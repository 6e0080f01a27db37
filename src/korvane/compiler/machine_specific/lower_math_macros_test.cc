/*
 * Tests the pass from two sides. The parameterized test has CheckArithmetic run five operations at
 * each width, with either sign and under four option sets. The other tests use Lower to print a
 * small lowered program and look for the instructions that a given option or range of numbers
 * should lead to.
 */
#include "korvane/compiler/machine_specific/lower_math_macros.h"

#include <string>

#include "absl/strings/str_replace.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/arithmetic_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

class MathMacroTest : public testing::TestWithParam<const char*> {};

TEST_P(MathMacroTest, ComputesTheSame) {
  for (const char* const width : {".b8", ".b16", ".b32"}) {
    for (const char* const sign : {"", ".s"}) {
      // The two bits of the counter are the two options: 1 gives {true, false}, 2 gives {false,
      // true}, and 3 sets both.
      for (int options = 0; options < 4; ++options) {
        ArithmeticCase macro;
        macro.code = absl::StrReplaceAll(
            R"(
def$s$w t0; def$s$w t1;
$code$s$w t2 <- t0, t1;
dump$s$w <- t2;
)",
            {{"$code", GetParam()}, {"$s", sign}, {"$w", width}});
        macro.pass = [options](Program* program) {
          LowerMathMacros(program, {options % 2 == 1, options / 2 == 1})
              .Translate();
        };
        // The dot after "sat" matters: satu, which the pass emits for processors with a flag, may
        // stay, and so may absadd.
        macro.result = Not(ContainsRegex("absd|sat\\."));
        macro.rounds = 5000;
        CheckArithmetic(macro);
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Macros, MathMacroTest,
                         testing::Values("absd", "absadd", "avg", "add.sat",
                                         "sub.sat"));

std::string Lower(const char* code, const LowerMathMacros::Options& options) {
  const auto program = ReadCode(code);
  LowerMathMacros(program.get(), options).Translate();
  return CodeOf(*program);
}

TEST(LowerMathMacrosTest, SubtractsOnceWhereTheDifferenceFits) {
  // Both numbers lie in 0 to 255, so the difference stays within -255 and 255 and a signed
  // subtraction holds it. An unmasked x can reach 65535, and 65535 - 20000 = 45535 is more than
  // 32767.
  const char* const code =
      "and t0 <- x, 255; and t1 <- y, 255; absd t2 <- t0, t1;";
  EXPECT_THAT(Lower(code, {}), AllOf(HasSubstr("sub.s"), HasSubstr("abs t2")));
  EXPECT_THAT(Lower(code, {/*has_absadd=*/true}), HasSubstr("absadd t2"));
  // The second number is 65529.
  for (const char* const wide :
       {"absd t2 <- x, 20000;", "and t0 <- x, 255; absd t2 <- t0, 20000;",
        "and t0 <- x, 255; absd t2 <- t0, -7;"}) {
    EXPECT_THAT(Lower(wide, {}), AllOf(HasSubstr("max"), HasSubstr("min")));
  }
}

TEST(LowerMathMacrosTest, SaturatesByAFlagWhereThereIsOne) {
  EXPECT_THAT(Lower("add.s.sat t0 <- x, 1;", {false, true}),
              AllOf(HasSubstr("add.s.ov"), HasSubstr("satu.s t0 <- ")));
  // An unsigned difference can leave its range only below zero, so choosing by the carry is
  // enough.
  EXPECT_THAT(Lower("sub.sat t0 <- x, 1;", {false, true}),
              AllOf(HasSubstr("sub.co"), HasSubstr("sel t0 <- ")));
  EXPECT_THAT(Lower("add.sat st0 <- sx, 1;", {false, true}),
              AllOf(HasSubstr("add.co"), HasSubstr("satu st0 <- ")));
  // Lanes can't read a scalar's flag.
  EXPECT_THAT(Lower("add.sat t0 <- sx, 1;", {false, true}),
              AllOf(HasSubstr("satu t0 <- p"), Not(HasSubstr("sp"))));
  // Translate dies with the error that TryTranslate would return.
  EXPECT_DEATH(Lower("mul.sat t0 <- x, 1;", {}),
               "Saturation is not supported for mul.sat");
}

}  // namespace
}  // namespace korvane::translation
