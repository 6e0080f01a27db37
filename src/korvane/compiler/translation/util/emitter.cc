/*
 * Creates instructions in front of a given one and lets them take over the results of others.
 * Make() builds an instruction that is not linked yet, on which EmitInto() and ReplaceBy() rest,
 * while Emit() leaves the choice of outputs to BuildInstruction(). The functions below the class
 * use an Emitter for the new code and then hand over outputs, inputs or dependencies from the old
 * instruction.
 */
#include "korvane/compiler/translation/util/emitter.h"

#include <algorithm>
#include <vector>

#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {

Emitter::Inputs::Inputs(std::initializer_list<Input> inputs) {
  // Nulls stay in the list. Make() skips them, while Emit() passes the list on as it is.
  for (const Input& input : inputs) operands_.push_back(input.operand());
}

Instruction* Emitter::Emit(Opcode opcode, const Inputs& inputs) const {
  Instruction* const instruction =
      BuildInstruction(opcode, inputs.operands(), modifiers_);
  // Each half of a comparison has a result, but the first one tells all.
  constexpr uint32_t kWideComparison = META_WIDE | META_PREDICATE;
  // Both bits have to be set, so a wide instruction that compares nothing gets no extra output.
  // The real result stays output 0, which operator() returns.
  if ((instruction->Meta() & kWideComparison) == kWideComparison) {
    instruction->AddOutput(
        CreateConstantOperand(OPERAND_CONSTANT_PredicateNull));
  }
  return InsertTree(before_, instruction);
}

Instruction* Emitter::EmitInto(Operand* output, Opcode opcode,
                               const Inputs& inputs) const {
  Instruction* const instruction = Make(opcode, inputs);
  if (output != nullptr) instruction->AddOutput(output);
  before_->program()->InsertInstruction(before_, instruction);
  return instruction;
}

Instruction* Emitter::Make(Opcode opcode, const Inputs& inputs) const {
  Instruction* const instruction = CreateInstruction(before_, opcode);
  instruction->set_modifiers(modifiers_);
  for (Operand* input : inputs.operands()) {
    // Later inputs move up: from {a, null, b}, b becomes input 1.
    if (input != nullptr) instruction->AddInput(input);
  }
  return instruction;
}

Instruction* FirstPlaceToRead(const Operand* value, Instruction* reader) {
  // An Emitter writes in front of its instruction, so to get directly behind the producer it needs
  // the one that follows.
  const Instruction* const producer = value->producer();
  return producer == nullptr ? reader
                             : producer->program()->NextInstruction(producer);
}

Instruction* ReplaceBy(Instruction* old_instruction, Opcode opcode,
                       const Emitter::Inputs& inputs) {
  // Made while the old instruction still stands, so the new one may read the same inputs.
  Instruction* const instruction =
      Emitter(old_instruction).Make(opcode, inputs);
  ReplaceInstruction(old_instruction, instruction, /*move_outputs=*/true);
  return instruction;
}

void CopyInputToRegister(Instruction* instruction, int input) {
  Operand* const value = instruction->Input(input);
  // A negative constant needs a signed copy even if the instruction is unsigned: -5 is copied by
  // mov.s. At a width of 32 bits the copy is signed in any case.
  const bool is_signed =
      instruction->is_signed() ||
      (value->IsConstant() && instruction->ReadConstantInput(input) < 0);
  const Emitter emit(
      instruction, instruction->width() == 32 ? InstructionModifiers::Signed32()
                   : is_signed                ? InstructionModifiers::Signed16()
                               : InstructionModifiers::Unsigned16());
  Operand* const copy = value->IsPredicate()
                            ? CreatePredicate(instruction->IsScalar())
                            : CreateTemp(instruction->IsScalar());
  SetInput(instruction, input,
           emit.EmitInto(copy, OPCODE_mov, {value})->Output(0));
}

// Takes the results in the order of the old outputs, and needs at least one, whose producer gets
// the dependencies.
void ReplaceByResults(Instruction* old_instruction,
                      std::initializer_list<Operand*> results) {
  Instruction* producer = nullptr;
  for (Operand* result : results) {
    producer = result->producer();
    const std::vector<Operand*>& outputs = producer->Outputs();
    // What runs once cannot write for each lane, and something else for all.
    if (result->IsScalar() && !old_instruction->Output(0)->IsScalar() &&
        std::count_if(outputs.begin(), outputs.end(),
                      [](const Operand* o) { return o->IsRegister(); }) > 1) {
      // Directly behind the producer, a mov carries the value over to a register for lanes. With a
      // single register as output there is no need for it, as that output can simply be exchanged.
      const Emitter emit(producer->program()->NextInstruction(producer),
                         producer->modifiers());
      result = emit.Into(OPERAND_REGISTER_Temp, OPCODE_mov, {result});
      producer = result->producer();
    }
    // Index 0 each time: once an output has moved away, the next one takes its place.
    MoveOutput(old_instruction, 0, producer, FindOutputIndex(producer, result));
  }
  // What the old instruction waited for, and what waited for it, goes to the producer of the last
  // result in the list, or to the mov made for it.
  MoveDependencyInputs(old_instruction, producer);
  MoveDependencyOutputs(old_instruction, producer);
  RemoveInstruction(old_instruction, /*recursive=*/true);
}

}  // namespace korvane::translation
