/*
 * Removes moves that write what a register already holds, and takes moves that are the only write
 * in their block out of it. Translate first collects the writes of each register in program order;
 * OptimizeWrites then walks one such list at a time and judges a write by its two neighbours in
 * it. A startio that changes the register stays in the list, where it separates the moves around
 * it.
 */
#include "korvane/compiler/translation/idempotent_write_optimization.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/loop_util.h"

namespace korvane::translation {
namespace {

constexpr int kFirstEnable = 4;         // Of startio: three inputs.
constexpr int kRegisterOfStartio = 16;  // It also writes this one.

bool IsPlainMove(const Instruction* instruction) {
  return instruction != nullptr && instruction->Opcode() == OPCODE_mov;
}

// This is also true if the instruction lies in a block nested in that of the other, but not the
// other way round.
bool LiesInBlockOf(const Instruction* instruction, const Instruction* other) {
  return IsSurroundingOrSameBlock(other->block_head(),
                                  instruction->block_head());
}

// Null if the instruction writes no such register.
const Operand* GetWrittenRegister(const Instruction* instruction,
                                  RegisterType type) {
  const Operand* written = nullptr;
  if (instruction->Opcode() == OPCODE_mov) {
    written = instruction->Output(0);
  } else if (instruction->Opcode() == OPCODE_startio &&
             instruction->Inputs().size() > kRegisterOfStartio) {
    // The size check covers these three as well, as they come before input 16. If all three are
    // null, the startio counts as no write.
    const auto enables = instruction->Inputs().begin() + kFirstEnable;
    const bool is_enabled =
        std::any_of(enables, enables + 3,
                    [](const Operand* enable) { return !IsNull(enable); });
    if (is_enabled) written = instruction->Input(kRegisterOfStartio);
  }
  return written != nullptr && written->RegisterType() == type ? written
                                                               : nullptr;
}

// The writes around one that write the same register; null at both ends.
struct Write {
  Instruction* previous;
  Instruction* current;
  Instruction* next;
};

// The previous write must be a move, as only then its value is known, and its block must enclose
// this one. A move inside a loop proves nothing for a write behind the loop.
bool RemoveIfRepeated(const Write& write) {
  const Instruction* const previous = write.previous;
  if (!IsPlainMove(previous) || !LiesInBlockOf(write.current, previous)) {
    return false;
  }
  // A write deeper in the program may come before this one in the next round.
  if (write.next != nullptr && LiesInBlockOf(write.next, previous) &&
      write.next->block_head() != previous->block_head()) {
    // Take a 7 before a loop, and a 7 and an 8 in it: without the inner 7, the second round would
    // begin with 8.
    return false;
  }
  if (!AreOperandsEqual(write.current->program(), previous->Input(0),
                        write.current->Input(0))) {
    return false;
  }
  Operand* const value = previous->Output(0);
  ImportForConsumer(value, write.current);
  // Readers have to change over before the move goes, as its output goes with it.
  ReplaceAllUses(write.current->Output(0), value);
  RemoveInstruction(write.current);
  return true;
}

// Looking at the neighbours is enough: the list is in program order, so if the block held another
// write of the register, one of them would be in it. For the same reason the list stays in order
// after hoisting.
bool HoistIfAlone(const Write& write) {
  const Instruction* const block = write.current->block_head();
  if (block == nullptr) return false;
  for (const Instruction* other : {write.previous, write.next}) {
    if (other != nullptr &&
        IsSurroundingOrSameBlock(block, other->block_head())) {
      return false;
    }
  }
  // What the block reads before this write would be gone.
  const bool reads_previous =
      IsPlainMove(write.previous) && block->HasInput(write.previous->Output(0));
  // A value that some instruction computes keeps the move where it is, even if that instruction
  // lies outside the block.
  if (reads_previous || write.current->Input(0)->producer() != nullptr ||
      !IsHoistable(write.current, /*with_producers=*/false)) {
    return false;
  }
  HoistOutOfBlock(write.current);
  return true;
}

// After each change, the write before is looked at again: it has another
// neighbour now.
void OptimizeWrites(std::vector<Instruction*> writes) {
  // This ends because each change removes a write or moves it outwards. For 7, 7, 7 the second
  // goes, the index steps back to the first, and the third is then compared with the first and
  // goes too.
  for (size_t i = 0; i < writes.size();) {
    const Write write = {i > 0 ? writes[i - 1] : nullptr, writes[i],
                         i + 1 < writes.size() ? writes[i + 1] : nullptr};
    const bool is_move = IsPlainMove(write.current);
    if (is_move && RemoveIfRepeated(write)) {
      writes.erase(writes.begin() + static_cast<ptrdiff_t>(i));
    } else if (!is_move || !HoistIfAlone(write)) {
      ++i;
      continue;
    }
    if (i > 0) --i;
  }
}

}  // namespace

void IdempotentWriteOptimization::Translate() {
  std::map<int64_t, std::vector<Instruction*>> writes;
  // Collecting is finished before the first change, so nothing is removed from the program while
  // this loop walks it.
  for (Instruction* instruction : program_->instructions()) {
    const Operand* const written =
        GetWrittenRegister(instruction, register_type_);
    if (written != nullptr) writes[written->Index()].push_back(instruction);
  }
  for (const auto& [index, of_register] : writes) OptimizeWrites(of_register);
}

}  // namespace korvane::translation
