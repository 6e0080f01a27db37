/*
 * Times the temporal filters on a single thread, with planes as large as the pyramid levels of a
 * 1920x1080 frame. Each benchmark makes its maps and its noise pictures before the timed loop, so
 * that the loop holds just the filter call and the check of its result. The previous picture is
 * drawn with another seed than the current one, which gives the filters differences to weigh.
 */
#include <HalideBuffer.h>
#include <benchmark/benchmark.h>

#include "llv_pipelines/test_util.h"
#include "llv_pipelines/wiener_filters.h"

namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;

// The tiles of a 1920x1080 frame, padded as the levels are.
constexpr int kColumns = 120;
// 1080 / 16 is 67.5, so the last row of tiles reaches beyond the frame.
constexpr int kRows = 68;

// A pan of some pixels with little noise.
struct Maps {
  Maps() {
    // Gives (8, 5, 0) for each tile: 8 and 5 full-size pixels, which level 3 rounds to one pixel
    // each way, and no lower limit of the current pixel's influence.
    alignment.for_each_element([this](int x, int y, int component) {
      alignment(x, y, component) = component < 2 ? 8 - 3 * component : 0;
    });
    noise.fill(400);
  }

  Buffer<int16_t> alignment =
      Buffer<int16_t>::make_interleaved(kColumns, kRows, 3);
  Buffer<float> noise{kColumns, kRows};
};

template <typename T>
void FillWithNoise(Buffer<T>* image, int seed) {
  image->for_each_element([&](const int* p) {
    const int channel = image->dimensions() > 2 ? p[2] : 0;
    (*image)(p) = NoisePixel(p[0], p[1], channel + seed) / 8;
  });
}

void BM_Laplace(benchmark::State& state) {
  halide_set_num_threads(1);
  // Pixels along a tile's edge: 16 at level 0, 2 at level 3.
  const int edge = 16 >> state.range(1);
  Maps maps;
  Buffer<int16_t> current(kColumns * edge, kRows * edge),
      previous(kColumns * edge, kRows * edge),
      output(kColumns * edge, kRows * edge);
  FillWithNoise(&current, 0);
  FillWithNoise(&previous, 1);
  const LaplaceWienerFilter filter =
      kLaplaceWienerFilters[state.range(0)][state.range(1)];
  for (auto _ : state) {
    if (filter(nullptr, current, previous, maps.alignment, maps.noise, 0.5f,
               1.15f, 0, 0, kColumns, kRows, 0.1f, output) != 0) {
      state.SkipWithError("refused");
    }
  }
}
BENCHMARK(BM_Laplace)
    ->ArgNames({"speedup", "level"})
    ->ArgsProduct({{0, 1, 2}, {0, 1, 2, 3}})
    ->Unit(benchmark::kMillisecond);

void BM_Gauss(benchmark::State& state) {
  halide_set_num_threads(1);
  const int edge = 16 >> state.range(0);
  Maps maps;
  Buffer<uint8_t> current(kColumns * edge, kRows * edge),
      previous(kColumns * edge, kRows * edge),
      output(kColumns * edge, kRows * edge);
  FillWithNoise(&current, 0);
  FillWithNoise(&previous, 1);
  for (auto _ : state) {
    if (kGaussWienerFilters[state.range(0)](
            nullptr, current, previous, maps.alignment, maps.noise, 0.5f, 0, 0,
            kColumns, kRows, 0.1f, output) != 0) {
      state.SkipWithError("refused");
    }
  }
}
BENCHMARK(BM_Gauss)->ArgName("level")->DenseRange(0, 4)->Unit(
    benchmark::kMillisecond);

void BM_Chroma(benchmark::State& state) {
  halide_set_num_threads(1);
  Maps maps;
  const auto make_plane = [] {
    return Buffer<uint8_t>::make_interleaved(kColumns * 8, kRows * 8, 2);
  };
  Buffer<uint8_t> current = make_plane(), previous = make_plane(),
                  output = make_plane();
  FillWithNoise(&current, 0);
  // The two channels of `current` took noise 0 and 1, so these start at 2.
  FillWithNoise(&previous, 2);
  for (auto _ : state) {
    if (ProfiledUVWienerFilterHalide(nullptr, current, previous, maps.alignment,
                                     maps.noise, 0.5f, 0, 0, kColumns, kRows,
                                     0.1f, output) != 0) {
      state.SkipWithError("refused");
    }
  }
}
BENCHMARK(BM_Chroma)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace llv_pipelines
