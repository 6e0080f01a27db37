/*
 * Builds small programs whose inputs are scaled by fractions, lets the pass replace those inputs
 * and hands the outcome to CheckPass. PassCaseFor sets up what the tests have in common; a test
 * then fills in or wraps the fields it cares about, such as pictures, expected results or the pass
 * itself, before that last call. A wrapped function is copied first, since the field it comes from
 * gets overwritten.
 */
#include "korvane/compiler/translation/fractional_input_emulation.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/io_dependency_insertion.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

PassCase PassCaseFor(const std::string& code) {
  PassCase pass_case = MakePreparedCase(code, [](Program* program) {
    FractionalInputEmulation(program, {}).Translate();
  });
  // The result has to load sheets, and no line of it may still begin with input. The newline keeps
  // the word from matching in the middle of a line.
  pass_case.code = AllOf(HasSubstr("ldsheet"), Not(HasSubstr("\ninput")));
  return pass_case;
}

struct FractionalCase {
  const char* name;
  const char* code;
};

class FractionalInputTest : public testing::TestWithParam<FractionalCase> {};

TEST_P(FractionalInputTest, LanesFindTheirPixels) {
  // Each program of the suite leaves its result in t9 for the output added here.
  PassCase pass_case = PassCaseFor(std::string(GetParam().code) +
                                   "\noutput __out[x][y][0] <- t9;");
  // A wrong pick shows in the value: one pixel off is 1 along x, 97 along y and 10000 for the
  // component. Pixel x = 3, y = 2, z = 1 holds 10000 + 194 + 3 = 10197.
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t z) {
    return 10000 * z + 97 * y + x;
  };
  CheckPass(pass_case);
}

// The numbers after a coordinate are factor, offset and divisor: 6144, 0, 4096 reads column x * 3
// / 2, and an offset of 4096 is a whole pixel there, 2048 half of one. With 2731 or 3000 the
// factor is below the divisor, so some neighbouring lanes need the same pixel. The offset -2 makes
// the numerator negative at y = 0. The loops multiply the sum by 3 before each addition, so inputs
// taken in the wrong order change it.
INSTANTIATE_TEST_SUITE_P(
    Scale, FractionalInputTest,
    testing::Values(
        FractionalCase{"OneAndAHalf",
                       "input t9 <- __in, x, 6144, 0, 4096, y, 6144, 0, 4096, "
                       "0;"},
        FractionalCase{"OnlyAlongX",
                       "input t9 <- __in, x, 6144, 0, 4096, y, 1, 0, 1, 0;"},
        FractionalCase{"OnlyAlongY",
                       "input t9 <- __in, x, 1, 0, 1, y, 5000, 0, 4096, 0;"},
        FractionalCase{"Less",
                       "input t9 <- __in, x, 2731, 0, 4096, y, 3000, 0, 4096, "
                       "0;"},
        FractionalCase{"TwoAndAHalf",
                       "input t9 <- __in, x, 5, 0, 2, y, 5, 0, 2, 0;"},
        FractionalCase{"TwoThirds",
                       "input t9 <- __in, x, 2, 1, 3, y, 2, -2, 3, 0;"},
        FractionalCase{"NeighboursInBothDirections", R"(
input t0 <- __in, x, 6144, -4096, 4096, y, 4096, 0, 4096, 0;
input t1 <- __in, x, 6144, 4096, 4096, y, 4096, 4096, 4096, 0;
input t2 <- __in, x, 6144, 4096, 4096, y, 4096, -4096, 4096, 1;
sub t3 <- t0, t1;
mad t9 <- t3, 3, t2;)"},
        FractionalCase{"PlacesThatLoopsChoose", R"(
mov.s t9 <- 0;
loop.s st0 <- -2, 3, 1;
  loop.s st1 <- -3, 4, 1;
    input t0 <- __in[(x*3+st1)/2][y+st0][0];
    mad.s t9 <- t9, 3, t0;
  endloop;
endloop;)"},
        FractionalCase{"FractionsOfAPixel",
                       "input t9 <- __in, x, 6144, 2048, 4096, y, 6144, 1000, "
                       "4096, 0;"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FractionalInputTest, ColumnsAreRoundedDown) {
  PassCase pass_case = PassCaseFor(
      "input t9 <- __in, x, 6144, 0, 4096, y, 1, 0, 1, 0; "
      "output __out[x][y][0] <- t9;");
  // The product comes before the division, so x = 3 gives 9 / 2 = 4. Rows have factor and divisor
  // 1 and stay as they are.
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    return 10 * y + x * 3 / 2;  // 0 1 3 4 6 7 9 10
  };
  CheckPass(pass_case);
}

// The factor is read from a buffer, so the program itself only bounds it: max and min keep it
// between 4096 and 6144, a scale of 1 to 1.5.
TEST(FractionalInputTest, TheScaleCanBeKnownLate) {
  PassCase pass_case = PassCaseFor(R"(
ldc st0 <- __scale, 0;
max st1 <- st0, 4096;
min st2 <- st1, 6144;
input t9 <- __in, x, st2, 0, 4096, y, st2, 0, 4096, 0;
output __out[x][y][0] <- t9;)");
  // This is the upper bound, so it passes max and min unchanged and st2 becomes 6144.
  pass_case.pictures["__scale"] = [](int64_t, int64_t, int64_t) {
    return 6144;
  };
  // Where sheets begin, as the processor finds it out.
  const PassCase::Pass prepare = pass_case.prepare;
  // The scale of the image has to agree with the factor that the program reads from __scale. It is
  // set after the earlier preparation to have the last word.
  pass_case.prepare = [prepare](Program* program) {
    prepare(program);
    ProgramBuffer* const image = program->FindBuffer("__in");
    image->x.scale = image->y.scale = 6144;
  };
  CheckPass(pass_case);
}

TEST(FractionalInputTest, InputsShareWhatTheyCan) {
  PassCase pass_case = PassCaseFor(R"(
input t0 <- __in, x, 6144, 0, 4096, y, 6144, 0, 4096, 0;
input t1 <- __in, x, 6144, 0, 4096, y, 6144, 4096, 4096, 0;
sub t9 <- t0, t1;
output __out[x][y][0] <- t9;)");
  const PassCase::Pass pass = pass_case.pass;
  pass_case.pass = [pass](Program* program) {
    pass(program);
    // The counts add up for two rows of sheets: 2 * 4 selections of columns and 2 * 2 of rows make
    // 12. If the second input selected its own columns, that would add another 8.
    EXPECT_EQ(CountInstructions(*program, OPCODE_ldsheet), 4);
    // Four for the columns of each row of sheets, then two for each input.
    EXPECT_EQ(CountInstructions(*program, OPCODE_vldpm), 12);
  };
  CheckPass(pass_case);
}

// Else they would have to come before and behind the barrier.
TEST(FractionalInputTest, InputsBehindABarrierReadAgain) {
  PassCase pass_case = PassCaseFor(R"(
input t0 <- __in, x, 6144, 0, 4096, y, 4096, 0, 4096, 0;
output __out[x][y][1] <- t0;
membarall;
input t1 <- __in, x, 6144, 0, 4096, y, 4096, 0, 4096, 0;
output __out[x][y][0] <- t1;)");
  const PassCase::Pass pass = pass_case.pass;
  // Dependencies go in first, while the inputs are still there. The scheduler comes last, as it
  // has to find an order for what the pass made.
  pass_case.pass = [pass](Program* program) {
    IODependencyInsertion(program).Translate();
    pass(program);
    ScheduleInstructions(/*processor=*/{}, /*options=*/{}, program);
  };
  CheckPass(pass_case);
}

}  // namespace
}  // namespace korvane::translation
