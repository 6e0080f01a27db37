/*
 * Lowers one short program for each case of a table and looks for a pattern in the resulting code.
 * The cases go from numbers that compete for one field, over zeros and signs, to memory accesses,
 * halos and predicates for lanes.
 */
#include "korvane/compiler/machine_specific/lower_immediates.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

struct ImmediateCase {
  // Becomes the last part of the test's name, so it must be unique and have only letters, digits
  // or underscores.
  const char* name;
  const char* code;
  // A regular expression. Dots stand for the parentheses of memimm(9), and a ^ in front shows that
  // no move comes before the instruction.
  const char* result;
};

class ImmediateTest : public testing::TestWithParam<ImmediateCase> {};

TEST_P(ImmediateTest, FitsIntoTheWord) {
  const auto program = ReadCode(GetParam().code);
  LowerImmediates(program.get(), /*lane_group_size=*/4).Translate();
  EXPECT_THAT(CodeOf(*program), testing::ContainsRegex(GetParam().result));
}

// The numbers follow from 16 bits: 65536 - 7 = 65529, 70000 - 65536 = 4464, and -2162688 = -33 *
// 65536 leaves zero. Where a pattern has t[0-9]+ or the like, the pass chooses the register.
// DifferentScalar and ScalarFirst show that the first operand stays and the second one moves.
INSTANTIATE_TEST_SUITE_P(
    Operands, ImmediateTest,
    testing::Values(
        ImmediateCase{"Equal", "add t0 <- 5, 5;", "^add t0 <- 5, 5;"},
        ImmediateCase{"Different", "add t0 <- 5, 6;",
                      "mov t[0-9]+ <- 6;\nadd t0 <- 5, t"},
        ImmediateCase{"DifferentScalar", "add.s st0 <- 5, -6;",
                      "mov.s st[0-9]+ <- -6;\nadd.s st0 <- 5, st"},
        ImmediateCase{"ScalarFirst", "add t0 <- st1, 3;",
                      "mov t[0-9]+ <- 3;\nadd t0 <- st1, t"},
        ImmediateCase{"Zero", "add t0 <- 0, 7;", "^add t0 <- zero, 7;"},
        ImmediateCase{"Negative", "add t0 <- t1, -7; add.s t2 <- t1, -7;",
                      "^add t0 <- t1, 65529;\nadd.s t2 <- t1, -7;"},
        ImmediateCase{"OtherSign",
                      "max.s t0 <- t1, 65529; xor t2 <- t1, 70000;",
                      "^max.s t0 <- t1, -7;\nxor t2 <- t1, 4464;"},
        // A half of what had 32 bits before.
        ImmediateCase{"OtherSignOfAChoice",
                      "sel.s st0 <- sp0, 65529, st1; sel st2 <- sp0, st0, "
                      "-2162688;",
                      "^sel.s st0 <- sp0, -7, st1;\n.*sel st2 <- sp0, st0, "
                      "zero;"},
        ImmediateCase{"AllLanes", "ldpm t0 <- t1, 31, 9;",
                      "^ldp t0 <- memimm.9.;"},
        ImmediateCase{"SomeLanes", "ldpm t0 <- t1, 7, t2;",
                      "^ldpm t0 <- t1, memimm.7., t2;"},
        ImmediateCase{"SomeLanesAtKnownAddress",
                      "vldpm t0 <- t1, 7, patch2, 1, spill0, spill1, spill2;",
                      "^mov t[0-9]+ <- patch2;\nvldpm t0 <- t1, memimm.7., t"},
        ImmediateCase{"StoreByAllLanes", "stpm 15, 9 <- t1;",
                      "^stia memimm.9. <- t1;"},
        ImmediateCase{"StoreToRegister", "stp t0 <- t1;", "^stp t0 <- t1;"},
        ImmediateCase{"Halo", "makehalo s0 <- t1, 2;",
                      "copy s[0-9]+ <- 2;\nmakehalo s0 <- t1, s"},
        ImmediateCase{"PredicateForLanes",
                      "seq sp0 <- st0, 1; sel st1 <- sp0, st2, st3; "
                      "sel t1 <- sp0, t2, t3;",
                      "seq sp0 <- st0, 1;\n.*\nseq p[0-9]+ <- st0, "
                      "t[0-9]+;\nsel st1 <- sp0, .*\n"
                      "sel t1 <- p[0-9]+, t2, t3"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
