/*
 * Measures how many instructions in a second several passes and the word scheduler get through.
 * BM_Lower writes a long program as text, and in each round reads it anew, hands it to a function
 * pointer and frees it, with the clock running for the middle step only. Run and Schedule give
 * passes and scheduler the one signature that BM_Lower takes.
 */
#include <memory>
#include <string>

#include "benchmark/benchmark.h"
#include "korvane/compiler/machine_specific/emulate_32bit_arithmetic.h"
#include "korvane/compiler/machine_specific/emulate_8bit_arithmetic.h"
#include "korvane/compiler/machine_specific/homogenize_operand_types.h"
#include "korvane/compiler/machine_specific/lower_division.h"
#include "korvane/compiler/machine_specific/lower_multiply.h"
#include "korvane/compiler/machine_specific/lower_synonyms.h"
#include "korvane/compiler/machine_specific/vliw_scheduler.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

constexpr int kInstructions = 5000;

// Fits passes that can be constructed from the program alone.
template <typename Pass>
void Run(Program* program) {
  Pass(program).Translate();
}

void Schedule(Program* program) {
  TranslatorOptions options;
  options.generate_final_pisa = true;
  ScheduleWords({}, options, program);
}

// Instructions in a second. The same one comes again and again, and reads what
// the one before it has computed.
void BM_Lower(benchmark::State& state, void (*lower)(Program*),
              const std::string& opcode) {
  std::string code = "def t0; def t1;";
  // Two defs come first, so that i starts at 2 and 4998 instructions follow: 5000 in all, the
  // number counted below, without the terminate.
  for (int i = 2; i < kInstructions; ++i) {
    code += opcode + " t" + std::to_string(i) + " <- t" +
            std::to_string(i - 1) + ", t0;\n";
  }
  code += "terminate;";
  for (auto _ : state) {
    // The pass changes its program, so that each round needs a fresh one.
    state.PauseTiming();
    std::unique_ptr<Program> program = ReadCode(code);
    state.ResumeTiming();
    lower(program.get());
    state.PauseTiming();
    program.reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(state.iterations() * kInstructions);
}
BENCHMARK_CAPTURE(BM_Lower, Add32Bits, Run<Emulate32bitArithmetic>, "add.b32");
BENCHMARK_CAPTURE(BM_Lower, Multiply32Bits, Run<Emulate32bitArithmetic>,
                  "mul.b32");
BENCHMARK_CAPTURE(BM_Lower, CompareBytes, Run<Emulate8bitArithmetic>, "max.b8");
BENCHMARK_CAPTURE(BM_Lower, Divide, Run<LowerDivision>, "div");
BENCHMARK_CAPTURE(BM_Lower, Multiply, Run<LowerMultiply>, "mul");
BENCHMARK_CAPTURE(BM_Lower, OperandTypes, Run<HomogenizeOperandTypes>, "add");
BENCHMARK_CAPTURE(BM_Lower, Synonyms, Run<LowerSynonyms>, "mul");
BENCHMARK_CAPTURE(BM_Lower, Words, Schedule, "add");

}  // namespace
}  // namespace korvane::translation
