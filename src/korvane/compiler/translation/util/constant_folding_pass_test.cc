/*
 * Folds short programs and compares the whole text that remains, so both missed and unwanted
 * folding fail. Cases that expect their own input back pin down what has to stay, and block gates
 * are switched on per case because they widen what may be folded.
 */
#include "korvane/compiler/translation/util/constant_folding_pass.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

struct FoldCase {
  const char* name;
  const char* before;
  const char* after;
  bool has_block_gates = false;
};

class FoldConstantsTest : public testing::TestWithParam<FoldCase> {};

TEST_P(FoldConstantsTest, ComputesWhatIsKnown) {
  const FoldCase& c = GetParam();
  // Each program starts with this definition, so that cases can use a named constant.
  const auto program = ReadCode(std::string(".set __gain=7\n") + c.before);
  program->set_has_block_gates(c.has_block_gates);
  FoldConstants(program.get());
  // sizeof counts the terminating null, which makes up for the newline behind the definition: 13
  // characters and 1 more are cut.
  EXPECT_EQ(CodeOf(*program).substr(sizeof(".set __gain=7")), c.after);
}

// st0 is 3, but its readers lie at the block's ends and inside it, so it folds with block gates
// alone.
constexpr char kOtherBlock[] = R"(add st0 <- 1, 2;
if handle0, null, null <- null, spt, st0;
  ldu st1 <- st0;
endif null, null, null <- handle0, null, st0;
)";

// The block knows t0 as t1, so t0 stays even with block gates.
constexpr char kOwnName[] = R"(mov t0 <- 1;
if handle0, null, t1 <- null, pt, t0;
  ldu t2 <- t1;
endif null, null, t3 <- handle0, null, t2;
)";

// Where the block doesn't run, t0 is still 1 behind it.
constexpr char kChangedInBlock[] = R"(mov t0 <- 1;
if handle0, null <- null, sp0;
  ldu t0 <- st0;
endif null, null <- handle0, null;
ldu t1 <- t0;
)";

// In Chain, 3 + 4 gives 7, times __gain gives 49, and both instructions vanish. In Predicates, 1 <
// 2 becomes pt and 2 < 1 becomes spf, as the second one is scalar.
INSTANTIATE_TEST_SUITE_P(
    Programs, FoldConstantsTest,
    testing::Values(
        FoldCase{"Chain", "add t0 <- 3, 4; mul t1 <- t0, __gain; ldu t2 <- t1;",
                 "ldu t2 <- 49;\n"},
        FoldCase{"Predicates",
                 "slt p0 <- 1, 2; slt sp0 <- 2, 1; sel t0 <- p0, t1, t2; if "
                 "handle0, null <- null, sp0; endif null, null <- handle0, "
                 "null;",
                 "sel t0 <- pt, t1, t2;\nif handle0, null <- null, "
                 "spf;\nendif null, null <- handle0, null;\n"},
        FoldCase{"OtherBlockWithoutGates", kOtherBlock, kOtherBlock},
        FoldCase{"OtherBlock", kOtherBlock,
                 "if handle0, null, null <- null, spt, 3;\n  ldu st1 <- "
                 "3;\nendif null, null, null <- handle0, null, 3;\n",
                 true},
        FoldCase{"OwnNameInBlock", kOwnName, kOwnName, true},
        FoldCase{"ChangedInBlockWithoutGates", kChangedInBlock,
                 kChangedInBlock},
        FoldCase{"TwoResults", "addw t0, t1 <- 1, 2, 3, 4;\n",
                 "addw t0, t1 <- 1, 2, 3, 4;\n"}),
    [](const auto& info) { return std::string(info.param.name); });

// An empty program will do, because the check comes before any work.
TEST(FoldConstantsPassTest, RefusesClones) {
  Program program;
  program.set_clone_number(1);
  EXPECT_DEATH(FoldConstants(&program), "is_cloned");
}

}  // namespace
}  // namespace korvane::translation
