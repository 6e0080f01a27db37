/*
 * Replaces the names that blocks give to values they leave alone, and drops imports that are no
 * longer needed. Each block start waits in a queue; for each of its imports, ShareImport puts the
 * outer name in place of those inside and behind, and RemoveImport then takes the import away if
 * it can. Inputs and outputs of a block's start and end belong together by index, so both sides
 * are edited alike. Success in one block may open the way in others, which are queued again until
 * none is left.
 */
#include "korvane/compiler/translation/util/lifetime_splitting.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

bool HasOtherConsumer(const Operand* operand, const Instruction* than) {
  return std::any_of(operand->consumers().begin(), operand->consumers().end(),
                     [than](const Instruction* i) { return i != than; });
}

// Whether the end of a block makes another value of this one.
bool BecomesAnother(const Operand* value, const Instruction* end, int index) {
  for (int i = GetBlockImportIndex(end); i < end->GetNumDataInputs(); ++i) {
    if (i != index && end->Input(i) == value) return true;
  }
  return false;
}

// Whether anybody needs what the end of a block exports here. Other ends only
// hand it on.
bool HasUseAfterBlock(const Instruction* end, int index) {
  const Operand* const output = end->Output(index);
  if (IsNull(output)) return false;
  return std::any_of(
      output->consumers().begin(), output->consumers().end(),
      [output](const Instruction* consumer) {
        // A block start counts as well, even if it merely imports the value.
        if (!consumer->IsBlockEnd()) return true;
        // Should the end read the value at further places, BecomesAnother below finds them.
        const int place = FindInputIndex(consumer, output);
        // A loop counts on with its own operands.
        if (consumer->Opcode() == OPCODE_endloop &&
            place < GetBlockImportIndex(consumer)) {
          return true;
        }
        // The next turn of a loop begins with it, and may give it another name.
        const Operand* const next =
            GetBlockHandleSource(consumer)->Output(place);
        // The value is needed if the next turn reads it or passes it to another place, or if
        // something behind this end uses it. With t2 as the loop's name for it, "endloop ... t6,
        // t2" still hands the old t6 on one turn later. Each recursion climbs to an enclosing
        // block, so it comes to an end.
        return BecomesAnother(output, consumer, place) ||
               (!IsNull(next) && (HasOtherConsumer(next, consumer) ||
                                  BecomesAnother(next, consumer, place))) ||
               HasUseAfterBlock(consumer, place);
      });
}

class LifetimeSplitter {
 public:
  explicit LifetimeSplitter(Program* program) : program_(program) {}

  void Run() {
    program_->RenumberInstructions();
    for (Instruction* instruction : program_->instructions()) {
      if (instruction->IsBlockStart()) Enqueue(instruction);
    }
    // This ends because a block is queued again only when a name or an import goes away, and
    // neither comes back.
    while (!pending_.empty()) {
      Instruction* const start = pending_.begin()->second;
      pending_.erase(pending_.begin());
      // Dependencies, which come last, order whole blocks.
      for (int i = GetBlockImportIndex(start); i < start->GetNumDataInputs();) {
        // Removal moves the next import to i, so the index advances only if this one stays. An
        // import can lose its names and still stay.
        if (!ShareImport(start, i) || !RemoveImport(start, i)) ++i;
      }
    }
  }

 private:
  // Whether the value has the same name inside the block and around it.
  bool ShareImport(Instruction* start, int index) {
    Instruction* const end = GetBlockHandleTarget(start);
    Operand* const outside = start->Input(index);
    Operand* const inside = start->Output(index);
    Operand* const last = end->Input(index);
    Operand* const after = end->Output(index);
    if (IsNull(inside) && IsNull(after)) return true;

    // Handing back the outer value itself is no change either: a loop then gets it again in each
    // turn.
    const bool is_changed = last != inside && last != outside;
    if (is_changed &&
        (!inside->consumers().empty() || HasUseAfterBlock(end, index))) {
      return false;
    }
    // Blocks further out may have refused before. With t0 imported as t1 by an if, and t1 as t2 by
    // a loop in it that ends in t4, the if seems to change t1 to t4. Once the loop's names are t1
    // again, the if hands on what it got.
    EnqueueImportChain(outside);
    for (Instruction* side : {start, end}) {
      Operand* const name = side->Output(index);
      if (IsNull(name)) continue;
      ReplaceUses(name, outside);
      SetOutput(side, index, CreateNull());
    }
    // Matters where the block computes a new value that nobody needs: its end now reads the outer
    // one instead.
    end->ReplaceInputAt(index, outside)->DeleteIfUnused();
    return true;
  }

  // Leaves the import to those blocks that read the value.
  bool RemoveImport(Instruction* start, int index) {
    Instruction* const end = GetBlockHandleTarget(start);
    Operand* const value = start->Input(index);
    // Relies on current sequence numbers. Start and end do not count, as their reading is what
    // would go away.
    const auto is_inside = [&](const Instruction* i) {
      return start->sequence_number() < i->sequence_number() &&
             i->sequence_number() < end->sequence_number();
    };
    // A nested block that merely imports the value keeps the import too. A value without producer
    // is not kept for its readers.
    if (value->producer() != nullptr &&
        (BecomesAnother(value, end, index) ||
         std::any_of(value->consumers().begin(), value->consumers().end(),
                     is_inside))) {
      return false;
    }
    // Has to come before RemovePair, which takes uses of the value away. Enclosing blocks whose
    // names were already replaced do not show up as producers, but read the value at their
    // boundaries, hence the loop over consumers.
    EnqueueImportChain(value);
    for (Instruction* consumer : value->consumers()) {
      if (IsBlockBoundary(consumer)) EnqueueBlockOf(consumer);
    }
    RemovePair(start, index);
    return true;
  }

  void RemovePair(Instruction* start, int index) {
    for (Instruction* side : {start, GetBlockHandleTarget(start)}) {
      side->RemoveInputAt(index)->DeleteIfUnused();
      side->RemoveOutputAt(index)->DeleteIfUnused();
    }
  }

  void ReplaceUses(Operand* old_operand, Operand* new_operand) {
    // A copy, since replacing inputs changes the consumers.
    const std::vector<Instruction*> consumers(old_operand->consumers().begin(),
                                              old_operand->consumers().end());
    for (Instruction* consumer : consumers) {
      for (int i; (i = FindInputIndex(consumer, old_operand)) >= 0;) {
        consumer->ReplaceInputAt(i, new_operand);
      }
      if (consumer->IsBlockStart()) ImportOnce(consumer, new_operand);
    }
  }

  // Blocks import a value once. A second name for it inside needs a copy.
  void ImportOnce(Instruction* start, Operand* operand) {
    const Instruction* const end = GetBlockHandleTarget(start);
    int kept = -1;
    for (int i = GetBlockImportIndex(start); i < start->GetNumDataInputs();
         ++i) {
      if (start->Input(i) != operand) continue;
      if (kept < 0) {
        kept = i;
      } else if (IsNull(start->Output(i)) && IsNull(end->Output(i))) {
        // The following pair moves to this place, so the index steps back.
        RemovePair(start, i--);
      } else {
        // A name is still in use here, so it gets a register of its own. The copy is a new
        // instruction, and RemoveImport needs numbers that include it.
        start->ReplaceInputAt(i, CopyToRegister(start, operand));
        program_->RenumberInstructions();
      }
    }
  }

  // The blocks that a value came through may need it no more.
  void EnqueueImportChain(const Operand* value) {
    const Instruction* producer = value->producer();
    // Goes from a name behind a block to the one in it, then to the one before it, until another
    // kind of instruction has written the value or nothing has.
    while (producer != nullptr && IsBlockBoundary(producer)) {
      EnqueueBlockOf(producer);
      value = GetInputForOutput(producer, value);
      producer = value->producer();
    }
  }

  void EnqueueBlockOf(const Instruction* boundary) {
    Enqueue(GetBlockHandle(boundary)->producer());
  }
  // A block that already waits is not added twice. Ids as keys make the order independent of where
  // instructions lie in memory.
  void Enqueue(Instruction* start) { pending_[start->id()] = start; }

  Program* const program_;
  std::map<int32_t, Instruction*> pending_;  // Starts of blocks, by id.
};

}  // namespace

void SplitLifetimes(Program* program) { LifetimeSplitter(program).Run(); }

}  // namespace korvane::translation
