#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_EMITTER_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_EMITTER_H_

#include <cstdint>
#include <initializer_list>
#include <type_traits>
#include <utility>
#include <vector>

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

  class Inputs {
   public:
    Inputs(std::initializer_list<Input> inputs);
    Inputs(std::vector<Operand*> operands) : operands_(std::move(operands)) {}

    const std::vector<Operand*>& operands() const { return operands_; }

   private:
    std::vector<Operand*> operands_;
  };

  Emitter(Instruction* before, const InstructionModifiers& modifiers)
      : before_(before), modifiers_(modifiers) {}
  // With that instruction's own modifiers.
  explicit Emitter(Instruction* before)
      : Emitter(before, before->modifiers()) {}

  // Writes new registers that suit the opcode and the inputs, as
  // BuildInstruction() does. Returns the first result.
  Operand* operator()(Opcode opcode, const Inputs& inputs) const {
    return Emit(opcode, inputs)->Output(0);
  }
  Instruction* Emit(Opcode opcode, const Inputs& inputs) const;

  // Writes a new register of this type.
  Operand* Into(RegisterType type, Opcode opcode, const Inputs& inputs) const {
    return EmitInto(CreateOperand(type), opcode, inputs)->Output(0);
  }
  // Without an output, the caller adds them.
  Instruction* EmitInto(Operand* output, Opcode opcode,
                        const Inputs& inputs) const;

  // Without outputs, and not linked yet: for ReplaceInstruction(), or another
  // place.
  Instruction* Make(Opcode opcode, const Inputs& inputs) const;

 private:
  Instruction* const before_;
  const InstructionModifiers modifiers_;
};

// Where something can be computed from a value for all who read the value: just
// behind its producer. What has none may change, so there it is the reader.
Instruction* FirstPlaceToRead(const Operand* value, Instruction* reader);

// Another instruction with the same modifiers takes the place of the old one,
// and writes its results. Returns it.
Instruction* ReplaceBy(Instruction* old_instruction, Opcode opcode,
                       const Emitter::Inputs& inputs);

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
