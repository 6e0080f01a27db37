/*
 * Times handing images of vector RAM to a simulated chip through a pool of eight. Each round
 * acquires an image, sets its first byte, commits it and releases whatever image the commit has
 * left in the pointer.
 */
#include <fcntl.h>

#include "benchmark/benchmark.h"
#include "korvane/host_sw/api/vector_ram_pool.h"
#include "korvane/host_sw/hal/ipu_hardware_hal.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "platform/device_node.h"

namespace imx_internal {
namespace {

// 64 KB of parameters, which are new each time or else the same.
void BM_Commit(benchmark::State& state) {
  korvane::SimulatedIpu ipu(korvane::kTavik);
  const korvane::SimulatedIpuDriver driver(&ipu, "/dev/korvane");
  imx_hal::IpuHardwareHal hal(platform::OpenDeviceNode("/dev/korvane", O_RDWR),
                              &ipu.description());
  const auto allocator = MemoryAllocator::CreateForHeap();
  const auto pool =
      VectorRamPool::Create(*allocator, ipu.description().stp_desc, 8);
  uint8_t value = 0;
  for (auto _ : state) {
    VectorRamImage* image = pool->Acquire(absl::ZeroDuration());
    // With argument 1 the byte counts up and wraps from 255 to 0, so a content returns after 256
    // rounds, long after 8 images could still hold it.
    image->ram().bytes()[0] = state.range(0) != 0 ? ++value : 1;
    benchmark::DoNotOptimize(pool->Commit(&image, &hal));
    pool->Release(image);
  }
}
BENCHMARK(BM_Commit)->Arg(0)->Arg(1);

}  // namespace
}  // namespace imx_internal
