#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_VALUE_UTIL_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_VALUE_UTIL_H_

#include <cstdint>
#include <optional>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"

// Where values come from, where they go, and the small computations that passes
// put in front of an instruction.
namespace korvane::translation {

// --- Computations. They are linked just before the instruction `before`.

// A value for base * scale + offset: a constant, the base itself, or the result
// of one new instruction. It is as wide and signed as the base's own, or wider
// if the bounds of the base ask for it. A null base stands for 0.
struct AddressOptions {
  std::optional<int32_t> width;  // In bits, if the caller knows it.
  bool forces_copy = false;      // Never answer with the base itself.
};
Operand* CreateAddressCalculation(Instruction* before, Operand* base,
                                  int64_t scale, int64_t offset,
                                  const AddressOptions& options = {});

// Copies a value and returns the destination. The opcode is a wish: memory and
// shift registers have moves of their own.
Operand* EmitMove(Instruction* before, Operand* source, Operand* destination,
                  Opcode opcode = OPCODE_mov);
// Into a new register: of the same type, or a scalar one for what is no
// register.
Operand* CopyToRegister(Instruction* before, Operand* operand);

// Whether instructions of 32 bits make another number of it if they have
// another sign: parameters of a job have 16 bits, and the sign of whoever reads
// them.
bool HasSignOfReader(const Operand* value);

// The same predicate in all lanes.
Operand* BroadcastScalarPredicate(Instruction* before,
                                  Operand* scalar_predicate);
// Gives the instruction 1 or 0 for one that it reads.
void UsePredicateAsNumber(Instruction* instruction, int input);
// How many of an arithmetic instruction's first inputs are conditions. Others
// are numbers, but for a carry at the end.
int CountConditions(const Instruction& instruction);
// Gives it 1 or 0 for all predicates that it reads as numbers.
void ComputeWithPredicates(Instruction* instruction);

// --- Origins

// The instruction that really computes a value: blocks only let it through.
// Null if there is none.
Instruction* GetDefiningInstruction(const Operand* operand);
// All values that this one can be: blocks let one through that was there
// before, or that they have computed.
std::vector<const Operand*> GetOrigins(const Operand* value);
// Whether the defining instruction is signed. Without one, its first consumer
// decides.
bool IsSignedValue(const Operand* operand);

// The part of an instruction word that writes the operand, and the part of a
// bundle. Null if none does.
Instruction* FindVliwSlotInstruction(const Operand* operand);
Instruction* FindBundleSlotInstruction(const Instruction* bundle,
                                       const Operand* operand);

// --- Uses

// Whether such an instruction reads the value, or what was computed from it in
// fewer steps than `depth`.
bool HasConsumerWithOpcode(const Operand* operand, Opcode opcode, int depth);
// Whether an instruction of the shift network reads it.
bool HasDataMovementConsumer(const Operand* operand);
// The instruction behind moves whose results have one reader each.
Instruction* SkipMovesForward(Instruction* instruction);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_VALUE_UTIL_H_
