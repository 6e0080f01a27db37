#include <cstdint>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/common/plane.h"

namespace wireless_android_camera {
namespace common {
namespace {

void BM_CopyTo(benchmark::State& state) {
  const Plane<uint8_t, 1> from(state.range(0), state.range(1));
  Plane<uint8_t, 1> to(state.range(0), state.range(1));
  for (auto _ : state) benchmark::DoNotOptimize(from.CopyTo(&to));
  state.SetBytesProcessed(state.iterations() * state.range(0) * state.range(1));
}
BENCHMARK(BM_CopyTo)->Args({640, 480})->Args({1920, 1080});

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
