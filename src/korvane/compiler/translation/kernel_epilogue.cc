#include "korvane/compiler/translation/kernel_epilogue.h"

#include <vector>

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"

namespace korvane::translation {
namespace {

void AppendWord(Program* program, int slots, Instruction* first) {
  auto* const word = new VeryLargeInstructionWord;
  word->AddSlot(first);
  for (int i = 1; i < slots; ++i) word->AddSlot(new nopInstruction);
  program->AppendInstruction(word);
}

}  // namespace

void AppendKernelEpilogue(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options) {
  const int slots = options.memory_slot_config != 0 ? 4 : 3;
  if (!options.generate_final_pisa) {
    return AppendWord(program, slots, new terminateInstruction);
  }
  if (options.generate_blocking_kernel) {
    // There is no such interlock: it never opens.
    auto* const stall = new stallInstruction;
    stall->AddInput(CreateConstantOperand(
        OPERAND_CONSTANT_SourceEncoded,
        processor.number_of_register[OPERAND_REGISTER_Interlock]));
    AppendWord(program, slots, stall);
  }
  auto* const branch = new branchInstruction;
  branch->AddInput(
      CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant, -1));
  branch->AddInput(CreateConstantOperand(OPERAND_CONSTANT_Zero));
  branch->AddOutput(CreateNull());
  AppendWord(program, slots, branch);
  // A branch acts one word later.
  AppendWord(program, slots, new nopInstruction);
}

void LowerScalarPseudoOps(Program* program) {
  for (Instruction* word : program->instructions()) {
    if (word->Opcode() != OPCODE_VLIW) continue;
    const std::vector<Instruction*> slots(word->Children().begin(),
                                          word->Children().end());
    for (Instruction* slot : slots) {
      if (slot->Opcode() == OPCODE_snop) {
        word->ReplaceChild(slot, new nopInstruction);
      } else if (slot->Opcode() == OPCODE_srdstat) {
        auto* const read = new rdstatInstruction;
        read->set_modifiers(slot->modifiers());
        read->HandOverLinks();  // The word has them.
        read->AddInput(slot->Input(0));
        read->AddOutput(slot->Output(0));
        word->ReplaceChild(slot, read);
      }
    }
  }
}

}  // namespace korvane::translation
