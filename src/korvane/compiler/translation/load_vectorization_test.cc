#include "korvane/compiler/translation/load_vectorization.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

struct LoadCase {
  const char* name;
  const char* code;
  Matcher<std::string> result;
};

class LoadVectorizationTest : public testing::TestWithParam<LoadCase> {};

TEST_P(LoadVectorizationTest, NeighboursComeTogether) {
  PassCase pass_case;
  pass_case.program = std::string(R"(
.set __base=3
.buffer __constants CONST[0].s.b16 1/1:1/1 [0..0][0..0][0..63][0..-1][0..-1] 4 64 16
and st0 <- __base, 6;
add st1 <- st0, 9;
)") + GetParam().code +
                      "\nsub.s.b32 t9 <- st8, st9;\n"
                      "output.s.b32 __out[x][y][0] <- t9;";
  pass_case.pictures["__constants"] = [](int64_t, int64_t, int64_t z) {
    return 1000 * z - 9000;
  };
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  pass_case.pass = [](Program* program) {
    LoadVectorization(program).Translate();
  };
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

INSTANTIATE_TEST_SUITE_P(
    Loads, LoadVectorizationTest,
    testing::Values(
        LoadCase{"Constants", "ldu.s st8 <- 8; ldu.s st9 <- 9;",
                 HasSubstr("<- 8;")},
        LoadCase{"EvenBase",
                 "add st2 <- st0, 5; ldu.s st9 <- st2; "
                 "add st3 <- st0, 4; ldu.s st8 <- st3;",
                 AllOf(HasSubstr("ldw.s"), Not(HasSubstr("ldu")))},
        LoadCase{"OddBase",
                 "add st2 <- st1, 5; ldu.s st8 <- st2; "
                 "add st3 <- st1, 6; ldu.s st9 <- st3;",
                 HasSubstr("ldw.s")},
        LoadCase{"OtherPairs",
                 "add st2 <- st0, 5; ldu.s st8 <- st2; "
                 "add st3 <- st0, 6; ldu.s st9 <- st3;",
                 Not(HasSubstr("ldw"))},
        LoadCase{"UnknownBase",
                 "mov st4 <- __base; add st2 <- st4, 4; ldu.s st8 <- st2; "
                 "add st3 <- st4, 5; ldu.s st9 <- st3;",
                 HasSubstr("ld")},
        LoadCase{"SameWord", "ldu.s st8 <- 8; ldu.s st9 <- 8;",
                 Not(HasSubstr("ldw"))},
        LoadCase{"SameWordIntoBlock",
                 "ldu.s st5 <- 9; ldu.s st6 <- 8; ldu.s st7 <- 8;"
                 "if handle0, null, null, st1 <- null, spt, st6, st7;"
                 "add.s st2 <- st6, 1;"
                 "endif null, null, null, st8 <- handle0, spt, st6, st2;"
                 "mov.s st9 <- st5;",
                 HasSubstr("ldw.s")},
        LoadCase{"OtherWidth", "ldu.s st8 <- 8; ldu.s.b8 st9 <- 9;",
                 Not(HasSubstr("ldw"))},
        LoadCase{"OtherSign", "ldu.s st8 <- 8; ldu st9 <- 9;",
                 Not(HasSubstr("ldw"))},
        LoadCase{"StoreBetween", "ldu.s st8 <- 8; stu 9 <- 7; ldu.s st9 <- 9;",
                 Not(HasSubstr("ldw"))},
        LoadCase{"Registers",
                 "vldu.s st8 <- 1, 1, 5, 6, 7, 8; "
                 "vldu.s st9 <- 0, 1, 5, 6, 7, 8;",
                 HasSubstr("<- 0, 1, 5, 6, 7, 8")}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
