/*
 * Adds a slot to each instruction word that loads the broadcast register, and lets the math and
 * memory lanes read that register. The lanes of a word have to agree on one value, because there
 * is one register and one write to it.
 */
#include "korvane/compiler/machine_specific/create_broadcast_lane.h"

#include <list>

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

// Which lanes a memory access is for, for example, is a part of the word.
bool IsInWord(const Operand* input) {
  // Immediates, such as the 5 in "add t0 <- 5, 5", do go through the register.
  return input->IsConstant() && !IsImmediateOperand(input);
}

void ReadBroadcast(const Program* program, Instruction* slot, Operand* source,
                   Operand* broadcast) {
  // A copy, as replacing an input changes the slot's own list.
  const std::vector<Operand*> inputs = slot->Inputs();
  for (Operand* const input : inputs) {
    if (input->IsData() && !IsInWord(input) &&
        AreEqual(program, input, source)) {
      ReplaceInputInParts(slot, input, broadcast);
    }
  }
}

void AddBroadcastSlot(VeryLargeInstructionWord* word) {
  Operand* const broadcast = CreateOperand(OPERAND_REGISTER_Broadcast, 0);
  Instruction* const set = CreateInstruction(word, OPCODE_set);
  set->set_modifiers(InstructionModifiers::Unsigned16());
  set->set_source_line(word->source_line());
  set->AddOutput(broadcast);
  const std::list<Instruction*> slots = word->Slots();
  for (Instruction* const slot : slots) {
    // The scalar lane.
    if (slot == slots.front()) continue;
    Operand* const needed = GetBroadcastOperand(slot);
    if (needed == nullptr) continue;
    // An operand lives as long as somebody reads it.
    if (set->Inputs().empty()) {
      // From here on the new slot reads the value, too, so it outlives the replacements below.
      set->AddInput(needed);
      set->set_source_line(slot->source_line());
    }
    // Two different values can't share the register, so such a word ends the program here.
    CHECK(AreEqual(word->program(), set->Input(0), needed))
        << set->ToString() << " and " << *needed << " in " << *word;
    ReadBroadcast(word->program(), slot, set->Input(0), broadcast);
  }
  // A word that needs no broadcast still gets the slot, so the lanes stay in the same places in
  // all words.
  if (set->Inputs().empty()) {
    set->AddInput(CreateConstantOperand(OPERAND_CONSTANT_Zero));
  }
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
