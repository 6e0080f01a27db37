/*
 * Measures how fast single components are written to and read back from a 640 x 480 image in host
 * memory, once in rows and once in tiles.
 */
#include "benchmark/benchmark.h"
#include "korvane/interfaces/software/buffer_description.h"

namespace common::software {
namespace {

void BM_WriteAndReadComponents(benchmark::State& state) {
  BufferDescription image(static_cast<BufferLayout>(state.range(0)), 640, 480,
                          1, 16, 1);
  if (!image.AllocateHostMemory()) return state.SkipWithError("no memory");
  for (auto _ : state) {
    int64_t sum = 0;
    for (int64_t y = 0; y < image.height; ++y) {
      for (int64_t x = 0; x < image.width; ++x) {
        image.WriteComponent(x, y, 0, x);
        sum += image.ReadComponent(x, y, 0);
      }
    }
    // Nothing else uses the sum, so without this the compiler could drop the reads.
    benchmark::DoNotOptimize(sum);
  }
  // One item is a write together with its read.
  state.SetItemsProcessed(state.iterations() * image.width * image.height);
  image.FreeHostMemory();
}
BENCHMARK(BM_WriteAndReadComponents)
    ->Arg(BUFFER_LAYOUT_LINEAR)
    ->Arg(BUFFER_LAYOUT_TILED);

}  // namespace
}  // namespace common::software
