/*
 * Times SplitPipelineShape on a long pipeline, with a target image widened by the benchmark's
 * argument, which must also be the number of stripes that come back.
 */
#include "benchmark/benchmark.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_splitter.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

namespace pipeline_ir {
namespace {

// Fits a pipeline of 60 nodes to an image as many times as wide.
void BM_SplitPipelineShape(benchmark::State& state) {
  const PipelineIr ir = LongPipeline(29);
  PipelineShape target = ir.pipeline_shape();
  for (auto& [id, image] : *target.mutable_stage_shapes()) {
    Range& columns = *image.mutable_dimension(0);
    // The end is inclusive, so with an argument of 3 an end of 1279 becomes 1280 * 3 - 1 = 3839.
    columns.set_end((columns.end() + 1) * state.range(0) - 1);
  }
  target.clear_buffer_shapes();
  for (auto _ : state) {
    const auto stripes =
        SplitPipelineShape(ir.reshape_info(), ir.pipeline_shape(), target);
    if (!stripes.ok() || static_cast<int>(stripes->size()) != state.range(0)) {
      state.SkipWithError("Refused");
    }
  }
}
BENCHMARK(BM_SplitPipelineShape)->Arg(1)->Arg(3);

}  // namespace
}  // namespace pipeline_ir
