/*
 * Fills words from the back: from the last word of a block to its first, and within a word from
 * the highest slot down to the scalar one. InstructionScheduler drives the policy: AddReady()
 * sorts instructions into a list for their slot, directly or after a delay, Select() picks one
 * that fits or makes a nop, and Issue() puts it into the open word. The last slot closes the word;
 * then the operands held back until that moment are reported as resolved, and AfterIssue() moves
 * the delayed instructions one step on.
 */
#include "korvane/compiler/machine_specific/vliw_scheduler.h"

#include <algorithm>
#include <cstdio>

#include "base/check.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/very_large_instruction_word.h"
#include "korvane/compiler/translation/util/debug_output.h"

namespace korvane::translation {
namespace {

// The values index `slots_` and give the order within a word. The last one exists only if
// memory_slot_config isn't 0.
enum Slot : int { kScalar = 0, kMath = 1, kMemory = 2, kSecondMemory = 3 };

bool ReadsMemory(const Instruction* instruction) {
  return instruction->IsLoad() && !instruction->IsLineBufferAccess();
}

// Whatever shares the first word of a block also runs if the block is skipped:
// the branch takes effect one word later.
bool NeedsEmptyWord(const Instruction* instruction) {
  // A block_start whose input 1 is the constant 0 is exempt and may share its word.
  return IsBlockBoundary(instruction) &&
         !(instruction->Opcode() == OPCODE_block_start &&
           instruction->IsConstantInt(1, 0));
}

// Comes as late in the program as it can.
bool GoesFirst(const Instruction* instruction) {
  // Scheduling runs backward, so what AddReady() puts at the front of a list is taken first and
  // ends up late.
  return instruction->Opcode() == OPCODE_vbranch ||
         instruction->Opcode() == OPCODE_snop ||
         instruction->Opcode() == OPCODE_voteand;
}

// Whether an instruction waits for a result, not only a declaration.
bool HasReader(const Instruction* instruction) {
  // Declarations don't count, because ScheduleWords() removes them in the end; nobody has to wait
  // out a latency for them.
  const auto is_read = [](const Operand* output) {
    return std::any_of(output->consumers().begin(), output->consumers().end(),
                       [](const Instruction* reader) {
                         return (reader->Meta() & META_DECLARATION) == 0;
                       });
  };
  return std::any_of(instruction->Outputs().begin(),
                     instruction->Outputs().end(), is_read);
}

// Null means that the word has not given the place away yet, or that the instruction doesn't need
// it.
bool AreCompatible(const Program* program, Operand* a, Operand* b) {
  return a == nullptr || b == nullptr || AreOperandsEqual(program, a, b);
}

int32_t MaxLatency(const TranslatorOptions& options) {
  const auto [min, max] = std::minmax(
      {options.scalar_instruction_latency, options.math_instruction_latency,
       options.shift_instruction_latency, options.memory_instruction_latency});
  // AddReady() uses the latency minus 1 as an index, so 0 would reach outside of `delayed_`.
  CHECK_GE(min, 1);
  return max;
}

}  // namespace

void ScheduleWords(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Program* program) {
  InstructionScheduler scheduler(processor, options, program,
                                 InstructionScheduler::Direction::kBackward,
                                 std::make_unique<VliwBlockScheduler>(options));
  // What is issued is a whole word, so one for each cycle.
  scheduler.set_instructions_per_cycle(1);
  if (options.hide_memory_latency >= 2) scheduler.WaitForChannels();
  scheduler.Schedule();
  // What only told the compiler something has no place in words.
  const std::list<Instruction*> words = program->instructions();
  // Goes over a copy of the list, since removing an instruction changes the program's own.
  for (Instruction* const word : words) {
    if ((word->Meta() & META_DECLARATION) != 0) RemoveInstruction(word);
  }
  program->set_type(PROGRAM_PISA);
}

// `delayed_` gets one list for each cycle of the longest latency: with latencies of 1, 1, 2 and 4
// there are four. Both limits on sharing hold only for final code, and each can be switched off by
// its own option.
VliwBlockScheduler::VliwBlockScheduler(const TranslatorOptions& options)
    : options_(options),
      shares_no_ports_(options.generate_final_pisa &&
                       !options.ignore_port_constraints),
      shares_operands_(options.generate_final_pisa &&
                       !options.ignore_immediate_constraints),
      slots_(options.memory_slot_config == 0 ? 3 : 4),
      delayed_(static_cast<size_t>(MaxLatency(options))) {
  CHECK(options.memory_slot_config >= 0 && options.memory_slot_config <= 3)
      << "Unimplemented code Invalid memory slot configuration";
}

// Takes over the options only; the copy begins with no open word and nothing ready.
std::unique_ptr<BlockScheduler> VliwBlockScheduler::Clone() const {
  return std::make_unique<VliwBlockScheduler>(options_);
}

// --- What is ready

bool VliwBlockScheduler::AddReady(Instruction* instruction) {
  // If the base class turns the instruction down, it must not get into a list here either.
  if (!BlockScheduler::AddReady(instruction)) return false;
  if (ShowsDebugOutput()) {
    std::printf("Adding to ready list %s\n", instruction->ToString().c_str());
  }
  if ((instruction->Meta() & META_DECLARATION) != 0) {
    declarations_.push_back(instruction);
  } else if (GoesFirst(instruction)) {
    slots_[SlotOf(instruction)].push_front(instruction);
  } else if (delayed_.size() == 1 || instruction->IsLineBufferAccess() ||
             !HasReader(instruction)) {
    // No delay is needed if the longest latency is 1, for line buffer accesses, or if nothing real
    // reads the result.
    slots_[SlotOf(instruction)].push_back(instruction);
  } else {
    // With a latency of 4 it goes into list 3, and the fourth closed word that AfterIssue() sees
    // from then on brings it to its slot.
    delayed_.at(LatencyOf(instruction) - 1).push_back(instruction);
  }
  return true;
}

int VliwBlockScheduler::SlotOf(const Instruction* instruction) const {
  // Also true for an empty list, so an instruction without operands that isn't a memory access
  // goes to the scalar unit.
  const auto are_scalar = [](const std::vector<Operand*>& operands) {
    return std::all_of(operands.begin(), operands.end(),
                       [](const Operand* o) { return o->IsScalar(); });
  };
  const bool is_memory_access = instruction->IsMemoryAccess();
  const bool has_only_scalars = are_scalar(instruction->Inputs()) &&
                                are_scalar(instruction->Outputs()) &&
                                !is_memory_access;
  // A vote that has a vector operand is left to the math unit, even if it counts as scalar.
  if (has_only_scalars || (instruction->IsScalar() && !IsVote(instruction))) {
    return kScalar;
  }
  if (!is_memory_access) return kMath;
  // With 1, the second slot takes the neighbour reads. With 2 it takes only those for which
  // ReadsNeighbourY() holds, and with 3 everything but those.
  switch (options_.memory_slot_config) {
    case 1:
      return IsNeighbourRead(instruction) ? kSecondMemory : kMemory;
    case 2:
      return ReadsNeighbourY(instruction) ? kSecondMemory : kMemory;
    case 3:
      return ReadsNeighbourY(instruction) ? kMemory : kSecondMemory;
    default:
      return kMemory;
  }
}

int32_t VliwBlockScheduler::LatencyOf(const Instruction* instruction) const {
  if (instruction->IsScalar()) return options_.scalar_instruction_latency;
  // Has to be asked before IsMemoryAccess(), which holds for neighbour reads too, as SlotOf()
  // relies on; they have a latency of their own.
  if (IsNeighbourRead(instruction)) return options_.shift_instruction_latency;
  return instruction->IsMemoryAccess() ? options_.memory_instruction_latency
                                       : options_.math_instruction_latency;
}

// --- What comes next

Instruction* VliwBlockScheduler::Select() {
  // These take no slot, so they can go out even in the middle of a word.
  if (!declarations_.empty()) return declarations_.front();
  const auto is_empty = [](const auto& list) { return list.empty(); };
  // With nothing ready and nothing delayed, further words of nops would never end. In the middle
  // of a word this is no failure, as closing it can still make instructions ready.
  if (IsAtWordStart() && std::all_of(slots_.begin(), slots_.end(), is_empty) &&
      std::all_of(delayed_.begin(), delayed_.end(), is_empty)) {
    parent()->FailUnscheduled();
  }
  const std::list<Instruction*>& candidates = slots_[next_slot()];
  const auto next = std::find_if(candidates.begin(), candidates.end(),
                                 [this](const Instruction* i) {
                                   return HasFreePort(i) && FitsIntoWord(i);
                                 });
  if (next != candidates.end()) return *next;
  // Also passes the time: while instructions are only delayed, words of nops are closed until one
  // of them arrives.
  Instruction* const nop = new nopInstruction;
  nop->set_program(parent()->program());
  nop->set_block_head(block());
  nop->ApplyDefaultSize();
  return nop;
}

bool VliwBlockScheduler::FitsIntoWord(const Instruction* instruction) const {
  // Nops don't count here, because Issue() doesn't call TakeRoom() for them.
  if (NeedsEmptyWord(instruction) && !word_.is_empty) return false;
  // The scalar slot is filled last and isn't held to the masks.
  if (shares_no_ports_ && next_slot() != kScalar &&
      (GetSlotResources(instruction) & word_.resources) != 0) {
    return false;
  }
  // These are exempt from the limit of one number and one scalar for each word.
  if (!shares_operands_ || IsBlockBoundary(instruction) ||
      (instruction->Meta() & META_HIGH_LEVEL) != 0) {
    return true;
  }
  const Program* const program = parent()->program();
  return AreCompatible(program, word_.immediate,
                       GetImmediateOperand(instruction)) &&
         AreCompatible(program, word_.broadcast,
                       GetBroadcastOperand(instruction));
}

// Where memory works at both edges of the clock, a load gets in the way of
// stores one word before it.
bool VliwBlockScheduler::HasFreePort(const Instruction* instruction) const {
  // The flags tell of the word closed last, which runs right after the open one. If one of its
  // loads has neither an immediate nor a broadcast operand, the first memory slot has to stay
  // empty; otherwise it is closed only to stores outside of line buffers.
  if (!loads_memory_ || next_slot() != kMemory) return true;
  return !loads_from_register_ &&
         (!instruction->IsStore() || instruction->IsLineBufferAccess());
}

// --- The word

BlockScheduler::IssueResult VliwBlockScheduler::Issue(
    Instruction* instruction) {
  // AfterIssue() reads this, and must advance the delays once for a word, not once for a slot.
  has_closed_word_ = false;
  if ((instruction->Meta() & META_DECLARATION) != 0) {
    // Relies on Select() having returned the front one.
    declarations_.pop_front();
    if (ShowsDebugOutput()) {
      std::printf("Marking pseudo-instruction as scheduled %s\n",
                  instruction->ToString().c_str());
    }
    return BlockScheduler::Issue(instruction);
  }
  IssueResult result;
  if (instruction->Opcode() != OPCODE_nop) {
    // Must come before the instruction joins the word, because next_slot() is computed from how
    // many slots are filled.
    slots_[next_slot()].remove(instruction);
    TakeRoom(instruction);
    // Who only waits for a resource may stand in the same word.
    for (Operand* input : BlockScheduler::Issue(instruction).resolved) {
      // Held back until the word is closed; otherwise the producer of this input could land in the
      // same word as its reader.
      const bool is_early =
          options_.vliw_early_release &&
          input->DependencyType() == OPERAND_DEPENDENCY_Resource;
      (is_early ? result.resolved : word_.unresolved).push_back(input);
    }
  }
  // Filled from the back, so adding at the front keeps the slots in the order of their units.
  word_.slots.push_front(instruction);
  if (word_.slots.size() == slots_.size()) CloseWord(&result);
  return result;
}

void VliwBlockScheduler::TakeRoom(const Instruction* instruction) {
  word_.is_empty = false;
  // Block boundaries claim neither units nor operands, just as FitsIntoWord() doesn't ask for
  // their operands.
  if (IsBlockBoundary(instruction)) return;
  word_.resources |= GetSlotResources(instruction);
  // Not merely a shortcut: GetBroadcastOperand() ends the process for an instruction with two such
  // operands, which may occur if the limit is switched off.
  if (!shares_operands_) return;
  if (Operand* const immediate = GetImmediateOperand(instruction)) {
    // Set only if there is one, so that an instruction without a number doesn't free the place for
    // a different one.
    word_.immediate = immediate;
  }
  if (Operand* const broadcast = GetBroadcastOperand(instruction)) {
    word_.broadcast = broadcast;
  }
}

void VliwBlockScheduler::CloseWord(IssueResult* result) {
  auto* const word = new VeryLargeInstructionWord;
  word->set_program(parent()->program());
  word->set_block_head(block());
  // Cleared first, since the flags describe this word alone and not those closed before.
  loads_memory_ = loads_from_register_ = false;
  for (Instruction* const slot : word_.slots) {
    if (options_.enable_posedge_sram && ReadsMemory(slot)) {
      loads_memory_ = true;
      loads_from_register_ |= GetImmediateOperand(slot) == nullptr &&
                              GetBroadcastOperand(slot) == nullptr;
    }
    word->AddSlot(slot);
  }
  if (ShowsDebugOutput()) {
    std::printf("%s scheduled\n", word->ToString().c_str());
  }
  result->issued = word;
  // Appended, as the result may already hold operands that were released early.
  result->resolved.insert(result->resolved.end(), word_.unresolved.begin(),
                          word_.unresolved.end());
  // Emptying the word makes IsAtWordStart() true again, so it has to wait until the slots and the
  // unresolved operands are handed on.
  word_ = OpenWord();
  has_closed_word_ = true;
}

void VliwBlockScheduler::AfterIssue() {
  if (!has_closed_word_) return;
  for (Instruction* const instruction : delayed_.front()) {
    // Joins behind what was ready before, so older candidates are tried first.
    slots_[SlotOf(instruction)].push_back(instruction);
  }
  delayed_.pop_front();
  // Keeps the number of lists constant, which the index in AddReady() depends on.
  delayed_.emplace_back();
}

void VliwBlockScheduler::UpdateReady() {
  // Within a word no time passes, so the base class looks for more only between words.
  if (IsAtWordStart()) BlockScheduler::UpdateReady();
}

bool VliwBlockScheduler::IsDone() const {
  // A word that has been begun must first be filled up, if need be with nops, or its instructions
  // would never be handed over.
  return IsAtWordStart() && BlockScheduler::IsDone();
}

}  // namespace korvane::translation
