#include "korvane/compiler/machine_specific/spill_predicates.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

// For a processor with room for two predicates that wait, and two more.
std::string Spill(const char* code) {
  common::hardware::StencilProcessorDescription processor;
  processor.number_of_register[OPERAND_REGISTER_Predicate] = 4;
  const auto program = ReadCode(code);
  SpillPredicates(program.get(), processor).Translate();
  return CodeOf(*program);
}

TEST(SpillPredicatesTest, LetsOneTooManyWaitAsNumber) {
  EXPECT_EQ(Spill("slt p0 <- t0, 1; slt p1 <- t0, 2; slt p2 <- t0, 3;"
                  "sel t1 <- p1, t0, 0; sel t1 <- p0, t1, 0;"
                  "sel t1 <- p2, t1, 0;"),
            "slt p0 <- t0, 1;\nslt p1 <- t0, 2;\nslt p2 <- t0, 3;\n"
            "sel t1000 <- p2, 1, 0;\n"
            "sel t1 <- p1, t0, 0;\nsel t1 <- p0, t1, 0;\n"
            "sne p1000 <- t1000, 0;\nsel t1 <- p1000, t1, 0;\n");
}

TEST(SpillPredicatesTest, LeavesThoseThatHaveRoom) {
  const char kCode[] =
      "slt p0 <- t0, 1;\nslt p1 <- t0, 2;\nsel t1 <- p1, t0, 0;\n"
      "slt p2 <- t0, 3;\nsel t1 <- p0, t1, 0;\nsel t1 <- p2, t1, 0;\n";
  EXPECT_EQ(Spill(kCode), kCode);
}

}  // namespace
}  // namespace korvane::translation
