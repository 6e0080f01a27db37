#ifndef KORVANE_COMPILER_REPRESENTATION_PROGRAM_EDITING_H_
#define KORVANE_COMPILER_REPRESENTATION_PROGRAM_EDITING_H_

#include <cstdint>

#include "absl/functional/function_ref.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

// How passes rewrite programs. A typical step builds the new instructions,
// links them before the old one, lets readers take the new value, and removes
// the old instruction:
//
//   Instruction* const shl = ...;
//   InsertTree(mul, shl);
//   ReplaceAllUses(mul->Output(0), shl->Output(0));
//   RemoveInstruction(mul);
//
// An operand that these functions leave without users is deleted, unless they
// say otherwise.
namespace korvane {

// --- Inputs and outputs

// The first place of an operand, or -1.
int FindInputIndex(const Instruction* instruction, const Operand* operand);
int FindOutputIndex(const Instruction* instruction, const Operand* operand);

// The ends of a block import each value once. For a value that is there
// already, the input gets a copy if the block has a name of its own for it;
// else it goes.
void SetInput(Instruction* instruction, int index, Operand* operand);
// Whether the instruction read the old operand at all.
bool ReplaceInput(Instruction* instruction, Operand* old_operand,
                  Operand* new_operand);
void RemoveInput(Instruction* instruction, Operand* operand);

void SetOutput(Instruction* instruction, int index, Operand* operand);
bool ReplaceOutput(Instruction* instruction, Operand* old_operand,
                   Operand* new_operand);
void RemoveOutput(Instruction* instruction, Operand* operand);
void SwapOutputs(Instruction* a, int a_index, Instruction* b, int b_index);
// Puts the output behind the others, or in the place of one that nobody reads.
void MoveOutput(Instruction* from, int from_index, Instruction* to,
                int to_index = -1);

// --- Readers of a value

// These two leave the old operand alive.
void ReplaceOperandIf(
    Operand* old_operand, Operand* new_operand,
    absl::FunctionRef<bool(const Instruction* consumer)> predicate);
void ReplaceAllUses(Operand* old_operand, Operand* new_operand);
// For consumers behind or before an instruction, and for those behind the first
// up to the last. The program must be numbered: see
// Program::RenumberInstructions().
void ReplaceOperandAfter(Operand* old_operand, Operand* new_operand,
                         const Instruction* instruction);
void ReplaceOperandBefore(Operand* old_operand, Operand* new_operand,
                          const Instruction* instruction);
void ReplaceOperandBetween(Operand* old_operand, Operand* new_operand,
                           const Instruction* first, const Instruction* last);

// --- Dependencies. They are neither moved nor copied to the ends of blocks,
// but copying to a start imports them into the block.

void MoveDependencyInputs(Instruction* from, Instruction* to);
void MoveDependencyOutputs(Instruction* from, Instruction* to);
// With the filter, only those on memory that the instruction uses.
void CopyDependencyInputs(const Instruction* from, Instruction* to,
                          bool filter);
void RemoveDependencyOutputs(Instruction* instruction);

// --- Values

// Whether both are known to have the same value in this program. A constant of
// one type never equals one of another here.
bool AreOperandsEqual(const Program* program, Operand* a, Operand* b);
bool AreConstantsEqual(const Program* program, const Operand* a,
                       const Operand* b);
// In the program of its first consumer.
int64_t ReadConstantValue(const Operand* constant);

// --- Instructions

// Links a new instruction before the reference, and before it what its inputs
// come from, if that is new, too. What has a program already stays where it is.
// Returns the instruction, which may be null.
Instruction* InsertTree(Instruction* reference, Instruction* instruction);
// Gives the modifiers to a new instruction and what its inputs come from, up to
// those that have some.
void ApplyModifiersToTree(const InstructionModifiers& modifiers,
                          Instruction* instruction);

// Puts the new instruction in the place of the old one, which is deleted, and
// moves its dependencies, and if asked its outputs.
void ReplaceInstruction(Instruction* old_instruction,
                        Instruction* new_instruction, bool move_outputs);

// Whether nobody would miss it. Data only: dependencies on it don't count.
bool IsDead(const Instruction* instruction, bool data_only);
// Deletes an instruction, unless it is pinned, and if asked also those that are
// dead without it. Their operands can be used until the program ends. Returns
// how many it removed.
int RemoveInstruction(Instruction* instruction, bool recursive = false,
                      bool data_only = false);
// The program must end with a terminate.
void RemoveTerminate(Program* program);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROGRAM_EDITING_H_
