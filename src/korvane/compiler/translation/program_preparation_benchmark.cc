/*
 * Times the preparation of a large random program, the analyses that run on a prepared one, and
 * the threading of one much rewritten register through a loop. The preparation and threading
 * benchmarks change their program, so they build a fresh one in each round while the clock stands.
 * The analysis benchmark shares one prepared program among its rounds.
 */
#include <memory>
#include <random>
#include <vector>

#include "benchmark/benchmark.h"
#include "korvane/compiler/analysis/dependency_analysis.h"
#include "korvane/compiler/analysis/traversal_info.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/random_programs.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"

namespace korvane::translation {
namespace {

constexpr int kSize = 5000;  // Instructions.

std::unique_ptr<Program> MakeProgram() {
  // The seed is fixed, so that rounds and runs work on the same program and their times can be
  // compared.
  std::mt19937 random(3);
  RandomProgramOptions options;
  options.size = kSize;
  return ReadCode(MakeRandomProgram(&random, options) + "terminate;");
}

void BM_Prepare(benchmark::State& state) {
  for (auto _ : state) {
    // Reading the code and freeing the program would otherwise count as preparation.
    state.PauseTiming();
    std::unique_ptr<Program> program = MakeProgram();
    state.ResumeTiming();
    PrepareVisaProgram(program.get(), {}, {});
    state.PauseTiming();
    program.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(BM_Prepare)->Unit(benchmark::kMillisecond);

// What passes ask for again and again.
void BM_Analysis(benchmark::State& state, void (*analyze)(Program*)) {
  const std::unique_ptr<Program> program = MakeProgram();
  // This happens once, before the loop, and isn't part of the measured time.
  PrepareVisaProgram(program.get(), {}, {});
  for (auto _ : state) analyze(program.get());
}
BENCHMARK_CAPTURE(BM_Analysis, VerifyProgram,
                  [](Program* program) { VerifyProgram(*program); });
BENCHMARK_CAPTURE(BM_Analysis, FindIoBuffers,
                  [](Program* program) { FindIoBuffers(program, {}, {}); });
BENCHMARK_CAPTURE(BM_Analysis, InferBounds, InferBounds);
BENCHMARK_CAPTURE(BM_Analysis, InferAlignments, InferAlignments);
BENCHMARK_CAPTURE(BM_Analysis, TraversalInfo,
                  [](Program* program) { TraversalInfo info(program); });
BENCHMARK_CAPTURE(BM_Analysis, DependencyAnalysis, [](Program* program) {
  // Renumbering is measured along with the query. DoNotOptimize keeps the compiler from dropping a
  // call whose result nobody uses.
  program->RenumberInstructions();
  benchmark::DoNotOptimize(DependencyAnalysis().DependsOn(
      program->PreviousInstruction(program->LastInstruction()),
      program->FirstInstruction()));
});

// One register that a loop changes all the time.
void BM_ThreadValue(benchmark::State& state) {
  // The text writes t0 5001 times: once before the loop and 5000 times in it.
  std::string code = "mov t0 <- 0; loop st0 <- 0, 3, 1;\n";
  for (int i = 0; i < kSize; ++i) code += "add t0 <- t0, 1;\n";
  code += "endloop; mov t1 <- t0; terminate;";
  for (auto _ : state) {
    state.PauseTiming();
    std::unique_ptr<Program> program = ReadCode(code);
    ProcessLoops(program.get());
    // ProcessLoops comes first, and the versions are gathered from what it leaves, again without
    // the clock.
    std::vector<Operand*> versions;
    for (const Instruction* instruction : program->instructions()) {
      for (Operand* output : instruction->Outputs()) {
        if (output->ToString() == "t0") versions.push_back(output);
      }
    }
    state.ResumeTiming();
    ThreadValueThroughBlocks(versions);
    state.PauseTiming();
    program.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(BM_ThreadValue);

}  // namespace
}  // namespace korvane::translation
