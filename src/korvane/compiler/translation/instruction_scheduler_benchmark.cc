/*
 * Measures the time to schedule programs of growing size, made of additions without transfers.
 */
#include <cstdint>
#include <memory>
#include <string>

#include "benchmark/benchmark.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/instruction_scheduler.h"

namespace korvane::translation {
namespace {

// Sums that meet again, as filters have them.
std::unique_ptr<Program> MakeProgram(int64_t instructions) {
  std::string code = "mov st0 <- sx;\nmov st1 <- sy;\n";
  for (int64_t i = 2; i < instructions; ++i) {
    // Each sum reads its predecessor and one from halfway back: st10 reads st9 and st5.
    code += "add st" + std::to_string(i) + " <- st" + std::to_string(i - 1) +
            ", st" + std::to_string(i / 2) + ";\n";
  }
  return ReadCode(code);
}

void BM_ScheduleInstructions(benchmark::State& state) {
  const std::unique_ptr<Program> program = MakeProgram(state.range(0));
  // The stable policy leaves this order as it is, so each iteration gets the same input.
  for (auto _ : state) ScheduleInstructions({}, {}, program.get());
  // Counts instructions, which makes the sizes comparable.
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_ScheduleInstructions)->Arg(1000)->Arg(5000)->Arg(20000);

}  // namespace
}  // namespace korvane::translation
