/*
 * Times how long it takes to fill a key set from empty, once with integer keys and once with text
 * keys. Both benchmarks share one loop and differ only in the set type and in the function that
 * turns a random number into a key.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"

FACE_NAMESPACE_BEGIN

namespace {

// 100,000 new keys, in no order.
template <typename Set, typename MakeKey>
void setKeys(benchmark::State& state, const MakeKey& makeKeyA) {
  constexpr int32 kKeys = 100000;
  for (auto _ : state) {
    // Seeded anew in each iteration, so that all iterations insert the same keys in the same
    // order.
    std::mt19937 random(1);
    Set set;
    for (int32 i = 0; i < kKeys; ++i) set.set(makeKeyA(random()));
    benchmark::DoNotOptimize(set);
  }
  state.SetItemsProcessed(state.iterations() * kKeys);
}

void BM_SetIntegerKeys(benchmark::State& state) {
  setKeys<ebs_ObjectISet>(state, [](int64 numberA) { return numberA; });
}
BENCHMARK(BM_SetIntegerKeys)->Unit(benchmark::kMillisecond);

void BM_SetStringKeys(benchmark::State& state) {
  setKeys<ebs_ObjectSSet>(
      state, [](int64 numberA) { return ebs_format("key %lli", numberA); });
}
BENCHMARK(BM_SetStringKeys)->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
