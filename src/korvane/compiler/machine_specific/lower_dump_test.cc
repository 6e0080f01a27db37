/*
 * Lowers the dumps of short programs and compares the text of the code that results. The tests
 * cover the interrupt with its stall, the numbers of the dumps, scalars that go through memory,
 * and pairs of halves.
 */
#include "korvane/compiler/machine_specific/lower_dump.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

std::string Lower(const char* code) {
  // Callers give only what matters to them; terminate ends the program.
  const auto program = ReadCode(std::string(code) + " terminate;");
  LowerDump(program.get()).Translate();
  return CodeOf(*program);
}

TEST(LowerDumpTest, InterruptsTheHost) {
  EXPECT_THAT(
      Lower("dump <- t0, 10, spt;"),
      testing::HasSubstr(" <- spt, 1, \"16\", t0, \"000a\\n\", \"spt\\n\";\n"));
  EXPECT_THAT(Lower("dump <- t0, 10;"),
              testing::ContainsRegex("stall <- src8, t0, dep"));
}

TEST(LowerDumpTest, NumbersDumps) {
  // The dump32 has number 3 because the two dumps before it count, too.
  EXPECT_THAT(Lower("dump <- t0; dump <- t0; dump32 <- t0, t1;"),
              testing::HasSubstr("spt, 3, \"32\", t0, t1"));
}

TEST(LowerDumpTest, LetsTheHostReadScalarsFromMemory) {
  EXPECT_THAT(Lower("dump <- sp0;"),
              testing::ContainsRegex("sel (st[0-9]+) <- sp0, 1, 0;\n"
                                     "mmov sspill[0-9]+ <- st[0-9]+;\n"));
}

TEST(LowerDumpTest, ShowsNumbersOf32BitsAsOne) {
  // 1 * 65536 + 4464 = 70000, which is 00011170 in hexadecimal digits.
  EXPECT_THAT(Lower("dump32 <- 4464, 1;"),
              testing::HasSubstr("\"32\", \"00011170\\n\";"));
  EXPECT_THAT(Lower("dump32 <- st0, 0;"),
              testing::ContainsRegex("\"32\", sspill[0-9]+, sspill[0-9]+;"));
  // One half is in a lane register, so the known one gets one as well.
  EXPECT_THAT(Lower("dump32 <- t0, 0;"),
              testing::ContainsRegex("\"32\", t0, t[0-9]+;"));
}

}  // namespace
}  // namespace korvane::translation
