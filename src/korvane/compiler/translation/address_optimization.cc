/*
 * Shortens the chains of instructions that lead to address operands. Translate() numbers the
 * program and hands the operands its targets name to OptimizeAddressOperand(), which splits each
 * into base, scale and offset, then puts in a constant, an earlier calculation from calculations_
 * or a new one. The numbers tell whether an earlier calculation comes before its new reader, so
 * they must be there first.
 */
#include "korvane/compiler/translation/address_optimization.h"

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

void RemoveIfDead(Instruction* instruction) {
  if (IsDead(instruction, /*data_only=*/false)) RemoveInstruction(instruction);
}

// In the place of the old one, for all who read its result.
Instruction* ReplaceCalculation(Instruction* old_calculation,
                                const ScaledOffsetOperand& form) {
  AddressOptions options;
  options.width = old_calculation->width();
  // Even base * 1 + 0 needs an instruction of its own, since its output takes over the old one's
  // readers: t0 + 2 - 2 becomes mov t4 <- t0.
  options.forces_copy = true;
  Instruction* const calculation =
      CreateAddressCalculation(old_calculation, form.base, form.scale,
                               form.offset, options)
          ->producer();
  // The base may come from further out: with st0 + 1 made before an if and + 8 inside it, st0
  // itself must now get into the block.
  if (old_calculation->program()->has_block_gates()) {
    ImportForConsumer(form.base, calculation);
  }
  // Others may add to it with more bits.
  if (old_calculation->is_signed()) {
    calculation->AddModifier(INSTRUCTION_MODIFIER_s);
  }
  // FindCalculation() compares these numbers, and RenumberInstructions() ran before this
  // instruction existed.
  calculation->set_sequence_number(old_calculation->sequence_number());
  MoveOutput(old_calculation, 0, calculation, 0);
  RemoveIfDead(old_calculation);
  return calculation;
}

}  // namespace

std::vector<AddressOptimization::Target>
AddressOptimization::SelectionAddresses() {
  return {{OPCODE_vldpm, 2, /*is_sum=*/true}};
}

std::vector<AddressOptimization::Target>
AddressOptimization::MemoryAddresses() {
  return {
      {OPCODE_vldpm, 2}, {OPCODE_ldp, 0}, {OPCODE_stpm, 1}, {OPCODE_ldvec, 1}};
}

bool AddressOptimization::KeyOrder::operator()(const Key& a,
                                               const Key& b) const {
  const auto block = [](const Key& key) {
    return key.first == nullptr ? -1 : key.first->id();
  };
  return block(a) != block(b) ? block(a) < block(b) : a.second < b.second;
}

void AddressOptimization::Translate() {
  program_->RenumberInstructions();
  Instruction* next;
  for (Instruction* i = program_->FirstInstruction(); i != nullptr; i = next) {
    next = program_->NextInstruction(i);
    for (const Target& target : targets_) {
      if (target.opcode != i->Opcode()) continue;
      if (!target.is_sum) {
        OptimizeAddressOperand(i, target.input);
        continue;
      }
      // In mad t5 <- t2, 2, t4 the inputs 0 and 2 are addresses; the factor between them stays.
      Instruction* const sum = i->Input(target.input)->producer();
      if (sum != nullptr && sum->Opcode() == OPCODE_mad) {
        OptimizeAddressOperand(sum, 0);
        OptimizeAddressOperand(sum, 2);
      }
    }
  }
}

Instruction* AddressOptimization::FindCalculation(
    const Key& key, const Instruction* user) const {
  const auto found = calculations_.find(key);
  return found != calculations_.end() &&
                 found->second->sequence_number() <= user->sequence_number()
             ? found->second
             : nullptr;
}

void AddressOptimization::OptimizeAddressOperand(Instruction* instruction,
                                                 int input) {
  Operand* const address = instruction->Input(input);
  if (address->IsConstant()) return;
  const ScaledOffsetOperand form = DecomposeScaledOffsetOperand(address);
  Instruction* const producer = address->producer();
  // Nothing to gain: the address is its own base or one step from it, as in add st1 <- st0, 9.
  if (form.base == address ||
      (form.base != nullptr && form.base == producer->Input(0))) {
    return;
  }
  // No base is left where the variable part cancels out: st0 * 4 % 4 + 9 is 9.
  if (form.base == nullptr) {
    SetInput(instruction, input, program_->GetConstantOperand(form.offset));
    return RemoveIfDead(producer);
  }
  const Key key = {instruction->block_head(), form};
  if (Instruction* const calculation = FindCalculation(key, instruction)) {
    SetInput(instruction, input, calculation->Output(0));
    return RemoveIfDead(producer);
  }
  // This also overwrites a calculation that comes too late for this reader; the new one stands
  // earlier and serves more readers.
  calculations_.insert_or_assign(key, ReplaceCalculation(producer, form));
}

}  // namespace korvane::translation
