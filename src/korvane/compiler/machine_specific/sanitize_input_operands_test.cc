/*
 * Runs the pass on single lines of code and looks for the new instruction before the one that read
 * the symbol.
 */
#include "korvane/compiler/machine_specific/sanitize_input_operands.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

std::string Sanitize(const std::string& code) {
  // The lines may use the buffer __out and the symbol __gain, which are declared for all of them
  // here.
  const auto program = ReadCode(
      ".buffer __out OUT[0].b32 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 32\n"
      ".set __gain=5\n" +
      code);
  SanitizeInputOperands(program.get()).Translate();
  return CodeOf(*program);
}

TEST(SanitizeInputOperandsTest, PutsSymbolsIntoRegisters) {
  EXPECT_THAT(Sanitize("sel.b32 t0 <- __gain, x, y;"),
              testing::ContainsRegex("sne.b32 (sp[0-9]+) <- __gain, 0;\n"
                                     "sel.b32 t0 <- sp[0-9]+, x, y"));
  EXPECT_THAT(Sanitize("output.b32 __out[x][y][0] <- __gain;"),
              testing::ContainsRegex("mov.b32 st[0-9]+ <- __gain;\n"));
  // Without .b32 the width is not 32, so that the symbol stays.
  EXPECT_THAT(Sanitize("sel t0 <- __gain, x, y;"),
              testing::EndsWith("sel t0 <- __gain, x, y;\n"));
}

}  // namespace
}  // namespace korvane::translation
