/*
 * Runs LowerSelect on single sels and looks at their first choice, which must be scalar exactly if
 * the sel is.
 */
#include "korvane/compiler/machine_specific/lower_select.h"

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

TEST(LowerSelectTest, ChoosesRegistersFirst) {
  const struct {
    const char* code;
    bool has_move;
  } kCases[] = {{"sel t0 <- p0, 5, t1;", true},
                {"sel t0 <- p0, st1, t1;", true},
                {"sel t0 <- p0, t1, 5;", false},
                {"sel st0 <- sp0, st1, 5;", false}};
  for (const auto& [code, has_move] : kCases) {
    const auto program = ReadCode(code);
    LowerSelect(program.get()).Translate();
    const Instruction* const select = program->LastInstruction();
    // The code itself writes no registers before the sel, so a producer can only be the copy that
    // the pass added.
    EXPECT_EQ(select->Input(1)->producer() != nullptr, has_move) << code;
    EXPECT_EQ(select->Input(1)->IsScalar(), select->IsScalar()) << code;
  }
}

}  // namespace
}  // namespace korvane::translation
