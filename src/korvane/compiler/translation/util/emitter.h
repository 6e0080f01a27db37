#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_EMITTER_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_EMITTER_H_

#include <cstdint>
#include <initializer_list>
#include <type_traits>

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/operand.h"

namespace korvane::translation {

// Puts computations in front of an instruction, one after the other, for passes
// that replace it by several others:
//
//   const Emitter u16(division, InstructionModifiers::Unsigned16());
//   Operand* const half = u16(OPCODE_shr, {value, 1});
//   Operand* const odd = u16(OPCODE_and, {value, 1});
//
// Numbers among the inputs become constants, and nulls are left out.
class Emitter {
 public:
  class Input {
   public:
    Input(Operand* operand) : operand_(operand) {}
    template <typename Number,
              typename = std::enable_if_t<std::is_integral_v<Number>>>
    Input(Number value) : operand_(CreateNumber(static_cast<int64_t>(value))) {}

    Operand* operand() const { return operand_; }

   private:
    Operand* operand_;
  };
  using Inputs = std::initializer_list<Input>;

  Emitter(Instruction* before, const InstructionModifiers& modifiers)
      : before_(before), modifiers_(modifiers) {}

  // Writes new registers that suit the opcode and the inputs, as
  // BuildInstruction() does. Returns the first result.
  Operand* operator()(Opcode opcode, Inputs inputs) const {
    return Emit(opcode, inputs)->Output(0);
  }
  Instruction* Emit(Opcode opcode, Inputs inputs) const;

  // Writes a new register of this type.
  Operand* Into(RegisterType type, Opcode opcode, Inputs inputs) const {
    return EmitInto(CreateOperand(type), opcode, inputs)->Output(0);
  }
  // Without an output, the caller adds them.
  Instruction* EmitInto(Operand* output, Opcode opcode, Inputs inputs) const;

 private:
  Instruction* Link(Instruction* instruction) const;

  Instruction* const before_;
  const InstructionModifiers modifiers_;
};

// Where something can be computed from a value for all who read the value: just
// behind its producer. What has none may change, so there it is the reader.
Instruction* FirstPlaceToRead(const Operand* value, Instruction* reader);

// Lets the instruction read a copy of its input, in a new register that suits
// it.
void CopyInputToRegister(Instruction* instruction, int input);

// Lets new instructions write what the old one did, and removes that and what
// only it has read. Nobody may read the results yet.
void ReplaceByResults(Instruction* old_instruction,
                      std::initializer_list<Operand*> results);
inline void ReplaceByResult(Instruction* old_instruction, Operand* result) {
  ReplaceByResults(old_instruction, {result});
}

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_EMITTER_H_
