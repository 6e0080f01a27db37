/*
 * Builds the new order one instruction at a time. Schedule() registers each instruction with the
 * scheduler of its block, then lets the scheduler of current_block_ select one until no block is
 * left. Issue() counts the operands that this resolves, queues the instructions that became ready
 * and moves current_block_ into or out of blocks. Going backward mirrors all this: the last
 * instruction is issued first, a producer waits for its consumers, and the list is reversed at the
 * end. Time is cycle_, which counts issued instructions, and delays are measured in it.
 */
#include "korvane/compiler/translation/instruction_scheduler.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/representation/block_util.h"

namespace korvane::translation {
namespace {

int CountInterlocks(const std::vector<Operand*>& operands) {
  return static_cast<int>(std::count_if(
      operands.begin(), operands.end(), [](const Operand* operand) {
        return operand->RegisterType() == OPERAND_REGISTER_Interlock;
      }));
}

bool IsSheetLoad(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_ldsheet ||
         instruction->Opcode() == OPCODE_ldvec;
}

}  // namespace

// --- BlockScheduler

BlockScheduler::IssueResult BlockScheduler::Issue(Instruction* instruction) {
  ready_.EraseOne(instruction);
  // IsReady() lets the closing end of a block go when it is the only one pending, so this must
  // happen before the caller looks for ready instructions.
  pending_.erase(instruction);
  const bool is_backward = parent_->is_backward();
  const std::vector<Operand*>& resolved =
      is_backward ? instruction->Inputs() : instruction->Outputs();
  const std::vector<Operand*>& released =
      is_backward ? instruction->Outputs() : instruction->Inputs();
  // An interlock is in flight from the first of its two ends that is issued to the other. Forward,
  // a load adds one and its stall takes it away; backward, the stall adds it and the load takes it
  // away.
  interlocks_in_flight_ +=
      CountInterlocks(resolved) - CountInterlocks(released);
  return {instruction, resolved};
}

bool BlockScheduler::AddReady(Instruction* instruction) {
  // The same instruction can be offered more than once. The result tells overriding methods not to
  // enter it a second time in lists of their own.
  if (ready_.contains(instruction)) return false;
  ready_.push_back(instruction);
  return true;
}

bool BlockScheduler::AddDelayed(Instruction* instruction, int32_t delay) {
  if (delay == 0) return AddReady(instruction);
  // One that waits already keeps the cycle it was first given.
  if (std::any_of(waiting_.begin(), waiting_.end(), [=](const auto& waiting) {
        return waiting.second == instruction;
      })) {
    return false;
  }
  waiting_.emplace(parent_->cycle() + delay, instruction);
  return true;
}

void BlockScheduler::UpdateReady() {
  if (waiting_.empty()) return;
  // Includes what is due in this very cycle: at cycle 5, entries for 3 and 5 become ready and one
  // for 6 stays.
  const auto end = waiting_.upper_bound(parent_->cycle());
  if (end != waiting_.begin()) {
    std::for_each(waiting_.begin(), end,
                  [this](const auto& waiting) { AddReady(waiting.second); });
    waiting_.erase(waiting_.begin(), end);
    return;
  }
  const int32_t interlocks =
      parent_->processor().number_of_register[OPERAND_REGISTER_Interlock];
  // Takes one before its time if Select() would have nothing to choose from, or if all interlocks
  // are in use. What waits is the second end of a transfer, so issuing it gives an interlock back.
  if (ready_.empty() || interlocks_in_flight_ >= interlocks) {
    AddReady(TakePreferredWaiting());
  }
}

// Sheet loads should begin early, all others keep their order.
Instruction* BlockScheduler::TakePreferredWaiting() {
  const auto comes_first = [](const auto& a, const auto& b) {
    return std::make_pair(!IsSheetLoad(a.second), a.second->sequence_number()) <
           std::make_pair(!IsSheetLoad(b.second), b.second->sequence_number());
  };
  // Backward, what is taken first ends up last, hence the maximum. With a sheet load at 4 and
  // another access at 2, the other one is taken first, and the sheet load lands before it in the
  // program.
  const auto preferred =
      parent_->is_backward()
          ? std::max_element(waiting_.begin(), waiting_.end(), comes_first)
          : std::min_element(waiting_.begin(), waiting_.end(), comes_first);
  Instruction* const instruction = preferred->second;
  waiting_.erase(preferred);
  return instruction;
}

bool BlockScheduler::IsDone() const {
  return pending_.empty() && ready_.empty() && waiting_.empty();
}

// --- StableScheduler

std::unique_ptr<BlockScheduler> StableScheduler::Clone() const {
  return std::make_unique<StableScheduler>();
}

Instruction* StableScheduler::Select() {
  // UpdateReady() has already moved a waiting instruction here if there was one, so an empty list
  // means that the block is stuck. The call does not return.
  if (ordered_ready_.empty()) parent()->FailUnscheduled();
  // Backward, the order grows from its end, so the highest sequence number comes next.
  const auto next = parent()->is_backward() ? std::prev(ordered_ready_.end())
                                            : ordered_ready_.begin();
  Instruction* const instruction = next->second;
  // The list of the base class keeps the instruction until Issue() removes it.
  ordered_ready_.erase(next);
  return instruction;
}

bool StableScheduler::AddReady(Instruction* instruction) {
  if (!BlockScheduler::AddReady(instruction)) return false;
  ordered_ready_.emplace(instruction->sequence_number(), instruction);
  return true;
}

// --- InstructionScheduler

InstructionScheduler::InstructionScheduler(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Program* program, Direction direction,
    std::unique_ptr<BlockScheduler> policy)
    : processor_(processor),
      hide_memory_latency_(options.hide_memory_latency),
      instructions_per_cycle_(options.estimated_ipc),
      program_(program),
      is_backward_(direction == Direction::kBackward),
      policy_(std::move(policy)),
      latency_estimator_(std::make_unique<StaticLatencyEstimator>(processor)) {}

// Replaces the estimator from the constructor by one that reads the current cycle_ whenever it is
// asked. It belongs to this object, so the captured pointer stays valid.
void InstructionScheduler::WaitForChannels() {
  latency_estimator_ = std::make_unique<StatefulLatencyEstimator>(
      processor_, [this] { return cycle_; });
}

void InstructionScheduler::Schedule() {
  // Sequence numbers stand for the original order in all later comparisons.
  program_->RenumberInstructions();
  std::vector<Instruction*> ready;
  for (Instruction* instruction : program_->instructions()) {
    // The last one of a block waits for the others, which follow.
    if (IsReady(instruction)) ready.push_back(instruction);
    // The closing end of a block can only tell that it is the last one if all the others were
    // counted.
    SchedulerOf(BlockOf(instruction))->AddPending(instruction);
  }
  EnqueueAll(std::move(ready));
  // Issue() removes blocks that are done. An empty program never creates one, so the loop does not
  // run.
  while (!blocks_.empty()) {
    BlockScheduler* const block = SchedulerOf(current_block_);
    block->UpdateReady();
    Instruction* const next = block->Select();
    if (next != nullptr) Issue(next);
  }
  // Backward, the last instruction was put in first.
  if (is_backward_) schedule_.reverse();
  program_->SetInstructions(&schedule_);
}

// A start has the surrounding block as its head, an end has its own start. For an if inside a
// loop, forward puts the if into the loop's block and the endif into the if's; backward puts the
// endif into the loop's block and the if into its own.
Instruction* InstructionScheduler::BlockOf(
    const Instruction* instruction) const {
  Instruction* const block = instruction->block_head();
  if (!is_backward_) return block;
  if (instruction->IsBlockEnd()) return block->block_head();
  return instruction->IsBlockStart() ? const_cast<Instruction*>(instruction)
                                     : block;
}

BlockScheduler* InstructionScheduler::SchedulerOf(Instruction* block) {
  // Creates an empty entry for a block seen for the first time. The null key stands for the
  // program itself.
  std::unique_ptr<BlockScheduler>& scheduler = blocks_[block];
  if (scheduler == nullptr) {
    scheduler = policy_->Clone();
    scheduler->parent_ = this;
    scheduler->block_ = block;
  }
  return scheduler.get();
}

size_t InstructionScheduler::CountResolved(const Operand* operand) const {
  const auto found = resolved_.find(operand);
  return found == resolved_.end() ? 0 : found->second;
}

bool InstructionScheduler::IsResolved(const Operand* operand) const {
  const size_t count = CountResolved(operand);
  // All consumers must have been issued: a value with two waits for a count of 2, one with none is
  // resolved from the start.
  if (is_backward_) return count >= operand->consumers().size();
  // One producer is enough, and what has none or is constant never waits.
  return count > 0 || operand->producer() == nullptr || operand->IsConstant();
}

const Operand* InstructionScheduler::FindBlockingOperand(
    const Instruction* instruction) const {
  const std::vector<Operand*>& operands =
      is_backward_ ? instruction->Outputs() : instruction->Inputs();
  const auto blocking =
      std::find_if(operands.begin(), operands.end(),
                   [this](const Operand* o) { return !IsResolved(o); });
  return blocking == operands.end() ? nullptr : *blocking;
}

bool InstructionScheduler::IsReady(const Instruction* instruction) const {
  const bool closes_block =
      is_backward_ ? instruction->IsBlockStart() : instruction->IsBlockEnd();
  // The closing end must wait even for instructions whose results it does not read, or they would
  // fall out of the block. No scheduler yet means that the rest of the block has not been
  // registered.
  if (closes_block) {
    const auto block = blocks_.find(BlockOf(instruction));
    if (block == blocks_.end() || !block->second->IsLastPending()) return false;
  }
  return FindBlockingOperand(instruction) == nullptr;
}

void InstructionScheduler::EnqueueAll(std::vector<Instruction*> instructions) {
  std::stable_sort(instructions.begin(), instructions.end(),
                   [this](const Instruction* a, const Instruction* b) {
                     // Swaps only the local pointers, which turns the order around.
                     if (is_backward_) std::swap(a, b);
                     return a->sequence_number() < b->sequence_number();
                   });
  for (Instruction* instruction : instructions) Enqueue(instruction);
}

void InstructionScheduler::Enqueue(Instruction* instruction) {
  // IsReady() does not look at issued_, so this is what keeps an instruction from being scheduled
  // twice.
  if (issued_.count(instruction) > 0) return;
  // The delay falls on whichever end of a transfer is issued second: the access going backward,
  // the stall going forward.
  const bool is_delayed =
      hide_memory_latency_ != 0 &&
      (is_backward_ ? instruction->IsLineBufferAccess()
                    : instruction->Opcode() == OPCODE_stall);
  // Latency is in processor cycles but cycle_ counts instructions, hence the factor: 8 cycles at 2
  // instructions each are a delay of 16.
  SchedulerOf(BlockOf(instruction))
      ->AddDelayed(instruction, is_delayed
                                    ? latency_estimator_->Latency(instruction) *
                                          instructions_per_cycle_
                                    : 0);
}

void InstructionScheduler::Issue(Instruction* instruction) {
  Instruction* const block = BlockOf(instruction);
  BlockScheduler* const scheduler = SchedulerOf(block);
  const BlockScheduler::IssueResult result = scheduler->Issue(instruction);
  // A policy that holds the instruction back returns null here; then neither the order nor cycle_
  // moves.
  if (result.issued != nullptr) {
    schedule_.push_back(result.issued);
    issued_.insert(result.issued);
    // Advanced before Resolve(), so that a delay of 2 leaves room for exactly two other
    // instructions in between.
    ++cycle_;
  }
  // Must come before Resolve(), whose readiness checks read these counts.
  for (const Operand* operand : result.resolved) ++resolved_[operand];
  Resolve(result.resolved);
  if (result.issued != nullptr) scheduler->AfterIssue();
  FollowBlocks(instruction);
  // Comes last because it destroys the scheduler used above.
  if (scheduler->IsDone()) blocks_.erase(block);
}

void InstructionScheduler::Resolve(const std::vector<Operand*>& operands) {
  std::vector<Instruction*> ready;
  std::unordered_set<Instruction*> seen;
  const auto examine = [&](Instruction* instruction) {
    // An instruction may use several of the operands but is examined once. Going backward, an
    // operand without a producer gives null.
    if (instruction != nullptr && seen.insert(instruction).second &&
        IsReady(instruction)) {
      ready.push_back(instruction);
    }
  };
  for (const Operand* operand : operands) {
    if (is_backward_) {
      examine(operand->producer());
    } else {
      std::for_each(operand->consumers().begin(), operand->consumers().end(),
                    examine);
    }
  }
  EnqueueAll(std::move(ready));
}

// Enters and leaves blocks. What closes the current one may be all that is left
// of it.
void InstructionScheduler::FollowBlocks(Instruction* instruction) {
  const bool opens_block =
      is_backward_ ? instruction->IsBlockEnd() : instruction->IsBlockStart();
  if (opens_block) {
    current_block_ = is_backward_ ? instruction->block_head() : instruction;
  } else if (IsBlockBoundary(instruction)) {
    // The head of an end is its own start, so leaving the block forward takes two steps.
    current_block_ = is_backward_ ? instruction->block_head()
                                  : instruction->block_head()->block_head();
  }
  Instruction* const closing =
      is_backward_ ? current_block_ : GetBlockHandleTarget(current_block_);
  // Checked after each issue, because no operand announces that a block has run empty. In a loop
  // whose last open instruction has an unread result, only this queues the closing end. It also
  // queues that of an empty block right after the opening one.
  if (closing != nullptr && IsReady(closing)) Enqueue(closing);
}

Instruction* InstructionScheduler::FailUnscheduled() const {
  base::TextStream report;
  const Instruction* first = nullptr;
  for (Instruction* instruction : program_->instructions()) {
    const auto block = blocks_.find(BlockOf(instruction));
    // Only what is pending and not ready is reported; a block without a scheduler is done.
    if (block == blocks_.end() || !block->second->IsPending(instruction) ||
        IsReady(instruction)) {
      continue;
    }
    if (first == nullptr) first = instruction;
    const Operand* const blocking = FindBlockingOperand(instruction);
    if (blocking != nullptr) PrintBlocking(*blocking, report);
    report << *instruction << " not ready\n";
  }
  if (first != nullptr) PrintCircle(first, report);
  base::TextStream progress;
  progress << "Already scheduled:\n";
  for (const Instruction* issued : schedule_) progress << *issued << "\n";
  progress << "Resolved operands: \n";
  for (const auto& [operand, count] : resolved_) {
    progress << *operand << ": " << count << "\n";
  }
  // Logged before the fatal message, which ends the process.
  LOG(ERROR) << progress.str();
  LOG(FATAL) << "ERROR!! Not all instructions were scheduled in "
             << (is_backward_ ? "backward" : "forward") << " scheduling of "
             << program_->name() << "\n"
             << report.str();
}

void InstructionScheduler::PrintBlocking(const Operand& operand,
                                         std::ostream& stream) const {
  const size_t count = CountResolved(&operand);
  if (is_backward_) {
    stream << "Output " << operand << " not ready. " << count << " out of "
           << operand.consumers().size() << " resolved\n";
  } else {
    // Forward, an operand without a producer counts as resolved, so a blocking one has a producer
    // to print.
    stream << "Input " << operand << " not ready (producer "
           << *operand.producer() << ") resolved_count " << count << "\n";
  }
}

// Goes from an instruction to one that it waits for until it comes back.
void InstructionScheduler::PrintCircle(const Instruction* start,
                                       std::ostream& stream) const {
  stream << "Tracing " << *start << "\n";
  std::unordered_set<const Instruction*> visited;
  const Instruction* instruction = start;
  // Inserting fails on the first instruction met again. If a waits for b and b for a, both are
  // printed and the trail ends at a.
  while (visited.insert(instruction).second) {
    stream << instruction->sequence_number() << ": " << *instruction << "\n";
    const Operand* const blocking = FindBlockingOperand(instruction);
    if (blocking == nullptr) break;  // It closes a block that isn't done.
    if (!is_backward_) {
      instruction = blocking->producer();
      continue;
    }
    // Those already issued do not hold the operand up, so the trail follows one that is still
    // missing.
    const auto unissued = std::find_if(
        blocking->consumers().begin(), blocking->consumers().end(),
        [this](const Instruction* i) { return issued_.count(i) == 0; });
    if (unissued == blocking->consumers().end()) break;
    instruction = *unissued;
    // It can never be issued, so this is the reason itself and there is no circle to look for.
    if (!program_->ContainsInstruction(instruction)) {
      stream << *instruction << " is not in the program\n";
      return;
    }
  }
  stream << "Loop: " << *instruction << "\n";
}

void ScheduleInstructions(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Program* program) {
  InstructionScheduler scheduler(processor, options, program,
                                 InstructionScheduler::Direction::kBackward,
                                 std::make_unique<StableScheduler>());
  // Must come before Schedule(), which asks the estimator for its delays.
  if (options.hide_memory_latency >= 3) scheduler.WaitForChannels();
  scheduler.Schedule();
}

}  // namespace korvane::translation
