/*
 * Times rigid fits of 10, 70 and 100 points, in the plane against a turned copy and in space
 * against the points themselves.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"

FACE_NAMESPACE_BEGIN

namespace {

// A face of that many nodes.
void BM_Fit2D(benchmark::State& state) {
  ege_Cluster2D src;
  src.grid(static_cast<int32>(state.range(0)) / 5, 5, {0, 0, 100, 120});
  ege_Cluster2D dst = src;
  dst.rotate(0.3f, {});
  for (auto _ : state) benchmark::DoNotOptimize(src.alt(dst, ets_RIGID));
}
BENCHMARK(BM_Fit2D)->Arg(10)->Arg(70)->Arg(100);

void BM_Fit3D(benchmark::State& state) {
  ege_Cluster3D src;
  src.grid(0, 0, 0, static_cast<int32>(state.range(0)) / 5, 5, 1, 10);
  // Depths of 0 to 6 in turn take the grid out of its plane, so the fit has a third direction to
  // find.
  for (int32 i = 0; i < src.size(); ++i) src[i].z = static_cast<float>(i % 7);
  for (auto _ : state) benchmark::DoNotOptimize(src.alt(src, ets_RIGID));
}
BENCHMARK(BM_Fit3D)->Arg(10)->Arg(70)->Arg(100);

}  // namespace

FACE_NAMESPACE_END
