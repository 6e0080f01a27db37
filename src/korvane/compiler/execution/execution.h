#ifndef KORVANE_COMPILER_EXECUTION_EXECUTION_H_
#define KORVANE_COMPILER_EXECUTION_EXECUTION_H_

#include <cstdint>
#include <string>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane {

// Runs an instruction for one lane, or for the scalar unit:
//
//   Execute(*add, program->ConstantContext());
//
// Does nothing while the processor is stalled.
void Execute(const Instruction& instruction, const ExecutionContext& context);

// In all lanes one after the other, or once if the instruction is scalar.
// Instructions of the shift network also run in the halo.
void ExecuteInLanes(const Instruction& instruction, Processor* processor);

// One instruction at work in one lane: what the functions that implement
// instructions need. Indices count inputs and outputs.
class Execution {
 public:
  Execution(const Instruction& instruction, const ExecutionContext& context)
      : instruction(instruction), context(context) {}

  Processor& processor() const { return *context.processor; }
  korvane::Opcode opcode() const { return instruction.Opcode(); }
  const char* mnemonic() const { return OpcodeName(opcode()); }
  int32_t width() const { return instruction.width(); }

  // As the register holds it, and as the instruction takes it.
  int64_t ReadRaw(int index) const {
    return instruction.Input(index)->Read(context);
  }
  int64_t Read(int index) const {
    return instruction.ConvertInput(ReadRaw(index), width());
  }
  int64_t ReadRawInLane(int index, int64_t x, int64_t y) const {
    return instruction.Input(index)->Read(LaneAt(x, y));
  }
  ExecutionContext LaneAt(int64_t x, int64_t y) const {
    return {context.processor, static_cast<int32_t>(x),
            static_cast<int32_t>(y)};
  }

  void WriteRaw(int index, int64_t value) const {
    instruction.Output(index)->Write(context, value);
  }
  void Write(int index, int64_t value) const {
    WriteRaw(index, Convert(value, width()));
  }

  // A result as a register of this width takes it: cut off, or saturated if the
  // instruction asks for it.
  int64_t Convert(int64_t value, int32_t width) const;

  common::hardware::ProcessorFeatures features() const {
    return FeaturesOf(processor().config().isa_version);
  }
  // See Processor::Refuse().
  void Refuse(const std::string& why) const {
    processor().Refuse(instruction, why);
  }
  // Refuses unless the condition holds, and returns it.
  bool Require(bool condition, const char* what) const {
    if (!condition) Refuse(what);
    return condition;
  }
  // Whether numbers of this width have limits to saturate to. Refuses others.
  bool HasLimits(int32_t width) const {
    if (width == 8 || width == 16 || width == 32) return true;
    Refuse("Unsupported instruction width: " + std::to_string(width));
    return false;
  }

  const Instruction& instruction;
  const ExecutionContext& context;
};

// The nearest number that fits into this many bits, fewer than 64.
int64_t Saturate(int64_t value, int32_t width, bool is_signed);

struct LaneExtent {
  int32_t width;
  int32_t height;
};
LaneExtent LanesOf(const Processor& processor, bool with_halo);
// Those of an operand, the halo included if it has one.
LaneExtent LanesOf(const Operand& operand, const Processor& processor);

// False where nothing was written, as in lanes that a transfer did not reach.
bool HasValue(const Operand& operand, const ExecutionContext& lane);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_EXECUTION_H_
