#include "benchmark/benchmark.h"
#include "pellux/base/task_system.h"

namespace pellux {
namespace {

// What a group costs beyond its work: threads, tasks.
void BM_ParallelFor(benchmark::State& state) {
  ThreadPoolTaskSystem system(state.range(0), "benchmark", false, 0);
  Context context;
  context.task_system = &system;
  for (auto _ : state) {
    ParallelFor(state.range(1), context,
                [](int i) { benchmark::DoNotOptimize(i); });
  }
}
BENCHMARK(BM_ParallelFor)->ArgsProduct({{1, 4}, {1, 68}})->UseRealTime();

}  // namespace
}  // namespace pellux
