/*
 * Checks inferred bounds from two sides. Short programs written as text are read, inferred and
 * looked up by register name or operand, and their ranges are mostly compared exactly, so that
 * bounds that are too wide fail just like wrong ones. A parameterised test instead puts random
 * bounds and alignments on the inputs of one instruction, then evaluates it with numbers from
 * those ranges and requires the results to fit what was inferred. The last test covers an
 * instruction that is added to an existing program.
 */
#include "korvane/compiler/translation/util/bounds_inference.h"

#include <algorithm>
#include <cstdint>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/compiler/execution/constant_folding.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/alignment_inference.h"

namespace korvane::translation {
namespace {

// What the named register holds last.
const Operand* FindValue(const Program& program, const std::string& name) {
  // Keeps going after a match, so that a register written several times, such as t0 in the rows
  // with min.s and max.s, gives its last output. Stays null if nothing writes the name.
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
  // Some rows worked out: .f8 drops the low 8 bits of a product, so 16 * 16 = 256 becomes 1, and a
  // 32-bit product that may overflow leaves 24 bits, at most 16777215. 70000 does not fit in 16
  // bits, so the 16-bit shr by 4 can give anything up to 65535 / 16 = 4095, while shr.b32 gives
  // 70000 / 16 = 4375. The square of -3..2 is 0..9 and not -6..9, because both inputs are the same
  // value.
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
      // -0.6, which processors round down.
      {"f2i.s t9 <- 47309;", Bounds(-1)},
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
    // Equality is stricter than containment: a range that is true but wider than the listed one
    // fails, too.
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
  // The third instruction reads only 8 bits of __late, but bounds of 0..255 would be wrong for the
  // first one, which reads 16. Likewise, 16 keeps its integer bounds although addfp reads it as a
  // floating-point number.
  EXPECT_EQ(values.GetBounds(first.Input(0)), Bounds(0, 65535));
  EXPECT_EQ(values.GetBounds(first.Input(1)), Bounds(16));
  EXPECT_EQ(values.GetBounds(second.Input(0)), Bounds(-3));
}

TEST(InferBoundsTest, LoopsCountToTheirLimitAndStopBehindIt) {
  // inside is for st1, the counter during the rounds, and behind for st2, the counter after
  // endloop. From 0 to 5 in steps of 2, the rounds see 0, 2 and 4, and the counter leaves with 6.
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
        "; loop.s handle0, st1, null, null <- null, st0, " + operands +
        "; endloop.s null, st2, null, null <- handle0, st1, " + operands + ";");
    InferBounds(program.get());
    const InferredValues& values = program->inferred_values();
    EXPECT_EQ(values.GetBounds(FindValue(*program, "st1")), c.inside)
        << c.start;
    const Bounds behind = values.GetBounds(FindValue(*program, "st2"));
    // The lower end may be looser than listed and only has to be covered. The upper end must match
    // exactly, such as 6 for the step of 2.
    EXPECT_TRUE(c.behind.IsWithin(behind)) << behind;
    EXPECT_EQ(behind.max, c.behind.max);
  }
}

TEST(InferBoundsTest, LoopsCarryWhatTheirRoundsLeave) {
  const auto program = ReadCode(R"(set st0 <- 0;
mov t0 <- 1;
loop handle0, st1, null, null, t1 <- null, st0, 9, 1, t0;
add t9 <- t1, 5;
and t2 <- t9, 7;
endloop null, st2, null, null, t3 <- handle0, st1, 9, 1, t2;
)");
  InferBounds(program.get());
  const InferredValues& values = program->inferred_values();
  // t1 is 1 in the first round and t2, which lies in 0..7, in later ones. Together that is 0..7,
  // and adding 5 gives 5..12. The first round alone would give 6.
  EXPECT_EQ(values.GetBounds(FindValue(*program, "t9")), Bounds(5, 12));
  EXPECT_EQ(values.GetBounds(FindValue(*program, "t3")), Bounds(0, 7));
}

// Instructions with random inputs of which something is known.
class InferredResultsTest : public testing::TestWithParam<Opcode> {
 protected:
  template <typename T, size_t size>
  T OneOf(const T (&choices)[size]) {
    return choices[random_() % size];
  }

  // Most lie near the ends of what some width can hold.
  int64_t MakeNumber() {
    // A shift of 8 gives 256 and then 253, 255, 256, 257 or 258, or the same distances from -256.
    // The clamp only changes numbers below -2^31, such as -2^31 - 3.
    const int64_t end = int64_t{1} << OneOf({0, 3, 7, 8, 15, 16, 31});
    const int64_t number = OneOf({end, -end}) + OneOf({-3, -1, 0, 1, 2});
    return std::clamp<int64_t>(number, INT32_MIN, UINT32_MAX);
  }

  InstructionModifiers MakeModifiers() {
    InstructionModifiers modifiers = {
        OneOf({INSTRUCTION_MODIFIER_b8, INSTRUCTION_MODIFIER_b16,
               INSTRUCTION_MODIFIER_b32})};
    if (OneOf({true, false})) modifiers.Add(INSTRUCTION_MODIFIER_s);
    switch (GetParam()) {
      case OPCODE_add:
      case OPCODE_sub:
        if (OneOf({true, false})) modifiers.Add(INSTRUCTION_MODIFIER_sat);
        break;
      case OPCODE_mul:
      case OPCODE_mad:
        if (OneOf({true, false})) {
          modifiers.Add(
              OneOf({INSTRUCTION_MODIFIER_f1, INSTRUCTION_MODIFIER_f8}));
        }
        break;
      default:
        break;
    }
    return modifiers;
  }

  // Returns some values that the new input can have.
  std::vector<int64_t> AddInput(Instruction* instruction) {
    Program* const program = instruction->program();
    int64_t first = MakeNumber();
    if (OneOf({true, false, false})) {
      instruction->AddInput(program->GetConstantOperand(first));
      return {first};
    }
    const int64_t step = OneOf({1, 1, 4, 12});
    int64_t last = OneOf({MakeNumber(), first + 7 * step});
    if (first > last) std::swap(first, last);
    // Moves last down to a whole number of steps from first, so that bounds and alignment describe
    // the same numbers: 5 to 20 in steps of 4 has a count of 4 and ends at 17. The swap has to
    // come before, since the offset of the alignment is the smaller end.
    const int64_t count = (last - first) / step + 1;
    last = first + (count - 1) * step;
    Operand* const input = CreateTempOperand();
    program->inferred_values().SetBounds(
        input, {static_cast<double>(first), static_cast<double>(last)});
    program->inferred_values().SetAlignment(input, Alignment(step, first));
    instruction->AddInput(input);
    return {first, last,
            first + static_cast<int64_t>(random_() % count) * step};
  }

  // The fixed seed makes the cases repeat, so that a failure can be run again. gtest makes a new
  // fixture for each test, so each opcode starts from this seed.
  std::mt19937_64 random_{1};
};

TEST_P(InferredResultsTest, HoldWhatProcessorsCompute) {
  const Opcode opcode = GetParam();
  // An opcode that takes other than two inputs has to be named here before it joins the list
  // below.
  const int inputs = opcode == OPCODE_abs                           ? 1
                     : opcode == OPCODE_mad || opcode == OPCODE_sel ? 3
                                                                    : 2;
  for (int i = 0; i < 5000; ++i) {
    Program program("test");
    Instruction* const instruction = CreateInstruction(nullptr, GetParam());
    program.AppendInstruction(instruction);
    instruction->set_modifiers(MakeModifiers());
    std::vector<std::vector<int64_t>> values;
    for (int k = 0; k < inputs; ++k) values.push_back(AddInput(instruction));
    instruction->AddOutput(CreateTempOperand());
    // Keeps the ranges that AddInput has set by hand, where InferBounds would work out every value
    // anew.
    RefineBounds(&program);
    RefineAlignments(&program);
    const Operand* const output = instruction->Output(0);
    const Bounds bounds = program.inferred_values().GetBounds(output);
    // For a step of 12, the expression below leaves 4, the largest power of two in it. An 8-bit
    // result also wraps at 256, so its factor is capped there.
    const Alignment alignment = program.inferred_values().GetAlignment(output);
    // What overflows keeps its remainder for powers of two only.
    const int64_t factor = std::min(alignment.factor & -alignment.factor,
                                    int64_t{1} << instruction->width());

    for (int round = 0; round < 5; ++round) {
      Instruction* const known = CreateInstruction(nullptr, GetParam());
      known->set_modifiers(instruction->modifiers());
      for (const std::vector<int64_t>& some : values) {
        known->AddInput(
            program.GetConstantOperand(some[random_() % some.size()]));
      }
      known->AddOutput(CreateTempOperand());
      program.AppendInstruction(known);
      const auto result = EvaluateConstant(program, *known);
      if (!result) continue;  // Divided by 0.
      ASSERT_TRUE(Bounds(static_cast<double>(*result)).IsWithin(bounds))
          << *known << " is " << *result << ", not in " << bounds;
      // A factor of 0 stands for a single value, which the result must equal. Otherwise the
      // remainder can be negative for results below the offset, which makes no difference when
      // comparing with 0.
      ASSERT_EQ(factor == 0 ? *result - alignment.offset
                            : (*result - alignment.offset) % factor,
                0)
          << *known << " is " << *result << ", not " << alignment;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    Opcodes, InferredResultsTest,
    testing::Values(OPCODE_abs, OPCODE_absd, OPCODE_add, OPCODE_and, OPCODE_avg,
                    OPCODE_div, OPCODE_mad, OPCODE_max, OPCODE_min, OPCODE_mul,
                    OPCODE_or, OPCODE_rem, OPCODE_sel, OPCODE_shl, OPCODE_shr,
                    OPCODE_sub, OPCODE_xor),
    [](const auto& info) { return std::string(OpcodeName(info.param)); });

TEST(InferBoundsTest, NewInstructionsAddToWhatIsKnown) {
  const auto program = ReadCode("mov t0 <- 3; mul t1 <- t0, 5;");
  Instruction* const add =
      CreateInstruction(program->LastInstruction(), OPCODE_add);
  add->AddInput(program->LastInstruction()->Output(0));
  add->AddInput(program->GetConstantOperand(1));
  add->AddOutput(CreateTempOperand());
  // Asked before add is appended and before any inference has run, so the answer has to come from
  // going back over mul and mov: 3 * 5 + 1 = 16.
  EXPECT_EQ(InferBoundsOf(program.get(), add->Output(0)), Bounds(16));
  program->AppendInstruction(add);
  // Deliberately wider than 16, to show that RefineBounds leaves bounds alone that are already
  // there.
  program->inferred_values().SetBounds(add->Output(0), {0, 99});
  RefineBounds(program.get());
  EXPECT_EQ(program->inferred_values().GetBounds(add->Output(0)),
            Bounds(0, 99));
}

}  // namespace
}  // namespace korvane::translation
