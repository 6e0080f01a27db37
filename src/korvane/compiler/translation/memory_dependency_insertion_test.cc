/*
 * Reads small programs, inserts the dependencies and lists which instructions the last one depends
 * on. The expected strings are the numbers of those instructions, counted from 0 and written one
 * after the other.
 */
#include "korvane/compiler/translation/memory_dependency_insertion.h"

#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/analysis/dependency_analysis.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

// Which instructions of a program come behind the last one, by their numbers.
std::string FindEarlier(const std::string& code) {
  // Numbers are joined without separators, so the result is only clear for programs of up to ten
  // instructions.
  const std::unique_ptr<Program> program = ReadCode(code);
  MemoryDependencyInsertion(program.get()).Translate();
  program->RenumberInstructions();
  std::string earlier;
  for (const Instruction* instruction : program->instructions()) {
    if (instruction != program->LastInstruction() &&
        DependencyAnalysis().DependsOn(program->LastInstruction(),
                                       instruction)) {
      earlier += std::to_string(instruction->sequence_number());
    }
  }
  return earlier;
}

struct MemoryCase {
  const char* name;
  const char* code;
  const char* earlier;
};

class MemoryDependencyTest : public testing::TestWithParam<MemoryCase> {};

TEST_P(MemoryDependencyTest, OrdersStoresWithAllElse) {
  EXPECT_EQ(FindEarlier(GetParam().code), GetParam().earlier);
}

// In LoadAfterStore the other load, 1, is absent because loads are not ordered among themselves.
// OtherMemory leaves out 0, since stp and ldu belong to different memories. In StoreAfterStore the
// load is tied only to the first store, so 0 is found by following the chain through 1.
INSTANTIATE_TEST_SUITE_P(
    Code, MemoryDependencyTest,
    testing::Values(MemoryCase{"LoadAfterStore",
                               "stu 1 <- st0; ldu st1 <- 2; ldu st2 <- 3;",
                               "0"},
                    MemoryCase{"StoreAfterLoads",
                               "ldu st1 <- 1; ldu st2 <- 2; stu 1 <- st0;",
                               "01"},
                    MemoryCase{"OtherMemory",
                               "stp 1 <- t0; stu 1 <- st0; ldu st1 <- 1;", "1"},
                    MemoryCase{"StoreAfterStore",
                               "ldp t1 <- 1; stp 1 <- t0; stp 1 <- t2;", "01"}),
    [](const auto& info) { return std::string(info.param.name); });

// The second sheet belongs to the next round.
TEST(MemoryDependencyTest, SheetsKeepTheOrderOfTheirRounds) {
  // The first sheet is instruction 2, and st0 is sx + 16, one step of the inner loop further. No
  // register leads from one sheet to the other. A single digit is searched for because the last
  // load depends on others too, such as the addition, 3.
  EXPECT_NE(FindEarlier(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
loop handle0, sy, null, null <- null, 0, 32, 16;
loop handle1, sx, null, null <- null, 0, 48, 16;
ldsheet interlock0, sheet0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
add st0 <- sx, 16;
ldsheet interlock1, sheet2 <- __in, st0, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
)")
                .find('2'),
            std::string::npos);
}

}  // namespace
}  // namespace korvane::translation
