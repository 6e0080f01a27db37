/*
 * Times the pyramid pipelines on a 1920x1080 picture for the numbers of levels that their tables
 * offer. The benchmark argument is the number of levels, hence the index levels - 1.
 */
#include <HalideBuffer.h>
#include <benchmark/benchmark.h>

#include "llv_pipelines/gaussian_pipelines.h"
#include "llv_pipelines/test_util.h"

// HL_NUM_THREADS=1 measures one thread.
namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;

constexpr int kWidth = 1920, kHeight = 1080;

Buffer<uint8_t> Picture(int width, int height) {
  Buffer<uint8_t> image(width, height, 1);
  // Outputs get noise as well, so their memory has been written to before the timing starts.
  image.for_each_element(
      [&](int x, int y, int c) { image(x, y, c) = NoisePixel(x, y, c); });
  return image;
}

void BM_Downsample(benchmark::State& state) {
  const int levels = state.range(0);
  Buffer<uint8_t> input = Picture(kWidth, kHeight);
  // Two levels make 480x270 of 1920x1080.
  Buffer<uint8_t> output = Picture(kWidth >> levels, kHeight >> levels);
  for (auto _ : state) {
    kGaussianDownsamplers[levels - 1](nullptr, input, output);
  }
}
// Pipelines share their rows out to Halide's worker threads. The calling thread's processor time
// would miss that work, so elapsed time counts.
BENCHMARK(BM_Downsample)->DenseRange(1, 2)->UseRealTime();

void BM_Upsample(benchmark::State& state) {
  const int levels = state.range(0);
  Buffer<uint8_t> input = Picture(kWidth >> levels, kHeight >> levels);
  Buffer<uint8_t> output = Picture(kWidth, kHeight);
  for (auto _ : state) {
    kGaussianUpsamplers[levels - 1](nullptr, input, output);
  }
}
BENCHMARK(BM_Upsample)->DenseRange(1, 2)->UseRealTime();

void BM_Filter(benchmark::State& state) {
  const int levels = state.range(0);
  const bool apply_box_filter = state.range(1);
  Buffer<uint8_t> input = Picture(kWidth, kHeight);
  Buffer<uint8_t> output = Picture(kWidth, kHeight);
  for (auto _ : state) {
    kGaussianFilters[levels - 1](nullptr, input, apply_box_filter, output);
  }
}
// Runs eight combinations: one to four levels, with and without the box filter.
BENCHMARK(BM_Filter)
    ->ArgNames({"levels", "box"})
    ->ArgsProduct({{1, 2, 3, 4}, {0, 1}})
    ->UseRealTime();

}  // namespace
}  // namespace llv_pipelines
