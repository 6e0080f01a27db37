/*
 * Picks the next instruction of a schedule by how it changes the set of live values, weighted by
 * their registers. Select() takes the cheapest ready instruction; Issue() then updates the reader
 * counts and turns on which the next costs depend. The same counts serve both directions: forwards
 * they fall from the number of readers to zero, backwards they rise from zero until the writer is
 * issued.
 */
#include "korvane/compiler/translation/working_set_scheduler.h"

#include <algorithm>
#include <limits>

namespace korvane::translation {
namespace {

constexpr int64_t kVectorWeight = 16;

int64_t WeightOf(const Operand& operand) {
  switch (operand.RegisterType()) {
    case OPERAND_REGISTER_NONE:
      return 0;
    case OPERAND_REGISTER_Temp:
    case OPERAND_REGISTER_Shift:
      return kVectorWeight;
    case OPERAND_REGISTER_Sheet:  // There are many.
    case OPERAND_REGISTER_Interlock:
    case OPERAND_REGISTER_ScalarSpill:
      return 1;
    default:
      return operand.IsScalar() ? 1 : kVectorWeight;
  }
}

}  // namespace

// Copies the setting but not the counts: the clone starts with nothing live.
std::unique_ptr<BlockScheduler> WorkingSetScheduler::Clone() const {
  return std::make_unique<WorkingSetScheduler>(takes_turns_);
}

WorkingSetScheduler::Class WorkingSetScheduler::ClassOf(
    const Instruction& instruction) {
  // Comes first, so a scalar memory access counts as memory.
  if (instruction.IsMemoryAccess()) return kMemory;
  return instruction.IsScalar() ? kScalar : kVector;
}

// Equal costs leave the program's order as it is.
Instruction* WorkingSetScheduler::Select() {
  if (ready().empty()) return parent()->FailUnscheduled();
  Instruction* best = nullptr;
  int64_t best_cost = std::numeric_limits<int64_t>::max();
  for (Instruction* instruction : ready()) {
    const int64_t cost = CostOf(*instruction);
    // Of equal ones numbered 3 and 5, a forward schedule takes 3; a backward one, which fills the
    // program from its end, takes 5.
    const bool comes_first =
        best != nullptr &&
        parent()->is_backward() ==
            (instruction->sequence_number() >= best->sequence_number());
    if (cost < best_cost || (cost == best_cost && comes_first)) {
      best = instruction;
      best_cost = cost;
    }
  }
  return best;
}

int64_t WorkingSetScheduler::CostOf(const Instruction& instruction) const {
  const int64_t cost = parent()->is_backward() ? BackwardCost(instruction)
                                               : ForwardCost(instruction);
  return cost + (takes_turns_ ? turns_[ClassOf(instruction)] : 0);
}

// What it reads for the last time is gained, what it writes has to live on.
int64_t WorkingSetScheduler::ForwardCost(const Instruction& instruction) const {
  int64_t cost = 0;
  for (const Operand* input : instruction.Inputs()) {
    // A count of 1 means that this read is the last one left.
    if (LiveCount(*input) == 1) cost -= WeightOf(*input);
  }
  for (const Operand* output : instruction.Outputs()) {
    // Weighted per reader: a vector value read three times costs 48, an unread one nothing.
    cost +=
        static_cast<int64_t>(output->consumers().size()) * WeightOf(*output);
  }
  return cost;
}

// The other way round: what it writes is gained, what it reads has to live
// before it.
int64_t WorkingSetScheduler::BackwardCost(
    const Instruction& instruction) const {
  // Vectors of registers live for other reasons.
  const size_t max_inputs = instruction.Opcode() == OPCODE_vldu ? 2 : 5;
  const size_t inputs = std::min(instruction.Inputs().size(), max_inputs);
  int64_t cost = 0;
  for (size_t i = 0; i < inputs; ++i) {
    const Operand& input = *instruction.Inputs()[i];
    if (!input.IsData()) --cost;
    // No reader was issued yet, so this one is the last in program order and the value becomes
    // live here.
    if (LiveCount(input) == 0) cost += WeightOf(input);
  }
  for (const Operand* output : instruction.Outputs()) {
    // Doubled, so that one written vector (32) makes up for two newly live ones (16 each).
    cost -= 2 * ScarcityWeight(*output);
  }
  const bool is_loop = instruction.Opcode() == OPCODE_loop ||
                       instruction.Opcode() == OPCODE_endloop;
  // Five inputs of 16 make 80 the most that other instructions cost before turns are added, so 160
  // more tends to hold the borders of loops back.
  return is_loop ? cost + 10 * kVectorWeight : cost;
}

// Other registers than those for numbers only count much if half of them are in
// use.
int64_t WorkingSetScheduler::ScarcityWeight(const Operand& operand) const {
  const RegisterType type = operand.RegisterType();
  if (type == OPERAND_REGISTER_NONE || type == OPERAND_REGISTER_Temp ||
      type == OPERAND_REGISTER_Shift || type == OPERAND_REGISTER_ScalarTemp) {
    return WeightOf(operand);
  }
  const int32_t count = parent()->processor().number_of_register.at(type);
  // Of 8 registers, 4 live values keep the plain weight and 5 raise it to 16. The map's size can
  // serve as their number because AddLiveCount() erases entries that reach zero.
  return live_[type].size() > static_cast<size_t>(count / 2)
             ? kVectorWeight
             : WeightOf(operand);
}

int32_t WorkingSetScheduler::LiveCount(const Operand& operand) const {
  const auto& live = live_[operand.RegisterType()];
  const auto found = live.find(&operand);
  return found == live.end() ? 0 : found->second;
}

void WorkingSetScheduler::AddLiveCount(const Operand& operand, int32_t change) {
  const RegisterType type = operand.RegisterType();
  if (type == OPERAND_REGISTER_NONE || change == 0) return;
  const auto entry = live_[type].emplace(&operand, 0).first;
  entry->second += change;
  if (entry->second == 0) live_[type].erase(entry);
}

BlockScheduler::IssueResult WorkingSetScheduler::Issue(
    Instruction* instruction) {
  // A value with three readers goes 3, 2, 1, 0 forwards and 1, 2, 3, 0 backwards, where its writer
  // takes off all three at once.
  const int32_t direction = parent()->is_backward() ? -1 : 1;
  for (const Operand* output : instruction->Outputs()) {
    AddLiveCount(*output,
                 direction * static_cast<int32_t>(output->consumers().size()));
  }
  for (const Operand* input : instruction->Inputs()) {
    AddLiveCount(*input, -direction);
  }
  constexpr int32_t kRise = 8, kFall = 4, kLimit = 16;
  for (int i = 0; i < kClasses; ++i) {
    // At the limit a class falls like the others: issued again and again it goes 8, 16, 12, 20,
    // 16, so turns stay between 0 and 20.
    if (i == ClassOf(*instruction) && turns_[i] < kLimit) {
      turns_[i] += kRise;
    } else if (turns_[i] >= kFall) {
      turns_[i] -= kFall;
    }
  }
  return BlockScheduler::Issue(instruction);
}

void MinimizeLiveness(
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Program* program) {
  InstructionScheduler(
      processor, options, program, InstructionScheduler::Direction::kBackward,
      std::make_unique<WorkingSetScheduler>(options.use_slot_aware_scheduler))
      .Schedule();
}

}  // namespace korvane::translation
