#include "korvane/compiler/representation/value_formats.h"

#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

TEST(BitsReadTest, KnowsPlacesFromValues) {
  const struct {
    const char* code;  // Reads t0.
    int32_t bits;
  } kCases[] = {{"add.b32 t1 <- t0, 1;", 32},
                {"add.b8 t1 <- t0, 1; add t2 <- 1, t0;", 16},
                {"input.b8 t1 <- __in, x, 1, t0, 1, y, 1, 0, 1, 0;", 16},
                {"output.b32 __out, x, 1, t0, 1, y, 1, 0, 1, 0 <- 1;", 16},
                {"output.b32 __out, x, 1, t0, 1, y, 1, 0, 1, 0 <- t0;", 32},
                {"store.b32 __m, t0 <- 1;", 16},
                {"shift.b8 t1 <- t0, 1, 0;", 8},
                {"shift.b8 t1 <- x, t0, 0;", 16},
                {"i2f.s.b32 t1 <- t0, 16;", 16},
                {"i2f.s.b32 t1 <- t0, 8;", 16},
                {"loop.b8 handle0, st0 <- null, t0, 9, 1; endloop;", 16},
                {"if handle0, null, t1 <- null, 1, t0; "
                 "endif null, null, null <- handle0, 1, t1;",
                 64},
                {"if handle0, null, null <- null, 1, t0; "
                 "endif null, null, null <- handle0, 1, t0;",
                 0}};
  for (const auto& [code, bits] : kCases) {
    SCOPED_TRACE(code);
    const std::unique_ptr<Program> program =
        ReadCode("def t0; " + std::string(code));
    EXPECT_EQ(BitsRead(program->FirstInstruction()->Output(0)), bits);
  }
}

TEST(ValueFormatsTest, KnowWhoTakesAndGivesFloats) {
  const struct {
    const char* code;
    const char* inputs;  // Each an integer or a float.
    bool writes_float;
  } kCases[] = {{"add t1 <- t0, 1;", "ii", false},
                {"mulfp t1 <- t0, 1.0;", "ff", true},
                {"sltfp t1 <- t0, 1.0;", "ff", false},
                {"sltfp p1 <- t0, 1.0;", "ff", false},
                {"sel.fp t1 <- t0, 1.0, 2.0;", "iff", true},
                {"mov.fp t1 <- t0;", "f", true},
                {"i2f.s t1 <- t0, 16;", "ii", true},
                {"f2i.s t1 <- t0, 16;", "fi", false},
                {"store.fp __m, t0 <- 1.0;", "iif", true},
                {"load.fp t1 <- __m, t0;", "ii", true}};
  for (const auto& [code, inputs, writes_float] : kCases) {
    SCOPED_TRACE(code);
    const std::unique_ptr<Program> program = ReadCode(code);
    const Instruction& instruction = *program->FirstInstruction();
    std::string formats;
    for (int i = 0; i < instruction.GetNumDataInputs(); ++i) {
      formats += ReadsFloat(instruction, i) ? 'f' : 'i';
    }
    EXPECT_EQ(formats, inputs);
    EXPECT_EQ(WritesFloat(instruction), writes_float);
  }
}

}  // namespace
}  // namespace korvane
