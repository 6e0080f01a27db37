/*
 * Replaces imports of blocks by two halves each. An import is taken out of the start and the end
 * of its block at the same index, and if it is renamed, CarryHalves appends the halves there, with
 * an unpack before the boundary and a pack behind it. Both boundaries must keep their imports in
 * the same order, since they are matched by index alone.
 */
#include "korvane/compiler/machine_specific/util/carried_halves.h"

#include <algorithm>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// In place of a value and its name behind the boundary.
void CarryHalves(Instruction* boundary, Operand* input, Operand* output) {
  const auto null = [] { return CreateConstantOperand(OPERAND_CONSTANT_Null); };
  Operand* inputs[2];
  // Null, where one side has no value, becomes two nulls, so that inputs and outputs stay in
  // pairs.
  if (input->IsRegister()) {
    Instruction* const unpack =
        Emitter(boundary, InstructionModifiers::Unsigned16())
            .EmitInto(CreateOperandLike(input), OPCODE_unpack, {input});
    unpack->AddOutput(CreateOperandLike(input));
    std::copy_n(unpack->Outputs().begin(), 2, inputs);
  } else {
    for (Operand*& half : inputs) half = null();
  }
  Operand* outputs[2];
  if (!output->IsRegister()) {
    for (Operand*& half : outputs) half = null();
  } else {
    for (Operand*& half : outputs) half = CreateOperandLike(output);
  }
  // Nothing may come behind a value that nobody reads.
  if (output->IsRegister() && !output->consumers().empty()) {
    Instruction* const behind = boundary->program()->NextInstruction(boundary);
    // The pack writes the old operand, so that its readers need no change.
    Emitter(behind, {INSTRUCTION_MODIFIER_b32})
        .EmitInto(output, OPCODE_pack, {outputs[0], outputs[1]});
  }
  for (int i = 0; i < 2; ++i) {
    AddBlockImportExport(boundary, inputs[i], outputs[i]);
  }
}

}  // namespace

void CarryHalvesThroughBlocks(
    Program* program,
    absl::FunctionRef<bool(const Operand* value)> has_halves) {
  for (Instruction* start : program->instructions()) {
    if (!start->IsBlockStart()) continue;
    Instruction* const end = GetBlockHandleTarget(start);
    // The halves follow behind the last of these.
    int remaining = start->GetNumDataInputs() - GetBlockImportIndex(start);
    // Removing an import moves the next one to i, so that i stays then. Of a, b, c with halves for
    // b, c is seen at 1, and remaining is 0 before the halves of b come.
    for (int i = GetBlockImportIndex(start); remaining > 0; --remaining) {
      if (!has_halves(start->Input(i)) && !has_halves(end->Input(i)) &&
          !has_halves(start->Output(i)) && !has_halves(end->Output(i))) {
        ++i;
        continue;
      }
      // To be asked before the removal, after which index i means another import.
      const bool is_renamed = !IsImportUnnamed(start, i);
      for (Instruction* boundary : {start, end}) {
        Operand* const input = boundary->RemoveInputAt(i);
        Operand* const output = boundary->RemoveOutputAt(i);
        if (is_renamed) CarryHalves(boundary, input, output);
        input->DeleteIfUnused();
        output->DeleteIfUnused();
      }
    }
  }
}

}  // namespace korvane::translation
