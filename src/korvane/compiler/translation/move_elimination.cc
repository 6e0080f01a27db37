/*
 * Removes moves whose readers can use the source instead. Translate goes through the program once
 * and asks IsCandidate, CanRemove and CanHandOver in this order; CanRemove combines the checks of
 * types and modifiers with those for values at block boundaries. A move that passes hands its
 * dependencies to its neighbours, its result is replaced by its source, and then it goes. Later
 * moves then read the source directly, so chains of copies can shrink in the same walk.
 */
#include "korvane/compiler/translation/move_elimination.h"

#include <algorithm>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

bool IsCandidate(const Instruction& instruction) {
  switch (instruction.Opcode()) {
    case OPCODE_mov:
    case OPCODE_copy:
      return true;
    // With an operand in memory, this is a load or a store and not a mere copy.
    case OPCODE_mmov:
      return !IsInMemory(instruction.Input(0)) &&
             !IsInMemory(instruction.Output(0));
    default:
      return false;
  }
}

bool IsVector(const Operand& operand) {
  return operand.RegisterType() == OPERAND_REGISTER_Temp ||
         operand.RegisterType() == OPERAND_REGISTER_Shift;
}

// Whether the block boundaries among its readers only pass it on.
bool HasNoNameInBlocks(const Operand& operand) {
  return !HasLiveStartImport(&operand) && !HasLiveEndImport(&operand);
}

// Whether its neighbours can take over what a move waits for, and who waits for
// it. The ends of blocks cannot.
bool CanHandOver(const Instruction& move, const Instruction* producer,
                 const Instruction& reader) {
  // Outputs and inputs beyond the data ones are dependencies. Those who wait for the move need a
  // producer to wait for instead, so a source without one rules the removal out.
  const bool has_followers =
      static_cast<size_t>(move.GetNumDataOutputs()) < move.Outputs().size();
  const bool waits =
      static_cast<size_t>(move.GetNumDataInputs()) < move.Inputs().size();
  return !(has_followers &&
           (producer == nullptr || IsBlockBoundary(producer))) &&
         !(waits && IsBlockBoundary(&reader));
}

// Whether all that a block may hand on has the move's width and sign. The
// block's own say nothing about that.
bool HasFormOf(const Operand& source, const Instruction& move) {
  // Needs a source with a producer, which AreModifiersCompatible checks before it calls this.
  // Outputs before the export index are the block's own; for the others, the writers of all
  // origins are compared.
  const Instruction& producer = *source.producer();
  if (!IsBlockBoundary(&producer) ||
      FindOutputIndex(&producer, &source) < GetBlockExportIndex(&producer)) {
    return true;
  }
  const std::vector<const Operand*> origins = GetOrigins(&source);
  return std::all_of(origins.begin(), origins.end(),
                     [&move](const Operand* origin) {
                       const Instruction* const writer = origin->producer();
                       return writer == nullptr || origin->IsPredicate() ||
                              (writer->width() == move.width() &&
                               writer->is_signed() == move.is_signed());
                     });
}

}  // namespace

bool MoveElimination::AreTypesCompatible(const Operand& result,
                                         const Operand& source) const {
  if (result.RegisterType() == source.RegisterType()) return true;
  if (settings_.keeps_type) return false;
  if (!IsVector(result) || source.IsScalar()) {
    return true;
  }
  // Instructions that move data between lanes need the halo.
  return IsVector(source) &&
         std::none_of(result.consumers().begin(), result.consumers().end(),
                      [](const Instruction* consumer) {
                        return (consumer->Meta() & META_SHIFT_NETWORK) != 0;
                      });
}

bool MoveElimination::AreModifiersCompatible(const Instruction& move) const {
  const Operand& result = *move.Output(0);
  const Operand& source = *move.Input(0);
  const Instruction* const producer = source.producer();
  if (producer != nullptr && producer->modifiers() == move.modifiers()) {
    // Later on, all values have 16 bits.
    return settings_.keeps_register || !settings_.keeps_modifiers ||
           HasFormOf(source, move);
  }
  if (source.IsPredicate() && result.IsPredicate()) return true;
  if (settings_.keeps_modifiers) return false;
  if (source.IsConstant()) return true;
  if (producer == nullptr) return false;
  // With another width, only an unsigned move can go. With the same width but another sign, a
  // wider reader could extend the value differently: the 16 bits of 65535 are -1 if taken as
  // signed. So all readers must be as wide as the move.
  if (move.width() != producer->width()) return !move.is_signed();
  return std::all_of(result.consumers().begin(), result.consumers().end(),
                     [&move](const Instruction* consumer) {
                       return consumer->width() == move.width();
                     });
}

bool MoveElimination::CanRemove(const Instruction& move) const {
  const Operand& result = *move.Output(0);
  const Operand& source = *move.Input(0);
  const bool has_same_type = result.RegisterType() == source.RegisterType();
  // Translate takes the first reader, so there has to be one.
  if (result.consumers().empty()) return false;
  // Who reads a number as a condition may see fewer bits of it, or combine them
  // with others.
  if (result.IsPredicate() && !source.IsPredicate() && !source.IsConstant()) {
    return false;
  }
  if (settings_.keeps_register &&
      !(has_same_type && result.Index() == source.Index())) {
    return false;
  }
  if (!AreTypesCompatible(result, source) || !AreModifiersCompatible(move)) {
    return false;
  }
  if (!has_same_type && !HasNoNameInBlocks(result)) return false;
  // A block that takes in both may change one and keep the other, so they need two registers.
  if (AreImportedTogether(&result, &source)) return false;

  // These moves give a block a register of its own. One of them can go only if its source comes
  // from another move with the same modifiers and register type, which then does this job, and if
  // its result has a single reader.
  const bool is_guarded =
      (!source.IsRegister() && HasBlockBoundaryConsumer(&result)) ||
      (settings_.guards_block_imports && HasLiveStartImport(&result));
  if (!is_guarded) return true;
  const Instruction* const producer = source.producer();
  return producer != nullptr && IsMove(producer) &&
         result.consumers().size() == 1 &&
         producer->modifiers() == move.modifiers() && has_same_type;
}

void MoveElimination::Translate() {
  Instruction* next;
  for (Instruction* move = program_->FirstInstruction(); move != nullptr;
       move = next) {
    // Taken first, as the move may be removed below.
    next = program_->NextInstruction(move);
    if (!IsCandidate(*move) || !CanRemove(*move)) continue;
    Operand* const result = move->Output(0);
    Operand* const source = move->Input(0);
    Instruction* const reader = result->consumers().front();
    if (!CanHandOver(*move, source->producer(), *reader)) continue;
    // If there is no producer, CanHandOver has made sure that nobody waits for the move.
    if (source->producer() != nullptr) {
      MoveDependencyOutputs(move, source->producer());
    }
    MoveDependencyInputs(move, reader);
    ReplaceAllUses(result, source);
    RemoveInstruction(move);
  }
}

}  // namespace korvane::translation
