/*
 * Prepares predicates for instructions that find them by the number of a data register. Translate
 * first turns stored predicates into numbers and then gives named predicates a copy of their own
 * where it is needed. The order matters: the sel that the first walk emits names a predicate
 * itself, and the second walk has to prepare it. FollowMovedValues is a separate step for later,
 * when it can compare the registers of a flag's writer and reader.
 */
#include "korvane/compiler/machine_specific/lower_predicates.h"

#include "base/check.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// The place of what is stored, or -1.
int StoredInput(Opcode opcode) {
  switch (opcode) {
    case OPCODE_mmov:
      return 0;
    case OPCODE_stp:
    case OPCODE_stia:
      return 1;
    case OPCODE_stpm:
    case OPCODE_stdm:
      return 2;
    default:
      return -1;
  }
}

void StoreAsNumber(Instruction* store) {
  const int place = StoredInput(store->Opcode());
  if (place < 0) return;
  Operand* const value = store->Input(place);
  CHECK(value->IsData()) << *store;
  if (!value->IsPredicate()) return;
  const Emitter emit(store, InstructionModifiers::Unsigned16());
  SetInput(store, place,
           emit.Into(OPERAND_REGISTER_Temp, OPCODE_sel, {value, 1, 0}));
}

// Others may need the predicate under another number, also those in the rest
// of a block that has handed it on.
void KeepForItself(Instruction* instruction, int predicate) {
  Operand* const value = instruction->Input(predicate);
  const Instruction* const producer = value->producer();
  // With two sels on p0, both get a copy: the copy for the first one takes its place among the
  // readers of p0, so the second still finds two.
  if (value->consumers().size() < 2 &&
      (producer == nullptr || !IsBlockBoundary(producer))) {
    return;
  }
  const Emitter emit(instruction, InstructionModifiers::Unsigned16());
  SetInput(instruction, predicate,
           emit.Into(value->RegisterType(), OPCODE_copy, {value}));
}

void PrepareSharedNumber(Instruction* instruction, int predicate, int data) {
  // A predicate that is not in a register has no number to share.
  if (!instruction->Input(predicate)->IsRegister()) return;
  KeepForItself(instruction, predicate);
  // A constant has no register number by which the predicate could be found.
  if (!instruction->Input(data)->IsRegister()) {
    CopyInputToRegister(instruction, data);
  }
}

bool HasNamedPredicate(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_FUSED
             ? FusedHasNamedPredicateInput(instruction)
             : HasNamedPredicateInput(instruction);
}

void PrepareNames(Instruction* instruction) {
  if (instruction->Opcode() != OPCODE_startio) {
    if (HasNamedPredicate(instruction)) PrepareSharedNumber(instruction, 0, 1);
    return;
  }
  // The first input has no data register as its partner, so it is enough that nobody else reads
  // it.
  if (instruction->Input(0)->IsRegister()) KeepForItself(instruction, 0);
  for (int data = 1; data <= 3; ++data) {
    // Inputs 4 to 6 are the predicates of inputs 1 to 3, in the same order.
    PrepareSharedNumber(instruction, data + 3, data);
  }
}

bool AreInOneRegister(const Operand& a, const Operand& b) {
  return a.RegisterType() == b.RegisterType() && a.Index() == b.Index();
}

}  // namespace

void LowerPredicates::Translate() {
  VisitInstructions(StoreAsNumber);
  VisitInstructions(PrepareNames);
}

void FollowMovedValues(Program* program) {
  for (Instruction* reader : program->instructions()) {
    if (!HasNamedPredicate(reader)) continue;
    Operand* const predicate = reader->Input(0);
    const Instruction* const writer = predicate->producer();
    // Output 0 of the writer and input 1 of the reader are the data registers that name the flag.
    // If they are the same, the flag can stay where it is.
    if (writer == nullptr || writer->Opcode() == OPCODE_FUSED ||
        !HasNamedPredicateOutput(writer) ||
        AreInOneRegister(*writer->Output(0), *reader->Input(1))) {
      continue;
    }
    const Emitter emit(reader, InstructionModifiers::Unsigned16());
    SetInput(reader, 0,
             emit.Into(predicate->RegisterType(), OPCODE_copy, {predicate}));
  }
}

}  // namespace korvane::translation
