/*
 * Runs 32-bit arithmetic through the pass and checks what comes out. The arithmetic tests paste a
 * line of code into kFrame, which builds its operands from 16-bit registers and unpacks t9 at the
 * end, and hand the result to CheckArithmetic with a number of rounds. The program tests either
 * search the rewritten code for instructions, some by way of Emulate, or give CheckPass a formula
 * for the value at an output coordinate. Where a program has blocks, set_has_block_gates comes
 * before the pass, as values then travel as operands of the blocks' first and last instructions.
 */
#include "korvane/compiler/machine_specific/emulate_32bit_arithmetic.h"

#include <string>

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

// --- Arithmetic

struct RecipeCase {
  // Ends up in the name of the test, so GoogleTest needs it to be unique and free of spaces and
  // dashes.
  const char* name;
  // Computes t9 from $a and $b, which stand for numbers of all kinds; c is
  // another one, and bits goes from 0 to 40.
  const char* code;
};

class RecipeTest : public testing::TestWithParam<RecipeCase> {};

// Of the 16-bit registers, only t4 is signed; t6 and t7 are whole numbers, signed and unsigned.
// The remainder by 41 keeps t8 within 0 to 40, so shifts also go by 32 and more. The pasted code
// has to leave its result in t9, whose halves are dumped separately.
constexpr char kFrame[] = R"(
def t0; def t1; def t2; def t3; def.s t4; def t5;
pack.s.b32 t6 <- t0, t1;
pack.b32 t7 <- t2, t3;
rem t8 <- t5, 41;
$code;
unpack t10, t11 <- t9;
dump <- t10, t11;
)";

TEST_P(RecipeTest, ComputesInHalves) {
  // Two whole numbers, two of 16 bits that have to be extended differently, a constant that needs
  // both halves, and one that fits into the low half.
  const char* const kOperands[][2] = {
      {"t6", "t7"}, {"t4", "t5"}, {"t7", "-70000"}, {"t5", "5"}};
  for (const bool has_wide_shifts : {false, true}) {
    for (const char* const modifiers : {".b32", ".s.b32"}) {
      for (const auto& [a, b] : kOperands) {
        ArithmeticCase recipe;
        // The inner call has to come first: it brings in the text with $m, $a, $b and bits, and
        // StrReplaceAll doesn't search again what it has just put in. With the second pair, "add$m
        // t9 <- $a, $b" becomes "add.s.b32 t9 <- t4, t5".
        recipe.code = absl::StrReplaceAll(
            absl::StrReplaceAll(kFrame, {{"$code", GetParam().code}}),
            {{"$m", modifiers}, {"$a", a}, {"$b", b}, {"bits", "t8"}});
        recipe.pass = [has_wide_shifts](Program* program) {
          Emulate32bitArithmetic(program, {has_wide_shifts}).Translate();
        };
        // Right numbers alone would not show that the pass did its work: an instruction left whole
        // computes them too.
        recipe.result = Not(HasSubstr("b32"));
        // Shifts, modifiers and operands make 2 * 2 * 4 = 16 combinations of 6250 rounds, so each
        // recipe gets 100,000.
        recipe.rounds = 100'000 / 16;
        CheckArithmetic(recipe);
      }
    }
  }
}

// Every recipe must end with a number in t9, which is why comparisons go on to a sel that turns
// their predicate into one of the operands. The divisors are or-ed with 1 first, so they are odd
// and can't be 0.
INSTANTIATE_TEST_SUITE_P(
    Recipes, RecipeTest,
    testing::Values(
        RecipeCase{"Add", "add$m t9 <- $a, $b"},
        RecipeCase{"Subtract", "sub$m t9 <- $a, $b"},
        RecipeCase{"Average", "avg$m t9 <- $a, $b"},
        RecipeCase{"Maximum", "max$m t9 <- $a, $b"},
        RecipeCase{"Minimum", "min$m t9 <- $a, $b"},
        RecipeCase{"Absolute", "abs$m t9 <- $a"},
        RecipeCase{"AddAbsolute", "absadd$m t9 <- $a, $b"},
        RecipeCase{"Less", "slt$m p0 <- $a, $b; sel$m t9 <- p0, $a, $b"},
        RecipeCase{"NotMore", "sle$m p0 <- $a, $b; sel$m t9 <- p0, $a, $b"},
        RecipeCase{"Equal", "seq$m p0 <- $a, $b; sel$m t9 <- p0, $a, $b"},
        RecipeCase{"Different", "sne$m p0 <- $a, $b; sel$m t9 <- p0, $a, $b"},
        RecipeCase{"Logic",
                   "and$m t12 <- $a, $b; or$m t13 <- t12, t6; not$m t14 <- t13;"
                   "xor$m t9 <- t14, $b"},
        RecipeCase{"Moves",
                   "mov$m t12 <- $a; copy$m t13 <- t12; "
                   "set$m t9 <- t13"},
        RecipeCase{"CountZeros", "clz$m t9 <- $a"},
        RecipeCase{"CountOnes", "popc$m t9 <- $a"},
        RecipeCase{"Divide", "or$m t12 <- $b, 1; div$m t9 <- $a, t12"},
        RecipeCase{"Remainder", "or$m t12 <- $b, 1; rem$m t9 <- $a, t12"},
        RecipeCase{"ShiftLeft", "shl$m t9 <- $a, bits"},
        RecipeCase{"ShiftRight", "shr$m t9 <- $a, bits"},
        RecipeCase{"Multiply", "mul$m t9 <- $a, $b"},
        RecipeCase{"MultiplyAndAdd", "mad$m t9 <- $a, $b, t6"},
        RecipeCase{"MultiplyAndSubtract", "msub$m t9 <- $a, $b, t4"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(Emulate32bitArithmeticTest, ShiftsByAnyConstant) {
  // The edges are where a bit moves into the other half (15, 16, 17) and where nothing but zeros
  // or signs is left (31, 32, 33); 40 is beyond the width altogether.
  for (const char* const bits :
       {"0", "3", "14", "15", "16", "17", "31", "32", "33", "40"}) {
    // The shifted values are small, whole and constant. t5 is unsigned even where the shift is
    // signed, so its upper half has to start as zeros.
    for (const char* const code :
         {"shl.b32 t9 <- t5, bits", "shl.s.b32 t9 <- t5, bits",
          "shl.s.b32 t9 <- t6, bits", "shr.b32 t9 <- t7, bits",
          "shr.s.b32 t9 <- t6, bits", "shr.s.b32 t9 <- -5, bits"}) {
      ArithmeticCase shift;
      shift.code = absl::StrReplaceAll(
          absl::StrReplaceAll(kFrame, {{"$code", code}}), {{"bits", bits}});
      shift.pass = [](Program* program) {
        Emulate32bitArithmetic(program).Translate();
      };
      shift.rounds = 1000;
      CheckArithmetic(shift);
    }
  }
}

// As long as the products fit.
TEST(Emulate32bitArithmeticTest, CutsFractionsOffProducts) {
  for (const char* const fraction : {".f1", ".f8", ".f12", ".f16"}) {
    for (const char* const rounding : {"", ".rtn"}) {
      // The factors have 16 bits, so the product fits before its fraction is cut off: 65535 *
      // 65535 = 4294836225 is below 2^32, and -32768 * 65535 = -2147450880 is above -2^31.
      for (const char* const code :
           {"mul.s.b32$f t9 <- t4, t5", "mul.b32$f t9 <- t5, t0",
            "mad.s.b32$f t9 <- t4, t5, t6", "msub.b32$f t9 <- t5, t0, t7"}) {
        for (const auto isa_version : {common::hardware::IsaVersion::TAVIK,
                                       common::hardware::IsaVersion::PELMAR}) {
          ArithmeticCase product;
          product.code = absl::StrReplaceAll(
              absl::StrReplaceAll(kFrame, {{"$code", code}}),
              {{"$f", std::string(fraction) + rounding}});
          product.pass = [](Program* program) {
            Emulate32bitArithmetic(program).Translate();
          };
          product.rounds = 2000;
          product.isa_version = isa_version;
          CheckArithmetic(product);
        }
      }
    }
  }
}

// --- Programs

std::string Emulate(const std::string& code) {
  // The gates must be set before the pass, which finds them in the program. An instruction that
  // the pass refuses ends the process here, and the death tests below rely on that.
  const auto program = ReadCode(code);
  program->set_has_block_gates(true);
  Emulate32bitArithmetic(program.get()).Translate();
  return CodeOf(*program);
}

// Both factors are extended from 16 signed bits, so one multiplication of low halves gives the
// whole product and no madnw is needed for the upper ones.
TEST(Emulate32bitArithmeticTest, MultipliesSmallNumbersAtOnce) {
  EXPECT_THAT(Emulate("mov.s t0 <- lx; mov.s t1 <- ly; "
                      "mul.s.b32 t2 <- t0, t1; mov t3 <- t2;"),
              AllOf(HasSubstr("madww.s"), Not(HasSubstr("madnw"))));
}

// That a value is small has to survive mov, rdnx and sel, where both choices are small. Inverting
// ends it: 5 becomes 0xFFFFFFFA, whose upper half is no longer the zeros of an unsigned 16-bit
// number.
TEST(Emulate32bitArithmeticTest, KnowsSmallNumbersBehindMoves) {
  EXPECT_THAT(Emulate("mov.s t0 <- lx; mov.s.b32 t1 <- t0; "
                      "rdnx.s.b32 t2 <- t1, 1; sel.s.b32 t3 <- pt, t2, t1; "
                      "mul.s.b32 t4 <- t3, t0; mov t5 <- t4;"),
              AllOf(HasSubstr("madww.s"), Not(HasSubstr("madnw"))));
  EXPECT_THAT(Emulate("mov t0 <- lx; not.b32 t1 <- t0; "
                      "mul.b32 t2 <- t1, t0; mov t3 <- t2;"),
              HasSubstr("madnw"))
      << "The upper half is full of ones";
}

TEST(Emulate32bitArithmeticTest, SplitsParameters) {
  const auto program = ReadCode(
      ".external_type __gain UINT 32\n"
      "add.b32 st0 <- __gain, 1; add st1 <- __gain, st0;");
  program->DefineExternalSymbol("__gain", 0, "null", -1);
  Emulate32bitArithmetic(program.get()).Translate();
  // The sum reads low halves first, then upper ones, with the constant 1 split into 1 and 0. The
  // 16-bit add reads just the low half.
  EXPECT_THAT(CodeOf(*program),
              AllOf(HasSubstr("<- __gain.lo, 1, __gain.hi, 0"),
                    HasSubstr("add st1 <- __gain.lo, ")));
  // The whole name must be gone, and the new ones must still be open for a value to be bound
  // later.
  EXPECT_FALSE(program->HasSymbol("__gain"));
  EXPECT_TRUE(program->IsLateBoundSymbol("__gain.hi"));
}

// The declared type of the parameter decides how it is extended, not the sign of the instruction
// that reads it: an INT 16 gets its upper half from a signed shift even in an unsigned sum, and a
// UINT 16 gets none in a signed one.
TEST(Emulate32bitArithmeticTest, SmallParametersKeepTheirSign) {
  const auto emulate = [](const char* type, const char* add) {
    const auto program =
        ReadCode(std::string(".external_type __shift ") + type + "\n" + add);
    program->DefineExternalSymbol("__shift", 0, "null", -1);
    Emulate32bitArithmetic(program.get()).Translate();
    return CodeOf(*program);
  };
  EXPECT_THAT(emulate("INT 16", "add.b32 st0 <- __shift, 70000;"),
              HasSubstr("shr.s "));
  EXPECT_THAT(emulate("UINT 16", "add.s.b32 st0 <- __shift, 70000;"),
              Not(HasSubstr("shr.s ")));
}

TEST(Emulate32bitArithmeticTest, KeepsWhatItCannotDoAsAnError) {
  EXPECT_DEATH(Emulate("add.sat.b32 t0 <- lx, 1;"),
               "Don't know how to emulate add.sat.b32 t0 <- lx, 1");
  EXPECT_DEATH(Emulate("satu.b32 t0 <- pt, 1;"), "Don't know how to emulate");
}

TEST(Emulate32bitArithmeticTest, HasNothingToDoFor16Bits) {
  const auto needs_emulation = [](const char* code) {
    // The program is a temporary that lives until the end of this full expression, so the pass may
    // point to it while NeedsEmulation runs.
    return Emulate32bitArithmetic(ReadCode(code).get()).NeedsEmulation();
  };
  EXPECT_FALSE(needs_emulation("add t0 <- lx, 1;"));
  EXPECT_TRUE(needs_emulation("add.b32 t0 <- lx, 1;"));
  // The unpack has no .b32, but it reads a whole number: 70000 doesn't fit into 16 bits.
  EXPECT_TRUE(needs_emulation("unpack t0, t1 <- 70000;"));
}

// The loop runs 5 times, but the branch adds t1 = 70000 * x only while st0 is below 3. The sum
// starts from t0, which has 16 bits, and has to be carried as two halves through loop, if, endif
// and endloop.
TEST(Emulate32bitArithmeticTest, CarriesValuesThroughBlocks) {
  PassCase sums;
  sums.program = R"(
set t0 <- 0;
mul.b32 t1 <- x, 70000;
loop handle0, st0, null, null, t2, null <- null, 0, 5, 1, t0, t1;
  slt sp0 <- st0, 3;
  if handle1, null, t3, null <- null, sp0, t2, t1;
    add.b32 t4 <- t3, t1;
  endif null, null, t5, null <- handle1, sp0, t4, t1;
endloop null, st1, null, null, t6, null <- handle0, st0, 5, 1, t5, t1;
unpack t7, t8 <- t6;
output __out[x][y][0] <- t7;
output __out[x][y][1] <- t8;
sub.s t9 <- t7, 5;
dump.b32 <- t6, t9;
)";
  sums.prepare = [](Program* program) { program->set_has_block_gates(true); };
  sums.pass = [](Program* program) {
    Emulate32bitArithmetic(program).Translate();
  };
  sums.code = Not(HasSubstr("b32"));
  // For x = 1 the sum is 210000 = 3 * 65536 + 13392, so 13392 is expected at z = 0 and 3 at z = 1.
  sums.results["__out"] = [](int64_t x, int64_t, int64_t z) {
    const int64_t sum = 3 * 70000 * x;
    return z == 0 ? sum & 0xFFFF : sum >> 16;
  };
  CheckPass(sums);
}

// The endif is the last instruction, so there is no later one in front of which code for its
// result could go.
TEST(Emulate32bitArithmeticTest, WorksIfNothingComesBehindABlock) {
  const auto program = ReadCode(R"(
mul.b32 t0 <- x, 70000;
if handle0, null, t1 <- null, spt, t0;
  add.b32 t2 <- t1, 1;
endif null, null, t3 <- handle0, spt, t2;
)");
  program->set_has_block_gates(true);
  Emulate32bitArithmetic(program.get()).Translate();
  EXPECT_THAT(program->ToString(), Not(HasSubstr("b32")));
}

// Behind the branch, each value can be of two kinds.
TEST(Emulate32bitArithmeticTest, ExtendsEachValueWhereItComesFrom) {
  PassCase sums;
  sums.program = R"(
sub.s t0 <- x, 50;
add t1 <- y, 60000;
mul.b32 t2 <- x, 70000;
slt sp0 <- sx, 16;
if handle0, null, null, null, null <- null, sp0, t0, t1, t2;
endif null, null, t3, t4, t5 <- handle0, sp0, t1, t2, t0;
if handle1, null, null <- null, sp0, t3;
  add.b32 t6 <- t3, 1;
endif null, null, t7 <- handle1, sp0, t6;
add.b32 t8 <- t4, t5;
add.b32 t9 <- t7, t8;
unpack t10, t11 <- t9;
output __out[x][y][0] <- t10;
output __out[x][y][1] <- t11;
)";
  sums.prepare = [](Program* program) { program->set_has_block_gates(true); };
  sums.pass = [](Program* program) {
    Emulate32bitArithmetic(program).Translate();
  };
  sums.code = Not(HasSubstr("b32"));
  // At x = 0, y = 0 the sum is 60001 - 50 = 59951, with an upper half of 0. Were -50 extended with
  // zeros, it would count as 65486 and the upper half would be 1.
  sums.results["__out"] = [](int64_t x, int64_t y, int64_t z) {
    const int64_t sum = x < 16 ? y + 60001 + 70000 * x + x - 50
                               : x - 50 + y + 60000 + 70000 * x;
    return z == 0 ? sum & 0xFFFF : sum >> 16;
  };
  CheckPass(sums);
}

// A transfer takes its pixels from where they were, however late it ends.
TEST(Emulate32bitArithmeticTest, LeavesWhatIsStoredInItsMemory) {
  const auto program = ReadCode(R"(
add.b32 t0 <- x, 1;
mmov spill0 <- 0;
loop handle0, st0, null, null, spill1 <- null, 0, 2, 1, spill0;
  mmov.s spill2 <- y;
endloop null, st1, null, null, spill3 <- handle0, st0, 2, 1, spill2;
stall <- null, spill3;
dump.b32 <- t0;
)");
  program->set_has_block_gates(true);
  Emulate32bitArithmetic(program.get()).Translate();
  // A spill value as first input would mean that it was copied out of its memory. The add.b32 and
  // dump.b32 are there to give the pass work; the spill values only pass through the loop.
  EXPECT_THAT(program->ToString(), Not(HasSubstr("<- spill")));
}

}  // namespace
}  // namespace korvane::translation
