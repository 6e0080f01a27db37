#include "korvane/compiler/translation/loop_blocking.h"

#include <cstdint>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

Instruction* FindLoop(const Program& program) {
  for (Instruction* instruction : program.instructions()) {
    if (instruction->Opcode() == OPCODE_loop) return instruction;
  }
  return nullptr;
}

struct BlockingCase {
  const char* name;
  const char* bounds;
  int32_t block_size;
  bool is_possible;
};

class LoopBlockingTest : public testing::TestWithParam<BlockingCase> {};

TEST_P(LoopBlockingTest, RunsTheSameRounds) {
  const std::string code = std::string(R"(
mov t0 <- x;
mov t1 <- y;
loop st0 <- )") + GetParam().bounds +
                           R"(;
  shl t2 <- t1, 1;
  add t1 <- t2, st0;
  if <- pt;
    add t1 <- t1, t0;
  endif;
endloop;
add t1 <- t1, st0;
output __out[x][y][0] <- t1;
)";
  PassCase pass_case = MakePreparedCase(code, [](Program* program) {
    Instruction* const loop = FindLoop(*program);
    const int32_t size = GetParam().block_size;
    ASSERT_EQ(LoopBlocking::CanBlockLoop(loop, size), GetParam().is_possible);
    if (GetParam().is_possible) LoopBlocking(program, loop, size).Translate();
  });
  if (GetParam().is_possible) {
    pass_case.code = testing::ContainsRegex("endloop(.*\n)+.*endloop");
  }
  CheckPass(pass_case);
}

INSTANTIATE_TEST_SUITE_P(
    Bounds, LoopBlockingTest,
    testing::Values(BlockingCase{"Blocks", "0, 12, 1", 4, true},
                    BlockingCase{"LargeSteps", "2, 18, 2", 4, true},
                    BlockingCase{"SingleRounds", "0, 3, 1", 1, true},
                    BlockingCase{"HalfStepAtTheEnd", "0, 9, 2", 4, false},
                    BlockingCase{"HalfStepInABlock", "0, 9, 2", 5, true},
                    BlockingCase{"UnknownLimit", "0, sx, 1", 4, false}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
