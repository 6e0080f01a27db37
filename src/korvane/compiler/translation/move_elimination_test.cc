/*
 * Runs move elimination on small programs under three groups of settings and checks whether the
 * one copy in each is gone. Each program leaves its result in t9, which the test writes to the
 * output, so that the copy has a part in what comes out.
 */
#include "korvane/compiler/translation/move_elimination.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

using Settings = MoveElimination::Settings;

// As the translation uses it.
constexpr Settings kEarly = {false, false, true, true};
// Lets modifiers differ, which brings in the comparison of the move's width with its producer and
// readers.
constexpr Settings kTyped = {false, false, false, true};
// Asks for the same register type and number, and does without the guard for blocks.
constexpr Settings kIdentical = {true, true, true, false};

struct MoveCase {
  const char* name;
  Settings settings;
  const char* code;  // Its result is t9. Moves in question are copies.
  bool removes;
};

class MoveEliminationTest : public testing::TestWithParam<MoveCase> {};

TEST_P(MoveEliminationTest, RemovesOnlyWhatChangesNothing) {
  const MoveCase& c = GetParam();
  CheckPass(MakePreparedCase(
      std::string(c.code) + "output __out[x][y][0] <- t9;",
      [&c](Program* program) {
        MoveElimination(program, c.settings).Translate();
        // Only copies are counted, so other moves, such as the mov in SeenInLoop, make no
        // difference.
        EXPECT_EQ(CountInstructions(*program, OPCODE_copy), c.removes ? 0 : 1);
      }));
}

// In SourceChangesInLoop, t0 grows by t1 each round: from 5 it becomes 10, then 15. With one
// register for both, the second round would give 20. In SeenInLoop, t1 is only read inside and t0
// does not change, so the copy can go. SignedNarrowing keeps its copy where UnsignedNarrowing
// loses it, because a signed move to another width has to stay.
INSTANTIATE_TEST_SUITE_P(
    Moves, MoveEliminationTest,
    testing::Values(
        MoveCase{"Plain", kEarly,
                 "add t0 <- x, 1; copy t1 <- t0; add t9 <- t1, y;", true},
        MoveCase{"OtherSign", kEarly,
                 "add.s t0 <- x, 1; copy t1 <- t0; add t9 <- t1, y;", false},
        MoveCase{"OtherSignLater", kTyped,
                 "add.s t0 <- x, 1; copy t1 <- t0; add t9 <- t1, y;", true},
        MoveCase{"UnsignedNarrowing", kTyped,
                 "add.b32 t0 <- x, 1; copy t1 <- t0; add t9 <- t1, y;", true},
        MoveCase{"SignedNarrowing", kTyped,
                 "add.b32 t0 <- x, 1; copy.s t1 <- t0; add t9 <- t1, y;",
                 false},
        MoveCase{"ReaderOfOtherWidth", kTyped,
                 "add.s t0 <- x, 1; copy t1 <- t0; add.b32 t2 <- t1, y; add "
                 "t9 <- t2, 0;",
                 false},
        MoveCase{"OtherNumber", kIdentical,
                 "add t0 <- x, 1; copy t1 <- t0; add t9 <- t1, y;", false},
        MoveCase{"SameNumber", kIdentical,
                 "add t0 <- x, 1; copy t0 <- t0; add t9 <- t0, y;", true},
        MoveCase{"SourceChangesInLoop", kEarly,
                 "add t0 <- x, 1; copy t1 <- t0; loop st1 <- 0, 3, 1; add t0 "
                 "<- t0, t1; endloop; add t9 <- t0, t1;",
                 false},
        MoveCase{"CarriedByLoop", kEarly,
                 "add t0 <- x, 1; copy t1 <- t0; loop st1 <- 0, 3, 1; add t1 "
                 "<- t1, 1; endloop; add t9 <- t1, t0;",
                 false},
        MoveCase{"SeenInLoop", kEarly,
                 "add t0 <- x, 1; copy t1 <- t0; mov t9 <- 0; loop st1 <- 0, "
                 "3, 1; add t9 <- t9, t1; endloop;",
                 true}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
