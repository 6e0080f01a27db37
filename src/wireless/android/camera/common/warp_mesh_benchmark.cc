/*
 * Times InverseMesh on 33 x 25 vertices that are all shifted by the same amount.
 */
#include "benchmark/benchmark.h"
#include "wireless/android/camera/common/plane_expression.h"
#include "wireless/android/camera/common/warp_mesh.h"

namespace wireless_android_camera {
namespace common {
namespace {

void BM_InverseMesh(benchmark::State& state) {
  WarpMesh mesh(32, 24, {60, 45});
  mesh.GridData() -= Vector2_32f{12, -7};
  // DoNotOptimize keeps the compiler from dropping the unused result.
  for (auto _ : state) benchmark::DoNotOptimize(InverseMesh(mesh));
}
BENCHMARK(BM_InverseMesh);

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
