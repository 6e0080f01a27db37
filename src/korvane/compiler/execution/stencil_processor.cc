/*
 * Runs a loaded program, one instruction for each Step, and writes the registers that it leaves to
 * the trace if there is one. LoadProgram numbers the instructions by their place in the list, and
 * the program counter is an index into that same list. Step sets up the counters before the lanes
 * run, and afterwards looks at the flags to see whether the instruction stalled or halted the
 * processor.
 */
#include "korvane/compiler/execution/stencil_processor.h"

#include <string>
#include <utility>

#include "base/check.h"
#include "korvane/compiler/execution/execution.h"
#include "korvane/compiler/trace/register_record.h"

namespace korvane {

void StencilProcessor::LoadProgram(Program* program) {
  program_ = program;
  instructions_.clear();
  for (Instruction* instruction : program->instructions()) {
    // Taken before the instruction is added, so the first has address 0 and each address equals
    // its index.
    instruction->set_address(static_cast<int32_t>(instructions_.size()));
    instructions_.push_back(instruction);
  }
  Reset();
}

void StencilProcessor::Reset() {
  pc_ = 0;
  current_pc_ = kNoAddress;
  previous_pc_ = kNoAddress;
  delayed_jump_ = kNoAddress;
  is_stalled_ = false;
  is_halted_ = false;
  has_failed_assertion_ = false;
}

bool StencilProcessor::Step() {
  // Once halted, further steps change nothing until Reset.
  if (is_halted_) return true;
  CHECK(pc_ >= 0 && pc_ < static_cast<int64_t>(instructions_.size()))
      << "No instruction at " << pc_ << " in " << program_->name();
  // No current address means that nothing has run since Reset, so each new start gets its own
  // line.
  if (trace_ != nullptr && current_pc_ == kNoAddress) {
    *trace_ << "LAUNCH stp_id:" << config_.id << std::endl;
  }

  const int64_t address = pc_;
  // Taken out before the instruction runs, so that a jump left there by this one waits for the
  // next Step. If the instruction at 5 jumps to 20, the one at 6 still runs, and then comes 20.
  const int64_t jump = std::exchange(delayed_jump_, kNoAddress);
  previous_pc_ = std::exchange(current_pc_, address);
  pc_ = jump == kNoAddress ? address + 1 : jump;
  is_stalled_ = false;
  const Instruction& instruction = *instructions_[static_cast<size_t>(address)];
  ExecuteInLanes(instruction, this);
  // A stalled instruction runs again in the next Step, so the counter and the jump that was due
  // after it are put back. It is traced only when it gets through.
  if (is_stalled_) {
    pc_ = address;
    delayed_jump_ = jump;
  } else if (trace_ != nullptr) {
    TraceRegister("pc", 16, 1, {address});
    TraceOutputs(instruction);
  }
  return is_halted_;
}

void StencilProcessor::TraceOutputs(const Instruction& instruction) {
  // A bundle is traced slot by slot, as each slot has its own outputs and width.
  if (instruction.Opcode() == OPCODE_VLIW) {
    for (const Instruction* slot : instruction.Children()) TraceOutputs(*slot);
    return;
  }
  if (instruction.Opcode() == OPCODE_output) {
    TraceOperand(*instruction.Input(instruction.GetNumDataInputs() - 1),
                 instruction.width());
    return;
  }
  for (const Operand* output : instruction.Outputs()) {
    if (output->IsRegister() &&
        (output->Meta() & (OPERAND_SRAM | OPERAND_SPECIAL)) == 0 &&
        output->RegisterType() != OPERAND_REGISTER_Handle) {
      TraceOperand(*output, instruction.width());
    }
  }
}

void StencilProcessor::TraceOperand(const Operand& operand, int32_t width) {
  const LaneExtent lanes =
      operand.IsScalar() ? LaneExtent{1, 1} : LanesOf(operand, *this);
  std::vector<int64_t> values;
  for (int32_t y = 0; y < lanes.height; ++y) {
    for (int32_t x = 0; x < lanes.width; ++x) {
      const ExecutionContext lane = {this, x, y};
      // Lanes without a value get a marker and not a gap, because the record finds its rows by the
      // width alone.
      values.push_back(HasValue(operand, lane) ? operand.Read(lane)
                                               : kUnknownValue);
    }
  }
  // A predicate counts as one bit, whatever the width of the instruction that sets it.
  TraceRegister(operand.ToString(), operand.IsPredicate() ? 1 : width,
                lanes.width, std::move(values));
}

void StencilProcessor::TraceRegister(const std::string& name, int32_t bits,
                                     int32_t width,
                                     std::vector<int64_t> values) {
  RegisterRecord record;
  record.location = {std::to_string(config_.id), current_pc_, name};
  record.bits = bits;
  record.width = width;
  record.values = std::move(values);
  *trace_ << "REGISTER " << record << std::endl;
}

}  // namespace korvane
