/*
 * Measures how long the GPU takes to convert one image, with the direction as the benchmark's
 * argument. Context, queue, buffers and program are made before the loop, so that their cost stays
 * out of the result.
 */
#include <memory>
#include <vector>

#include "base/check.h"
#include "benchmark/benchmark.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/layout_converter.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

// The image that goes into a segmentation model, and back.
void BM_Convert(benchmark::State& state) {
  // Comes first because everything below needs a current context, also while it is being
  // destroyed.
  const platform::EglTestHost host;
  const std::unique_ptr<CommandQueue> queue = MakeCommandQueue({});
  const BHWC shape = {1, 256, 256, 3};
  const GlBuffer bhwc = MakeBuffer(std::vector<float>(ElementCount(shape)));
  const GlBuffer phwc4 =
      MakeBuffer(std::vector<float>(Phwc4ElementCount(shape)));
  const bool to_phwc4 = state.range(0) == LayoutConverter::kBhwcToPhwc4;
  LayoutConverter converter;
  CHECK(LayoutConverter::Create(to_phwc4 ? LayoutConverter::kBhwcToPhwc4
                                         : LayoutConverter::kPhwc4ToBhwc,
                                &converter)
            .ok());
  for (auto _ : state) {
    CHECK(converter
              .Convert(shape, to_phwc4 ? bhwc : phwc4, queue.get(),
                       to_phwc4 ? phwc4 : bhwc)
              .ok());
    // Waits until the GPU is done. Without it, an iteration could end when the work is merely
    // submitted.
    glFinish();
  }
}
BENCHMARK(BM_Convert)
    ->ArgName("direction")
    ->Arg(LayoutConverter::kBhwcToPhwc4)
    ->Arg(LayoutConverter::kPhwc4ToBhwc)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace research::ombrin::flow::opengl
