/*
 * Measures the time for one score from a network of 16 and 1 neurons, in both its trainable and
 * its fast form, with 40 and with 400 inputs.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/FastMlpNet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/MlpNet.h"

FACE_NAMESPACE_BEGIN

namespace {

// A score from the features of one face.
template <typename Net>
void BM_Recall(benchmark::State& state) {
  enn_initLib();
  ebs_FloatArr features;
  features.size(static_cast<int32>(state.range(0)), false);
  features.fill(0.5f);
  enn_MlpNet mlpNet;
  mlpNet.append(16);
  mlpNet.append(1);
  // This recall settles the number of inputs and creates the weights, so the assignment below
  // takes over a complete network.
  mlpNet.recall(features);
  Net net;
  net = mlpNet;
  for (auto _ : state) benchmark::DoNotOptimize(net.activity(features));
}
BENCHMARK_TEMPLATE(BM_Recall, enn_MlpNet)->Arg(40)->Arg(400);
BENCHMARK_TEMPLATE(BM_Recall, enn_FastMlpNet)->Arg(40)->Arg(400);

}  // namespace

FACE_NAMESPACE_END
