/*
 * Measures what one VLOG(1) statement costs per pass of the loop.
 */
#include "base/vlog.h"
#include "benchmark/benchmark.h"

namespace {

void BM_DisabledVLog(benchmark::State& state) {
  for (auto _ : state) {
    VLOG(1) << "never";
    benchmark::ClobberMemory();
  }
}
BENCHMARK(BM_DisabledVLog);

}  // namespace
