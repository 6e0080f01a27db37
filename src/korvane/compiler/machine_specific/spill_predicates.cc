/*
 * Walks through the program once for each of two kinds of predicates and keeps track of those that
 * are live. Where there are too many, the one whose last use is farthest away becomes a number:
 * KeepAsNumber writes it behind its producer and turns it back before its readers. CanBeNumber
 * holds back those that blocks produce, change or rename. Sequence numbers decide what is live, so
 * they are given anew before each walk, which then goes over a copy of the list without the
 * instructions it adds.
 */
#include "korvane/compiler/machine_specific/spill_predicates.h"

#include <algorithm>
#include <map>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// Whether the block of this boundary neither changes nor renames the value.
bool LetsThrough(Instruction* boundary, const Operand* value) {
  const Instruction* const start =
      boundary->IsBlockStart() ? boundary : GetBlockHandleSource(boundary);
  const Instruction* const end = GetBlockHandleTarget(start);
  // An unnamed import stands at the same index at both ends of the block.
  const int index = FindInputIndex(boundary, value);
  return start->Input(index) == value && end->Input(index) == value &&
         IsImportUnnamed(start, index);
}

bool CanBeNumber(const Operand* predicate) {
  return !IsBlockBoundary(predicate->producer()) &&
         std::all_of(predicate->consumers().begin(),
                     predicate->consumers().end(), [&](Instruction* reader) {
                       return !IsBlockBoundary(reader) ||
                              LetsThrough(reader, predicate);
                     });
}

int32_t FindLastUse(const Operand* value) {
  int32_t last = 0;
  for (const Instruction* reader : value->consumers()) {
    last = std::max(last, reader->sequence_number());
  }
  return last;
}

// Each reader gets a predicate of its own.
void KeepAsNumber(Operand* predicate) {
  // Copied before the sel below becomes a reader as well, which has to keep the predicate.
  const std::vector<Instruction*> readers(predicate->consumers().begin(),
                                          predicate->consumers().end());
  Instruction* const producer = predicate->producer();
  const InstructionModifiers u16 = InstructionModifiers::Unsigned16();
  Operand* const number =
      Emitter(producer->program()->NextInstruction(producer), u16)(
          OPCODE_sel, {predicate, 1, 0});
  for (Instruction* reader : readers) {
    if (!reader->HasInput(predicate)) continue;  // It reads it twice.
    if (reader->IsBlockStart()) {
      // The number is imported in its place at the end.
      RemoveBlockImport(reader, predicate);
    } else if (!reader->IsBlockEnd()) {
      ReplaceInput(
          reader, predicate,
          Emitter(reader, u16)
              .Into(predicate->RegisterType(), OPCODE_sne, {number, 0}));
    }
  }
  ImportForAllConsumers(number);
}

}  // namespace

void SpillPredicates::Translate() {
  Spill(OPERAND_REGISTER_Predicate);
  Spill(OPERAND_REGISTER_ScalarPredicate);
}

void SpillPredicates::Spill(RegisterType kind) {
  // Two are for those who read what has waited.
  const size_t max_live = processor_.number_of_register[kind] - 2;
  std::multimap<int32_t, Operand*> live;  // By their last use.
  program_->RenumberInstructions();
  const std::vector<Instruction*> instructions(program_->instructions().begin(),
                                               program_->instructions().end());
  for (Instruction* instruction : instructions) {
    // What this instruction reads last makes room for its own outputs.
    live.erase(live.begin(), live.upper_bound(instruction->sequence_number()));
    for (Operand* output : instruction->Outputs()) {
      if (output->RegisterType() == kind && !output->consumers().empty()) {
        live.emplace(FindLastUse(output), output);
      }
    }
    // With 4 registers 2 may stay: if p2 comes third and is read last, p2 itself becomes the
    // number.
    while (live.size() > max_live) {
      const auto last = std::find_if(
          live.rbegin(), live.rend(),
          [](const auto& entry) { return CanBeNumber(entry.second); });
      // If none of them can be a number, they stay predicates.
      if (last == live.rend()) break;
      KeepAsNumber(last->second);
      // base() lies one behind the entry that the reverse iterator means.
      live.erase(std::prev(last.base()));
    }
  }
}

}  // namespace korvane::translation
