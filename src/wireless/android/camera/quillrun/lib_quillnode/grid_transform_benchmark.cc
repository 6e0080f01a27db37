/*
 * Measures how long it takes to turn a 12 x 12 vertex grid, enlarged by 1.1, into a grid
 * transform; the grid is made before the loop, so its setup is not timed.
 */
#include <vector>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Once per stabilised frame.
void BM_VertexGridToGridTransform(benchmark::State& state) {
  eis::VertexGrid grid(12, 12);
  grid.ResetToIdentity();
  grid.ScaleAroundCenter(1.1f);
  std::vector<float> transform;
  for (auto _ : state) {
    VertexGridToGridTransform(grid, &transform);
    // Keeps the compiler from dropping work whose result is not read.
    benchmark::DoNotOptimize(transform.data());
  }
}
BENCHMARK(BM_VertexGridToGridTransform);

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
