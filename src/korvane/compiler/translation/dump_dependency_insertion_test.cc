#include "korvane/compiler/translation/dump_dependency_insertion.h"

#include <cstdint>

#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/random_order.h"

namespace korvane::translation {
namespace {

class DumpOrderTest : public testing::TestWithParam<uint32_t> {};

TEST_P(DumpOrderTest, NoScheduleChangesTheText) {
  PassCase pass_case;
  pass_case.program = R"(
dump <- "a", sx;
loop handle0, st0, null, null <- null, 0, 2, 1;
  dump <- "b", st0;
  dumpc <- spt, "c", st0;
endloop null, st1, null, null <- handle0, st0, 2, 1;
output __out[x][y][0] <- 1;
dump <- "d", sy;
)";
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  pass_case.pass = [](Program* program) {
    DumpDependencyInsertion(program).Translate();
    ShuffleInstructions(program, GetParam());
  };
  CheckPass(pass_case);
}

INSTANTIATE_TEST_SUITE_P(Seeds, DumpOrderTest, testing::Range(0u, 10u));

}  // namespace
}  // namespace korvane::translation
