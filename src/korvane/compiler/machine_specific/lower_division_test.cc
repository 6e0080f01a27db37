/*
 * Runs small programs through the lowering of divisions and passes them to CheckArithmetic, with a
 * pattern for the code that comes out. CaseFor builds the common case, where no division,
 * remainder or reciprocal root may be left; some tests then set another pattern or number of
 * rounds. The test for divisors of 0 goes without it, since there the pass has to die.
 */
#include "korvane/compiler/machine_specific/lower_division.h"

#include <string>

#include "absl/strings/str_replace.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/arithmetic_check.h"

namespace korvane::translation {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

ArithmeticCase CaseFor(const std::string& code, bool has_absadd = false) {
  ArithmeticCase division;
  division.code = code;
  division.pass = [has_absadd](Program* program) {
    LowerDivision(program, has_absadd).Translate();
  };
  // Finds div, div.s and divw, but not divit, which the lowered code may use.
  division.result = Not(ContainsRegex("div[. w]|rem|rsqrt"));
  return division;
}

TEST(LowerDivisionTest, DividesEveryNumberByConstants) {
  // With .s, 40000 and 65535 are -25536 and -1 in 16 bits, so there are negative divisors, too.
  for (const int constant :
       {1, 2, 3, 7, 8, 9, 100, 16385, 32767, 40000, 65535}) {
    for (const char* const modifier : {"", ".s"}) {
      ArithmeticCase division = CaseFor(absl::StrReplaceAll(
          "def t0; div$m t1 <- t0, $c; rem$m t2 <- t0, $c; dump <- t1, t2;",
          {{"$m", modifier}, {"$c", std::to_string(constant)}}));
      division.tries_all = true;
      // One round for each value that the 16 bits of t0 can have.
      division.rounds = 65536;
      CheckArithmetic(division);
    }
  }
}

TEST(LowerDivisionTest, NeedsOneInstructionForPowersOfTwo) {
  ArithmeticCase division = CaseFor(
      "def.s t0; div.s t1 <- t0, 8; rem.s t2 <- t0, 8; dump <- t1, t2;");
  // Both round down: -7 gives -1 and 1, and -1 * 8 + 1 = -7.
  division.result = testing::AllOf(HasSubstr("shr.s t1 <- t0, 3;"),
                                   HasSubstr("and t2 <- t0, 7;"));
  CheckArithmetic(division);
}

TEST(LowerDivisionTest, DividesNumbersByNumbers) {
  for (const bool has_absadd : {false, true}) {
    for (const char* const modifier : {"", ".s"}) {
      // The lowest bit of t1 is set to keep the divisor from being 0.
      CheckArithmetic(
          CaseFor(absl::StrReplaceAll("def t0; def t1; or t1 <- t1, 1; "
                                      "div$m t2 <- t0, t1; rem$m t3 <- t0, t1; "
                                      "div$m t4 <- t0, -3; dump <- t2, t3, t4;",
                                      {{"$m", modifier}}),
                  has_absadd));
    }
  }
}

// Dividends and divisors of all lengths, so that the quotients have some, too.
TEST(LowerDivisionTest, Divides32Bits) {
  for (const char* const modifier : {"", ".s"}) {
    // The halves alternate: the dividend is t5:t0, the divisor t3:t1, 0:t1, 70 or -70. One shift
    // by 0 to 15 shortens both t5 and t3.
    for (const char* const divisor :
         {"t1, t5, t3", "t1, t5, 0", "70, t5, 0", "-70, t5, -1"}) {
      ArithmeticCase division = CaseFor(absl::StrReplaceAll(
          R"(
def t0; def t1; def t2; def t3; def t4;
and t4 <- t4, 15;
shr t5 <- t2, t4;
shr t3 <- t3, t4;
or t1 <- t1, 1;
divw$m t6, t7 <- t0, $b;
dump <- t6, t7;
)",
          {{"$m", modifier}, {"$b", divisor}}));
      division.rounds = 125'000;
      CheckArithmetic(division);
    }
  }
}

TEST(LowerDivisionTest, TakesTheShortWayWhereTheQuotientFits) {
  // The dividend is t2:t0 with t2 below 16384, the divisor at least 32768. So the quotient is
  // below 16384 * 65536 / 32768 = 32768, and eight steps of two bits suffice.
  ArithmeticCase division = CaseFor(
      "def t0; def t1; or t1 <- t1, 32768; shr t2 <- t0, 2; "
      "divw t3 <- t0, t1, t2, 0; dump <- t3;");
  division.result = Not(ContainsRegex("(divit.*){9}"));
  CheckArithmetic(division);
}

TEST(LowerDivisionTest, RefusesToDivideByZero) {
  // 65536 is 0 in 16 bits. The divisor of divw is its second and fourth input; the 1 belongs to
  // the dividend.
  for (const char* const code : {"rem t0 <- lx, 0;", "div.s t0 <- lx, 65536;",
                                 "divw t0, t1 <- lx, 0, 1, 0;"}) {
    const auto program = ReadCode(code);
    EXPECT_DEATH(LowerDivision(program.get()).Translate(), "Division by 0: ");
  }
}

TEST(LowerDivisionTest, FindsEveryReciprocalSquareRoot) {
  ArithmeticCase root = CaseFor("def t0; rsqrt t1 <- t0; dump <- t1;");
  root.tries_all = true;
  root.rounds = 65536;
  CheckArithmetic(root);
}

}  // namespace
}  // namespace korvane::translation
