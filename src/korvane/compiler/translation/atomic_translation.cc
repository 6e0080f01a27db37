#include "korvane/compiler/translation/atomic_translation.h"

#include <cstdint>

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"

namespace korvane::translation {
namespace {

// Loads, adds and stores for the lanes of the mask.
class Accumulation {
 public:
  Accumulation(Instruction* atomic, Operand* address)
      : atomic_(atomic), address_(address), modifiers_(atomic->modifiers()) {
    if (atomic->IsFloatingPoint() &&
        modifiers_.HasRoomFor(INSTRUCTION_MODIFIER_fp)) {
      modifiers_.Add(INSTRUCTION_MODIFIER_fp);
    }
  }

  void Append(int64_t lane_mask) {
    Instruction* const load = Insert(OPCODE_ldp, modifiers_);
    load->AddInput(address_);
    load->AddOutput(CreateTempOperand());
    Instruction* const add =
        Insert(atomic_->Opcode() == OPCODE_aadd ? OPCODE_add : OPCODE_addfp,
               atomic_->modifiers());
    add->AddInput(load->Output(0));
    add->AddInput(atomic_->Input(GRID_INPUT_VALUE));
    add->AddOutput(CreateTempOperand());
    Instruction* const store = Insert(OPCODE_stpm, modifiers_);
    store->AddInput(CreateConstantOperand(OPERAND_CONSTANT_MemImm, lane_mask));
    store->AddInput(address_);
    store->AddInput(add->Output(0));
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
  Instruction* Insert(Opcode opcode, const InstructionModifiers& modifiers) {
    Instruction* const instruction = CreateInstruction(atomic_, opcode);
    instruction->set_modifiers(modifiers);
    atomic_->program()->InsertInstruction(atomic_, instruction);
    return instruction;
  }

  Instruction* const atomic_;
  Operand* const address_;
  InstructionModifiers modifiers_;
  Instruction* last_store_ = nullptr;
};

void Translate(Instruction* atomic, int32_t lanes) {
  Operand* const component = atomic->Input(GRID_INPUT_Z);
  const Instruction* const address = InsertTree(
      atomic,
      BuildInstructionWithOutput(
          OPERAND_REGISTER_Temp, OPCODE_add,
          {component, CreateNumber(GetIoBufferRecord(atomic).address)}));
  Accumulation accumulation(atomic, address->Output(0));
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
    next = program->NextInstruction(instruction);
    if (instruction->Opcode() == OPCODE_aadd ||
        instruction->Opcode() == OPCODE_aaddfp) {
      Translate(instruction, processor.lane_group_size());
    }
  }
}

}  // namespace korvane::translation
