/*
 * Times how long two mappers take to place chains of 8 and 14 stages, and how long PipelineRunner
 * takes to run a chain of 12. Building pipelines, sizing buffers and clearing the target are kept
 * out of the mappers' time.
 */
#include <string>

#include "base/check.h"
#include "benchmark/benchmark.h"
#include "korvane/compiler/mapping/affinity_mapper.h"
#include "korvane/compiler/mapping/annealing_mapper.h"
#include "korvane/compiler/mapping/buffer_size_calculator.h"
#include "korvane/compiler/mapping/pipeline_runner.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

// Each stage reads the one before and, every third time, an earlier one.
std::string Chain(int num_stages) {
  // For three stages, s0 reads __in, s1 reads __b0, and s2 reads __b1 and __b0 and writes __out.
  std::string text;
  for (int i = 0; i < num_stages; ++i) {
    std::vector<TestInput> inputs = {
        {i == 0 ? "__in" : "__b" + std::to_string(i - 1), -1, 1}};
    if (i % 3 == 2) inputs.push_back({"__b" + std::to_string(i - 2)});
    text += SumStage("s" + std::to_string(i), inputs,
                     i + 1 == num_stages ? "__out" : "__b" + std::to_string(i));
  }
  return text;
}

template <typename Mapper>
void BM_Map(benchmark::State& state) {
  const auto target = MakeWholeTarget(DescribeIpu(kMirlox));
  const std::string text = Chain(static_cast<int>(state.range(0)));
  for (auto _ : state) {
    state.PauseTiming();
    // Each round maps a fresh pipeline, since the last one already carries its placement.
    TestPipeline pipeline = MakeImagePipeline(text, 512, 256);
    BufferSizeCalculator(target->description().stp_desc, {}, pipeline.get())
        .Calculate();
    state.ResumeTiming();
    CHECK(Mapper(pipeline.get(), target.get(), translation::TranslatorOptions())
              .Map()
              .ok());
    state.PauseTiming();
    // Must precede the reset, while the stages and slices that the nodes point to still exist.
    target->ClearMapping();
    pipeline.reset();
    state.ResumeTiming();
  }
}
BENCHMARK_TEMPLATE(BM_Map, AffinityPipelineMapper)
    ->Arg(8)
    ->Arg(14)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(BM_Map, SimulatedAnnealingPipelineMapper)
    ->Arg(8)
    ->Arg(14)
    ->Unit(benchmark::kMillisecond);

// Finds out how many rows the line buffers need.
void BM_RunPipeline(benchmark::State& state) {
  // The argument is the image height, so every round runs over 4000 rows; the runner is new each
  // time, the pipeline is shared.
  const TestPipeline pipeline =
      MakeImagePipeline(Chain(12), 512, static_cast<int32_t>(state.range(0)));
  for (auto _ : state) {
    PipelineRunner runner(analysis::Dimension::kRows, *pipeline, {});
    runner.Run();
  }
}
BENCHMARK(BM_RunPipeline)->Arg(4000)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace korvane::mapping
