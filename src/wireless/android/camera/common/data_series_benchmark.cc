#include <cstdint>
#include <vector>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/common/data_series.h"

namespace wireless_android_camera {
namespace common {
namespace {

void BM_Access(benchmark::State& state) {
  DataSeries<float> series(30);
  series[100] = 1;
  for (auto _ : state) benchmark::DoNotOptimize(series[100]);
}
BENCHMARK(BM_Access);

// The largest metadata that the host sends, as float and as another type.
void BM_WriteLensShadingMap(benchmark::State& state) {
  DataSeries<float[884]> series(3);
  const std::vector<double> source(884, 0.5);
  int64_t id = 0;
  for (auto _ : state) {
    series.WriteData(source.data(), state.range(0), 884, 0, id++);
  }
}
BENCHMARK(BM_WriteLensShadingMap)
    ->ArgName("type")
    ->Arg(kFloatCode)
    ->Arg(kInt32Code)
    ->Arg(kDoubleCode);

// Once every frame of the ring has its pixels.
void BM_WriteFrame(benchmark::State& state) {
  DataSeries<QuillFrame> series(3);
  series.SetSideInfo("width", 1920);
  series.SetSideInfo("height", 1080);
  int64_t id = 0;
  while (id < 3) series.Write(id++);
  for (auto _ : state) benchmark::DoNotOptimize(series.Write(id++));
}
BENCHMARK(BM_WriteFrame);

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
