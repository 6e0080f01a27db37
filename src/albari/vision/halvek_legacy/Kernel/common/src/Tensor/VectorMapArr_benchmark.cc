/*
 * Times mapping a point through a chain of one and of four default 2D maps, to show the cost of
 * each further map.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMapArr.h"

FACE_NAMESPACE_BEGIN

namespace {

// Through so many maps.
void BM_MapPoint(benchmark::State& state) {
  ets_initLib();
  ebs_ObjectArr maps;
  maps.setSize(static_cast<int32>(state.range(0)));
  maps.createAll(ets_Float2DAlt::staticClassId());
  ets_VectorMap2DArr chain;
  chain.copy(maps);
  ets_Float2DVec point(1, 2);
  // Each result is the next input, so the calls can't overlap or be dropped.
  for (auto _ : state) benchmark::DoNotOptimize(point = chain.mapVec(point));
}
BENCHMARK(BM_MapPoint)->Arg(1)->Arg(4);

}  // namespace

FACE_NAMESPACE_END
