/*
 * Times the filtering of a 640 by 480 float image of ones with seven ones along rows and columns.
 * Setup stays outside the timed loop, and filtered is reused between rounds.
 */
#include <benchmark/benchmark.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Sep2DConvolution.h"

FACE_NAMESPACE_BEGIN

namespace {

void BM_Convolve(benchmark::State& state) {
  eim_initLib();
  eim_FloatImage frame;
  frame.size(640, 480);
  frame.fill(1);
  eim_FloatImage filtered;
  eim_Sep2DConvolution convolution;
  convolution.xKernel.size(static_cast<int32>(state.range(0)), false);
  convolution.xKernel.fill(1);
  convolution.yKernel = convolution.xKernel;
  for (auto _ : state) {
    convolution.process(frame, filtered);
    // Keeps the compiler from dropping a result that is never read.
    benchmark::DoNotOptimize(filtered.data);
  }
}
BENCHMARK(BM_Convolve)->Arg(7)->Unit(benchmark::kMillisecond);

}  // namespace

FACE_NAMESPACE_END
