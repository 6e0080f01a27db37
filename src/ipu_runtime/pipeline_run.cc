/*
 * Runs one pipeline on the image processor, from the first checks to the queued or finished job.
 * Execute holds the hardware's pipeline mutex throughout, refuses what cannot work, then hands the
 * run to a PipelineGraph, which creates nodes, compiles, creates a job, binds values and fits
 * itself to the images, in that order. RunJob then executes the job at once or queues it. Failures
 * up to the job's creation just return; later ones also give up the device.
 */
#include "ipu_runtime/pipeline_run.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "absl/base/thread_annotations.h"
#include "absl/strings/str_cat.h"
#include "absl/synchronization/mutex.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/ipu_hardware.h"
#include "ipu_runtime/pipeline_graph.h"
#include "ipu_runtime/report.h"

namespace ipu_runtime {
namespace {

constexpr int32_t kBlockSize = 4;  // Of line buffers, both ways.

// Checks where a line buffer begins, not its right and bottom bounds. Negative bounds work too: -8
// passes, while -6 leaves -2 and is refused.
bool IsAligned(const InternalBuffer& buffer) {
  if (buffer.left % kBlockSize != 0) {
    ReportUnmet(
        "left % kIpuNocBlockWidth == 0 && \"Clamping bound is not aligned.\"");
    return false;
  }
  if (buffer.top % kBlockSize != 0) {
    ReportUnmet(
        "top % kIpuNocBlockHeight == 0 && \"Clamping bound is not aligned.\"");
    return false;
  }
  return true;
}

// Null after a report.
const PipelineIr* ChooseIr(const PipelineRun& run, int32_t device_hash) {
  // Compiling on the device takes the one pipeline there is, whatever its device_hash; none or
  // several are refused.
  if (run.compilation_mode == CompilationMode::kDynamic) {
    if (run.pipeline_irs.size() == 1) return &run.pipeline_irs[0];
    ReportUnmet("context->num_pipeline_ir_objects == 1");
    return nullptr;
  }
  const auto found =
      std::find_if(run.pipeline_irs.begin(), run.pipeline_irs.end(),
                   [device_hash](const PipelineIr& ir) {
                     return ir.device_hash == device_hash;
                   });
  if (found != run.pipeline_irs.end()) return &*found;
  ReportUnmet("pir_ptr != NULLPIR does not exist for the target device.");
  return nullptr;
}

std::vector<ImxDeviceBuffer*> GetImages(const PipelineRun& run,
                                        PipelineParameter::Kind kind) {
  std::vector<ImxDeviceBuffer*> images;
  for (const PipelineParameter& parameter : run.parameters) {
    // Transferred images of the kind asked for are dereferenced below, so their buffer must not be
    // null. Those without a device handle are left out.
    if (parameter.kind != kind || !parameter.IsTransferred()) continue;
    const DeviceHandle* const handle = FindDeviceHandle(*parameter.buffer);
    if (handle != nullptr) images.push_back(handle->buffer);
  }
  return images;
}

int RunJob(const std::shared_ptr<PipelineGraph>& graph, IpuHardware* hardware)
    ABSL_EXCLUSIVE_LOCKS_REQUIRED(hardware->pipeline_mutex()) {
  const std::vector<ImxDeviceBuffer*> results =
      GetImages(graph->run(), PipelineParameter::kOutput);
  if (!hardware->IsAsync()) {
    if (!Succeeds(ImxExecuteJob(graph->job()),
                  "ImxExecuteJob(context->imx_job)")) {
      return kFailure;
    }
    for (const auto* const result : results) hardware->MarkWritten(result);
    return 0;
  }
  if (!Succeeds(ImxExecuteJobAsync(graph->job()),
                "ImxExecuteJobAsync(context->imx_job)")) {
    return kFailure;
  }
  // The job outlives this call, so the hardware shares ownership of the graph, whose end would
  // delete the job, and is told which images the job reads and writes.
  hardware->KeepForJobs(
      graph, GetImages(graph->run(), PipelineParameter::kInput), results);
  return 0;
}

}  // namespace

int Execute(void* user_context, PipelineRun run) {
  IpuHardware& hardware = IpuHardware::GetInstance();
  absl::MutexLock lock(&hardware.pipeline_mutex());
  ImxDevice* const device = hardware.GetOrAcquireDevice();
  if (device == nullptr)
    return ReportUnmet("get_ipu_hardware_handle() != NULL");
  if (hardware.HasNewOptions()) {
    return ReportUnmet(
        "simulator_options_dirty == falseSimulator options are changed after "
        "the IPU hardware resource was created. The IPU hardware resource "
        "needs to be recreated.");
  }
  const std::string phase =
      absl::StrCat("-", run.name, "-", run.function_names);
  if (!Succeeds(ImxProfilerSetPhaseName(phase.c_str()),
                "ImxProfilerSetPhaseName(profiling_task_name)") ||
      !std::all_of(run.internal_buffers.begin(), run.internal_buffers.end(),
                   IsAligned)) {
    return kFailure;
  }
  for (const auto* const input : GetImages(run, PipelineParameter::kInput)) {
    if (!hardware.IsLost(input)) continue;
    return Report("The image processor failed before it wrote an input.");
  }
  const PipelineIr* const chosen = ChooseIr(run, hardware.device_hash());
  if (chosen == nullptr) return kFailure;
  // Copied because the run, which owns the list of pipelines, is moved into the graph below.
  const PipelineIr ir = *chosen;
  if (ir.size <= 0) return ReportUnmet("pir_size > 0");
  // Has to come before the move, since the graph keeps its run const.
  for (size_t i = 0; i < run.parameters.size(); ++i) {
    run.parameters[i].index = static_cast<int32_t>(i);
  }

  // Shared for the sake of queued jobs. Otherwise this is the last owner, and the graph is deleted
  // before the lock, declared earlier, is released.
  const auto graph = std::make_shared<PipelineGraph>(std::move(run));
  if (graph->CreateNodes(user_context) != 0 ||
      graph->Compile(user_context, ir, device) != 0 ||
      graph->CreateJob() != 0) {
    return kFailure;
  }
  // From here on, the image processor has to answer.
  if (graph->BindParameters() == 0 && graph->FitToImages() == 0 &&
      RunJob(graph, &hardware) == 0) {
    return 0;
  }
  hardware.GiveUpDevice(/*can_copy=*/true);
  return kFailure;
}

}  // namespace ipu_runtime
