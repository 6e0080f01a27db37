#include "korvane/compiler/translation/io_dependency_insertion.h"

#include <cstdint>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/random_order.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Not;

struct OrderCase {
  const char* name;
  const char* code;
};

class IODependencyTest : public testing::TestWithParam<OrderCase> {};

TEST_P(IODependencyTest, AnyScheduleComputesTheSame) {
  for (uint32_t seed = 0; seed < 20; ++seed) {
    PassCase pass_case =
        MakePreparedCase(GetParam().code, [seed](Program* program) {
          IODependencyInsertion(program).Translate();
          ShuffleInstructions(program, seed);
        });
    pass_case.code = Not(HasSubstr("membar"));
    CheckPass(pass_case);
  }
}

INSTANTIATE_TEST_SUITE_P(Code, IODependencyTest,
                         testing::Values(OrderCase{"LocalMemory", R"(
store __local, 0 <- x;
store __other, 0 <- y;
load t0 <- __local, 0;
load t1 <- __other, 0;
store __local, 0 <- t1;
load t2 <- __local, 0;
sub t3 <- t0, t2;
output __out[x][y][0] <- t3;)"},
                                         OrderCase{"LocalMemoryInLoops", R"(
store __local, 0 <- x;
loop st0 <- 0, 3, 1;
  load t0 <- __local, 0;
  add t1 <- t0, t0;
  store __local, 0 <- t1;
endloop;
load t2 <- __local, 0;
loop st0 <- 0, 2, 1;
  store __local, 0 <- st0;
endloop;
load t3 <- __local, 0;
add t4 <- t2, t3;
output __out[x][y][0] <- t4;)"},
                                         OrderCase{"SharedMemory", R"(
store __sums, 0 <- 0;
and t0 <- x, 7;
daadd t1, __sums, t0 <- 1;
daadd t2, __sums, t0 <- x;
load t3 <- __sums, 0;
store __sums, 0 <- 0;
output __out[x][y][0] <- t3;)"},
                                         OrderCase{"BarrierForAll", R"(
output __cells[x][y][0] <- x;
output __out[x][y][0] <- 1;
membarall;
output __out[x][y][0] <- 2;
membarall;
membarall;
output __cells[x][y][0] <- y;
output __out[x][y][0] <- 3;)"},
                                         OrderCase{"BarrierForOneBuffer", R"(
output __cells[x][y][0] <- x;
membar <- __cells;
output __cells[x][y][0] <- y;
membar <- __cells, __out;
output __cells[x][y][0] <- 7;
output __out[x][y][0] <- 1;)"},
                                         OrderCase{"BarrierForNoBuffer", R"(
membar <- __unused;
output __out[x][y][0] <- 1;)"}),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace korvane::translation
