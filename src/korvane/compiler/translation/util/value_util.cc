#include "korvane/compiler/translation/util/value_util.h"

#include <algorithm>
#include <cstdint>
#include <unordered_set>
#include <vector>

#include "base/check.h"
#include "korvane/base/wrapping_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// How the producer's value looks, without what the producer did to get it.
InstructionModifiers ModifiersOfValue(const Instruction& producer) {
  InstructionModifiers modifiers;
  for (const InstructionModifier modifier :
       {INSTRUCTION_MODIFIER_s, INSTRUCTION_MODIFIER_b8,
        INSTRUCTION_MODIFIER_b16, INSTRUCTION_MODIFIER_b32,
        INSTRUCTION_MODIFIER_b64, INSTRUCTION_MODIFIER_nh}) {
    if (producer.HasModifier(modifier)) modifiers.Add(modifier);
  }
  return modifiers;
}

// How a move has to look that must not cut the value off.
InstructionModifiers ModifiersOfValue(const Operand& value) {
  const auto width_of = [](const Instruction* definition) {
    return definition == nullptr ? 16 : definition->width();
  };
  const Instruction* widest = GetDefiningInstruction(&value);
  bool has_other_sign = false;
  for (const Operand* origin : GetOrigins(&value)) {
    const Instruction* const definition = origin->producer();
    if (width_of(definition) > width_of(widest)) widest = definition;
    has_other_sign |= definition != nullptr && widest != nullptr &&
                      definition->is_signed() != widest->is_signed();
  }
  // Bytes with and without a sign have 9 bits together.
  if (has_other_sign && width_of(widest) == 8) {
    return InstructionModifiers::Signed16();
  }
  return widest == nullptr ? InstructionModifiers() : ModifiersOfValue(*widest);
}

Opcode AddressOpcode(int64_t scale, int64_t offset) {
  if (scale != 1) return offset != 0 ? OPCODE_mad : OPCODE_mul;
  return offset != 0 ? OPCODE_add : OPCODE_mov;
}

// Doubles the width until all addresses fit.
void Widen(Program* program, Instruction* address, const Operand* base,
           int64_t scale, int64_t offset) {
  CHECK_GT(address->width(), 0)
      << *address << "\naddress calculate instruction has invalid width";
  const auto limit = [address] {
    return Bounds::ForBitWidth(address->width(), address->is_signed());
  };
  // Nothing is known of a value that a loop carries, but it fits its register.
  const Bounds known = InferBoundsOf(program, base);
  const Bounds bounds = known == Bounds() ? limit() : known;
  const Bounds result = bounds * Bounds(static_cast<double>(scale)) +
                        Bounds(static_cast<double>(offset));
  // Without a sign, what is below 0 would be a large number. If the value can
  // be any, its large numbers may already stand for some below 0.
  const bool needs_sign = known == bounds && result.min < 0 &&
                          (result.max <= INT16_MAX || !(known == limit()));
  if (needs_sign) address->AddModifier(INSTRUCTION_MODIFIER_s);
  // Addresses of 32 bits only seem to be larger: such sums begin anew.
  while (address->width() < 32 && (result.max > limit().max ||
                                   (needs_sign && result.min < limit().min))) {
    SetWidth(address, 2 * address->width());
  }
}

bool IsLoopCounter(const Instruction& boundary, const Operand* output) {
  return (boundary.Opcode() == OPCODE_loop ||
          boundary.Opcode() == OPCODE_endloop) &&
         boundary.Outputs().size() > kLoopCounter &&
         boundary.Output(kLoopCounter) == output;
}

}  // namespace

Operand* CreateAddressCalculation(Instruction* before, Operand* base,
                                  int64_t scale, int64_t offset,
                                  const AddressOptions& options) {
  Program* const program = before->program();
  const auto constant = [program](int64_t value) {
    return program->GetConstantOperand(value);
  };
  if (base == nullptr) return constant(offset);
  if (!base->IsSymbol() && base->IsConstant()) {
    const int64_t value = base->Read(program->ConstantContext());
    return constant(
        base::WrappingAdd(base::WrappingMultiply(value, scale), offset));
  }
  if (scale == 1 && offset == 0 && !options.forces_copy) return base;

  Instruction* const address =
      CreateInstruction(before, AddressOpcode(scale, offset));
  address->AddOutput(CreateTemp(base->IsScalar()));
  address->AddInput(base);
  if (base->producer() != nullptr) {
    address->set_modifiers(ModifiersOfValue(*base->producer()));
    CHECK(!base->IsPosition() || address->is_signed()) << *address;
  } else if (base->IsPosition() || base->IsSymbol()) {
    address->AddModifier(INSTRUCTION_MODIFIER_s);
  }
  if (options.width.has_value()) {
    SetWidth(address, *options.width);
  } else if (base->IsRegister()) {
    Widen(program, address, base, scale, offset);
  }
  if (scale != 1) address->AddInput(constant(scale));
  if (offset != 0) address->AddInput(constant(offset));

  CHECK(!program->is_cloned());
  InferBoundsOf(program, address->Output(0));
  program->InsertInstruction(before, address);
  return address->Output(0);
}

Operand* EmitMove(Instruction* before, Operand* source, Operand* destination,
                  Opcode opcode) {
  if (((source->Meta() | destination->Meta()) & OPERAND_SRAM) != 0) {
    opcode = OPCODE_mmov;
  } else if (destination->HasHalo()) {
    opcode = OPCODE_copy;
  }
  Instruction* const move = Emitter(before, ModifiersOfValue(*source))
                                .EmitInto(destination, opcode, {source});
  // Named numbers have a sign, too.
  if (move->HasConstantInput(0) && move->ReadConstantInput(0) < 0) {
    move->set_modifiers(InstructionModifiers::Signed16());
  }
  return destination;
}

Operand* CopyToRegister(Instruction* before, Operand* operand) {
  if (operand->ConstantType() == OPERAND_CONSTANT_Null) return operand;
  Operand* const copy = operand->IsRegister()
                            ? CreateOperand(operand->RegisterType())
                            : CreateScalarTempOperand();
  return EmitMove(before, operand, copy, OPCODE_set);
}

bool HasSignOfReader(const Operand* value) {
  return value->IsSymbol() && !value->IsConstant();
}

Operand* BroadcastScalarPredicate(Instruction* before,
                                  Operand* scalar_predicate) {
  CHECK(scalar_predicate->IsPredicate()) << *scalar_predicate;
  CHECK(scalar_predicate->IsScalar()) << *scalar_predicate;
  if (scalar_predicate->IsConstant()) {
    return CreateConstantOperand(
        OPERAND_CONSTANT_PredicateConstant,
        scalar_predicate->Read(before->program()->ConstantContext()));
  }
  const Emitter emit(before, {});
  Operand* const number = emit.Into(OPERAND_REGISTER_ScalarTemp, OPCODE_sel,
                                    {scalar_predicate, 1, 0});
  return emit.Into(OPERAND_REGISTER_Predicate, OPCODE_sne, {number, 0});
}

void UsePredicateAsNumber(Instruction* instruction, int input) {
  // Only numbers with a sign become floats.
  const Emitter emit(instruction, instruction->Opcode() == OPCODE_i2f
                                      ? InstructionModifiers::Signed16()
                                      : InstructionModifiers::Unsigned16());
  Operand* const predicate = instruction->Input(input);
  SetInput(instruction, input,
           predicate->IsConstant()
               ? CreateNumber(instruction->ReadConstantInput(input) != 0)
               : emit(OPCODE_sel, {predicate, 1, 0}));
}

int CountConditions(const Instruction& instruction) {
  switch (instruction.Opcode()) {
    case OPCODE_sel:
    case OPCODE_satu:
    case OPCODE_pnot:
      return 1;
    case OPCODE_dsel:
    case OPCODE_pand:
    case OPCODE_por:
      return 2;
    case OPCODE_and:
    case OPCODE_or:
    case OPCODE_xor:
      return instruction.Output(0)->IsPredicate() ? 2 : 0;
    case OPCODE_not:
      return instruction.Output(0)->IsPredicate() ? 1 : 0;
    default:
      return IsMove(&instruction) && instruction.Output(0)->IsPredicate() ? 1
                                                                          : 0;
  }
}

void ComputeWithPredicates(Instruction* instruction) {
  const int end = instruction->GetNumDataInputs() -
                  (instruction->HasModifier(INSTRUCTION_MODIFIER_ci) ? 1 : 0);
  for (int i = CountConditions(*instruction); i < end; ++i) {
    if (instruction->Input(i)->IsPredicate()) {
      UsePredicateAsNumber(instruction, i);
    }
  }
}

Instruction* GetDefiningInstruction(const Operand* operand) {
  Instruction* producer = operand->producer();
  while (producer != nullptr && IsBlockBoundary(producer) &&
         !IsLoopCounter(*producer, operand)) {
    operand = GetInputForOutput(producer, operand);
    producer = operand->producer();
  }
  return producer;
}

std::vector<const Operand*> GetOrigins(const Operand* value) {
  std::vector<const Operand*> origins;
  std::vector<const Operand*> to_visit = {value};
  std::unordered_set<const Operand*> known = {value};
  while (!to_visit.empty()) {
    const Operand* const next = to_visit.back();
    to_visit.pop_back();
    Instruction* const producer = next->producer();
    if (producer == nullptr || !IsBlockBoundary(producer) ||
        IsLoopCounter(*producer, next)) {
      origins.push_back(next);
      continue;
    }
    // From the last one on: while a block is lowered, its start has one place
    // more than its end.
    const size_t place =
        producer->Outputs().size() - FindOutputIndex(producer, next);
    Instruction* const start =
        producer->IsBlockStart() ? producer : GetBlockHandleSource(producer);
    for (const Instruction* boundary : {start, GetBlockHandleTarget(start)}) {
      const Operand* const input =
          boundary->Inputs()[boundary->Inputs().size() - place];
      if (known.insert(input).second) to_visit.push_back(input);
    }
  }
  return origins;
}

bool IsSignedValue(const Operand* operand) {
  if (const Instruction* const definition = GetDefiningInstruction(operand)) {
    return definition->is_signed();
  }
  CHECK(!operand->consumers().empty()) << *operand;
  return operand->consumers().front()->is_signed();
}

Instruction* FindVliwSlotInstruction(const Operand* operand) {
  const Instruction* const word = operand->producer();
  CHECK(word != nullptr && word->Opcode() == OPCODE_VLIW) << *operand;
  for (Instruction* slot : word->Children()) {
    if (FindOutputIndex(slot, operand) >= 0) return slot;
  }
  return nullptr;
}

Instruction* FindBundleSlotInstruction(const Instruction* bundle,
                                       const Operand* operand) {
  CHECK_EQ(bundle->Opcode(), OPCODE_BUNDLED) << *bundle;
  int index = 0;
  for (Instruction* part : bundle->Children()) {
    if (bundle->Output(index++) == operand) return part;
  }
  return nullptr;
}

bool HasConsumerWithOpcode(const Operand* operand, Opcode opcode, int depth) {
  if (depth == 0) return false;
  const auto& consumers = operand->consumers();
  if (std::any_of(consumers.begin(), consumers.end(),
                  [opcode](const Instruction* consumer) {
                    return consumer->Opcode() == opcode;
                  })) {
    return true;
  }
  for (const Instruction* consumer : consumers) {
    for (const Operand* output : consumer->Outputs()) {
      if (output->IsData() && HasConsumerWithOpcode(output, opcode, depth - 1))
        return true;
    }
  }
  return false;
}

bool HasDataMovementConsumer(const Operand* operand) {
  return std::any_of(operand->consumers().begin(), operand->consumers().end(),
                     [](const Instruction* consumer) {
                       return (consumer->Meta() & META_SHIFT_NETWORK) != 0;
                     });
}

Instruction* SkipMovesForward(Instruction* instruction) {
  while (IsMove(instruction) &&
         instruction->Output(0)->consumers().size() == 1) {
    instruction = instruction->Output(0)->consumers().front();
  }
  return instruction;
}

}  // namespace korvane::translation
