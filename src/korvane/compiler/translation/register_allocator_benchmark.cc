/*
 * Times the assignment of data registers on random programs of 1000, 5000 and 20000 instructions
 * and reports the rate as instructions per second.
 */
#include <memory>
#include <random>
#include <string>

#include "benchmark/benchmark.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/random_programs.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/register_allocator.h"

namespace korvane::translation {
namespace {

void BM_AllocateRegisters(benchmark::State& state) {
  // The fixed seed gives each run the same program for a given size, so timings can be compared.
  std::mt19937 random(1);
  const std::string code = MakeRandomProgram(
      &random,
      {/*vectors=*/12, /*scalars=*/8, static_cast<int>(state.range(0))});
  const common::hardware::StencilProcessorDescription processor;
  // Allocation rewrites the program, so each iteration reads and prepares a new one while the
  // clock is stopped.
  for (auto _ : state) {
    state.PauseTiming();
    const std::unique_ptr<Program> program = ReadCode(code);
    PrepareVisaProgram(program.get(), processor, {});
    state.ResumeTiming();
    RegisterAllocator(processor, program.get(), DataRegisters(processor))
        .Translate();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_AllocateRegisters)
    ->Arg(1000)
    ->Arg(5000)
    ->Arg(20000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace korvane::translation
