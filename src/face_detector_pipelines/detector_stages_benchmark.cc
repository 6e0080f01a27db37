/*
 * Measures the time of one RunDetectorStage() call for each stage, with hashed weights and pixels
 * that are made before the timed loop.
 */
#include "benchmark/benchmark.h"
#include "face_detector_pipelines/detector_stages.h"
#include "face_detector_pipelines/test_nets.h"

namespace face_detector_pipelines {
namespace {

// Stages 1 to 4: one window. Stage 0: the tiles of 320 x 240 pixels, on one
// thread.
void BM_Stage(benchmark::State& state) {
  const int stage = static_cast<int>(state.range(0));
  halide_set_num_threads(1);
  StageImage image =
      MakeHashedImage(stage, stage == 0 ? 320 : 44, stage == 0 ? 240 : 44);
  std::vector<Weights> weights = MakeHashedWeights(stage);
  Buffer<int32_t> origin(2);
  origin.fill(0);
  // Stage 0 has two places per window each way, so 26 x 20 places are 13 x 10 windows.
  Buffer<int8_t> result =
      stage == 0 ? Buffer<int8_t>(24, 26, 20)
                 : Buffer<int8_t>(weights.back().filter.dim(0).extent(), 1, 1);
  // Holds pointers to the buffers above, which must outlive the loop.
  const auto buffers = StageArguments(stage, image, origin, weights, result);
  for (auto _ : state)
    benchmark::DoNotOptimize(RunDetectorStage(stage, buffers));
}
BENCHMARK(BM_Stage)->DenseRange(0, kStages - 1);

}  // namespace
}  // namespace face_detector_pipelines
