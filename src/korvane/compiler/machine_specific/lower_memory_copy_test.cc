/*
 * Lowers single instructions and matches the printed program, where new registers may have any
 * number.
 */
#include "korvane/compiler/machine_specific/lower_memory_copy.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::ContainsRegex;

// StageOutput places its store before the next instruction, so the one under test needs a
// successor.
std::string Lower(const std::string& code) {
  const auto program = ReadCode(code + " terminate;");
  LowerMemoryCopy(program.get()).Translate();
  return CodeOf(*program);
}

TEST(LowerMemoryCopyTest, PutsRegistersBetween) {
  EXPECT_THAT(Lower("mmov sheet0 <- spill0;"),
              ContainsRegex("mmov t[0-9]+ <- spill0;\nmmov sheet0 <- t"));
  // With one side in a register nothing changes; the anchor shows that nothing was put in front.
  EXPECT_THAT(Lower("mmov spill0 <- t0;"), ContainsRegex("^mmov spill0 <- t0"));
  // Only the output is staged, while sheet1 and sheet2 stay as the vector's elements.
  EXPECT_THAT(Lower("vldpm sheet0 <- s0, 7, s1, 1, sheet1, sheet2;"),
              ContainsRegex("vldpm s[0-9]+ <- s0, 7, s1, 1, sheet1, sheet2;\n"
                            "mmov sheet0 <- s"));
  EXPECT_THAT(Lower("rdnxyi spill0 <- sheet0, memimm(3);"),
              ContainsRegex("mmov s[0-9]+ <- sheet0;\n"
                            "rdnxyi t[0-9]+ <- s[0-9]+, memimm.3.;\n"
                            "mmov spill0 <- t"));
}

}  // namespace
}  // namespace korvane::translation
