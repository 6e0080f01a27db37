/*
 * Builds an instruction in two steps: first the opcode, the modifiers and the inputs, then the
 * output registers. The register type is either given by the caller or worked out from the inputs
 * already attached, so the two steps can't trade places. The width functions swap the size
 * modifier and leave the other modifiers alone.
 */
#include "korvane/compiler/representation/instruction_builder.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"

namespace korvane {
namespace {

Instruction* CreateWithInputs(Opcode opcode, absl::Span<Operand* const> inputs,
                              const InstructionModifiers& modifiers) {
  Instruction* const instruction =
      CHECK_NOTNULL(CreateInstruction(nullptr, opcode));
  instruction->set_modifiers(modifiers);
  for (Operand* input : inputs) {
    // Skipping null closes the gap: {a, nullptr, b} makes b input 1, not input 2.
    if (input != nullptr) instruction->AddInput(input);
  }
  return instruction;
}

// What all lanes read alike, they compute alike, unless each has a memory of
// its own.
bool HasScalarResult(const Instruction* instruction) {
  // With no inputs, all_of is true, so such an instruction gets a scalar result unless it is a
  // memory access without META_SCALAR.
  return (!instruction->IsMemoryAccess() ||
          (instruction->Meta() & META_SCALAR) != 0) &&
         std::all_of(instruction->Inputs().begin(), instruction->Inputs().end(),
                     [](const Operand* input) { return input->IsScalar(); });
}

RegisterType ResultType(const Instruction* instruction) {
  const bool is_scalar = HasScalarResult(instruction);
  if ((instruction->Meta() & META_PREDICATE) != 0) {
    return is_scalar ? OPERAND_REGISTER_ScalarPredicate
                     : OPERAND_REGISTER_Predicate;
  }
  if (is_scalar) return OPERAND_REGISTER_ScalarTemp;
  return instruction->WantsShiftOutput() ? OPERAND_REGISTER_Shift
                                         : OPERAND_REGISTER_Temp;
}

Instruction* AddOutputs(Instruction* instruction, RegisterType type) {
  instruction->AddOutput(CreateOperand(type));
  // Both halves share one type. A wide comparison still answers with a single predicate, hence the
  // second condition.
  if ((instruction->Meta() & META_WIDE) != 0 &&
      (instruction->Meta() & META_PREDICATE) == 0) {
    instruction->AddOutput(CreateOperand(type));
  }
  return instruction;
}

}  // namespace

Instruction* BuildInstruction(Opcode opcode, absl::Span<Operand* const> inputs,
                              const InstructionModifiers& modifiers) {
  Instruction* const instruction = CreateWithInputs(opcode, inputs, modifiers);
  return AddOutputs(instruction, ResultType(instruction));
}

Instruction* BuildInstructionWithOutput(RegisterType type, Opcode opcode,
                                        absl::Span<Operand* const> inputs,
                                        const InstructionModifiers& modifiers) {
  return AddOutputs(CreateWithInputs(opcode, inputs, modifiers), type);
}

InstructionModifiers WithWidth(InstructionModifiers modifiers, int32_t width) {
  constexpr InstructionModifier kSizes[] = {
      INSTRUCTION_MODIFIER_b8, INSTRUCTION_MODIFIER_b16,
      INSTRUCTION_MODIFIER_b32, INSTRUCTION_MODIFIER_b64};
  // The old size has to go first, or the set would hold two sizes. Modifiers such as f8 aren't in
  // the list and stay.
  for (const InstructionModifier size : kSizes) modifiers.Remove(size);
  for (const InstructionModifier size : kSizes) {
    if (InstructionModifiers({size}).width() == width) modifiers.Add(size);
  }
  // A width that no size matches, such as 12, adds nothing above and is caught here.
  CHECK_EQ(modifiers.width(), width);
  return modifiers;
}

void SetWidth(Instruction* instruction, int32_t width) {
  instruction->set_modifiers(WithWidth(instruction->modifiers(), width));
}

bool IsPlain(const Instruction& instruction) {
  InstructionModifiers modifiers = instruction.modifiers();
  modifiers.Remove(INSTRUCTION_MODIFIER_s);
  modifiers.Remove(INSTRUCTION_MODIFIER_nh);
  // The empty set is tested apart because WithWidth puts in an explicit size. {s, b32} shrinks to
  // {b32} and equals WithWidth({}, 32), while {b32, f8} keeps f8 and differs.
  return modifiers.empty() || modifiers == WithWidth({}, modifiers.width());
}

}  // namespace korvane
