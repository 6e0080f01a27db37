#include "absl/synchronization/notification.h"
#include "benchmark/benchmark.h"
#include "thread/thread_pool.h"

namespace {

// From adding a closure to an idle pool until it has run.
void BM_AddToRun(benchmark::State& state) {
  ThreadPool pool(state.range(0));
  pool.StartWorkers();
  for (auto _ : state) {
    absl::Notification done;
    pool.Add([&done] { done.Notify(); });
    done.WaitForNotification();
  }
}
BENCHMARK(BM_AddToRun)->Arg(1)->Arg(4)->UseRealTime();

}  // namespace
