/*
 * Reads one instruction at a time, runs LowerSynonyms on it and compares the whole printed result,
 * modifiers included. A table holds the pairs of code and result, and a death test covers a halo
 * in the wrong register.
 */
#include "korvane/compiler/machine_specific/lower_synonyms.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

std::string Lower(const std::string& code) {
  const auto program = ReadCode(code);
  LowerSynonyms(program.get()).Translate();
  return CodeOf(*program);
}

TEST(LowerSynonymsTest, LeavesNamesOfTheHardware) {
  // Several rows mark the edge of a rule: spill1 keeps its mmov, while 6, -4 and the .f8 product
  // must not become a shift or an addition.
  const struct {
    const char* code;
    const char* result;
  } kCases[] = {
      {"copy t0 <- t1;", "mov t0 <- t1;"},
      {"set s0 <- t1;", "mmov s0 <- t1;"},
      {"mov p0 <- p1;", "por p0 <- p1, p1;"},
      {"mmov t0 <- st1;", "quadrant t0 <- memimm(1023), st1;"},
      {"mmov t0 <- spill1;", "mmov t0 <- spill1;"},
      {"mul t0 <- t1, 1;", "mov t0 <- t1;"},
      {"mul t0 <- t1, 2;", "add t0 <- t1, t1;"},
      {"mul t0 <- t1, 8;", "shl t0 <- t1, 3;"},
      {"mul t0 <- t1, 6;", "madnn t0, null <- t1, 6, zero;"},
      {"mul.f8 t0 <- t1, 2;", "madnn.f8 t0, null <- t1, 2, zero;"},
      {"mul.s t0 <- t1, -4;", "madnn.s t0, null <- t1, -4, zero;"},
      {"msub t0 <- t1, t2, t3;", "msubnn t0, null <- t1, t2, t3;"},
      {"makehalo s0 <- t1, s0;", "mov s0 <- t1, s0;"},
  };
  for (const auto& [code, result] : kCases) {
    // The printed program ends its line with a newline, which the table leaves out.
    EXPECT_EQ(Lower(code), std::string(result) + "\n") << code;
  }
  // The pattern is the instruction as the check prints it, hence the .b16 that the input lacks.
  EXPECT_DEATH(Lower("makehalo s0 <- t1, s2;"), "makehalo.b16 s0 <- t1, s2");
}

}  // namespace
}  // namespace korvane::translation
