/*
 * Times RunPipelineTransforms on a synthetic chain of stages, with linearizing and communication
 * optimization on, for merge strategies 0 and 1.
 */
#include <string>
#include <vector>

#include "benchmark/benchmark.h"
#include "korvane/compiler/driver/pipeline_transforms.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::translation {
namespace {

// 40 stages, of which every fourth one also reads an image from further up.
std::string LongPipeline() {
  constexpr int kStages = 40;
  std::string text;
  for (int i = 0; i < kStages; ++i) {
    std::vector<mapping::TestInput> inputs = {
        {i == 0 ? "__in" : "__b" + std::to_string(i - 1), 0, i % 2}};
    // Stage 3 reads __b2 and __b0, stage 7 reads __b6 and __b4. The first extra input falls on i =
    // 3, so the index never drops below 0.
    if (i % 4 == 3) inputs.push_back({"__b" + std::to_string(i - 3)});
    text += mapping::SumStage(
        "s" + std::to_string(i), inputs,
        i + 1 == kStages ? "__out" : "__b" + std::to_string(i));
  }
  return text;
}

void BM_TransformPipeline(benchmark::State& state) {
  const std::string text = LongPipeline();
  TranslatorOptions options;
  options.stage_merge_strategy = static_cast<int>(state.range(0));
  options.linearize_pipeline = true;
  options.optimize_communication = true;
  for (auto _ : state) {
    // The transforms work in place, so each round needs a fresh pipeline, built off the clock.
    state.PauseTiming();
    TestPipeline pipeline = mapping::MakeImagePipeline(text, 512, 256);
    state.ResumeTiming();
    if (!RunPipelineTransforms({}, options, pipeline.get()).ok()) {
      state.SkipWithError("Refused");
    }
    state.PauseTiming();
    // Freed during the pause, as the destructor would otherwise run on the clock.
    pipeline.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(BM_TransformPipeline)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace korvane::translation
