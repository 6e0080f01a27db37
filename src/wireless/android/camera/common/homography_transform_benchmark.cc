/*
 * Times one fit from a full 1920 x 1080 frame to a slightly distorted one; the quads are built
 * outside the loop so that only the solve is measured.
 */
#include "benchmark/benchmark.h"
#include "wireless/android/camera/common/homography_transform.h"

namespace wireless_android_camera {
namespace common {
namespace {

void BM_FitQuadToQuad(benchmark::State& state) {
  Quad from, to;
  from.SetTo(Rectangle(0, 1920, 0, 1080));
  to.Set({20, 5, 1930, 8, 22, 1070, 1925, 1085});
  HomographyTransform transform;
  for (auto _ : state) {
    FitQuadToQuad(&transform, from, to);
    // Keeps the optimiser from dropping a result that nothing else reads.
    benchmark::DoNotOptimize(transform);
  }
}
BENCHMARK(BM_FitQuadToQuad);

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
