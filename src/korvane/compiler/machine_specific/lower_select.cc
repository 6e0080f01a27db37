/*
 * Copies the first choice of a sel into a register if it is a constant, or a scalar in a sel for
 * lanes.
 */
#include "korvane/compiler/machine_specific/lower_select.h"

#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {

void LowerSelect::Translate() {
  VisitInstructions([](Instruction* i) {
    if (i->Opcode() == OPCODE_sel &&
        (i->Input(1)->IsConstant() ||
         (!i->IsScalar() && i->Input(1)->IsScalar()))) {
      CopyInputToRegister(i, 1);
    }
  });
}

}  // namespace korvane::translation
