/*
 * Runs small stages through the interpreter and compares single output elements with numbers
 * worked out by hand. The parameterized test wraps a fragment of code into a stage that outputs
 * t0, feeds it InputPixel() and reads the output at column 3 of row 5. The other tests build their
 * own stages for an output place that depends on a loop, for faults, and for a parameter that two
 * stages use differently. A read gives 0 after a fault, so tests of values also check that fault()
 * is empty.
 */
#include "korvane/compiler/testing/interpreted_pipeline.h"

#include <cstdint>
#include <string>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane {
namespace {

// Digits of the value tell where it was read: 20508 is component 2, row 5, column 8. This works
// while columns and rows stay within 0 to 99.
int64_t InputPixel(int64_t x, int64_t y, int64_t z) {
  return 100 * y + x + 10'000 * z;
}

struct StageCase {
  const char* name;
  // Has to end with a semicolon and a newline, because the output instruction is appended to it
  // directly.
  const char* code;  // Of a stage that writes t0.
  int64_t expected;  // At column 3 of row 5, where the input has 503.
};

class InterpretedStageTest : public testing::TestWithParam<StageCase> {};

TEST_P(InterpretedStageTest, SaysWhatItsProgramSays) {
  // The output is signed and has 32 bits, so that -4 and 65535 both arrive as they are. Here
  // __late is declared by .set, while __early is used without a declaration and gets its 2 from
  // the function of the host.
  InterpretedPipeline pipeline(
      {absl::StrCat("[stage]\n!visa\n.set __late=0 null[-1]\n", GetParam().code,
                    "output.s.b32 __out[x][y][0] <- t0;\nterminate;\n")},
      [](const std::string&) { return 2; });
  pipeline.Show("__in", InputPixel);
  pipeline.Show("__late", [](int64_t, int64_t, int64_t) { return 2; });
  EXPECT_EQ(pipeline.At("__out", 3, 5, 0), GetParam().expected);
  // Without this check, a case that expects 0, such as SaturatedDifference, would also pass after
  // a fault.
  EXPECT_EQ(pipeline.fault(), "");
}

// With x = 3 and y = 5, 1 - 2 reads column 2 as an offset but is 65535 as a number. In
// CounterThatPassesBelow0, st0 begins its rounds with 0, 0 and 1, and then reaches 3. LinkedLoop
// adds 0 to 3 and finds st0 at 4 after the loop: 6 * 10 + 4 = 64. LinkedLoopWithAValue doubles 3
// four times. The mirrored block takes column 15 - 3 = 12.
INSTANTIATE_TEST_SUITE_P(
    Programs, InterpretedStageTest,
    testing::Values(
        StageCase{"OffsetThatHasLostItsSign",
                  "mov st0 <- 1;\nsub st1 <- st0, 2;\n"
                  "input t0 <- __in[x+st1][y][0];\n",
                  502},
        StageCase{"OffsetBelowZeroAtAFraction",
                  "mov st0 <- -4;\nadd st0 <- st0, 1;\n"
                  "input t0 <- __in[(x*2+st0)/3][y][0];\n",
                  501},
        StageCase{"LargeOffsetAtAFraction",
                  "mov st0 <- 10;\nmul st0 <- st0, 4096;\n"
                  "input t0 <- __in[(x*4096+st0)/4096][y][0];\n",
                  513},
        StageCase{"OffsetOfALane",
                  "sub t1 <- x, 5;\ninput t0 <- __in[x+t1][y][0];\n", 501},
        StageCase{"NumberThatIsNoOffset",
                  "mov st0 <- 1;\nsub st1 <- st0, 2;\nmov.b32 t0 <- st1;\n",
                  65535},
        StageCase{"SumOfThree", "add t0 <- x, y, 100;\n", 108},
        StageCase{"SmallestOfFour", "min t0 <- 9, x, y, 7;\n", 3},
        StageCase{"Carry",
                  "add.co t1, p0 <- 65535, x;\nadd.ci t0 <- 10, 0, p0;\n", 11},
        StageCase{"SaturatedDifference", "sub.sat t0 <- x, y;\n", 0},
        StageCase{"ProductBeyond32BitsWithAFraction",
                  "mov.b32 t1 <- 65537;\nmul.b32.f8 t0 <- t1, 65536;\n", 256},
        StageCase{"SignOfTheConvertedNumber",
                  "sub.s t1 <- x, y;\ni2f.b32 t2 <- t1;\n"
                  "mulfp.b32 t2 <- t2, 2.0f;\nf2i.s t0 <- t2;\n",
                  -4},
        StageCase{"LanesThatChooseTheComponent",
                  "min t1 <- x, 2;\ninput t0 <- __in[x][y][t1];\n", 20503},
        StageCase{"MirroredBlock", "input.flip_x t0 <- __in[x][y][0];\n", 512},
        StageCase{"CounterFromBelow0",
                  "mov t0 <- 0;\nloop st0 <- -3, 4, 1;\n"
                  "add t0 <- t0, 1;\nendloop;\n",
                  7},
        StageCase{"CounterThatPassesBelow0",
                  "mov t0 <- 0;\nmov st1 <- -1;\nloop st0 <- 0, 3, 1;\n"
                  "add t0 <- t0, 1;\nadd st0 <- st0, st1;\n"
                  "add st1 <- st1, 1;\nendloop;\n",
                  3},
        StageCase{"Parameters", "mad t0 <- x, __late, __early;\n", 8},
        StageCase{"ParametersInPlaces",
                  "input t0 <- __in[x*__early+__late][y][__early];\n", 20508},
        StageCase{"NothingForDevelopers",
                  "mov t0 <- x;\nmembar <- __in;\ndump <- \"t0=\", t0;\n", 3},
        // As the compiler writes them.
        StageCase{"LinkedLoop",
                  "mov t0 <- 0;\n"
                  "loop handle0, st0, null, null <- null, 0, 4, 1;\n"
                  "add t0 <- t0, st0;\n"
                  "endloop null, st0, null, null <- handle0, st0, 4, 1;\n"
                  "mad t0 <- t0, 10, st0;\n",
                  64},
        StageCase{"LinkedLoopWithAValue",
                  "loop handle0, st0, null, null, t1 <- null, 0, 4, 1, x;\n"
                  "mul t2 <- t1, 2;\n"
                  "endloop null, st1, null, null, t0 <- handle0, st0, 4, 1, "
                  "t2;\n",
                  48},
        StageCase{"LinkedBranch",
                  "mov t0 <- 7;\nslt sp0 <- __late, 1;\n"
                  "if handle0, null <- null, sp0;\nmov t0 <- 8;\n"
                  "endif null, null <- handle0, sp0;\n",
                  7}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(InterpretedPipelineTest, FindsWhoWritesWhereALoopChooses) {
  // The loop gives st0 the values -1 and 0, so position x writes the columns 2 * x - 1 and 2 * x.
  // To read one column, the interpreter has to find both the position and the round of the loop.
  InterpretedPipeline pipeline({R"([stage]
!visa
mov t0 <- x;
loop.s st0 <- -1, 1, 1;
add t1 <- t0, st0;
output __out[x*2+st0][y][0] <- t1;
endloop;
terminate;
)"});
  // Column 5 is 3 * 2 - 1, written with t1 = 3 - 1.
  EXPECT_EQ(pipeline.At("__out", 5, 0, 0), 2);
  // Column 6 is 3 * 2 + 0, written by the same position one round later, with t1 = 3 + 0.
  EXPECT_EQ(pipeline.At("__out", 6, 0, 0), 3);
  EXPECT_EQ(pipeline.fault(), "");
}

TEST(InterpretedPipelineTest, NamesWhatMeansNothing) {
  InterpretedPipeline pipeline({R"([stage]
!visa
add t0 <- t1, 1;
output __out[x][y][0] <- t0;
terminate;
)"});
  // The value does not matter here. The element is read so that the add gets interpreted.
  pipeline.At("__out", 0, 0, 0);
  EXPECT_THAT(pipeline.fault(),
              testing::HasSubstr("A register that nobody has written in add"));
  // No element is read from this pipeline, so the constructor itself has to notice the zero
  // divisor.
  const InterpretedPipeline cells(
      {"[stage]\n!visa\naadd __out[x/16][y/0][0] <- 1;\nterminate;\n"});
  EXPECT_THAT(cells.fault(), testing::HasSubstr("No divisor in aadd"));
}

// Which is for the compiler to refuse.
TEST(InterpretedPipelineTest, TakesWhatOneStageWantsEarlyAndAnotherLate) {
  // Stage a declares __gain by .set and stage b uses it without a declaration. One such use is
  // enough to make the parameter early for the whole pipeline, whatever the other stage says.
  const InterpretedPipeline pipeline({R"([a]
!visa
.set __gain=0 null[-1]
output __a[x][y][0] <- __gain;
terminate;
)",
                                      R"([b]
!visa
output __b[x][y][0] <- __gain;
terminate;
)"},
                                     [](const std::string&) { return 3; });
  EXPECT_TRUE(pipeline.data().at("__gain").is_early);
}

}  // namespace
}  // namespace korvane
