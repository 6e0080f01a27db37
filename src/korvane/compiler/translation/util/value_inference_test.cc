#include "korvane/compiler/translation/util/value_inference.h"

#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/compiler/execution/constant_folding.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

// What the named register holds last.
const Operand* FindValue(const Program& program, const std::string& name) {
  const Operand* value = nullptr;
  for (const Instruction* instruction : program.instructions()) {
    for (const Operand* output : instruction->Outputs()) {
      if (output->ToString() == name) value = output;
    }
  }
  return value;
}

struct BoundsCase {
  const char* code;
  Bounds t9;
};

TEST(InferBoundsTest, FollowsWhatProcessorsCompute) {
  const BoundsCase kCases[] = {
      {"mov t0 <- 200; add t9 <- t0, 100;", Bounds(300)},
      {"mov t0 <- 200; add.b8 t9 <- t0, 100;", {0, 255}},
      {"mov t0 <- 200; add.b8.sat t9 <- t0, 100;", Bounds(255)},
      {"mov t0 <- 16; mul.f8 t9 <- t0, 16;", Bounds(1)},
      {"or.b32 t0 <- x, 65536; mul.b32.f8 t9 <- t0, 65536;", {0, 16777215}},
      {"min.s t0 <- x, 2; max.s t0 <- t0, -3; mul.s t9 <- t0, t0;", {0, 9}},
      {"min.s t0 <- x, 2; max.s t0 <- t0, -3; mul.b32 t9 <- t0, t0;",
       Bounds::ForBitWidth(32, false)},
      {"mov.s t0 <- -10; max t9 <- t0, 0;", {0, 65535}},
      {"mov.s t0 <- -10; max.s t9 <- t0, 0;", Bounds(0)},
      {"mov.b32 t0 <- 70000; shr t9 <- t0, 4;", {0, 4095}},
      {"mov.b32 t0 <- 70000; shr.b32 t9 <- t0, 4;", Bounds(4375)},
      {"slt p0 <- x, 5; sel.s t9 <- p0, 7, -7;", {-7, 7}},
      {"rem t9 <- x, 8;", {0, 7}},
      {"add.s t9 <- x, 1;", {-32768, 32767}},
      {"f2i.s t9 <- 15360;", Bounds(1)},
      {"f2i.s t9 <- 1;", Bounds(0)},
      {"and t0 <- x, 255; absd t9 <- t0, 5;", {0, 250}},
      {"clz t9 <- x;", {0, 16}},
      {"and t0 <- x, 255; xor t9 <- t0, 256;", {0, 511}},
      {"addfp t0 <- 15360, 15360; mov t9 <- t0;", {0, 65535}},
      {"output __b, x, 1, 1, 1, y, 1, 0, 1, 0 <- 20;"
       "output __b, x, 1, 1, 1, y, 1, 0, 1, 0 <- 10;"
       "input t9 <- __b, x, 1, 1, 1, y, 1, 0, 1, 0;",
       {10, 20}},
  };
  for (const BoundsCase& c : kCases) {
    const auto program = ReadCode(c.code);
    InferBounds(program.get());
    EXPECT_EQ(program->inferred_values().GetBounds(FindValue(*program, "t9")),
              c.t9)
        << c.code;
  }
}

// Others ask the table, too, and don't know who has read the operand last.
TEST(InferBoundsTest, WhatManyReadHasBoundsThatAreTrueForAll) {
  const auto program = ReadCode(R"(.set __late=0 null[-1]
.set __named=-3
add t0 <- __late, 16;
add.s t0 <- __named, 16;
add.b8 t0 <- __late, 16;
addfp t0 <- 15360, 16;
)");
  InferBounds(program.get());
  const Instruction& first = *program->FirstInstruction();
  const Instruction& second = *program->NextInstruction(&first);
  const InferredValues& values = program->inferred_values();
  EXPECT_EQ(values.GetBounds(first.Input(0)), Bounds(0, 65535));
  EXPECT_EQ(values.GetBounds(first.Input(1)), Bounds(16));
  EXPECT_EQ(values.GetBounds(second.Input(0)), Bounds(-3));
}

TEST(InferBoundsTest, LoopsCountToTheirLimitAndStopBehindIt) {
  struct Case {
    int start, limit, step;
    Bounds inside, behind;
  };
  for (const Case& c :
       {Case{0, 4, 1, {0, 3}, {3, 4}}, Case{0, 5, 2, {0, 4}, {4, 6}},
        Case{0, 0, 1, {0, 0}, {0, 1}}, Case{-4, 2, 1, {-4, 1}, {1, 2}}}) {
    const std::string operands =
        std::to_string(c.limit) + ", " + std::to_string(c.step);
    const auto program = ReadCode(
        "set.s st0 <- " + std::to_string(c.start) +
        "; loop handle0, st1, null, null <- null, st0, " + operands +
        "; endloop null, st2, null, null <- handle0, st1, " + operands + ";");
    InferBounds(program.get());
    const InferredValues& values = program->inferred_values();
    EXPECT_EQ(values.GetBounds(FindValue(*program, "st1")), c.inside)
        << c.start;
    const Bounds behind = values.GetBounds(FindValue(*program, "st2"));
    EXPECT_TRUE(c.behind.IsWithin(behind)) << behind;
    EXPECT_EQ(behind.max, c.behind.max);
  }
}

// Every pair of numbers between the bounds gives a result between the result's.
TEST(InferBoundsTest, HoldsEveryResultOfSmallNumbers) {
  const Opcode kOpcodes[] = {OPCODE_add, OPCODE_sub, OPCODE_max, OPCODE_min,
                             OPCODE_mul, OPCODE_div, OPCODE_rem, OPCODE_shr,
                             OPCODE_shl, OPCODE_and, OPCODE_or,  OPCODE_xor,
                             OPCODE_avg, OPCODE_absd};
  const std::vector<InstructionModifiers> kModifiers = {
      {INSTRUCTION_MODIFIER_b8},
      {INSTRUCTION_MODIFIER_b8, INSTRUCTION_MODIFIER_s},
      {INSTRUCTION_MODIFIER_b8, INSTRUCTION_MODIFIER_sat},
      {INSTRUCTION_MODIFIER_b8, INSTRUCTION_MODIFIER_s,
       INSTRUCTION_MODIFIER_sat},
      {INSTRUCTION_MODIFIER_s}};
  const int kEnds[] = {-300, -130, -9, -1, 0, 1, 7, 100, 129, 255, 260};
  constexpr int kNumbers = 4;  // From an end on.
  int checked = 0;
  for (const Opcode opcode : kOpcodes) {
    for (const InstructionModifiers& modifiers : kModifiers) {
      for (const int a : kEnds) {
        for (const int b : kEnds) {
          Program program("test");
          Instruction* const instruction = CreateInstruction(nullptr, opcode);
          instruction->set_modifiers(modifiers);
          InferredValues& values = program.inferred_values();
          for (const int end : {a, b}) {
            Operand* const input = CreateTempOperand();
            values.SetBounds(input, {end + 0.0, end + kNumbers - 1.0});
            instruction->AddInput(input);
          }
          instruction->AddOutput(CreateTempOperand());
          program.AppendInstruction(instruction);
          RefineBounds(&program);
          const Bounds bounds = values.GetBounds(instruction->Output(0));

          for (int i = 0; i < kNumbers * kNumbers; ++i) {
            Program constants("constants");
            Instruction* const folded = CreateInstruction(nullptr, opcode);
            folded->set_modifiers(modifiers);
            folded->AddInput(constants.GetConstantOperand(a + i % kNumbers));
            folded->AddInput(constants.GetConstantOperand(b + i / kNumbers));
            folded->AddOutput(CreateTempOperand());
            constants.AppendInstruction(folded);
            const auto result = EvaluateConstant(constants, *folded);
            if (!result) continue;  // Divided by 0.
            ++checked;
            ASSERT_TRUE(Bounds(*result).IsWithin(bounds))
                << *folded << " is " << *result << ", not in " << bounds;
          }
        }
      }
    }
  }
  EXPECT_GT(checked, 100'000);
}

TEST(InferBoundsTest, NewInstructionsAddToWhatIsKnown) {
  const auto program = ReadCode("mov t0 <- 3; mul t1 <- t0, 5;");
  Instruction* const add =
      CreateInstruction(program->LastInstruction(), OPCODE_add);
  add->AddInput(program->LastInstruction()->Output(0));
  add->AddInput(program->GetConstantOperand(1));
  add->AddOutput(CreateTempOperand());
  EXPECT_EQ(InferBoundsOf(program.get(), add->Output(0)), Bounds(16));
  program->AppendInstruction(add);
  program->inferred_values().SetBounds(add->Output(0), {0, 99});
  RefineBounds(program.get());
  EXPECT_EQ(program->inferred_values().GetBounds(add->Output(0)),
            Bounds(0, 99));
}

struct AlignmentCase {
  const char* code;
  Alignment t9;
};

// The counter is a multiple of 4 and 1 more.
TEST(InferAlignmentsTest, FollowsWhatProcessorsCompute) {
  const AlignmentCase kCases[] = {
      {"add t9 <- 3, 5;", {0, 8}},
      {"add t9 <- st1, 0;", {4, 1}},
      {"mul t9 <- st1, 6;", {24, 6}},
      {"mul t0 <- st1, 6; add t1 <- t0, 2; add t9 <- t1, st1;", {4, 1}},
      {"mul t0 <- x, 6; add t1 <- t0, 2; add t9 <- st1, t1;", {2, 1}},
      {"sub.s t9 <- 0, st1;", {4, 3}},
      {"add t0 <- st1, 2; max t9 <- st1, t0;", {}},
      {"add t0 <- st1, 4; max t9 <- st1, t0;", {4, 1}},
      {"max t9 <- 3, 7;", {0, 7}},
      {"max t9 <- -1, 7;", {0, 65535}},
      {"sub t9 <- 3, 8;", {0, 65531}},
      {"shl t9 <- x, 3;", {8, 0}},
      {"and t9 <- x, 12;", {4, 0}},
      {"mad t9 <- st1, 2, 3;", {8, 5}},
      {"mul.f4 t9 <- x, 16;", {}},
  };
  for (const AlignmentCase& c : kCases) {
    const auto program = ReadCode(
        std::string(
            "set st0 <- 1; loop handle0, st1, null, null <- null, st0, 9, 4;") +
        c.code + "endloop null, st2, null, null <- handle0, st1, 9, 4;");
    InferAlignments(program.get());
    EXPECT_EQ(
        program->inferred_values().GetAlignment(FindValue(*program, "t9")),
        c.t9)
        << c.code;
  }
}

TEST(InferAlignmentsTest, TellsMultiples) {
  EXPECT_TRUE(Alignment(24, 8).IsMultipleOf(8));
  EXPECT_FALSE(Alignment(24, 6).IsMultipleOf(8));
  EXPECT_FALSE(Alignment(6, 0).IsMultipleOf(4));
  EXPECT_TRUE(Alignment(0, -12).IsMultipleOf(4));
}

}  // namespace
}  // namespace korvane::translation
