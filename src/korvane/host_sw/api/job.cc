/*
 * Ties a compiled graph to its images and parameters, and runs it either on the caller's thread or
 * from the device's job queue. SetBuffers fills transfers_, which checking, running and marking of
 * outputs all read later, while late parameters go into the job's own copy of the application.
 * UpdateImageDimensions may change the graph itself and then takes over its stripes. These three
 * first wait for queued work, as that reads the same members. The Imx functions at the end are
 * thin entry points, and those that execute also apply the loop count flag.
 */
#include "korvane/host_sw/api/job.h"

#include <algorithm>
#include <string>
#include <utility>

#include "base/file_path.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/host_sw/api/device_buffer.h"
#include "korvane/host_sw/api/execution_platform.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/image_resizer.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/late_parameters.h"
#include "korvane/host_sw/api/layout_resizer.h"
#include "korvane/host_sw/api/memory_allocator.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/pending_commands.h"
#include "korvane/host_sw/api/replay_configuration.h"
#include "korvane/host_sw/api/tmp_image.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/host_sw/profile/profiler.h"
#include "util/task/status_builder.h"

using common::software::BufferDescription;
using imx_internal::GetJobTimeout;
using imx_internal::MemoryAllocator;
using imx_internal::SendPendingCommands;
using imx_internal::WaitForCommands;
using korvane::Profiler;

namespace {

// For developers, if they want it.
void DumpImage(const util::StatusOr<BufferDescription>& image,
               const std::string& graph_name, const std::string& name) {
  // With a dump path "/d", graph "g" and image "in", the file is "/d/g/in.tmp". An empty path
  // turns dumping off, and an image that could not be described is skipped, so callers can pass on
  // a result they have not checked.
  const std::string dump_path = FlagValue(FLAGS_dump_path);
  if (dump_path.empty() || !image.ok()) return;
  imx_internal::WriteTmpImage(
      *image, base::JoinPath(dump_path, graph_name) + "/" + name + ".tmp");
}

}  // namespace

// The application is cloned, so that late parameters and stripe values of this job do not reach
// other jobs of the graph. The stripes are shared instead: a job keeps those it has, even when the
// graph gets new ones.
ImxJob::ImxJob(ImxCompiledGraph* graph)
    : graph_(*graph),
      device_(*graph->device),
      hal_(device_.hal()),
      application_(graph->application->Clone()),
      stripes_(graph->stripes) {
  // Points into the graph's own list, whose nodes therefore must not move while the job exists.
  // Each transfer starts without a binding.
  for (const auto& node : graph->transfer_nodes) transfers_.push_back({&node});
}

// Queued work holds a plain pointer to this job, so the members must stay until that work is gone.
ImxJob::~ImxJob() { WaitForQueue(); }

void ImxJob::WaitForQueue() const {
  // Has no timeout. Once notified, a notification stays so, and later calls return at once.
  if (queue_is_done_ != nullptr) queue_is_done_->WaitForNotification();
}

util::StatusOr<BufferDescription> ImxJob::DescribeImage(
    const Transfer& transfer) const {
  const ImxBufferConfig& binding = transfer.binding;
  ASSIGN_OR_RETURN(BufferDescription image, imx_internal::DescribeTransferImage(
                                                *transfer.node->node, binding));
  // Camera links have no device buffer, so the checks and the addresses below are not for them.
  if (transfer.node->mipi.has_value()) return image;
  ImxDeviceBuffer* const buffer = binding.device_buffer;
  // A missing buffer and one that cannot be mapped both end up as null here, and the one check
  // below covers them.
  uint8_t* const bytes = buffer == nullptr ? nullptr : buffer->Map();
  const int64_t offset = binding.offset_in_bytes;
  if (binding.buffer_type != IMX_DEVICE_BUFFER || bytes == nullptr) {
    return util::MakeInvalidArgumentStatus()
           << "No device buffer for " << transfer.node->name;
  }
  const auto size = static_cast<int64_t>(buffer->size());
  // The offset is checked first, so that size - offset cannot be negative. With 4096 bytes and an
  // offset of 1024, an image may use up to 3072 bytes.
  if (offset < 0 || offset > size || image.ComputeUsedSize() > size - offset) {
    return util::MakeInvalidArgumentStatus()
           << "The buffer for " << transfer.node->name << " has " << size
           << " bytes, too few for " << image << " at " << offset;
  }
  image.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  // The address already includes the offset. The shared handle stands for the whole buffer, so the
  // offset goes with it separately.
  image.base_address =
      static_cast<int64_t>(reinterpret_cast<uintptr_t>(bytes + offset));
  image.shareable = buffer->share_handle() >= 0;
  image.share_fd = buffer->share_handle();
  image.share_offset_bytes = offset;
  return image;
}

// Gives a buffer to each of the graph's own images that has none yet. One that the caller has
// bound, or that got its buffer in an earlier call, is left as it is.
ImxError ImxJob::CreateOwnBuffers() {
  const MemoryAllocator* const allocator = MemoryAllocator::GetInstance();
  for (const auto& node : graph_.own_nodes) {
    // Relies on each own node also being among the graph's transfer nodes.
    const auto transfer = std::find_if(
        transfers_.begin(), transfers_.end(),
        [&node](const Transfer& t) { return t.node->node == node.get(); });
    if (transfer->is_bound) continue;
    const auto image = imx_internal::DescribeTransferImage(*node, {});
    // A missing allocator matters only here, when an own image really needs a buffer.
    if (!image.ok() || allocator == nullptr) return IMX_FAILURE;
    auto buffer = imx_internal::CreateDeviceBuffer(
        *allocator, static_cast<uint64_t>(image->ComputeSize()), {});
    if (buffer == nullptr) return IMX_OUT_OF_MEMORY;
    // The binding only borrows the buffer. own_buffers_ keeps it until the job is deleted, even if
    // the caller binds another one later.
    transfer->binding.device_buffer = buffer.get();
    transfer->is_bound = true;
    own_buffers_.push_back(std::move(buffer));
  }
  return IMX_SUCCESS;
}

ImxError ImxJob::SetBuffers(const ImxTransferNodeBinding* bindings,
                            int32_t count) {
  // Queued work may still read the bindings that change below.
  WaitForQueue();
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::AP_WRITE, ""});
  for (int32_t i = 0; i < count; ++i) {
    const auto& [node, binding] = bindings[i];
    // The node is captured by a new name because a lambda cannot capture a structured binding
    // directly in C++17.
    const auto transfer = std::find_if(
        transfers_.begin(), transfers_.end(),
        [node = node](const Transfer& t) { return t.node->node == node; });
    if (transfer == transfers_.end()) {
      LOG(ERROR) << "IMX Validation failed: (our_entry != "
                    "job->transfer_nodes_.end()) Unable to find transfer node "
                 << node;
      return IMX_FAILURE;
    }
    // If a node comes twice, the last binding counts. Bindings before an unknown node stay in
    // place although the call fails.
    transfer->binding = binding;
    transfer->is_bound = true;
  }
  // Comes after the caller's bindings, so that those take precedence over own buffers.
  const ImxError error = CreateOwnBuffers();
  if (error != IMX_SUCCESS) return error;
  // Goes through all transfers and not just the new bindings, since a job can run only when each
  // one has a buffer.
  for (const Transfer& transfer : transfers_) {
    if (!transfer.is_bound) {
      LOG(ERROR) << "No buffer for " << transfer.node->name;
      return IMX_FAILURE;
    }
    const auto image = DescribeImage(transfer);
    if (!image.ok()) {
      LOG(ERROR) << image.status();
      return IMX_INVALID_ARGUMENT;
    }
    ImxDeviceBuffer* const buffer = GetBuffer(transfer);
    // Only starts the copy. WaitForCopies waits for it when the job runs.
    if (buffer != nullptr && buffer->HasDeferredCopy() &&
        buffer->StartDeferredCopy(hal_) != IMX_SUCCESS) {
      return IMX_FAILURE;
    }
  }
  return IMX_SUCCESS;
}

// Writes into this job's copy of the application. The first setting that fails ends the call, and
// those before it stay set.
ImxError ImxJob::SetLateParameters(const ImxParameterSetting* settings,
                                   int32_t count) {
  WaitForQueue();
  for (int32_t i = 0; i < count; ++i) {
    const ImxError error = imx_internal::SetLateParameter(
        settings[i], device_.ipu_description().dma_desc, application_.get());
    if (error != IMX_SUCCESS) return error;
    // Only parameters with dimensions are dumped as images, not single values.
    if (settings[i].type.shape.dimensions != 0) {
      DumpImage(imx_internal::DescribeHostParameter(settings[i]), graph_.name,
                settings[i].name);
    }
  }
  // Done after the loop, so that the dump has all the new settings.
  const std::string dump_path = FlagValue(FLAGS_dump_path);
  if (!dump_path.empty()) {
    imx_internal::DumpReplayConfiguration(
        *application_, base::JoinPath(dump_path, graph_.name), &graph_);
  }
  return IMX_SUCCESS;
}

// Compiled graphs say when they need that.
util::StatusOr<bool> ImxJob::FitGraphToImages() {
  if (graph_.pipeline.has_pipeline_graph()) {
    return imx_internal::UpdateStripes(*application_, device_.ipu_description(),
                                       &graph_);
  }
  // Without late-bound symbols in the layout there are no scales to follow, and the graph stays as
  // it was compiled.
  if (graph_.layout == nullptr ||
      !graph_.layout->options.use_late_bound_pipeline_symbols) {
    return false;
  }
  ASSIGN_OR_RETURN(const imx_internal::LateScales scales,
                   imx_internal::ReadLateScales(*application_, *graph_.layout));
  // The graph remembers the scales it was last fitted to. The same scales again cost only this
  // comparison, unless the graph still needs its stripes.
  if (!graph_.needs_stripes && scales == graph_.late_scales) return false;
  // This changes the graph, which other jobs may share, and not just this job.
  RETURN_IF_ERROR(imx_internal::ResizeLayout(scales, &graph_));
  return true;
}

ImxError ImxJob::UpdateImageDimensions() {
  WaitForQueue();
  // Taken after the wait, so that the reported time is that of the resizing alone.
  const int64_t start_us = Profiler::NowUs();
  const util::StatusOr<bool> is_new = FitGraphToImages();
  if (!is_new.ok()) {
    LOG(ERROR) << "Graph " << graph_.name
               << " cannot have these images: " << is_new.status();
    return IMX_FAILURE;
  }
  // Also needed when nothing is new: another job may already have fitted the shared graph to these
  // scales, while this one still has the older stripes.
  stripes_ = graph_.stripes;
  if (!*is_new) return IMX_SUCCESS;
  const int64_t end_us = Profiler::NowUs();
  LOG(INFO) << "Updated image dimension for graph " << graph_.name
            << ", Elapsed time(us): " << end_us - start_us;
  Profiler::GetInstance().Record(
      {profiler::KorvaneTimeslice::IMAGE_RESIZER, "Image resizer", graph_.name,
       /*skip_parsing=*/false, end_us - start_us, end_us});
  return IMX_SUCCESS;
}

ImxError ImxJob::Execute(absl::Duration timeout) {
  // Jobs in the queue use the same device, so they have to end first. Queued work calls ExecuteNow
  // instead, as it would otherwise wait for itself.
  device_.job_queue().WaitUntilIdle();
  return ExecuteNow(timeout);
}

ImxError ImxJob::ExecuteNow(absl::Duration timeout) {
  ImxError error = Run(timeout);
  // For another chip, Run has only recorded commands. They are sent and waited for here, even if
  // Run failed, and the higher of both errors is returned.
  if (auto* const remote_hal = ipu::CommandQueueHal::From(hal_)) {
    error = std::max(error,
                     WaitForCommands(SendPendingCommands(remote_hal), timeout));
  }
  if (error == IMX_SUCCESS) MarkOutputs();
  return error;
}

std::shared_ptr<void> ImxJob::MakeQueueTicket() {
  queue_is_done_ = std::make_shared<absl::Notification>();
  // The pointer is null, but its deleter still runs when the last copy goes. So the notification
  // comes when the queue drops its work, run or not. The deleter has its own share of the
  // notification, because a later ticket replaces queue_is_done_.
  return {nullptr, [done = queue_is_done_](void*) { done->Notify(); }};
}

ImxError ImxJob::Enqueue(absl::Duration timeout) {
  auto* const remote_hal = ipu::CommandQueueHal::From(hal_);
  // Here the whole job runs in the queue. Success only means that it was queued.
  if (remote_hal == nullptr) {
    device_.job_queue().Enqueue(
        [=, ticket = MakeQueueTicket()] { return ExecuteNow(timeout); });
    return IMX_SUCCESS;
  }
  // The other chip has a queue of its own. Ours only waits for it.
  const ImxError error = Run(timeout);
  // Shared, so that copies of the queued function refer to the same commands. They are sent before
  // the error is looked at.
  const auto commands = std::make_shared<ipu::CommandQueueHal::Commands>(
      SendPendingCommands(remote_hal));
  if (error != IMX_SUCCESS) return error;
  device_.job_queue().Enqueue([=, ticket = MakeQueueTicket()] {
    const ImxError result = WaitForCommands(*commands, timeout);
    if (result == IMX_SUCCESS) MarkOutputs();
    return result;
  });
  return IMX_SUCCESS;
}

// Run marks the same buffers as being on the host before it starts, so after a failure they stay
// that way.
void ImxJob::MarkOutputs() {
  for (const Transfer& transfer : transfers_) {
    ImxDeviceBuffer* const buffer = GetBuffer(transfer);
    if (buffer != nullptr && !transfer.node->node->is_input) {
      buffer->MarkOnDevice();
    }
  }
}

void ImxJob::DumpInputs() const {
  for (const Transfer& transfer : transfers_) {
    if (transfer.node->node->is_input && GetBuffer(transfer) != nullptr) {
      DumpImage(DescribeImage(transfer), graph_.name, transfer.node->name);
    }
  }
}

ImxError ImxCreateJob(ImxCompiledGraph* compiled_graph, ImxJob** job) {
  // On failure *job is left untouched. On success the caller owns the job and gives it back with
  // ImxDeleteJob.
  if (compiled_graph == nullptr || compiled_graph->device == nullptr) {
    LOG(ERROR) << "IMX Validation failed: (compiled_graph != nullptr)";
    return IMX_FAILURE;
  }
  *job = new ImxJob(compiled_graph);
  return IMX_SUCCESS;
}

// May block, as the destructor waits for queued work. Deleting null does nothing.
ImxError ImxDeleteJob(ImxJob* job) {
  delete job;
  return IMX_SUCCESS;
}

ImxError ImxSetJobBuffers(ImxJob* job, const ImxTransferNodeBinding* bindings,
                          int32_t count) {
  return job->SetBuffers(bindings, count);
}

ImxError ImxSetLateParameters(ImxJob* job, const ImxParameterSetting* settings,
                              int32_t count) {
  return job->SetLateParameters(settings, count);
}

ImxError ImxUpdateImageDimensionsIfNecessary(ImxJob* job) {
  return job->UpdateImageDimensions();
}

// Does the same as the function above.
ImxError ImxStaticUpdateImageDimensionsIfNecessary(ImxJob* job) {
  return job->UpdateImageDimensions();
}

ImxError ImxExecuteJob(ImxJob* job) {
  return ImxExecuteJobWithTimeout(job,
                                  absl::ToInt64Nanoseconds(GetJobTimeout()));
}

// The timeout holds for each launch, not for all of them together. A count of 3 runs the job up to
// three times and stops at the first error, while 0 only marks the outputs as written.
ImxError ImxExecuteJobWithTimeout(ImxJob* job, int64_t timeout_ns) {
  const int32_t num_launches = FlagValue(FLAGS_job_execute_loop_count);
  VLOG(1) << "Running with " << num_launches << " launches of the same job";
  if (num_launches < 0) {
    LOG(ERROR) << "No job can run " << num_launches << " times";
    return IMX_INVALID_ARGUMENT;
  }
  if (num_launches == 0) job->PretendToExecute();
  for (int32_t i = 0; i < num_launches; ++i) {
    const ImxError error = job->Execute(absl::Nanoseconds(timeout_ns));
    if (error != IMX_SUCCESS) return error;
  }
  return IMX_SUCCESS;
}

ImxError ImxExecuteJobAsync(ImxJob* job) {
  return ImxExecuteJobAsyncWithTimeout(
      job, absl::ToInt64Nanoseconds(GetJobTimeout()));
}

ImxError ImxExecuteJobAsyncWithTimeout(ImxJob* job, int64_t timeout_ns) {
  const int32_t num_launches = FlagValue(FLAGS_job_execute_loop_count);
  if (num_launches == 0) {
    job->PretendToExecute();
    return IMX_SUCCESS;
  }
  // Also turns away negative counts, since 0 was handled above.
  if (num_launches != 1) {
    LOG(ERROR) << "Queued jobs run once, not " << num_launches << " times";
    return IMX_INVALID_ARGUMENT;
  }
  return job->Enqueue(absl::Nanoseconds(timeout_ns));
}

ImxError ImxProfilerSetPhaseName(const char* name) {
  Profiler::GetInstance().SetPhaseName(name);
  return IMX_SUCCESS;
}
