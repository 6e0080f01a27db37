#ifndef KORVANE_COMPILER_REPRESENTATION_INSTRUCTION_BUILDER_H_
#define KORVANE_COMPILER_REPRESENTATION_INSTRUCTION_BUILDER_H_

#include <cstdint>

#include "absl/types/span.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"

// New instructions with their results, for passes that build expressions:
//
//   Instruction* sum = BuildInstruction(OPCODE_add, {a, b});
//   Instruction* half = BuildInstruction(OPCODE_shr, {sum->Output(0), one});
//   InsertTree(reference, half);
//
// They belong to no program yet. Null among the inputs stands for none.
namespace korvane {

// Writes new registers that suit the opcode and the inputs: a predicate or a
// number, for all lanes or only one, with halo or without. A wide instruction
// has two, the low and the high half.
Instruction* BuildInstruction(Opcode opcode, absl::Span<Operand* const> inputs,
                              const InstructionModifiers& modifiers = {});

// Writes registers of this type, whatever the inputs are.
Instruction* BuildInstructionWithOutput(
    RegisterType type, Opcode opcode, absl::Span<Operand* const> inputs,
    const InstructionModifiers& modifiers = {});

// The same with another size, in bits.
InstructionModifiers WithWidth(InstructionModifiers modifiers, int32_t width);
void SetWidth(Instruction* instruction, int32_t width);

// Whether it has no modifiers besides its size, its sign and where it runs.
bool IsPlain(const Instruction& instruction);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_INSTRUCTION_BUILDER_H_
