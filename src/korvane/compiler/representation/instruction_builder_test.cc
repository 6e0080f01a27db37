/*
 * Checks which output registers the builder picks for given opcodes and input types, that a caller
 * can override the choice, and that changing a width leaves other modifiers alone. The table of
 * cases feeds one parameterized test, which builds a fresh instruction per case and compares the
 * types of its outputs in order.
 */
#include "korvane/compiler/representation/instruction_builder.h"

#include <memory>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"

namespace korvane {
namespace {

struct ResultCase {
  const char* name;
  Opcode opcode;
  std::vector<RegisterType> inputs;
  std::vector<RegisterType> outputs;
};

class ResultTypeTest : public testing::TestWithParam<ResultCase> {};

TEST_P(ResultTypeTest, SuitsInstructionAndInputs) {
  const ResultCase& c = GetParam();
  // The null in the middle checks that missing inputs are skipped. Only the first and the last
  // listed type are used, so a third one in a case would go untested.
  const std::unique_ptr<Instruction> instruction(
      BuildInstruction(c.opcode, {CreateOperand(c.inputs.front()), nullptr,
                                  CreateOperand(c.inputs.back())}));
  std::vector<RegisterType> outputs;
  for (const Operand* output : instruction->Outputs()) {
    outputs.push_back(output->RegisterType());
  }
  EXPECT_EQ(outputs, c.outputs);
}

constexpr RegisterType kTemp = OPERAND_REGISTER_Temp;
constexpr RegisterType kScalar = OPERAND_REGISTER_ScalarTemp;
constexpr RegisterType kShift = OPERAND_REGISTER_Shift;

// The cases differ in one respect at a time. Load reads scalars only and still gives kTemp, as it
// is a memory access; WideComparison gives one predicate where Wide gives two registers; Halo and
// NoHalo differ only in the first input.
INSTANTIATE_TEST_SUITE_P(
    Builder, ResultTypeTest,
    testing::Values(
        ResultCase{"Scalar", OPCODE_add, {kScalar, kScalar}, {kScalar}},
        ResultCase{"Vector", OPCODE_add, {kScalar, kTemp}, {kTemp}},
        ResultCase{"Load", OPCODE_load, {kScalar, kScalar}, {kTemp}},
        ResultCase{"Comparison",
                   OPCODE_slt,
                   {kTemp, kTemp},
                   {OPERAND_REGISTER_Predicate}},
        ResultCase{"WideComparison",
                   OPCODE_sltw,
                   {kScalar, kScalar},
                   {OPERAND_REGISTER_ScalarPredicate}},
        ResultCase{"Wide", OPCODE_addw, {kTemp, kTemp}, {kTemp, kTemp}},
        ResultCase{"Halo", OPCODE_shift, {kShift, kScalar}, {kShift}},
        ResultCase{"NoHalo", OPCODE_shift, {kTemp, kScalar}, {kTemp}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(InstructionBuilderTest, TheCallerMayChooseTheOutput) {
  const std::unique_ptr<Instruction> move(BuildInstructionWithOutput(
      kTemp, OPCODE_mov, {CreateConstantOperand(OPERAND_CONSTANT_Zero)},
      InstructionModifiers::Signed32()));
  // The register number isn't fixed by the test, so the pattern takes any digits.
  EXPECT_THAT(move->ToString(),
              testing::MatchesRegex("mov.s.b32 t[0-9]+ <- zero"));
}

TEST(ModifiersTest, ChangeTheirWidthAlone) {
  const InstructionModifiers modifiers = {INSTRUCTION_MODIFIER_s,
                                          INSTRUCTION_MODIFIER_f8};
  EXPECT_EQ(ModifiersToString(WithWidth(modifiers, 32).mask()), ".s.b32.f8");
  // The second call has to replace b32 by b8 rather than add to it.
  EXPECT_EQ(WithWidth(WithWidth(modifiers, 32), 8).width(), 8);
  EXPECT_DEATH(WithWidth(modifiers, 12), "");
}

}  // namespace
}  // namespace korvane
