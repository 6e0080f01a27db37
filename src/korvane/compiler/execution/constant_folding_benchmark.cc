/*
 * Measures how fast EvaluateConstant computes one instruction with three constant inputs; the code
 * is parsed once, before the timed loop, so that only the evaluation itself is counted.
 */
#include <memory>

#include "benchmark/benchmark.h"
#include "korvane/compiler/execution/constant_folding.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

void BM_EvaluateConstant(benchmark::State& state) {
  const std::unique_ptr<Program> program = ReadCode("mad t0 <- 3, 4, 5;\n");
  const Instruction& instruction = *program->FirstInstruction();
  for (auto _ : state) {
    benchmark::DoNotOptimize(EvaluateConstant(*program, instruction));
  }
  state.SetItemsProcessed(state.iterations());
}
BENCHMARK(BM_EvaluateConstant);

}  // namespace
}  // namespace korvane
