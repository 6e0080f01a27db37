/*
 * Checks the rules of UnifyElementWidths one by one: the widest access within a program, agreement
 * between two programs, and declared types for tables. The first test lets CheckPass look at the
 * translated program, the others compare its text.
 */
#include "korvane/compiler/translation/element_widths.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

TEST(UnifyElementWidthsTest, KeepsWhatMemoryHas) {
  // 70000 does not fit into 16 bits, so the narrow load of entry 0 must still give the low ones,
  // 70000 - 65536 = 4464, once the memory has 32.
  PassCase pass_case = MakePreparedCase(R"(
input t0 <- __in[x][y][0];
add.b32 t1 <- t0, 70000;
store.b32 __memory, 0 <- t1;
store __memory, 1 <- t0;
load t2 <- __memory, 0;
load.b32 t3 <- __memory, 1;
add.b32 t3 <- t3, t2;
output.b32 __out[x][y][0] <- t3;
)",
                                        [](Program* program) {
                                          UnifyElementWidths({program});
                                          DeclareBuffersAgain(program);
                                        });
  // A space right after the name means an access without .b32.
  pass_case.code = Not(ContainsRegex("(load|store) "));
  CheckPass(pass_case);
}

TEST(UnifyElementWidthsTest, ComparesStages) {
  // The reader alone gives no reason to change: only the writer's .b32 widens __wide, while both
  // agree on 16 bits for __narrow.
  const auto writer = ReadCode(
      "output.b32 __wide[x][y][0] <- x; output __narrow[x][y][0] <- x;"
      "terminate;");
  const auto reader = ReadCode(
      "input t0 <- __wide[x][y][0]; input t1 <- __narrow[x][y][0]; terminate;");
  UnifyElementWidths({writer.get(), reader.get()});
  EXPECT_THAT(CodeOf(*reader), AllOf(HasSubstr("input.b32 "),
                                     ContainsRegex("input t1 <- __narrow"),
                                     ContainsRegex("mov t0 <- t[0-9]+")));
}

// Each name has a single access, so the widest one would change nothing. The .b32 of the lut can
// only come from its declaration, which the load ignores.
TEST(UnifyElementWidthsTest, FitsOnlyTablesToTheirDeclaredType) {
  const auto program = ReadCode(
      ".set __curve=0 null[-1]\n.external_type __curve INT 32\n"
      ".set __words=0 null[-1]\n.external_type __words INT 32\n"
      "lut t0 <- __curve, x; load t1 <- __words, 0; terminate;");
  UnifyElementWidths({program.get()});
  EXPECT_THAT(CodeOf(*program),
              AllOf(HasSubstr("lut.s.b32 "), HasSubstr("load t1 <- __words")));
}

}  // namespace
}  // namespace korvane::translation
