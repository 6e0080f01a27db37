/*
 * Runs instructions on a processor, one after the other. ExecuteInLanes takes a whole instruction
 * and decides in which lanes it runs; Execute does the work for one lane and finds the function
 * for an opcode in a table. Instruction words go back from Execute to ExecuteInLanes, since each
 * slot has lanes of its own. A stall is state of the processor: once it is set, Execute does
 * nothing more. The helpers at the end, for lanes, limits and initialized registers, are shared
 * with the other instructions.
 */
#include "korvane/compiler/execution/execution.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/arithmetic.h"
#include "korvane/compiler/execution/control_flow.h"
#include "korvane/compiler/execution/dump.h"
#include "korvane/compiler/execution/floating_point.h"
#include "korvane/compiler/execution/io_transfer.h"
#include "korvane/compiler/execution/lane_exchange.h"
#include "korvane/compiler/execution/lane_status.h"
#include "korvane/compiler/execution/memory_access.h"

namespace korvane {
namespace {

void ExecuteLaneExchange(const Execution& execution) {
  const std::optional<int64_t> value = ReadFromOtherLane(execution);
  // Without a value from the other lane, the output keeps what it had.
  if (value) execution.WriteRaw(0, *value);
}

// Instructions whose class has no base but this.
void ExecuteInstruction(const Execution& execution) {
  switch (execution.opcode()) {
    case OPCODE_branch:
      return ExecuteBranch(execution);
    case OPCODE_vbranch:
      // Doesn't jump: the output just gets the value of input 0.
      return execution.WriteRaw(0, execution.ReadRaw(0));
    case OPCODE_block_start:
      return ExecuteBlockStart(execution);
    case OPCODE_block_end:
      return ExecuteBlockEnd(execution);
    case OPCODE_loop:
      return ExecuteLoop(execution);
    case OPCODE_endloop:
      return ExecuteEndloop(execution);
    case OPCODE_if:
      return ExecuteIf(execution);
    case OPCODE_endif:
      return ExecuteEndif(execution);
    case OPCODE_stall:
    case OPCODE_stalli:
      return ExecuteStall(execution);
    case OPCODE_interrupt:
      return ExecuteInterrupt(execution);
    case OPCODE_assert:
      return ExecuteAssert(execution);
    case OPCODE_terminate:
      return execution.processor().Halt();

    // Nothing to do for these, but Execute still reports them to the processor as executed.
    case OPCODE_snop:
    case OPCODE_membar:
    case OPCODE_membarall:
    case OPCODE_memdep:
      return;

    case OPCODE_ldu:
      return ExecuteLdu(execution);
    case OPCODE_ldw:
      return ExecuteLdw(execution);
    case OPCODE_vstpm:
      return ExecuteVstpm(execution);
    case OPCODE_vldu:
      return ExecuteVldu(execution);

    case OPCODE_dsel:
      return ExecuteDsel(execution);
    case OPCODE_pack:
      return ExecutePack(execution);
    case OPCODE_unpack:
      return ExecuteUnpack(execution);
    case OPCODE_i2f:
      return ExecuteIntegerToFloat(execution);
    case OPCODE_f2i:
      return ExecuteFloatToInteger(execution);

    case OPCODE_makehalo:
      return ExecuteMakehalo(execution);
    case OPCODE_rdstat:
      return ExecuteRdstat(execution);
    case OPCODE_srdstat:
      return ExecuteSrdstat(execution);
    case OPCODE_quadrant:
      return ExecuteQuadrant(execution);
    case OPCODE_is_first_xy:
      return ExecuteIsFirstXy(execution);
    case OPCODE_voteand:
    case OPCODE_voteor:
      return ExecuteVote(execution);

    case OPCODE_ldvec:
    case OPCODE_stvec:
    case OPCODE_ldsheet:
    case OPCODE_stsheet:
    case OPCODE_consume:
    case OPCODE_commit:
      return ExecuteTransfer(execution);
    case OPCODE_startio:
      return ExecuteStartio(execution);
    case OPCODE_startioi:
      return ExecuteStartioi(execution);

    case OPCODE_dump:
      return ExecuteDump(execution);
    case OPCODE_dumpc:
      return ExecuteDumpc(execution);
    case OPCODE_dump32:
      return ExecuteDump32(execution);
    case OPCODE_dumpswfp:
      return ExecuteDumpswfp(execution);

    // Whatever has no case above is taken for a lane exchange, so a new opcode without a base of
    // its own needs a case.
    default:
      return ExecuteLaneExchange(execution);
  }
}

using ExecuteFunction = void (*)(const Execution&);

// By opcode: the function for the base of its class.
constexpr ExecuteFunction kExecuteFunctions[] = {
#define KORVANE_FUNCTION(mnemonic, Base, ...) &Execute##Base,
    KORVANE_OPCODES(KORVANE_FUNCTION)
#undef KORVANE_FUNCTION
};

// All slots run or none: one that has to wait would run the others again.
void ExecuteWord(const Instruction& word, Processor* processor) {
  for (const Instruction* slot : word.Children()) {
    // Asks all stalls before the first slot runs, so nothing has been written yet if the word has
    // to wait.
    if ((slot->Opcode() == OPCODE_stall || slot->Opcode() == OPCODE_stalli) &&
        IsStallBusy(*slot, processor)) {
      return processor->Stall();
    }
  }
  for (const Instruction* slot : word.Children()) {
    // A slot finishes all its lanes before the next one starts.
    ExecuteInLanes(*slot, processor);
  }
}

template <typename Function>
void ForEachLane(Processor* processor, const LaneExtent& lanes,
                 Function function) {
  // The order of the lanes is fixed, with y changing fastest. ExchangeInLanes relies on getting
  // the same order twice.
  for (int32_t x = 0; x < lanes.width; ++x) {
    for (int32_t y = 0; y < lanes.height; ++y) {
      function(ExecutionContext{processor, x, y});
    }
  }
}

// Whether lanes around the array take part. What they hold is never stored in a
// buffer.
bool RunsInHalo(const Instruction& instruction) {
  if (!instruction.RunsInShiftNetwork() ||
      instruction.Opcode() == OPCODE_output) {
    return false;
  }
  // A store runs there only if each input has something to read in these lanes. One vector
  // register without a halo is enough to keep it inside the array.
  return !instruction.IsStore() ||
         std::all_of(instruction.Inputs().begin(), instruction.Inputs().end(),
                     [](const Operand* input) {
                       return input->IsScalar() || input->HasHalo();
                     });
}

// A lane must not see what another one has already written.
void ExchangeInLanes(const Instruction& instruction, Processor* processor,
                     const LaneExtent& lanes) {
  // Holds an entry for each lane, even an empty one, to stay in step with the second pass. If
  // three lanes with 5, 6 and 7 read their left neighbor into the same register, writing at once
  // would carry the 5 through all of them.
  std::vector<std::optional<int64_t>> values;
  ForEachLane(processor, lanes, [&](const ExecutionContext& lane) {
    values.push_back(ReadFromOtherLane({instruction, lane}));
  });
  auto value = values.begin();
  ForEachLane(processor, lanes, [&](const ExecutionContext& lane) {
    if (*value) instruction.Output(0)->Write(lane, **value);
    ++value;
    // This path doesn't go through Execute for the lanes, so it has to report them itself.
    processor->OnExecuted(instruction);
  });
}

}  // namespace

void Execute(const Instruction& instruction, const ExecutionContext& context) {
  Processor* const processor = context.processor;
  // Also stops the remaining children and lanes after one of them has stalled.
  if (processor->is_stalled()) return;
  switch (instruction.Opcode()) {
    case OPCODE_FUSED:
    case OPCODE_BUNDLED:
      // All children run in one lane before the next lane begins, unlike the slots of a word.
      for (const Instruction* child : instruction.Children()) {
        Execute(*child, context);
      }
      break;
    case OPCODE_VLIW:
      ExecuteWord(instruction, processor);
      break;
    default:
      // The table begins with OPCODE_add as entry 0, so the opcodes from there on must be numbered
      // in the order of KORVANE_OPCODES.
      kExecuteFunctions[instruction.Opcode() - OPCODE_add](
          {instruction, context});
  }
  // An instruction that waits has not been executed. One with children is reported after them, in
  // addition to their own reports.
  if (!processor->is_stalled()) processor->OnExecuted(instruction);
}

void ExecuteInLanes(const Instruction& instruction, Processor* processor) {
  // These only tell the compiler that a value is needed.
  if (instruction.Opcode() == OPCODE_undef) return;
  if (instruction.IsScalar()) return Execute(instruction, {processor});
  const LaneExtent lanes = LanesOf(*processor, RunsInHalo(instruction));
  // Must be asked before the plain loop over the lanes, which would let one lane read what another
  // has just written.
  if (HasTrait(instruction.Opcode(), TRAIT_EXCHANGES_LANES)) {
    return ExchangeInLanes(instruction, processor, lanes);
  }
  ForEachLane(processor, lanes, [&instruction](const ExecutionContext& lane) {
    Execute(instruction, lane);
  });
}

int64_t Execution::Convert(int64_t value, int32_t width) const {
  if (!instruction.HasModifier(INSTRUCTION_MODIFIER_sat)) {
    // Without saturation the upper bits are dropped: 32768 in 16 signed bits becomes -32768.
    return base::ExtendBits(value, width, instruction.is_signed());
  }
  // Limits are checked first because Saturate shifts by the width, which has no defined result for
  // 64 bits.
  return HasLimits(width) ? Saturate(value, width, instruction.is_signed()) : 0;
}

int64_t Saturate(int64_t value, int32_t width, bool is_signed) {
  // The width must be below 64. With 16 bits, signed values end at -32768 and 32767, so 40000
  // becomes 32767; unsigned ones end at 0 and 65535, so -5 becomes 0.
  const int64_t max = (int64_t{1} << (is_signed ? width - 1 : width)) - 1;
  return std::clamp(value, is_signed ? -max - 1 : 0, max);
}

LaneExtent LanesOf(const Processor& processor, bool with_halo) {
  const ProcessorConfig& config = processor.config();
  // Halo lanes are numbered behind those of the array: 16 lanes with a halo of 4 make x run from 0
  // to 19.
  return {config.lanes_x + (with_halo ? config.halo_x : 0),
          config.lanes_y + (with_halo ? config.halo_y : 0)};
}

LaneExtent LanesOf(const Operand& operand, const Processor& processor) {
  return LanesOf(processor, operand.HasHalo());
}

bool HasValue(const Operand& operand, const ExecutionContext& lane) {
  // Constants and other operands outside the registers need no earlier write.
  if (!operand.IsRegister()) return true;
  const bool is_scalar = operand.IsScalar();
  // A scalar has one value for all lanes, kept at (0, 0), so the lane of the caller must not be
  // used for it.
  return lane.processor->GetMemory(operand.RegisterType())
      ->IsInitialized(static_cast<int32_t>(operand.Index()),
                      is_scalar ? 0 : lane.x, is_scalar ? 0 : lane.y);
}

}  // namespace korvane
