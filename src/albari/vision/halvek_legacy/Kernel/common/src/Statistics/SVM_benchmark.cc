#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/SVM.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Statistics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// A big classifier: 1000 support vectors of 256 features.
void BM_Map(benchmark::State& state, const char* kernelA) {
  est_initLib();
  est_SVM svm;
  svm.vecArr = randomMat(256, 1000, 1);
  svm.cffArr = randomMat(1000, 1, 2)[0];
  if (kernelA != nullptr) svm.kernelRef.create(ebs_classId(kernelA));
  const ets_FloatVec vec = randomMat(256, 1, 3)[0];
  for (auto _ : state) benchmark::DoNotOptimize(svm.map(vec));
}
BENCHMARK_CAPTURE(BM_Map, NoKernel, nullptr);
BENCHMARK_CAPTURE(BM_Map, GaussianKernel, "est_GaussianKernel");

}  // namespace

FACE_NAMESPACE_END
