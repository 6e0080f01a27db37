/*
 * Puts patches into the addresses of accesses to vectors, with few new instructions.
 * PrepareAddress tries the cheap ways first: share the address of the load before, turn a constant
 * into a patch, or put the patch into the instruction that computes the address. If none fits,
 * FindReaderOfLanes looks for a place where an add can stand, and SetAddress links it in. A load
 * must be visited after the one it completes, whose entry in old_addresses_ it looks up.
 */
#include "korvane/compiler/machine_specific/make_patchable.h"

#include "base/check.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

bool IsVectorLoad(const Instruction* instruction) {
  return instruction != nullptr && (instruction->Opcode() == OPCODE_vlddm ||
                                    instruction->Opcode() == OPCODE_vldpm);
}

// Whether the first load leaves lanes to the second one, from the same vector.
bool CompleteEachOther(const Instruction* first, const Instruction& second) {
  constexpr int kFirstElement = 4;
  return IsVectorLoad(first) &&
         first->Input(kFirstElement) == second.Input(kFirstElement);
}

Operand* CreatePatch(const Instruction& instruction, int input) {
  return new PatchOperand(instruction.ReadConstantInput(input));
}

// Lanes that read no neighbour take the same address from their own register.
void SetAddress(Instruction* reader, int input, Operand* address) {
  if (!IsNeighbourRead(reader)) return SetInput(reader, input, address);
  constexpr int kFallback = 2;
  Operand* const old_address = reader->Input(input);
  // A neighbour read may have its address twice, as source and as fallback. ReplaceInput changes
  // both, so they must be the same operand.
  CHECK(reader->GetNumDataInputs() <= kFallback ||
        reader->Input(kFallback) == old_address)
      << "Two addresses in " << *reader;
  ReplaceInput(reader, old_address, address);
}

// Only lanes can add; the halo takes its addresses from there. Returns the
// instruction that reads the address before it gets a halo.
Instruction* FindReaderOfLanes(Instruction* reader, int* input) {
  while (reader->Input(*input)->HasHalo()) {
    Operand* const address = reader->Input(*input);
    Instruction* producer = address->producer();
    CHECK(producer != nullptr &&
          (IsNeighbourRead(producer) || IsMove(producer)))
        << "Address operand " << *address << ", producer " << *producer;
    // Others who read this address must not get the patch too, so the reader gets a copy of the
    // producer for itself.
    if (address->consumers().size() > 1) {
      producer = CloneInstruction(producer);
      reader->program()->InsertInstruction(reader, producer);
      SetAddress(reader, *input, producer->Output(0));
    }
    // A neighbour read or move has its source as input 0.
    reader = producer;
    *input = 0;
  }
  return reader;
}

}  // namespace

int GetPatchInput(const Instruction& computation) {
  switch (computation.Opcode()) {
    case OPCODE_add:
    case OPCODE_quadrant:
      return 1;
    // The summand is the third input, behind the two factors.
    case OPCODE_mad:
    case OPCODE_madnn:
      return 2;
    default:
      return IsMove(&computation) ? 0 : -1;
  }
}

int GetAddressInput(Opcode opcode) {
  switch (opcode) {
    case OPCODE_vldu:
      return 0;
    case OPCODE_vstpm:
      return 1;
    case OPCODE_vlddm:
    case OPCODE_vldpm:
      return 2;
    default:
      return -1;
  }
}

void MakePatchable::Translate() {
  VisitInstructions([this](Instruction* instruction) {
    const int input = GetAddressInput(instruction->Opcode());
    if (input >= 0) PrepareAddress(instruction, input);
  });
}

void MakePatchable::PrepareAddress(Instruction* access, int input) {
  Operand* const address = access->Input(input);
  if (IsVectorLoad(access)) {
    // Kept from before the change: once the first load reads t2, computed from t0, this entry
    // still tells that it began with t0, as the second one does.
    old_addresses_[access->id()] = address;
    // They share one computation then.
    const Instruction* const previous = access->Input(0)->producer();
    if (CompleteEachOther(previous, *access) &&
        old_addresses_.at(previous->id()) == address) {
      SetInput(access, input, previous->Input(input));
      return;
    }
  }
  if (IsPatch(address)) return;
  if (address->IsConstant()) {
    // The constant stays in the patch: place 5 becomes a patch with 5.
    SetInput(access, input, CreatePatch(*access, input));
    return;
  }
  Instruction* const producer = CHECK_NOTNULL(address->producer());
  const int patch_input = GetPatchInput(*producer);
  if (patch_input >= 0) {
    if (IsPatch(producer->Input(patch_input))) return;
    // With a second consumer the patch would change what that one reads, too. Then the address
    // gets an add of its own below.
    if (producer->HasConstantInput(patch_input) &&
        address->consumers().size() == 1) {
      SetInput(producer, patch_input, CreatePatch(*producer, patch_input));
      return;
    }
  }
  Instruction* const reader = FindReaderOfLanes(access, &input);
  Operand* const place = reader->Input(input);
  // Behind the moves there may be a constant, which needs no add.
  if (place->IsConstant()) {
    SetInput(reader, input, CreatePatch(*reader, input));
    return;
  }
  const Emitter emit(reader, InstructionModifiers::Unsigned16());
  SetAddress(reader, input,
             emit.Into(place->RegisterType(), OPCODE_add,
                       {place, new PatchOperand(0)}));
}

}  // namespace korvane::translation
