/*
 * Times one install and restore of a default context, including its copy, swap and move.
 */
#include "base/thread_context.h"
#include "benchmark/benchmark.h"

namespace {

void BM_ScopedThreadContext(benchmark::State& state) {
  const ThreadContext context;
  for (auto _ : state) {
    ScopedThreadContext scope(context);
    benchmark::ClobberMemory();
  }
}
BENCHMARK(BM_ScopedThreadContext);

}  // namespace
