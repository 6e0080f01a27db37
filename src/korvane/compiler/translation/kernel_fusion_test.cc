/*
 * Checks the fusion, shifting and normalization of programs in two ways. Some tests hand a
 * PassCase to CheckPass() and give the value that each output place must have. The others build
 * small programs with ReadProgram(), change them, and look for the new offsets in their text.
 * There, an axis shows as its position, scale, offset and divisor: "x, 1, 3, 1" stands for (x * 1
 * + 3) / 1.
 */
#include "korvane/compiler/translation/kernel_fusion.h"

#include <memory>
#include <optional>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/program_preparation.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;
using testing::AllOf;
using testing::HasSubstr;

// Adds the header and the final terminate, so that the tests give only the instructions between
// them. The program is prepared before it is returned, as FuseKernels() and the other functions
// get it in all tests here.
std::unique_ptr<Program> ReadProgram(const std::string& code) {
  auto program =
      ParseProgramFromString("[stage]\n!visa\n" + code + "\nterminate;\n");
  EXPECT_TRUE(program.ok()) << program.status();
  PrepareVisaProgram(program->get(), {}, {});
  return *std::move(program);
}

// The first program writes x + y to __mid, and the second one multiplies it by __in, which holds
// 10 * y + x. At x = 2 and y = 3 this makes 5 * 32 = 160.
TEST(KernelFusionTest, OneProgramDoesTheWorkOfBoth) {
  PassCase pass_case = MakePreparedCase(
      "add t0 <- x, y; output __mid[x][y][0] <- t0;", [](Program* program) {
        const std::unique_ptr<Program> downstream = ReadProgram(
            "input t0 <- __mid[x][y][0]; input t1 <- __in[x][y][0];"
            "mul t0 <- t0, t1; output __out[x][y][0] <- t0;");
        FuseKernels({}, program, downstream.get());
        EXPECT_TRUE(downstream->instructions().empty());
      });
  // Copied before the pass is replaced below, as the new preparation still has to run it.
  const PassCase::Pass fuse = pass_case.pass;
  // Fusing becomes the last step of the preparation, and the pass itself does nothing. The capture
  // copies the old function: a call of pass_case.prepare in here would call itself without end.
  pass_case.prepare = [prepare = pass_case.prepare, fuse](Program* program) {
    prepare(program);
    fuse(program);
  };
  pass_case.pass = [](Program*) {};
  // The barrier keeps the read of __mid behind the write, now that both are in one program.
  pass_case.code = HasSubstr("membar <- __mid;");
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    return (x + y) * (10 * y + x);
  };
  CheckPass(pass_case);
}

// One program writes __mid at x and y, and the other one reads it at the place given here. The
// expected texts show which of the two has moved, and how far.
struct ShiftCase {
  const char* name;
  const char* read;
  // Set for both programs if there is one.
  std::optional<StartAddressAlignment> alignment;
  const char* expected_write;
  const char* expected_read;
};

class FusionShiftTest : public testing::TestWithParam<ShiftCase> {};

// With the read at x + 3, the write moves on by 3, so both use the same place. If starts are
// aligned to 4 in x, the reader moves back by 4 instead, the next multiple: 3 - 4 leaves -1, which
// is written earlier. In y it moves back by 1, from 1 to 0.
TEST_P(FusionShiftTest, ProgramWritesBeforeItReads) {
  const ShiftCase& c = GetParam();
  const std::unique_ptr<Program> program =
      ReadProgram("output __mid[x][y][0] <- x;");
  const std::unique_ptr<Program> downstream = ReadProgram(
      std::string("input t0 <- ") + c.read + "; output __out[x][y][0] <- t0;");
  if (c.alignment.has_value()) {
    program->SetStartAddressAlignment(*c.alignment);
    downstream->SetStartAddressAlignment(*c.alignment);
  }
  FuseKernels({}, program.get(), downstream.get());
  EXPECT_THAT(program->ToString(),
              AllOf(HasSubstr(c.expected_write), HasSubstr(c.expected_read)));
}

INSTANTIATE_TEST_SUITE_P(
    Reads, FusionShiftTest,
    testing::Values(ShiftCase{"SamePlace", "__mid[x][y][0]", std::nullopt,
                              "__mid, x, 1, 0, 1, y, 1, 0, 1, 0 <-",
                              "<- __mid, x, 1, 0, 1, y, 1, 0, 1, 0;"},
                    ShiftCase{"WhatFollows", "__mid[x + 3][y][0]", std::nullopt,
                              "__mid, x, 1, 3, 1, y, 1, 0, 1, 0 <-",
                              "<- __mid, x, 1, 3, 1, y, 1, 0, 1, 0;"},
                    ShiftCase{"AlignedStart", "__mid[x + 3][y + 1][0]",
                              StartAddressAlignment{4, 1, 0, 0},
                              "__mid, x, 1, 0, 1, y, 1, 0, 1, 0 <-",
                              "<- __mid, x, 1, -1, 1, y, 1, 0, 1, 0;"}),
    [](const auto& info) { return std::string(info.param.name); });

// The expected values are those of the program without a shift, as its positions move along with
// its accesses. At y = 12 it now writes row 20, so slt has to compare 20 and not 12 with the
// limit, and mad has to add 20.
TEST(KernelFusionTest, ShiftedProgramsComputeWithTheirNewPositions) {
  PassCase pass_case = MakePreparedCase(
      "input t0 <- __in[x + 1][y][0]; slt p0 <- y, 20; mad t1 <- x, 3, y;"
      "sel t2 <- p0, t0, t1; output __out[x][y][0] <- t2;",
      [](Program*) {});
  pass_case.prepare = [prepare = pass_case.prepare](Program* program) {
    prepare(program);
    ShiftProgram({4, 8}, program);
    // The accesses have other offsets now than before the shift.
    DeclareBuffersAgain(program);
  };
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    return y < 20 ? 10 * y + x + 1 : 3 * x + y;
  };
  CheckPass(pass_case);
}

// The shift counts positions, so it is multiplied by the scale: 12288 + 4 * 6144 = 36864. This is
// above 32767, the largest signed number of 16 bits.
TEST(KernelFusionTest, ShiftedOffsetsNeedNotFitInto16Bits) {
  const std::unique_ptr<Program> program = ReadProgram(
      ".set __left=12288\n"
      "input t0 <- __in[(x * 6144 + __left) / 4096][y][0];"
      "output __out[x][y][0] <- t0;");
  ShiftProgram({4, 0}, program.get());
  EXPECT_THAT(program->ToString(), HasSubstr("__in, x, 6144, 36864, 4096,"));
}

// A single read can share its place with the write, but two different ones cannot. The further
// read is just 1 ahead, and still the write moves by 4.
TEST(KernelFusionTest, NeighboursNeedWholeBlocks) {
  const std::unique_ptr<Program> program =
      ReadProgram("output __mid[x][y][0] <- x;");
  const std::unique_ptr<Program> downstream = ReadProgram(
      "input t0 <- __mid[x][y][0]; input t1 <- __mid[x + 1][y][0];"
      "add t0 <- t0, t1; output __out[x][y][0] <- t0;");
  FuseKernels({}, program.get(), downstream.get());
  EXPECT_THAT(program->ToString(), HasSubstr("__mid, x, 1, 4, 1, y, 1, 0, 1"));
}

// The input is read at offset 0 at first, so its offset in the expected text is the shift of the
// whole program.
struct NormalizationCase {
  const char* output;
  const char* expected;
};

class KernelOutputNormalizationTest
    : public testing::TestWithParam<NormalizationCase> {};

TEST_P(KernelOutputNormalizationTest, OutputsBeginAtTheFirstPosition) {
  const NormalizationCase& c = GetParam();
  const std::unique_ptr<Program> program = ReadProgram(
      "input t0 <- __in[x][y][0]; output " + std::string(c.output) + " <- t0;");
  KernelOutputNormalization(program.get()).Translate();
  EXPECT_THAT(program->ToString(), HasSubstr(c.expected));
}

// A shift of -4 turns (x + 6) / 4 into (x + 2) / 4, which is 0 at x = 0, while -8 would begin at
// -1. For (x + -3) / 2, the shift of 4 gives (x + 1) / 2. With a scale of 2, -5 positions take
// away the whole offset of 10.
INSTANTIATE_TEST_SUITE_P(
    Outputs, KernelOutputNormalizationTest,
    testing::Values(NormalizationCase{"__out[x + 8][y][0]",
                                      "<- __in, x, 1, -8, 1, y, 1, 0, 1, 0;"},
                    NormalizationCase{"__out[(x + 6) / 4][y][0]",
                                      "<- __in, x, 1, -4, 1, y, 1, 0, 1, 0;"},
                    NormalizationCase{"__out[(x + -3) / 2][y][0]",
                                      "<- __in, x, 1, 4, 1, y, 1, 0, 1, 0;"},
                    NormalizationCase{"__out[(x + 16) / 32][y][0]",
                                      "<- __in, x, 1, -16, 1, y, 1, 0, 1, 0;"},
                    NormalizationCase{"__out[x * 2 + 10][y][0]",
                                      "<- __in, x, 1, -5, 1, y, 1, 0, 1, 0;"}));

}  // namespace
}  // namespace korvane::translation
