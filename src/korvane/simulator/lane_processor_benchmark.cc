/*
 * Measures how many simulated instructions LaneProcessor runs in a second, with a small loop
 * program on 1 by 1 and on 16 by 16 lanes. Processor and program are made once, outside the timed
 * loop.
 */
#include <memory>

#include "benchmark/benchmark.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane {
namespace {

// Instructions in a second.
void BM_RunInLanes(benchmark::State& state) {
  const auto lanes = static_cast<int32_t>(state.range(0));
  LaneProcessor processor(LaneProcessor::ConfigForLanes(lanes, lanes));
  const std::unique_ptr<Program> program = ReadCode(R"(
loop handle0, st0, null, null, t1 <- null, 0, 100, 1, x;
  add t2 <- t1, y;
  mul t3 <- t2, 3;
  shift t4 <- t3, 1, 0;
endloop null, st0, null, null, t1 <- handle0, st0, 100, 1, t4;
terminate;)");
  int64_t steps = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(processor.Run(program.get()).ok());
    // Run counts from 0 again each time, so the steps of all iterations have to be added up here.
    steps += processor.steps();
  }
  state.SetItemsProcessed(steps);
}
BENCHMARK(BM_RunInLanes)->Arg(1)->Arg(16);

}  // namespace
}  // namespace korvane
