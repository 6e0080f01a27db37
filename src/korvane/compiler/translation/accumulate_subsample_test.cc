/*
 * Runs small programs that accumulate pixels into cells and checks the sums, the rewritten code or
 * the failure message. PassCaseFor prepares each program and sets up a small image. A test may
 * then change the region, the symbols or the expected results before CheckPass runs the case.
 */
#include "korvane/compiler/translation/accumulate_subsample.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Not;

// InferBounds and FindIoBuffers come after the pass, so that they work on the program it leaves,
// including buffers it has added.
PassCase PassCaseFor(const std::string& code) {
  PassCase pass_case = MakePreparedCase(code, [](Program* program) {
    AccumulateSubsample(program, {}).Translate();
    InferBounds(program);
    FindIoBuffers(program, {}, {});
  });
  // Steps of 16 up to 48 and 32 make three sheets across and two down, so a cell of 48 x 32 needs
  // all six.
  pass_case.symbols = {{"__test.start.0", 0}, {"__test.start.1", 0},
                       {"__test.step.0", 16}, {"__test.step.1", 16},
                       {"__test.end.0", 48},  {"__test.end.1", 32}};
  pass_case.code = Not(HasSubstr("aadd __"));
  return pass_case;
}

TEST(AccumulateSubsampleTest, CellsInSheetsAreWrittenAtOnce) {
  PassCase pass_case = PassCaseFor(
      "input t0 <- __in[x][y][0]; aadd __cells[x/4][y/4][0] <- t0;");
  // The sums fit pixels of x + 10 * y: cell 0, 0 gets 16 * 1.5 + 16 * 15 = 264, and a step of 4
  // pixels adds 16 * 4 = 64 across or 640 down.
  pass_case.results["__cells"] = [](int64_t x, int64_t y, int64_t) {
    return 264 + 64 * x + 640 * y;
  };
  CheckPass(pass_case);
}

struct CellCase {
  const char* name;
  const char* code;
};

class CellTest : public testing::TestWithParam<CellCase> {};

TEST_P(CellTest, GetsAllItsPixels) {
  PassCase pass_case = PassCaseFor(
      std::string(".property __translator_option_reduction_input_width=48\n") +
      GetParam().code);
  CheckPass(pass_case);
}

// Masking with 10 yields only 0, 2, 8 and 10, so components between them get nothing from it; the
// extra sum into component 3 never meets these. With increments from 2000 to 4000, a sum passes
// 65535 after 17 to 33 pixels.
INSTANTIATE_TEST_SUITE_P(
    Cell, CellTest,
    testing::Values(
        CellCase{
            "Wide",
            "input t0 <- __in[x][y][0]; aadd __cells[x/48][y/8][0] <- t0;"},
        CellCase{"High", R"(
input t0 <- __in[x][y][0];
aadd.b32 __cells[x/8][y/32][0] <- t0;
aadd.b32 __cells[x/8][y/32][1] <- 1;)"},
        CellCase{"Image",
                 "input t0 <- __in[x][y][0]; "
                 "aadd.b32 __cells[x/48][y/32][0] <- t0;"},
        CellCase{"ComponentsOfLanes", R"(
input t0 <- __in[x][y][0];
and t1 <- t0, 63;
aadd.b32 __histogram[x/48][y/16][t1] <- 1;)"},
        CellCase{"ComponentForEachLane", R"(
input t0 <- __in[x][y][0];
and t1 <- t0, 255;
aadd __histogram[x/16][y/16][t1] <- 3;)"},
        CellCase{"ComponentsOfSmallCells", R"(
input t0 <- __in[x][y][0];
and t1 <- t0, 10;
aadd __histogram[x/4][y/8][t1] <- t0;)"},
        CellCase{"RowOfHistograms", R"(
input t0 <- __in[x][y][0];
and t1 <- t0, 10;
aadd __histogram[x/16][y/32][t1] <- t1;)"},
        CellCase{"HistogramWithOneMoreSum", R"(
input t0 <- __in[x][y][0];
and t1 <- t0, 10;
aadd __histogram[x/16][y/16][t1] <- 1;
aadd __histogram[x/16][y/16][3] <- t1;)"},
        // Groups reach 65536 long before the image ends.
        CellCase{"LargeIncrements", R"(
input t0 <- __in[x][y][0];
and t1 <- t0, 1;
min t2 <- t0, 4000;
max t2 <- t2, 2000;
aadd.b32 __histogram[x/48][y/32][t1] <- t2;)"}),
    [](const auto& info) { return std::string(info.param.name); });

// The program comes to the second one before it has finished the first.
TEST(AccumulateSubsampleTest, LargeCellsMayLieBesideEachOther) {
  PassCase pass_case = PassCaseFor(
      ".property __translator_option_reduction_input_width=512\n"
      "aadd.b32 __cells[x/256][y/32][0] <- x;");
  // Region, end symbol and declared input width must agree. Each cell then spans 16 sheets across
  // and two down.
  pass_case.region.width = pass_case.region_after.width = 512;
  pass_case.symbols["__test.end.0"] = 512;
  // Columns of a cell average 256 * x + 127.5; the half is added apart as 32 * 128 to stay with
  // integers.
  pass_case.results["__cells"] = [](int64_t x, int64_t, int64_t) {
    return 32 * 256 * (256 * x + 127) + 32 * 128;
  };
  CheckPass(pass_case);
}

TEST(AccumulateSubsampleTest, FloatsAddUp) {
  PassCase pass_case = PassCaseFor(R"(
input t0 <- __in[x][y][0];
and t1 <- t0, 3;
aaddfp __histogram[x/16][y/16][t1] <- 15360;)");
  // As a 16-bit float, 15360 is 1.0. The 256 pixels spread evenly over four components, 64 for
  // each.
  pass_case.results["__histogram"] = [](int64_t, int64_t, int64_t) {
    return 0x5400;  // 64
  };
  CheckPass(pass_case);
}

TEST(AccumulateSubsampleDeathTest, AllMustMeanTheSameCells) {
  EXPECT_DEATH(CheckPass(PassCaseFor("aadd __cells[x/4][y/4][0] <- 1; "
                                     "aadd __cells[(x+4)/4][y/4][0] <- 1;")),
               "differs from what the cells got before");
  // As 3 does not divide 16, cell 5 would cover columns 15 to 17 and cross into the next sheet.
  EXPECT_DEATH(CheckPass(PassCaseFor("aadd __cells[x/3][y/4][0] <- 1;")),
               "Cells must be sheets or parts of one");
}

}  // namespace
}  // namespace korvane::translation
