/*
 * Moves sheet transfers of a loop across its rounds, so that they overlap with the computation of
 * other rounds. Instructions get their place in a round from a priority that counts steps of
 * dependence. Waits for input loads in the first half go to a cluster that is hoisted, output
 * stores in the second half to one that is sunk. Both clusters are complete before either moves,
 * and at the end the loop drops carried values that have no reader.
 */
#include "korvane/compiler/translation/software_pipelining.h"

#include <cstdint>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/instruction_priority.h"
#include "korvane/compiler/translation/latency_estimator.h"
#include "korvane/compiler/translation/loop_pipelining.h"
#include "korvane/compiler/translation/util/instruction_cluster.h"
#include "korvane/compiler/translation/util/loop_util.h"

namespace korvane::translation {
namespace {

// Transfers of the first half of a round are hoisted, those of the second half
// sunk.
constexpr double kMiddle = 0.5;

// Only the order of instructions counts, not how long they take.
class UnitLatencyEstimator final : public LatencyEstimator {
 public:
  // With the same latency everywhere, a time is the number of steps in a chain of dependent
  // instructions.
  int32_t Latency(const Instruction*) override { return 1; }
};

// The stall stands for the load here, since its place tells when the round needs the sheet. Loads
// from buffers of another type do not count.
bool WaitsForInput(const Instruction& instruction) {
  if (instruction.Opcode() != OPCODE_stall) return false;
  const Instruction* const transfer = ProducerOfFirstInput(&instruction);
  return transfer != nullptr && transfer->Opcode() == OPCODE_ldsheet &&
         GetIoBufferConfiguration(transfer).type == IO_INPUT;
}

bool StoresOutput(const Instruction& instruction) {
  return instruction.Opcode() == OPCODE_stsheet &&
         GetIoBufferConfiguration(&instruction).IsOutputType();
}

// Removes what the loop carries although nobody reads it.
void PruneCarriedValues(Instruction* loop) {
  // The loop and its end list a carried value at the same index, so both lose it together. Going
  // backwards keeps the indices of the values still to be checked. A value stays if either the
  // round or the code behind the loop reads it.
  Instruction* const end = GetBlockHandleTarget(loop);
  const auto is_unread = [](const Operand* operand) {
    return operand->IsRegister() && operand->consumers().empty();
  };
  for (int i = loop->GetNumDataInputs() - 1; i >= GetBlockImportIndex(loop);
       --i) {
    if (!is_unread(loop->Output(i)) || !is_unread(end->Output(i))) continue;
    for (Instruction* boundary : {loop, end}) {
      boundary->RemoveInputAt(i)->DeleteIfUnused();
      boundary->RemoveOutputAt(i)->DeleteIfUnused();
    }
  }
}

}  // namespace

SoftwarePipelining::SoftwarePipelining(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    Instruction* loop)
    : BaseTranslation(program),
      processor_(processor),
      loop_(loop != nullptr ? loop : FindTraversalLoop(*program, /*axis=*/0)) {}

void SoftwarePipelining::Translate() {
  // There may be no loop given and none found along the rows.
  if (loop_ == nullptr) return;
  VLOG(2) << "Software Pipelining: loop " << *loop_;
  UnitLatencyEstimator unit_latency;
  StaticLatencyEstimator latency(processor_);
  const InstructionPriority priority(program_, loop_, &unit_latency);
  const double length = priority.AlapTime(GetBlockHandleTarget(loop_));
  HoistCluster loads(loop_);
  SinkCluster stores(loop_);
  for (Instruction* instruction : program_->instructions()) {
    // Instructions of nested blocks have another head and stay where they are.
    if (instruction->block_head() != loop_) continue;
    if (WaitsForInput(*instruction) &&
        priority.AsapTime(instruction) <= kMiddle * length) {
      loads.TryAdd(instruction);
    } else if (StoresOutput(*instruction) && !LinksRounds(loop_, instruction) &&
               priority.AsapTime(instruction) > latency.Latency(instruction) &&
               priority.AlapTime(instruction) >= kMiddle * length) {
      stores.TryAdd(instruction);
    }
  }
  if (!stores.members().empty()) {
    VLOG(2) << "Sinking cluster: " << stores;
    stores.Move();
  }
  if (!loads.members().empty()) {
    VLOG(2) << "Hoisting cluster: " << loads;
    loads.Move();
  }
  // Runs even if nothing has moved.
  PruneCarriedValues(loop_);
}

}  // namespace korvane::translation
