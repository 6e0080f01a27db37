/*
 * Times the two alignment pipelines, CalcSSEHalide on a single pair of blocks and GradientHalide
 * on small images, with buffers made and filled outside the timed loops.
 */
#include <HalideBuffer.h>
#include <benchmark/benchmark.h>

#include "llv_pipelines/alignment.h"

namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;

void BM_CalcSSE(benchmark::State& state) {
  // The pipeline reads exactly these 16x16 pixels. They differ by 2, so the sum is 256 * 4 = 1024.
  Buffer<int16_t> previous(16, 16), current(16, 16);
  previous.fill(3);
  current.fill(5);
  Buffer<int32_t> sum = Buffer<int32_t>::make_scalar();
  for (auto _ : state)
    benchmark::DoNotOptimize(CalcSSEHalide(previous, current, sum));
}
BENCHMARK(BM_CalcSSE);

// The two coarsest levels of a 1920x1080 frame.
void BM_Gradient(benchmark::State& state) {
  Buffer<uint8_t> image(state.range(0), state.range(1));
  image.fill(5);
  Buffer<int16_t> gradient =
      Buffer<int16_t>::make_interleaved(state.range(0), state.range(1), 2);
  for (auto _ : state)
    benchmark::DoNotOptimize(GradientHalide(image, gradient));
}
BENCHMARK(BM_Gradient)->Args({240, 144})->Args({128, 80});

}  // namespace
}  // namespace llv_pipelines
