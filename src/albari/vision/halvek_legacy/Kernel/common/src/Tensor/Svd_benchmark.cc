/*
 * Times the full decomposition of one random square matrix for each size; the input is built
 * before the timed loop, and u, w and v are reused between rounds.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Svd.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_Svd(benchmark::State& state) {
  const int32 size = static_cast<int32>(state.range(0));
  const ets_FloatMat mat = randomMat(size, size, 1);
  ets_FloatMat u, v;
  ets_FloatVec w;
  for (auto _ : state) {
    ets_svd(mat, u, w, v);
    benchmark::DoNotOptimize(w.data);
  }
}
// 3 x 3 is the fit of a face's landmarks.
BENCHMARK(BM_Svd)->Arg(3)->Arg(30);

}  // namespace

FACE_NAMESPACE_END
