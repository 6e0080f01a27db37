/*
 * Feeds short pieces of code to the checks and looks at the status, the returned flag or the death
 * of the process. Where an option decides, a test tries the same or similar code on both sides of
 * it.
 */
#include "korvane/compiler/driver/program_checks.h"

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

TEST(ProgramChecksTest, ExtendedInstructionsNeedTheirProcessor) {
  TranslatorOptions options;
  // Kept in a variable because it is checked twice: refused with the default options, accepted
  // once the extended ISA is on.
  const auto extended = ReadCode("avg.s t0 <- t1, t2;");
  EXPECT_FALSE(CheckExtendedIsa(*extended, options).ok());
  EXPECT_FALSE(
      CheckExtendedIsa(*ReadCode("add.co t0, p0 <- t1, t2;"), options).ok());
  EXPECT_TRUE(CheckExtendedIsa(*ReadCode("avg t0 <- t1, t2;"), options).ok());
  options.pelmar_extended_isa = true;
  EXPECT_TRUE(CheckExtendedIsa(*extended, options).ok());
}

TEST(ProgramChecksTest, AuthorsHearOfSuffixesThatWordsCannotHave) {
  for (const char* const code :
       {"add.co t0, p0 <- t1, t2;", "sub.s.ov t0, p0 <- t1, t2;",
        "mul.f8 t0 <- t1, t2;", "mad.f12.rtn t0 <- t1, t2, t3;"}) {
    EXPECT_TRUE(CheckEmulation(*ReadCode(code), {}).ok()) << code;
  }
  // The first three fail for a carry or overflow suffix, the last because 4 is none of the
  // fractions 0, 8 and 12.
  for (const char* const code :
       {"add.s.co t0, p0 <- t1, t2;", "sub.ov t0, p0 <- t1, t2;",
        "add.ci t0 <- t1, t2, p0;", "mul.f4 t0 <- t1, t2;"}) {
    EXPECT_EQ(CheckEmulation(*ReadCode(code), {}).CanonicalCode(),
              util::error::INVALID_ARGUMENT)
        << code;
  }
}

TEST(ProgramChecksTest, FloatsOfThirtyTwoBitsNeedNoWideNumbers) {
  TranslatorOptions options;
  options.emulate_32bit = false;
  options.emulate_floating_point = true;
  EXPECT_TRUE(
      CheckEmulation(*ReadCode("addfp.b32 t0 <- t1, t2;"), options).ok());
  EXPECT_FALSE(
      CheckEmulation(*ReadCode("add.b32 t0 <- t1, t2;"), options).ok());
}

TEST(ProgramChecksTest, OnlySixteenBitsAreLeft) {
  CheckSizeModifiers(*ReadCode("add.b16 t0 <- t1, t2;"));
  // The pattern matches the instruction that the CHECK prints.
  EXPECT_DEATH(CheckSizeModifiers(*ReadCode("add.b32 t0 <- t1, t2;")),
               "add.b32");
}

TEST(ProgramChecksTest, SymbolsAreDefined) {
  const auto program = ReadCode("add t0 <- t1, __width;");
  EXPECT_FALSE(CheckSymbolsDefined(*program));
  // The death happens in a child process, so the program here is unchanged and can get its symbol
  // below.
  EXPECT_DEATH(CheckSymbolsAndDropDependencies(program.get()),
               "Missing symbols");
  program->DefineSymbol("__width", 3);
  EXPECT_TRUE(CheckSymbolsDefined(*program));
  // Passes by returning, as a missing symbol would end the process.
  CheckSymbolsAndDropDependencies(program.get());
}

}  // namespace
}  // namespace korvane::translation
