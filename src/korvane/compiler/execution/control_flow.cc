/*
 * Runs the instructions that choose what comes next, by telling the processor to jump, stall or
 * halt. The start and the end of a block find each other through the block handle, and values that
 * cross a boundary are copied from the inputs of one to the outputs of one. For a loop all
 * decisions are made at its start, while its end only jumps back there. Stalls ask the interlock
 * memory first and copy their values once it is open.
 */
#include "korvane/compiler/execution/control_flow.h"

#include <vector>

#include "base/check.h"
#include "korvane/base/wrapping_math.h"
#include "korvane/compiler/representation/block_util.h"

namespace korvane {
namespace {

using Operands = std::vector<Operand*>;

// What stays in its register may still be on its way there.
bool AreSameRegister(const Operand& a, const Operand& b) {
  return a.RegisterType() == b.RegisterType() && a.Index() == b.Index();
}

// Pairs them from these indices on, as far as there are some of both. All are
// read before any is written: the two lists may share registers. What has no
// value yet takes none along.
void CopyValues(const Execution& execution, const Operands& sources,
                size_t first_source, const Operands& destinations,
                size_t first_destination) {
  struct Value {
    Operand* destination;
    ExecutionContext lane;
    int64_t value;
  };
  // Each entry remembers its lane, so the second pass can write without knowing which sources were
  // scalar. With sources t1, t2 and destinations t2, t1, writing at once would leave the old t1 in
  // both.
  std::vector<Value> values;
  for (size_t i = first_source, j = first_destination;
       i < sources.size() && j < destinations.size(); ++i, ++j) {
    const Operand& source = *sources[i];
    Operand* const destination = destinations[j];
    if (!destination->IsRegister() || AreSameRegister(source, *destination)) {
      continue;
    }
    if (source.IsScalar()) {
      if (HasValue(source, execution.context)) {
        values.push_back(
            {destination, execution.context, source.Read(execution.context)});
      }
      continue;
    }
    // The source decides which lanes are copied: if it has a halo, the halo lanes are written too.
    const LaneExtent lanes = LanesOf(source, execution.processor());
    for (int32_t y = 0; y < lanes.height; ++y) {
      for (int32_t x = 0; x < lanes.width; ++x) {
        const ExecutionContext lane = execution.LaneAt(x, y);
        if (HasValue(source, lane)) {
          values.push_back({destination, lane, source.Read(lane)});
        }
      }
    }
  }
  for (const Value& value : values) {
    value.destination->Write(value.lane, value.value);
  }
}

// From the values that enter one boundary of a block to the names that they get
// at the same or the other one.
void CopyThroughBlock(const Execution& execution, const Instruction& from,
                      const Instruction& to) {
  // One index serves both sides, so input i of one boundary belongs to output i of the other. What
  // stands before it is not copied here.
  const auto first = static_cast<size_t>(GetBlockImportIndex(&from));
  CopyValues(execution, from.Inputs(), first, to.Outputs(), first);
}

void JumpBehind(const Execution& execution, const Instruction* end) {
  // The end itself doesn't run, which matters for ends that would jump back.
  execution.processor().Jump(end->address() + 1);
}

const Instruction* EndOf(const Execution& execution) {
  return GetBlockHandleTarget(&execution.instruction);
}

const Instruction* StartOf(const Execution& execution) {
  // An end without a start is a broken program and stops here.
  return CHECK_NOTNULL(GetBlockHandleSource(&execution.instruction));
}

// The end of a block itself, where it stands in an instruction word.
const Instruction& PartOf(const Instruction& end) {
  // In a word, the end has to be the first child.
  return end.IsBlockEnd() ? end : *end.Children().front();
}

int64_t InterlockOf(const Instruction& instruction,
                    const ExecutionContext& context) {
  // With stalli the number is a value read at run time; with stall the operand is the interlock
  // itself and its index counts.
  return instruction.Opcode() == OPCODE_stalli
             ? instruction.Input(0)->Read(context)
             : instruction.Input(0)->Index();
}

}  // namespace

void ExecuteBranch(const Execution& execution) {
  Processor& processor = execution.processor();
  // Only the jump depends on input 0. An output that holds data gets the program counter whether
  // the branch is taken or not.
  if (execution.ReadRaw(0) != 0) processor.JumpDelayed(execution.ReadRaw(1));
  const Operands& outputs = execution.instruction.Outputs();
  if (!outputs.empty() && outputs[0]->IsData()) {
    execution.WriteRaw(0, processor.current_pc());
  }
}

void ExecuteBlockStart(const Execution& execution) {
  if (execution.ReadRaw(1) != 0) JumpBehind(execution, EndOf(execution));
}

void ExecuteBlockEnd(const Execution& execution) {
  // The start runs again after the jump and tests its own input, so it can still leave the block.
  if (execution.ReadRaw(1) != 0) {
    execution.processor().Jump(StartOf(execution)->address());
  }
}

// Runs before every round: first with its own inputs, then with those of the
// endloop that has jumped back.
void ExecuteLoop(const Execution& execution) {
  const Instruction& start = execution.instruction;
  const Instruction* const end_word = EndOf(execution);
  const Instruction& end = PartOf(*end_word);
  const auto read = [&execution](const Instruction& boundary, int index) {
    return boundary.Input(index)->Read(execution.context);
  };
  // Compares with the address of the whole word, as the endloop may be only a part of it. Coming
  // from any other address means that the loop is entered anew.
  const bool is_first_round =
      execution.processor().previous_pc() != end_word->address();
  const Instruction& source = is_first_round ? start : end;
  // From 0 with limit 3 and step 1, rounds run with 0, 1 and 2; at 3 the loop is left. A counter
  // that starts at the limit gets no round, and the inputs of the start go straight to the outputs
  // of the end.
  const int64_t counter =
      is_first_round
          ? read(start, kLoopCounter)
          : base::WrappingAdd(read(end, kLoopCounter), read(end, kLoopStep));
  const bool is_done = counter >= read(start, kLoopLimit);
  const Instruction& receiver = is_done ? end : start;
  // The counter and the decision are computed before this, since the copy may overwrite the
  // registers they were read from.
  CopyThroughBlock(execution, source, receiver);
  receiver.Output(kLoopCounter)->Write(execution.context, counter);
  if (is_done) JumpBehind(execution, end_word);
}

void ExecuteEndloop(const Execution& execution) {
  execution.processor().Jump(StartOf(execution)->address());
}

void ExecuteIf(const Execution& execution) {
  const bool is_true = execution.ReadRaw(1) != 0;
  const Instruction* const end = EndOf(execution);
  // If the condition is false, the values go directly to the outputs of the endif, because the
  // jump skips it. Otherwise they get their names for the body.
  CopyThroughBlock(execution, execution.instruction,
                   is_true ? execution.instruction : PartOf(*end));
  if (!is_true) JumpBehind(execution, end);
}

void ExecuteEndif(const Execution& execution) {
  // Reached only through the body: the values that it has computed get the same names that the
  // other path would have filled.
  CopyThroughBlock(execution, execution.instruction, execution.instruction);
}

bool IsStallBusy(const Instruction& instruction, Processor* processor) {
  const auto index =
      static_cast<int32_t>(InterlockOf(instruction, {processor}));
  Memory* const interlocks = processor->GetMemory(OPERAND_REGISTER_Interlock);
  // An interlock that can't be read doesn't count as busy. So ExecuteWord goes on to run the
  // stall, which then halts.
  return interlocks->IsReadable(index, 0, 0) &&
         interlocks->Read(index, 0, 0, OpcodeName(instruction.Opcode())) != 0;
}

void ExecuteStall(const Execution& execution) {
  const Instruction& instruction = execution.instruction;
  Processor& processor = execution.processor();
  const auto index =
      static_cast<int32_t>(InterlockOf(instruction, execution.context));
  if (!processor.GetMemory(OPERAND_REGISTER_Interlock)
           ->IsReadable(index, 0, 0)) {
    return processor.Halt();
  }
  // Returns before anything is copied or released, as the same instruction runs again later.
  if (IsStallBusy(instruction, &processor)) return processor.Stall();
  processor.OnInterlockRelease(index);
  // Input 0 is the interlock, so input 1 belongs to output 0.
  CopyValues(execution, instruction.Inputs(), 1, instruction.Outputs(), 0);
}

void ExecuteInterrupt(const Execution& execution) {
  // Comes before the check for a callback: without one, only an interrupt whose condition holds is
  // refused.
  if (execution.ReadRaw(0) == 0) return;
  const auto& callback = execution.processor().interrupt_callback();
  if (!execution.Require(callback != nullptr, "Unhandled interrupt")) return;
  callback(static_cast<int32_t>(execution.ReadRaw(1)));
}

void ExecuteAssert(const Execution& execution) {
  if (execution.ReadRaw(0) == 0) {
    execution.processor().FailAssertion(execution.instruction.ToString());
  }
}

}  // namespace korvane
