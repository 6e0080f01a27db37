#include "benchmark/benchmark.h"
#include "korvane/host_sw/api/adding_graph.h"
#include "korvane/host_sw/api/device_configuration_timers.h"
#include "korvane/host_sw/api/job.h"
#include "korvane/host_sw/api/processor_upload.h"

// What the host has to do for each frame. The image processor is a simulated
// one, whose own work takes far longer, so no job runs here.
namespace imx_internal {
namespace {

void BM_UnchangedImageDimensions(benchmark::State& state) {
  AddingGraph adding;
  ImxJob* const job = adding.MakeJob();
  AddingGraph::Set("scale_x", 1, job);
  for (auto _ : state) {
    benchmark::DoNotOptimize(ImxStaticUpdateImageDimensionsIfNecessary(job));
  }
  ImxDeleteJob(job);
}
BENCHMARK(BM_UnchangedImageDimensions);

void BM_LateParameter(benchmark::State& state) {
  AddingGraph adding;
  ImxJob* const job = adding.MakeJob();
  for (auto _ : state) {
    benchmark::DoNotOptimize(AddingGraph::Set("amount", 1, job));
  }
  ImxDeleteJob(job);
}
BENCHMARK(BM_LateParameter);

// With and without a table of 256 entries in the memories of all lanes.
void BM_UploadParameters(benchmark::State& state) {
  AddingGraph adding;
  const auto application = adding.graph()->application->Clone();
  for (auto _ : state) {
    DeviceConfigurationTimers timers;
    benchmark::DoNotOptimize(UploadParameters(
        state.range(0) != 0, application.get(), adding.device(), &timers));
  }
}
BENCHMARK(BM_UploadParameters)->Arg(0)->Arg(1);

void BM_CreateJob(benchmark::State& state) {
  AddingGraph adding;
  for (auto _ : state) ImxDeleteJob(adding.MakeJob());
}
BENCHMARK(BM_CreateJob);

}  // namespace
}  // namespace imx_internal
