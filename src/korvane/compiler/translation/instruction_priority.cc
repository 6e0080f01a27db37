/*
 * Finds the longest chains of latencies before and after each instruction, in two passes over a
 * region in program order. The forward pass sets asap from the producers, and its maximum is the
 * length of the region. The backward pass sets alap from the consumers, starting at that length.
 * Both share times_, whose keys also tell which instructions belong to the region.
 */
#include "korvane/compiler/translation/instruction_priority.h"

#include <algorithm>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"

namespace korvane::translation {

InstructionPriority::InstructionPriority(Program* program,
                                         const Instruction* block,
                                         LatencyEstimator* estimator)
    : estimator_(estimator) {
  // FindAsapTime compares sequence numbers, so they have to match the current order.
  program->RenumberInstructions();
  std::vector<const Instruction*> region;
  for (const Instruction* instruction : program->instructions()) {
    // The start has the surrounding block as its head, so it needs a comparison of its own.
    if (instruction == block ||
        IsSurroundingOrSameBlock(block, instruction->block_head())) {
      region.push_back(instruction);
      times_[instruction] = {};
    }
  }
  int32_t length = 0;
  for (const Instruction* instruction : region) {
    const int32_t time = FindAsapTime(instruction);
    times_[instruction].asap = time;
    length = std::max(length, time);
  }
  // Going backward, the alap of a consumer is final before its producers read it.
  for (auto it = region.rbegin(); it != region.rend(); ++it) {
    times_[*it].alap = FindAlapTime(*it, length);
  }
}

int32_t InstructionPriority::AsapTime(const Instruction* instruction) const {
  const auto found = times_.find(instruction);
  CHECK(found != times_.end()) << "Not in the block: " << *instruction;
  return found->second.asap;
}

int32_t InstructionPriority::AlapTime(const Instruction* instruction) const {
  const auto found = times_.find(instruction);
  CHECK(found != times_.end()) << "Not in the block: " << *instruction;
  return found->second.alap;
}

// Both passes ask for each edge, so the estimator must answer the same twice or asap and alap
// would not fit together.
int32_t InstructionPriority::EdgeLatency(const Instruction* producer,
                                         const Instruction* consumer) const {
  return producer->IsLineBufferAccess() && consumer->Opcode() == OPCODE_stall
             ? estimator_->Latency(producer)
             : 1;
}

int32_t InstructionPriority::FindAsapTime(
    const Instruction* instruction) const {
  int32_t time = 0;
  for (const Operand* input : instruction->Inputs()) {
    const Instruction* const producer = input->producer();
    const auto found = times_.find(producer);
    // A producer outside the region, or none at all, does not hold the instruction up.
    if (found == times_.end()) continue;
    // A producer that comes later would still have asap 0 here and give a wrong time.
    CHECK_LT(producer->sequence_number(), instruction->sequence_number())
        << *instruction << " comes before " << *producer;
    time =
        std::max(time, found->second.asap + EdgeLatency(producer, instruction));
  }
  return time;
}

// Without consumers in the region the result is latest. If latest is 10 and a consumer with alap
// 10 is one cycle away, it is 9.
int32_t InstructionPriority::FindAlapTime(const Instruction* instruction,
                                          int32_t latest) const {
  int32_t time = latest;
  for (const Operand* output : instruction->Outputs()) {
    for (const Instruction* consumer : output->consumers()) {
      const auto found = times_.find(consumer);
      if (found == times_.end()) continue;
      time = std::min(time,
                      found->second.alap - EdgeLatency(instruction, consumer));
    }
  }
  return time;
}

}  // namespace korvane::translation
