/*
 * Replaces each atomic addition by a load, an addition and a masked store, or by a chain of such
 * triples. TranslateAtomics() finds the atomics, Translate() computes the address once and picks
 * the lane masks, and Accumulation emits a triple per mask. Finish() must come last and after at
 * least one Append(), as it hands the atomic's outgoing dependencies to the last store.
 */
#include "korvane/compiler/translation/atomic_translation.h"

#include <cstdint>

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// Loads, adds and stores for the lanes of the mask.
class Accumulation {
 public:
  Accumulation(Instruction* atomic, Operand* address)
      : atomic_(atomic), address_(address), modifiers_(atomic->modifiers()) {
    // Goes to the loads and stores only; the addition is emitted without this set of modifiers.
    if (atomic->IsFloatingPoint() &&
        modifiers_.HasRoomFor(INSTRUCTION_MODIFIER_fp)) {
      modifiers_.Add(INSTRUCTION_MODIFIER_fp);
    }
  }

  void Append(int64_t lane_mask) {
    const Emitter memory(atomic_, modifiers_);
    Instruction* const load =
        memory.EmitInto(CreateTempOperand(), OPCODE_ldp, {address_});
    Operand* const sum = Emitter(atomic_).Into(
        OPERAND_REGISTER_Temp, NonAccumulatingOpcode(atomic_->Opcode()),
        {load->Output(0), atomic_->Input(GRID_INPUT_VALUE)});
    Instruction* const store = memory.EmitInto(
        nullptr, OPCODE_stpm,
        {CreateConstantOperand(OPERAND_CONSTANT_MemImm, lane_mask), address_,
         sum});
    // The first load waits for whatever the atomic waited for. Each later one waits for the store
    // before it, since both may touch the same element and the load must see the sum so far.
    if (last_store_ == nullptr) {
      MoveDependencyInputs(atomic_, load);
    } else {
      AddGenericDependency(last_store_, load);
    }
    last_store_ = store;
  }

  void Finish() {
    MoveDependencyOutputs(atomic_, last_store_);
    RemoveInstruction(atomic_);
  }

 private:
  Instruction* const atomic_;
  Operand* const address_;
  InstructionModifiers modifiers_;
  Instruction* last_store_ = nullptr;
};

void Translate(Instruction* atomic, int32_t lanes) {
  Operand* const component = atomic->Input(GRID_INPUT_Z);
  Accumulation accumulation(
      atomic, Emitter(atomic, {})
                  .Into(OPERAND_REGISTER_Temp, OPCODE_add,
                        {component, GetIoBufferRecord(atomic).address}));
  // A scalar component means one address for all lanes, so one store with a full mask does: with 4
  // lanes, 15. Otherwise the masks are 1, 2, 4 and 8 in turn. The shift needs fewer than 63 lanes.
  if (component->IsScalar()) {
    accumulation.Append((int64_t{1} << lanes) - 1);
  } else {
    for (int32_t lane = 0; lane < lanes; ++lane) {
      accumulation.Append(int64_t{1} << lane);
    }
  }
  accumulation.Finish();
}

}  // namespace

void TranslateAtomics(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor) {
  Instruction* next;
  for (Instruction* instruction = program->FirstInstruction();
       instruction != nullptr; instruction = next) {
    // Taken first, because Translate() removes the atomic.
    next = program->NextInstruction(instruction);
    if (instruction->Opcode() == OPCODE_aadd ||
        instruction->Opcode() == OPCODE_aaddfp) {
      Translate(instruction, processor.lane_group_size());
    }
  }
}

}  // namespace korvane::translation
