#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"

FACE_NAMESPACE_BEGIN

namespace {

// Faces of 1024 values in 4 bits, with and without a weight for each value. The
// last time, the comparison stops after an eighth of them.
void BM_CompareFaces(benchmark::State& state) {
  vqc_initLib();
  ebs_FloatArr weights;
  weights.size(1024, false);
  weights.fill(1);
  ebs_ObjectSet data;
  data.set(vqc_WEIGHTS, weights);
  data.set(vqc_BITS, ebs_makeObj<ebs_IntObj>(4));
  vqc_AdvancedRelator relator;
  relator.data.set(data);
  relator.groupFraction = state.range(0) == 0 ? 0 : 1;
  if (state.range(0) == 2) {
    for (const float threshold : {1e6f, 1e6f, 1e6f}) {
      relator.stageThresholds.append(threshold);
    }
  }
  relator.init();
  vqc_AdvancedCue face1, face2;
  face1.alloc(1024);
  face2.alloc(1024);
  for (auto _ : state) benchmark::DoNotOptimize(relator.sim(face1, face2));
}
BENCHMARK(BM_CompareFaces)->Arg(0)->Arg(1)->Arg(2);

}  // namespace

FACE_NAMESPACE_END
