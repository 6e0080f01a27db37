#include "benchmark/benchmark.h"
#include "korvane/host_sw/api/job_queue.h"

namespace imx_internal {
namespace {

// From the caller to the queue's thread and back.
void BM_EmptyJob(benchmark::State& state) {
  JobQueue queue(absl::Seconds(10));
  for (auto _ : state) {
    queue.Enqueue([] { return IMX_SUCCESS; });
    benchmark::DoNotOptimize(queue.WaitForQueueEmpty());
  }
}
BENCHMARK(BM_EmptyJob)->UseRealTime();

}  // namespace
}  // namespace imx_internal
