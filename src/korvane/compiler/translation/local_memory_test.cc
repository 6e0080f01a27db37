#include "korvane/compiler/translation/local_memory.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

struct MemoryCase {
  const char* name;
  const char* code;  // Its result is t9.
  int64_t result;
  bool becomes_registers;
};

class LocalMemoryTest : public testing::TestWithParam<MemoryCase> {};

TEST_P(LocalMemoryTest, KnownElementsBecomeRegisters) {
  const MemoryCase& c = GetParam();
  PassCase pass_case = MakePreparedCase(
      std::string(c.code) + "output __out[x][y][0] <- t9;",
      [&c](Program* program) {
        PrepareLocalMemory(program, {});
        const int accesses = CountInstructions(*program, OPCODE_load) +
                             CountInstructions(*program, OPCODE_store);
        EXPECT_EQ(accesses == 0, c.becomes_registers);
        const ProgramBuffer& memory = *program->FindBuffer("__b");
        EXPECT_EQ(memory.max_z < memory.min_z, c.becomes_registers);
      });
  pass_case.results["__out"] = [&c](int64_t, int64_t, int64_t) {
    return c.result;
  };
  CheckPass(pass_case);
}

INSTANTIATE_TEST_SUITE_P(
    Memories, LocalMemoryTest,
    testing::Values(
        MemoryCase{"LastStoreCounts",
                   "store __b, 0 <- 3; store __b, 0 <- 4; store __b, 1 <- 5; "
                   "load t9 <- __b, 0;",
                   4, true},
        MemoryCase{"LastsForAllPositions",
                   "if <- __preamble; store __b, 0 <- 7; endif; load t9 <- "
                   "__b, 0;",
                   7, false},
        MemoryCase{"StoredInLoop",
                   "store __b, 0 <- 1; loop st1 <- 0, 3, 1; load t0 <- __b, "
                   "0; add t0 <- t0, st1; store __b, 0 <- t0; endloop; load "
                   "t9 <- __b, 0;",
                   4, true},
        // The last round finds what the second one has stored.
        MemoryCase{"ReadInTheNextRoundOnly",
                   "store __b, 0 <- 1; mov t9 <- 0; loop st1 <- 0, 3, 1; load "
                   "t9 <- __b, 0; add t0 <- st1, 10; store __b, 0 <- t0; "
                   "endloop;",
                   11, true},
        // Raised by 1, 2 and 3; the first round finds nothing to read.
        MemoryCase{"ReadBeforeItIsStored",
                   "loop st1 <- 1, 4, 1; mov t0 <- 0; slt sp0 <- 1, st1; if "
                   "<- sp0; load t0 <- __b, 0; endif; add t0 <- t0, st1; store "
                   "__b, 0 <- t0; endloop; load t9 <- __b, 0;",
                   6, false},
        MemoryCase{
            "UnknownElement",
            "store __b, 0 <- 3; store __b, 1 <- 5; shr st0 <- sx, 15; add st0 "
            "<- st0, 1; "
            "load t9 <- __b, st0;",
            5, false}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
