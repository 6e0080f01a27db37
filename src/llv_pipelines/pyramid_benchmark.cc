/*
 * Times the steps between a 1920x1088 pyramid level and its neighbour of half the size, on one
 * thread. Each benchmark function takes the step as a function pointer, so that the kernels are
 * timed alike on the same flat pictures. Buffers are made and filled before the timed loop, which
 * leaves only the calls in the measurement.
 */
#include <HalideBuffer.h>
#include <benchmark/benchmark.h>

#include "llv_pipelines/pyramid.h"

namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;

// From a camera frame's luma, padded to whole tiles, to the first coarser
// level.
constexpr int kWidth = 1920;
constexpr int kHeight = 1088;

using ReductionEntry = int (*)(halide_buffer_t*, halide_buffer_t*);
using ExpansionEntry = int (*)(halide_buffer_t*, halide_buffer_t*,
                               halide_buffer_t*);

void BM_Reduction(benchmark::State& state, ReductionEntry reduce) {
  halide_set_num_threads(1);
  Buffer<uint8_t> fine(kWidth, kHeight), coarse(kWidth / 2, kHeight / 2);
  fine.fill(100);
  for (auto _ : state) {
    // A refused call returns early and would look very fast, so it is reported as an error
    // instead.
    if (reduce(fine, coarse) != 0) state.SkipWithError("refused");
  }
}
BENCHMARK_CAPTURE(BM_Reduction, 3x3, PyramidGaussUp3x3Halide);
BENCHMARK_CAPTURE(BM_Reduction, 4x4, PyramidGaussUp4x4Halide);
BENCHMARK_CAPTURE(BM_Reduction, 5x5, PyramidGaussUp5x5Halide);

void BM_LaplacianLevel(benchmark::State& state, ExpansionEntry subtract) {
  halide_set_num_threads(1);
  Buffer<uint8_t> fine(kWidth, kHeight), coarse(kWidth / 2, kHeight / 2);
  Buffer<int16_t> laplacian(kWidth, kHeight);
  fine.fill(100);
  coarse.fill(90);
  for (auto _ : state) {
    if (subtract(fine, coarse, laplacian) != 0) state.SkipWithError("refused");
  }
}
BENCHMARK_CAPTURE(BM_LaplacianLevel, 3x3, PyramidLaplaceDown3x3Halide);
BENCHMARK_CAPTURE(BM_LaplacianLevel, 4x4, PyramidLaplaceDown4x4Halide);

void BM_Collapse(benchmark::State& state, ExpansionEntry collapse) {
  halide_set_num_threads(1);
  Buffer<uint8_t> fine(kWidth, kHeight), coarse(kWidth / 2, kHeight / 2);
  Buffer<int16_t> laplacian(kWidth, kHeight);
  coarse.fill(90);
  laplacian.fill(10);
  for (auto _ : state) {
    // The coarser level comes first and the output last, unlike in BM_LaplacianLevel. Both orders
    // fit ExpansionEntry, so the compiler cannot tell them apart.
    if (collapse(coarse, laplacian, fine) != 0) state.SkipWithError("refused");
  }
}
BENCHMARK_CAPTURE(BM_Collapse, 3x3, PyramidDown3x3Halide);
BENCHMARK_CAPTURE(BM_Collapse, 4x4, PyramidDown4x4Halide);

}  // namespace
}  // namespace llv_pipelines
