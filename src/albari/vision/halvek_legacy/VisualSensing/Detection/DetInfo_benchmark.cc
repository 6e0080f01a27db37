#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/DetInfo.h"

FACE_NAMESPACE_BEGIN

namespace {

// Raw hits of a scan: around 20 faces in a frame of 640 x 480.
void BM_MergeOverlaps(benchmark::State& state) {
  vde_DetInfoArr hits;
  for (int32 i = 0; i < state.range(0); ++i) {
    const float jitter = static_cast<float>(i * 7919 % 100) / 25;
    hits.append(vde_DetInfo({static_cast<float>(i % 5) * 120 + jitter,
                             static_cast<float>(i / 5 % 4) * 110 + jitter, 2},
                            jitter));
  }
  for (auto _ : state) {
    vde_DetInfoArr merged;
    merged = hits;
    benchmark::DoNotOptimize(merged.mergeOverlaps(0.5f, 24, 24));
  }
}
BENCHMARK(BM_MergeOverlaps)->Arg(100)->Arg(10000);

}  // namespace

FACE_NAMESPACE_END
