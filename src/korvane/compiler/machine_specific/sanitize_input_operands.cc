/*
 * Puts an instruction before a sel or output that reads a symbol, and lets it read the result
 * instead; other widths than 32 stay as they are.
 */
#include "korvane/compiler/machine_specific/sanitize_input_operands.h"

#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {

void SanitizeInputOperands::Translate() {
  VisitInstructions([](Instruction* i) {
    if (i->width() != 32) return;
    const Emitter emit(i);
    if (i->Opcode() == OPCODE_sel && i->Input(0)->IsSymbol()) {
      // A condition has to be a predicate: 5 becomes true, 0 false.
      SetInput(i, 0, emit(OPCODE_sne, {i->Input(0), 0}));
    } else if (i->Opcode() == OPCODE_output &&
               i->Input(GRID_INPUT_VALUE)->IsSymbol()) {
      SetInput(i, GRID_INPUT_VALUE,
               emit(OPCODE_mov, {i->Input(GRID_INPUT_VALUE)}));
    }
  });
}

}  // namespace korvane::translation
