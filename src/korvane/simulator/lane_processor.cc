/*
 * Runs a program step by step on sparse memories and turns what it does wrong into a status. The
 * constructor gives every register file and data memory a SparseMemory that reports errors to
 * AddFault. AddFault keeps the message and halts the processor, which ends the loop in Run, and
 * Run then adds the program counter to the message.
 */
#include "korvane/simulator/lane_processor.h"

#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

std::optional<int64_t> Zero(const SparseMemory::Place&) { return 0; }

}  // namespace

LaneProcessor::LaneProcessor(const ProcessorConfig& config)
    : StencilProcessor(config) {
  const auto create = [this] {
    return std::make_unique<SparseMemory>(
        [this](const std::string& message) { AddFault(message); });
  };
  // In the order of the enum, as GetMemory takes the register type for the index.
  for (int i = 0; i < OPERAND_REGISTER_LAST; ++i) {
    registers_.push_back(create());
  }
  for (int i = 0; i < DATA_MEMORY_COUNT; ++i) memories_.push_back(create());
  set_io_model(&transfers_);
  // Lanes around the array compute with whatever is there. It must not matter.
  static constexpr int64_t kAnything = 0x2BAD;
  // With 4 lanes in a row, x = 3 has no source value, so reading it unwritten stays an error,
  // while x = 4 gives kAnything. The interlocks get their own source below, which has to come
  // after this loop to replace this one.
  for (const auto& memory : registers_) {
    memory->set_source(
        [config](const SparseMemory::Place& lane) -> std::optional<int64_t> {
          if (lane.x < config.lanes_x && lane.y < config.lanes_y) return {};
          return kAnything;
        });
  }
  // Interlocks are always open: transfers take no time.
  GetMemory(OPERAND_REGISTER_Interlock)->set_source(Zero);
  GetDataMemory(DATA_MEMORY_ACCUMULATOR)->set_source(Zero);
}

ProcessorConfig LaneProcessor::ConfigForLanes(int32_t lanes_x,
                                              int32_t lanes_y) {
  ProcessorConfig config;
  config.lanes_x = lanes_x;
  config.lanes_y = lanes_y;
  return config;
}

SparseMemory* LaneProcessor::GetMemory(RegisterType type) {
  return registers_.at(static_cast<size_t>(type)).get();
}

SparseMemory* LaneProcessor::GetDataMemory(DataMemory memory) {
  return memories_.at(static_cast<size_t>(memory)).get();
}

util::Status LaneProcessor::Run(Program* program, int64_t max_steps) {
  fault_.clear();
  LoadProgram(program);
  for (steps_ = 0; !is_halted(); ++steps_) {
    // Checked before the step: with a limit of 100, a program that halts in its 100th step still
    // succeeds.
    if (steps_ == max_steps) {
      return util::OutOfRangeError(
          absl::StrCat("Still runs after ", steps_, " steps"));
    }
    Step();
  }
  if (has_failed_assertion()) fault_ = "An assertion fails";
  if (fault_.empty()) return util::OkStatus();
  return util::FailedPreconditionError(
      absl::StrCat(fault_, " at ", current_pc()));
}

void LaneProcessor::ClearRegisters() {
  for (const auto& memory : registers_) memory->Clear();
}

void LaneProcessor::Refuse(const Instruction& instruction,
                           const std::string& why) {
  AddFault(absl::StrCat(why, " in ", instruction.ToString()));
}

void LaneProcessor::AddFault(const std::string& message) {
  // Later messages are often only consequences, so the first one stays.
  if (fault_.empty()) fault_ = message;
  Halt();
}

}  // namespace korvane
