/*
 * Checks that late bound symbols get one word each directly below the lowest constant if the
 * program reads them, and that an unread one disappears. The first case runs the translation
 * through CheckPass on a program with two constant buffers. The other two call it on small
 * programs read from text: one has no parameter to place, the other has one whose type must end in
 * a failure.
 */
#include "korvane/compiler/translation/parameter_buffer_allocation.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

TEST(ParameterBufferTest, HoldsWhatTheHostTellsLater) {
  PassCase pass_case;
  pass_case.program = R"(
.buffer __constants CONST[0].b16 1/1:1/1 [0..0][0..0][0..3][0..-1][0..-1] 900 4 16
.buffer __table CONST[1].b16 1/1:1/1 [0..0][0..0][0..3][0..-1][0..-1] 700 4 16
mul.s t0 <- __width, __width;
add.s t1 <- t0, __height;
sub.s t2 <- t1, __fixed;
output.s __out[x][y][0] <- t2;
)";
  pass_case.symbols = {
      {"__width", 7}, {"__height", -60}, {"__fixed", 3}, {"__unused", 5}};
  pass_case.pass = [](Program* program) {
    // The values stay the same and only late_bound changes, so these three are candidates for the
    // buffer while __fixed is not.
    for (const char* name : {"__width", "__height", "__unused"}) {
      const int64_t value = program->SymbolValue(name);
      program->RemoveSymbol(name);
      program->DefineSymbol(name, value, /*late_bound=*/true);
    }
    ParameterBufferAllocation(program, {}).Translate();
    EXPECT_FALSE(program->HasSymbol("__unused"));
    const ProgramBuffer& buffer = *program->FindParameterBuffer();
    // Two of the three are read, so the buffer begins two words below the lower constant: 700 - 2
    // = 698. The constants have taken the type indices 0 and 1.
    EXPECT_EQ(buffer.address, 698);
    EXPECT_EQ(buffer.type_index, 2);
  };
  // In the order of their names.
  pass_case.code =
      AllOf(HasSubstr("<- 698;\nadd.s"), HasSubstr("<- 699;\nmul.s"));
  CheckPass(pass_case);
}

TEST(ParameterBufferTest, IsNotThereWithoutParameters) {
  const auto program = ReadCode(".set __fixed=3\nset st0 <- __fixed;\n");
  program->DefineSymbol("__unused", 5, /*late_bound=*/true);
  ParameterBufferAllocation(program.get(), {}).Translate();
  EXPECT_EQ(program->FindParameterBuffer(), nullptr);
  EXPECT_FALSE(program->IsOptionSet(kPhaseParameterBufferAllocation));
}

TEST(ParameterBufferDeathTest, ParametersHaveOneWord) {
  const auto program = ReadCode("set st0 <- 1;\n");
  program->DefineSymbol("__scale", 5, /*late_bound=*/true);
  program->symbol_table().SetExternalType(
      "__scale", common::software::DataType::DATA_TYPE_FLOAT32);
  // The symbol needs a reader, because one that nobody reads gets no place.
  program->FirstInstruction()->AddInput(program->GetSymbolOperand("__scale"));
  EXPECT_DEATH(ParameterBufferAllocation(program.get(), {}).Translate(),
               "ipu_params buffer cannot allocate symbol __scale with type=8");
}

}  // namespace
}  // namespace korvane::translation
