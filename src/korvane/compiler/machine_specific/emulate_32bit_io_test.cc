/*
 * Runs the pass that splits 32-bit elements into 16-bit halves on small programs. Where the
 * numbers matter, CaseFor wraps code with buffers and pictures for CheckPass; where the
 * instructions matter, CodeAfter parses a fragment, runs the pass and returns the text to match.
 * Both put kBuffers in front, so the names in the fragments refer to the same four buffers.
 */
#include "korvane/compiler/machine_specific/emulate_32bit_io.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

constexpr char kBuffers[] = R"(
.buffer __in IN[0].s.b32 1/1:1/1 [0..0][0..0][0..1][0..0][0..0] 0 2 32
.buffer __table LUT[0].b32 [0..99]/1,1 0 100 32
.buffer __words LOCAL[0].b32 1/1:1/1 [0..0][0..0][0..9][0..0][0..0] 0 10 32
.buffer __out OUT[0].s.b32 1/1:1/1 [0..0][0..0][0..1][0..0][0..0] 0 2 32
)";

void Emulate(Program* program) { Emulate32bitIO(program).Translate(); }

PassCase CaseFor(const std::string& code) {
  PassCase transfers;
  transfers.program =
      std::string("[transfers]\n!visa") + kBuffers + code + "terminate;\n";
  // These need both halves: 70000 is above 65535, and 1000 * z * z passes it from z = 9 on, with
  // 81000.
  transfers.pictures = {
      {"__in", [](int64_t x, int64_t y,
                  int64_t z) { return (z == 0 ? 70000 : -70000) * x + y; }},
      {"__table", [](int64_t, int64_t, int64_t z) { return 1000 * z * z; }}};
  transfers.pass = Emulate;
  return transfers;
}

TEST(Emulate32bitIoTest, MovesElementsInHalves) {
  PassCase elements = CaseFor(R"(
input.s.b32 t0 <- __in, x, 1, 0, 1, y, 1, 0, 1, 1;
add t1 <- x, 3;
lut.b32 t2 <- __table, t1;
add.s.b32 t3 <- t0, t2;
store.b32 __words, 4 <- t3;
load.b32 t4 <- __words, 4;
output.s.b32 __out[x][y][0] <- t4;
output.s.b32 __out[x][y][1] <- -5;
)");
  // Names the transfers alone, since add.s.b32 may stay. [.s]* lets the pattern find them with and
  // without a sign.
  elements.code = Not(ContainsRegex("(input|lut|store|load|output)[.s]*.b32"));
  CheckPass(elements);
}

// A halo of 2 around 16 elements makes the 20 that are loaded, and makehalo gives the sum one
// again. Adding 100000 to what was loaded comes out wrong if the halves are swapped or one is
// lost.
TEST(Emulate32bitIoTest, MovesSheetsInHalves) {
  PassCase sheets = CaseFor(R"(
ldsheet.s.b32 interlock0, s0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 2, 2;
stall.s.b32 s1 <- interlock0, s0;
add.s.b32 t0 <- s1, 100000;
makehalo.s.b32 s2 <- t0, s1;
stsheet.s.b32 interlock1 <- __out, sx, sy, 1, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, s2;
stall.s.b32 <- interlock1, s2;
)");
  sheets.code = Not(ContainsRegex("(ldsheet|stsheet|stall)[.s]*.b32"));
  CheckPass(sheets);
}

std::string CodeAfter(const std::string& code) {
  const auto program = ReadCode(kBuffers + code + " terminate;");
  Emulate(program.get());
  return program->ToString();
}

// Element 0 becomes the elements 0 and 1. The second and fourth flag of the source have to wait
// for the second transfer; on both, they would act twice.
TEST(Emulate32bitIoTest, MovesOnInTheBufferOnce) {
  EXPECT_THAT(
      CodeAfter("ldsheet.b32 interlock0, s0 <- __in, 0, 0, 0, spt, spt, spf, "
                "spt, 0, 0, 16, 16, 0, 0; stall.b32 s1 <- interlock0, s0;"),
      AllOf(HasSubstr("0, 0, 0, spt, spf, spf, spf, 0"),
            HasSubstr("0, 0, 1, spt, spt, spf, spt, 0")));
}

// Both loads access the same buffer. Its 10 elements become 20; widening it for the second load as
// well would make them 40.
TEST(Emulate32bitIoTest, WidensEachBufferOnce) {
  EXPECT_THAT(
      CodeAfter("load.b32 t0 <- __words, 1; load.b32 t1 <- __words, t0;"),
      AllOf(HasSubstr(".buffer __words LOCAL[0].b16"),
            HasSubstr("[0..19][0..0][0..0] 0 20 16")));
}

// What puts the halves together can go if nobody needs the upper one.
TEST(Emulate32bitIoTest, LetsStoresWaitForBothHalves) {
  EXPECT_THAT(
      CodeAfter("load.b32 t0, dep0 <- __words, 1; store __words, 4 <- 5, dep0; "
                "output __out[x][y][0] <- t0;"),
      AllOf(ContainsRegex("load.b16 t[0-9]+, dep[0-9]+ <- __words, 2;"),
            ContainsRegex("load.b16 t[0-9]+, dep[0-9]+ <- __words, 3;"),
            ContainsRegex("pack.b32 t0 <-")));
}

TEST(Emulate32bitIoTest, LeavesOthersAlone) {
  for (const char* const code :
       {"load.b16 t0 <- __words, 1;", "load.fp.b32 t0 <- __words, 1;"}) {
    EXPECT_THAT(CodeAfter(code), AllOf(HasSubstr("__words LOCAL[0].b32"),
                                       Not(HasSubstr("pack"))));
  }
}

}  // namespace
}  // namespace korvane::translation
