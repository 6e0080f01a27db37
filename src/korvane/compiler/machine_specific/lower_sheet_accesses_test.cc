/*
 * Runs the passes over short programs in text form and looks for telling pieces of the printed
 * result. Lower puts the shared buffers in front, appends a terminate and runs the first pass.
 * Patch goes on to run the second, which needs the startio and the symbols that the first leaves.
 * Tests with a scale of their own read and lower their program themselves.
 */
#include "korvane/compiler/machine_specific/lower_sheet_accesses.h"

#include <string>

#include "absl/strings/str_replace.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;
using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

// The ratios are scales, x before y: one element of __half covers two places along x and three
// along y.
constexpr char kBuffers[] = R"(
.buffer __in IN[0].b16 1/1:1/1 [-2..2][0..0][0..0][0..0][0..0] 0 1 16
.buffer __half IN[1].b16 1/2:1/3 [0..1][0..0][0..0][0..0][0..0] 0 1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
set st0 <- 3; set st1 <- 4;
)";

std::string Lower(const std::string& code,
                  const StencilProcessorDescription& processor = {}) {
  const auto program = ReadCode(kBuffers + code + " terminate;");
  LowerSheetAccesses(program.get(), processor).Translate();
  return CodeOf(*program);
}

std::string Load(const std::string& buffer, const std::string& place) {
  return "ldsheet interlock2, s0 <- " + buffer + ", " + place +
         ", 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0; "
         "stall s1 <- interlock2, s0;";
}

// The startio names y before x, the reverse of the ldsheet, hence st1 comes first. The patch
// symbol in shg37 stays until PatchStartioTargets has run.
TEST(LowerSheetAccessesTest, WritesTheRegistersOfTheGenerator) {
  const std::string code = Lower(Load("__in", "st0, st1"));
  EXPECT_THAT(code, AllOf(ContainsRegex("mov shg32 <- __test.__in.lb_addr"),
                          ContainsRegex("mov shg37 <- patch[0-9]+"),
                          ContainsRegex("startio.s interlock2, s0 <- spt, 0, "
                                        "st1, st[0-9]+, null, null, null, "
                                        "shg32, shg33")));
}

TEST(LowerSheetAccessesTest, CountsVectorsInBlocks) {
  EXPECT_THAT(
      Lower("ldvec interlock0, st2 <- __in, 13, 2, 0, spt, spf, spf, spf, 0, "
            "0, 16, 1, 0, 0; stall st3 <- interlock0, st2;"),
      HasSubstr("<- spt, 0, 8, 3, "));
}

// At half the scale the remainder along x is a mask: place 3 gives 3 & 1 = 1, the second half of
// element 1. The third along y has to do without a div too.
TEST(LowerSheetAccessesTest, TellsWhereInAnElementTheLanesBegin) {
  const std::string code = Lower(Load("__half", "st0, st1"));
  EXPECT_THAT(code, ContainsRegex("and.s st[0-9]+ <- st[0-9]+, 1;"));
  EXPECT_THAT(code, Not(HasSubstr("div")));
}

TEST(LowerSheetAccessesTest, ReadsScalesThatTheHostTellsLate) {
  const auto program =
      ReadCode(R"(
.buffer __zoomed IN[0].b16 6144/4096:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
.buffer __zoom CONST[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
ldc st2 <- __zoom, 0; max st3 <- st2, 4096; min st4 <- st3, 6144;
set st0 <- 3; set st1 <- 4;
)" +
               absl::StrReplaceAll(Load("__zoomed", "st0, st1"),
                                   {{"ldsheet", "ldsheet.raw"}}) +
               "terminate;");
  // The scale is what the min yields, so the expected code runs from the load through both clamps
  // before it multiplies. With the 12 fraction bits of .f12, 4096 is 1.0 and 6144 is 1.5.
  for (const Instruction* const i : program->instructions()) {
    if (i->Opcode() != OPCODE_min) continue;
    program->FindBuffer("__zoomed")->x.run_time_scale.BindProducer(i);
  }
  program->FindBuffer("__zoom")->address = 77;
  program->FindBuffer("__zoom")->size = 1;
  LowerSheetAccesses(program.get(), {}).Translate();
  EXPECT_THAT(CodeOf(*program),
              ContainsRegex("ldu.s (st[0-9]+) <- 77;\n"
                            "max.s st[0-9]+ <- st[0-9]+, 4096;\n"
                            "min.s st[0-9]+ <- st[0-9]+, 6144;\n"
                            "madnn.s.f12 st[0-9]+ <- st[0-9]+, st[0-9]+, 0;"));
}

TEST(LowerSheetAccessesTest, FindsEveryRowBesideAFractionAlongX) {
  const auto program =
      ReadCode(R"(
.buffer __tall IN[0].b16 3072/4096:2/1 [0..0][0..1][0..0][0..0][0..0] 0 1 16
set st0 <- 3; set st1 <- 4;
)" +
               absl::StrReplaceAll(Load("__tall", "st0, st1"),
                                   {{"ldsheet", "ldsheet.raw"}}) +
               "terminate;");
  // Along y the scale is 2, so place 4 begins at row 8. That stays a whole multiplication,
  // although x goes by the fraction 3072/4096.
  LowerSheetAccesses(program.get(), {}).Translate();
  EXPECT_THAT(CodeOf(*program),
              ContainsRegex("mul(.s)? (st[0-9]+) <- st1, 2;"));
}

// Both loads use interlock2. The rsdep that the stall gains is what ties the register writes of
// the second load to the end of the first.
TEST(LowerSheetAccessesTest, WaitsForTheLastTransfer) {
  EXPECT_THAT(Lower(Load("__in", "st0, st1") + Load("__in", "st1, st1")),
              ContainsRegex("stall s1, rsdep[0-9]+.* <- interlock2"));
}

std::string Patch(const std::string& code) {
  const auto program = ReadCode(kBuffers + code + " terminate;");
  LowerSheetAccesses(program.get(), {}).Translate();
  PatchStartioTargets(program.get(), {}, /*sheet_entries=*/64).Translate();
  return CodeOf(*program);
}

TEST(PatchStartioTargetsTest, TellsTheGeneratorWhereTheRegisterIs) {
  const std::string load = Load("__in", "st0, st1");
  EXPECT_THAT(Patch(load), Not(HasSubstr("patch")));
  // The registers of a transfer have to follow each other; s0 and s2 leave out s1, which stops the
  // pass.
  EXPECT_DEATH(
      Patch("ldsheet interlock2, s0, s2 <- __in, st0, st1, 0, spt, spf, spf, "
            "spf, 0, 0, 16, 16, 0, 0; stall s1, s3 <- interlock2, s0, s2;"),
      "Operands are not contiguous");
  // Pipelined loops begin with one that stores nothing.
  EXPECT_THAT(Patch("stsheet interlock2 <- __out, zero, zero, zero, spf, spf, "
                    "spf, spf, 0, 0, 16, 16, 0, 0, null, null; "
                    "stall s1 <- interlock2;"),
              Not(HasSubstr("patch")));
}

}  // namespace
}  // namespace korvane::translation
