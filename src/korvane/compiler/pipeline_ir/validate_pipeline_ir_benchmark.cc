/*
 * Times parsing and validating a serialized pipeline together, and reports the throughput in bytes
 * of its serialized form.
 */
#include <string>

#include "benchmark/benchmark.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"

namespace pipeline_ir {
namespace {

// The largest pipelines have 95 KB.
void BM_ParseAndValidate(benchmark::State& state) {
  // Serialized once ahead of the loop, so that its cost stays out of the timing.
  const std::string bytes = LongPipeline(29).SerializeAsString();
  for (auto _ : state) {
    PipelineIr ir;
    if (!ir.ParseFromString(bytes) || !ValidatePipelineIr(ir).ok()) {
      state.SkipWithError("Refused");
    }
  }
  state.SetBytesProcessed(state.iterations() * bytes.size());
}
BENCHMARK(BM_ParseAndValidate);

}  // namespace
}  // namespace pipeline_ir
