/*
 * Measures ebs_dotProduct for int8 and float at sizes from 16 to 4096, each four times the last.
 */
#include <benchmark/benchmark.h>

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Type>
void BM_DotProduct(benchmark::State& state) {
  const int32 size = static_cast<int32>(state.range(0));
  std::vector<Type> a(size);
  // Values from -50 to 49 fit int8 as well.
  for (int32 i = 0; i < size; ++i) a[i] = static_cast<Type>(i % 100 - 50);
  for (auto _ : state) {
    // These two make the compiler assume that the array may have changed, so it can't compute the
    // product once before the loop.
    benchmark::DoNotOptimize(a.data());
    benchmark::ClobberMemory();
    benchmark::DoNotOptimize(ebs_dotProduct(a.data(), a.data(), size));
  }
}
BENCHMARK_TEMPLATE(BM_DotProduct, int8)->RangeMultiplier(4)->Range(16, 4096);
BENCHMARK_TEMPLATE(BM_DotProduct, float)->RangeMultiplier(4)->Range(16, 4096);

}  // namespace

FACE_NAMESPACE_END
