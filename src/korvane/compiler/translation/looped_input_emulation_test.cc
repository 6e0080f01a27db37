/*
 * Checks LoopedInputEmulation on small programs, by the text of the code it leaves and, in the sum
 * tests, by a closed formula for the result. MakeCase wraps a piece of code into a whole program
 * and binds the pass to it. The sum tests vary the number of rounds, the motion tests the way a
 * loop moves its read. CheckPass takes the finished case, so matchers and results have to be set
 * before it.
 */
#include "korvane/compiler/translation/looped_input_emulation.h"

#include <cstdint>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

PassCase MakeCase(const std::string& code, bool in_registers = true) {
  // The code goes in as it is, so it must end with its own semicolon and leave its result in t1.
  // The zero gives t1 a value before the first round adds to it.
  PassCase pass_case = MakePreparedCase(
      "mov t1 <- 0;" + code + "output __out[x][y][0] <- t1;",
      [in_registers](Program* program) {
        LoopedInputEmulation::Options options;
        options.keeps_pieces_in_registers = in_registers;
        // The processor is the same in each case, so only the code and in_registers decide how an
        // image is read. If the defaults of the description change, the round counts below may
        // need new values.
        LoopedInputEmulation(program, /*processor=*/{}, options).Translate();
      });
  // Copies under other names let a case read at another scale, or write to the image it reads,
  // while __in stays as it is.
  pass_case.pictures["__twice"] = pass_case.pictures["__in"];
  pass_case.pictures["__acc"] = pass_case.pictures["__in"];
  return pass_case;
}

// An input behind a loop matches as well, since endloop ends in the same word. With nested loops,
// an input between the two starts matches too, so the opposite asks for a read in front of both.
const auto kInputInLoop = ContainsRegex("loop(.*\n)+ *input");

struct SumCase {
  const char* name;
  int64_t rounds;
  bool in_registers;
  Matcher<std::string> result;
};

class SumTest : public testing::TestWithParam<SumCase> {};

TEST_P(SumTest, ReadsTheImageBeforeTheLoop) {
  const int64_t n = GetParam().rounds;
  PassCase pass_case = MakeCase("loop st0 <- 0, " + std::to_string(n) + R"(, 1;
  input t0 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0;
  add t1 <- t1, t0;
endloop;)",
                                GetParam().in_registers);
  pass_case.code = AllOf(Not(kInputInLoop), GetParam().result);
  // Pixels are 10 * y + x, and round i reads i columns further on. With n = 4 at x = 2, y = 1 that
  // is 12 + 13 + 14 + 15 = 54, and the formula gives 4 * 12 + 4 * 3 / 2 = 54.
  pass_case.results["__out"] = [n](int64_t x, int64_t y, int64_t) {
    return n * (10 * y + x) + n * (n - 1) / 2;
  };
  CheckPass(pass_case);
}

// At one lane per round the ways are 3, 7, 7 and 19 lanes long. Each method is known by its
// traces: rdnxyi is missing for 4 rounds and present for 8, mmov tells memory from registers, and
// 20 rounds need an ldsheet.
INSTANTIATE_TEST_SUITE_P(
    Rounds, SumTest,
    testing::Values(SumCase{"OnePiece", 4, true, Not(HasSubstr("rdnxyi"))},
                    SumCase{"TwoPieces", 8, true,
                            AllOf(HasSubstr("rdnxyi"), Not(HasSubstr("mmov")))},
                    SumCase{"TwoPiecesInMemory", 8, false,
                            AllOf(HasSubstr("rdnxyi"), HasSubstr("mmov"))},
                    SumCase{"Edges", 20, true, HasSubstr("ldsheet")}),
    [](const auto& info) { return std::string(info.param.name); });

struct MotionCase {
  const char* name;
  const char* code;
  Matcher<std::string> result;
};

class MotionTest : public testing::TestWithParam<MotionCase> {};

TEST_P(MotionTest, KeepsWhatLoopsRead) {
  // Sets no results of its own: a case states only the shape of the code, with pieces kept in
  // registers.
  PassCase pass_case = MakeCase(GetParam().code);
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// The offsets decide. ScaledImage has 0, 2, 4 at scale 2, one whole lane per round; BetweenLanes
// has 0, 1, 2 at that scale, half a lane, so its read stays. HalfStepAtTheEnd reads columns 0, 2,
// 4, 6, 8, a way of 2 * (5 - 1) = 8 lanes. UnevenSteps gives 0, 2, 2, 4, which no fixed number of
// lanes describes. The cases that write __acc must keep their reads, because the image changes
// between one read and the next.
INSTANTIATE_TEST_SUITE_P(
    Code, MotionTest,
    testing::Values(
        MotionCase{"Down",
                   "loop st0 <- 0, 4, 1; "
                   "input t0 <- __in, x, 1, 3, 1, y, 1, st0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   Not(kInputInLoop)},
        // The image is read at more places than one sheet has.
        MotionCase{"BeyondTheHalo",
                   "input t2 <- __in, x, 1, -2, 1, y, 1, 0, 1, 0; "
                   "loop st0 <- 0, 4, 1; "
                   "input t0 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop; mad t1 <- t2, 3, t1;",
                   HasSubstr("rdnxyi")},
        MotionCase{"FarBehindOthers",
                   "input t2 <- __in, x, 1, -4, 1, y, 1, 0, 1, 0; "
                   "loop st0 <- 11, 14, 1; "
                   "input t0 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop; mad t1 <- t2, 3, t1;",
                   Not(kInputInLoop)},
        // Five rounds, not four.
        MotionCase{"HalfStepAtTheEnd",
                   "loop st0 <- 0, 9, 2; "
                   "input t0 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   AllOf(Not(kInputInLoop), HasSubstr("rdnxyi"))},
        MotionCase{"ScaledImage",
                   "loop st0 <- 0, 3, 1; shl st1 <- st0, 1; "
                   "input t0 <- __twice, x, 2, st1, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   Not(kInputInLoop)},
        MotionCase{"BetweenLanes",
                   "loop st0 <- 0, 3, 1; "
                   "input t0 <- __twice, x, 2, st0, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   kInputInLoop},
        MotionCase{"RowOfEachLane",
                   "loop st0 <- 0, 3, 1; and t2 <- x, 1; "
                   "input t0 <- __in, x, 1, st0, 1, y, 1, t2, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   kInputInLoop},
        MotionCase{"ManyRowsOfBytes",
                   "loop st0 <- 0, 20, 1; "
                   "input.b8 t0 <- __in, x, 1, 0, 1, y, 1, st0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   kInputInLoop},
        MotionCase{"FractionalScale",
                   "loop st0 <- 0, 3, 1; "
                   "input t0 <- __in, x, 3072, 0, 4096, y, 1, st0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   kInputInLoop},
        MotionCase{"UnevenSteps",
                   "loop st0 <- 0, 4, 1; and st1 <- st0, 1; "
                   "add st2 <- st0, st1; "
                   "input t0 <- __in, x, 1, st2, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   kInputInLoop},
        // Its first column is 65536.
        MotionCase{"NumberThatWrapsAround",
                   "loop st0 <- 0, 4, 1; add st1 <- st0, -1; "
                   "add.b32 st2 <- st1, 1; "
                   "input t0 <- __in, x, 1, st2, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   kInputInLoop},
        MotionCase{"Backwards",
                   "loop st0 <- 0, 4, 1; sub st1 <- 5, st0; "
                   "input t0 <- __in, x, 1, st1, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop;",
                   kInputInLoop},
        MotionCase{"EqualInputs",
                   "loop st0 <- 0, 4, 1; "
                   "input t0 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0; "
                   "input t2 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; mad t1 <- t2, 3, t1; endloop;",
                   Not(ContainsRegex("input(.*\n)+input"))},
        MotionCase{"ReadAgainBehindTheLoop",
                   "loop st0 <- 0, 3, 1; "
                   "input t0 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0; "
                   "add t1 <- t1, t0; endloop; "
                   "input t2 <- __in, x, 1, 0, 1, y, 1, 0, 1, 0; "
                   "mad t1 <- t2, 3, t1;",
                   HasSubstr("shift")},
        MotionCase{"WrittenInBetween",
                   "input t0 <- __acc[x][y][0]; add t2 <- t0, 1; "
                   "output __acc[x][y][0] <- t2; "
                   "input t3 <- __acc[x][y][0]; mad t1 <- t3, 3, t0;",
                   ContainsRegex("input(.*\n)+input")},
        MotionCase{"WrittenInTheLoop",
                   "loop st0 <- 0, 3, 1; "
                   "input t0 <- __acc, x, 1, st0, 1, y, 1, 0, 1, 0; "
                   "mad t1 <- t1, 3, t0; output __acc[x][y][0] <- t1; "
                   "endloop;",
                   kInputInLoop},
        MotionCase{"NestedLoops",
                   "loop st0 <- 0, 3, 1; loop st1 <- 0, 3, 1; "
                   "input t0 <- __in, x, 1, st0, 1, y, 1, st1, 1, 0; "
                   "mad t1 <- t1, 3, t0; endloop; endloop;",
                   Not(kInputInLoop)},
        // The inner loop cannot know where its columns begin.
        MotionCase{"NestedLoopsAlongRows",
                   "loop st0 <- 0, 16, 1; loop st1 <- 0, 5, 1; "
                   "add st2 <- st0, st1; "
                   "input t0 <- __in, x, 1, st2, 1, y, 1, 0, 1, 0; "
                   "mad t1 <- t1, 3, t0; endloop; endloop;",
                   Not(kInputInLoop)}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
