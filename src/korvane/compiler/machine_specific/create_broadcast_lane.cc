#include "korvane/compiler/machine_specific/create_broadcast_lane.h"

#include <vector>

#include "base/check.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"

namespace korvane::translation {
namespace {

bool AreEqual(const Program* program, Operand* a, Operand* b) {
  return AreOperandsEqual(program, a, b) || AreConstantsEqual(program, a, b);
}

void ReadBroadcast(const Program* program, Instruction* slot, Operand* source,
                   Operand* broadcast) {
  const std::vector<Operand*> inputs = slot->Inputs();
  for (Operand* const input : inputs) {
    if (input->IsData() && AreEqual(program, input, source)) {
      ReplaceInputInParts(slot, input, broadcast);
    }
  }
}

void AddBroadcastSlot(VeryLargeInstructionWord* word) {
  Operand* const broadcast = CreateOperand(OPERAND_REGISTER_Broadcast, 0);
  Operand* source = nullptr;
  int32_t source_line = word->source_line();
  for (Instruction* const slot : word->Slots()) {
    if (slot == word->Slots().front()) continue;
    Operand* const needed = GetBroadcastOperand(slot);
    if (needed == nullptr) continue;
    if (source == nullptr) {
      source = needed;
      source_line = slot->source_line();
    }
    CHECK(AreEqual(word->program(), source, needed))
        << *source << " and " << *needed << " in " << *word;
    ReadBroadcast(word->program(), slot, needed, broadcast);
  }
  if (source == nullptr) source = CreateConstantOperand(OPERAND_CONSTANT_Zero);

  Instruction* const set = CreateInstruction(word, OPCODE_set);
  set->set_modifiers(InstructionModifiers::Unsigned16());
  set->set_source_line(source_line);
  set->AddInput(source);
  set->AddOutput(broadcast);
  word->AddSlotFront(set);
}

}  // namespace

void CreateBroadcastLane::Translate() {
  CHECK_EQ(program_->Type(), PROGRAM_PISA);
  VisitInstructions([](Instruction* instruction) {
    CHECK_EQ(instruction->Opcode(), OPCODE_VLIW) << *instruction;
    AddBroadcastSlot(static_cast<VeryLargeInstructionWord*>(instruction));
  });
}

}  // namespace korvane::translation
