#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

ebs_ObjectSet makeSet() {
  ebs_initLib();
  ebs_ObjectSet set;
  for (int32 id = 0; id < 10000; ++id) set.set(id, ebs_IntObj());
  return set;
}

void BM_CountObjectsOfAClass(benchmark::State& state) {
  const ebs_ObjectSet set = makeSet();
  for (auto _ : state) {
    benchmark::DoNotOptimize(set.count(ebs_IntObj::staticClassId()));
  }
}
BENCHMARK(BM_CountObjectsOfAClass)->Unit(benchmark::kMillisecond);

void BM_ConvertToArray(benchmark::State& state) {
  const ebs_ObjectSet set = makeSet();
  for (auto _ : state) {
    const ebs_ObjectArr arr(set, ebs_CLONE);
    benchmark::DoNotOptimize(&arr);
  }
}
BENCHMARK(BM_ConvertToArray)->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
