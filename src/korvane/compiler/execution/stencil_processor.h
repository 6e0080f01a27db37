#ifndef KORVANE_COMPILER_EXECUTION_STENCIL_PROCESSOR_H_
#define KORVANE_COMPILER_EXECUTION_STENCIL_PROCESSOR_H_

#include <cstdint>
#include <ostream>
#include <string>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {

// A processor that runs programs. Whoever derives from it brings the memories.
//
//   processor.LoadProgram(program);
//   while (!processor.Step()) {
//   }
class StencilProcessor : public Processor {
 public:
  explicit StencilProcessor(const ProcessorConfig& config)
      : Processor(nullptr, config) {}

  // From then on, operands find their symbols in this program, which must not
  // change until it has halted. Memories keep their values.
  void LoadProgram(Program* program);
  // Back to the first instruction.
  void Reset();

  // Runs one instruction. Whether the processor has halted.
  bool Step();

  // Writes what each instruction leaves in registers. Null ends it.
  void set_trace(std::ostream* trace) { trace_ = trace; }

 private:
  void TraceOutputs(const Instruction& instruction);
  void TraceOperand(const Operand& operand, int32_t width);
  void TraceRegister(const std::string& name, int32_t bits, int32_t width,
                     std::vector<int64_t> values);

  std::vector<const Instruction*> instructions_;  // By address.
  std::ostream* trace_ = nullptr;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_STENCIL_PROCESSOR_H_
