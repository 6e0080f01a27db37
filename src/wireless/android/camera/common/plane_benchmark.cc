/*
 * Measures the throughput of copying and filling planes, with a plain memset as the yardstick.
 * Each benchmark builds its planes before the timed loop and derives the bytes processed from the
 * width and height given as arguments.
 */
#include <cstdint>
#include <cstring>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/common/plane.h"

namespace wireless_android_camera {
namespace common {
namespace {

void BM_CopyTo(benchmark::State& state) {
  const Plane<uint8_t, 1> from(state.range(0), state.range(1));
  Plane<uint8_t, 1> to(state.range(0), state.range(1));
  // The target already has the source's size, so no iteration allocates.
  for (auto _ : state) benchmark::DoNotOptimize(from.CopyTo(&to));
  state.SetBytesProcessed(state.iterations() * state.range(0) * state.range(1));
}
BENCHMARK(BM_CopyTo)->Args({640, 480})->Args({1920, 1080});

template <typename T, int C>
void BM_Fill(benchmark::State& state) {
  Plane<T, C> plane(state.range(0), state.range(1));
  typename Plane<T, C>::Pixel value = {};
  for (auto _ : state) {
    // The compiler must take the value as unknown here and the written pixels as read below;
    // otherwise it could specialise the fill for zero or drop it.
    benchmark::DoNotOptimize(value);
    plane.Fill(value);
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * state.range(0) * state.range(1) *
                          sizeof(value));
}
BENCHMARK_TEMPLATE(BM_Fill, uint8_t, 1)->Args({1920, 1080});
BENCHMARK_TEMPLATE(BM_Fill, uint8_t, 2)->Args({960, 540});
BENCHMARK_TEMPLATE(BM_Fill, int16_t, 3)->Args({640, 480});
BENCHMARK_TEMPLATE(BM_Fill, float, 1)->Args({640, 480});
BENCHMARK_TEMPLATE(BM_Fill, float, 2)->Args({640, 480});

// What memory allows.
void BM_Memset(benchmark::State& state) {
  Plane<uint8_t, 1> plane(state.range(0), state.range(1));
  // A plane built from a size has no padding, so one run of width * height bytes covers it.
  const size_t size = state.range(0) * state.range(1);
  for (auto _ : state) {
    std::memset(plane.data, 0, size);
    benchmark::ClobberMemory();
  }
  state.SetBytesProcessed(state.iterations() * size);
}
BENCHMARK(BM_Memset)->Args({1920, 1080});

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
