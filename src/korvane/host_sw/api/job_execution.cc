/*
 * Takes a job through its stripes, from the buffers' copies to the last interrupt. Run prepares
 * the buffers, lets RunStripes configure, start and finish one stripe after the other, and cleans
 * up whatever the result. The first stripe also brings what the later ones reuse, such as programs
 * and interrupt bindings. With a local image processor the calls act directly and the interrupts
 * say when a stripe is done. With one on another chip they go into a command queue, so success
 * here only means that they were recorded, and job.cc waits for the real result.
 */
#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/time/clock.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/host_sw/api/device_buffer.h"
#include "korvane/host_sw/api/device_configuration_timers.h"
#include "korvane/host_sw/api/execution_platform.h"
#include "korvane/host_sw/api/imx_debug.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/job.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/performance_monitor.h"
#include "korvane/host_sw/api/processor_upload.h"
#include "korvane/host_sw/api/transfer_config.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/host_sw/profile/profiler.h"

// How a job runs. An image processor on another chip only gets commands here.

using common::hardware::IpuInterruptType;
using imx_internal::DeviceConfigurationTimers;
using imx_internal::ScopedTimer;
using imx_internal::ToImxError;
using korvane::DmaChannelInfo;
using korvane::ScopedProfileRecord;
using korvane::StripeConfig;
using profiler::KorvaneTimeslice;

namespace {

// Collects the names of the programs and the line buffer pools that this stripe uses.
imx_internal::MonitoredJob DescribeForMonitor(const ImxCompiledGraph& graph,
                                              const StripeConfig& stripe) {
  imx_internal::MonitoredJob job;
  job.graph_name = graph.name;
  for (const auto& [stp_id, program] : graph.programs) {
    job.programs[stp_id] = program.name;
  }
  for (const auto& [id, config] : stripe.linebuffer_configurations) {
    // The first half of an id is the pool, so line buffers (2, 0) and (2, 1) both stand for pool
    // 2.
    job.line_buffer_pools.insert(id.first);
  }
  return job;
}

// What changes from stripe to stripe.
DmaChannelInfo ForStripe(DmaChannelInfo channel, const StripeConfig& stripe) {
  // The channel is a copy, so the graph's own one keeps its compiled values for the next stripe.
  // Only the four fields below come from the stripe, and a channel that the stripe does not
  // mention is returned unchanged.
  const auto found = stripe.dma_channel_configurations.find(channel.channel_id);
  if (found != stripe.dma_channel_configurations.end()) {
    const DmaChannelInfo& change = found->second;
    channel.line_buffer_offset = change.line_buffer_offset;
    channel.image_offset = change.image_offset;
    channel.image_region = change.image_region;
    channel.sheet_size = change.sheet_size;
    VLOG(2) << "Patching DMA channel: " << channel;
  }
  return channel;
}

// Null unless the image processor is on another chip.
ipu::CommandQueue* GetQueue(imx_hal::HalInterface* hal) {
  auto* const remote_hal = ipu::CommandQueueHal::From(hal);
  return remote_hal != nullptr ? remote_hal->queue() : nullptr;
}

// Decides in most of the methods below whether the state of the hardware can be read and its
// interrupts bound from here.
bool IsRemote(imx_hal::HalInterface* hal) { return GetQueue(hal) != nullptr; }

// Only words for the log, from a negative errno value. What callers get comes from ToImxError.
std::string DescribeFailedWait(int32_t error) {
  switch (error) {
    case -ENOTRECOVERABLE:
      return "Fatal error while waiting for interrupts";
    case -ECANCELED:
      return "CANCEL while waiting for interrupts";
    case -ETIMEDOUT:
      return "TIMEOUT waiting for interrupts";
    default:
      return absl::StrCat("ERROR ", error);
  }
}

}  // namespace

ImxError ImxJob::Run(absl::Duration timeout) {
  ImxError error = WaitForCopies();
  // Nothing has started yet, so there is nothing to stop or unbind.
  if (error != IMX_SUCCESS) return error;
  WarnOfLockedBuffers();
  DumpInputs();
  error = RunStripes(timeout);
  // Must come before the interrupts are unbound and the monitor ends the job, so that these find
  // the hardware at rest.
  if (error != IMX_SUCCESS) StopWork();
  device_.monitor().EndJob(error == IMX_SUCCESS);
  // Needed after failures too, since the first stripe may have bound the interrupts before
  // something else went wrong.
  UnbindProcessorInterrupts();
  return error;
}

// Else transfers that are still under way come before the next job's, and that
// waits for programs that never end. Another chip only forgets them with the
// device.
void ImxJob::StopWork() {
  if (IsRemote(hal_)) return;
  for (const Transfer& transfer : transfers_) {
    const auto& mipi = transfer.node->mipi;
    // StartTransfers did not attach anything for these links, so there is no channel to reset.
    if (mipi.has_value() && mipi->to_memory) continue;
    for (const DmaChannelInfo& channel : transfer.node->channels) {
      hal_->ResetDmaChannel(channel.channel_id);
    }
  }
  // The result is ignored, because Run already has the error that it will return.
  ResetProcessors();
}

// The next stripe gets ready while one runs.
ImxError ImxJob::RunStripes(absl::Duration timeout) {
  bool is_first = true;
  for (const StripeConfig& stripe : *stripes_) {
    // Changes only the copy on the host, so it can be done while the stripe before still runs.
    // With three stripes the order is: patch 0, start 0, patch 1, finish 0, start 1, patch 2,
    // finish 1, start 2, finish 2.
    PatchData(stripe);
    if (!is_first) {
      // The stripes share processors and line buffers, so one has to end before Configure touches
      // those for the next.
      const ImxError error = FinishStripe(timeout);
      if (error != IMX_SUCCESS) return error;
    }
    const ImxError error = StartStripe(stripe, is_first);
    if (error != IMX_SUCCESS) return error;
    is_first = false;
    if (FlagValue(FLAGS_execute_first_stripe_only)) {
      LOG(INFO) << "Executed first stripe only due to user specified option.";
      break;
    }
  }
  // Waits for the stripe started last, which is also the first one if the loop was left early.
  return FinishStripe(timeout);
}

ImxError ImxJob::WaitForCopies() {
  for (const Transfer& transfer : transfers_) {
    // Holds for camera links as well, although they have no buffer to wait for.
    if (!transfer.is_bound) {
      LOG(ERROR) << "No buffer for " << transfer.node->name;
      return IMX_FAILURE;
    }
    ImxDeviceBuffer* const buffer = GetBuffer(transfer);
    if (buffer == nullptr) continue;
    // The job is about to write this image, so it does not count as being on the device until
    // MarkOutputs says so after a success.
    if (!transfer.node->node->is_input) buffer->MarkOnHost();
    const ImxError error =
        buffer->WaitForCopy(hal_, imx_internal::GetJobTimeout());
    if (error != IMX_SUCCESS) {
      LOG(ERROR) << transfer.node->name << " was not copied to the device";
      return error;
    }
  }
  return IMX_SUCCESS;
}

// Only logs. The job goes on, even though a program on the CPU may be using the same memory.
void ImxJob::WarnOfLockedBuffers() const {
  bool has_locked_buffers = false;
  for (const Transfer& transfer : transfers_) {
    ImxDeviceBuffer* const buffer = GetBuffer(transfer);
    if (buffer == nullptr || !buffer->IsLocked()) continue;
    has_locked_buffers = true;
    LOG(ERROR) << "Buffer still locked before StartJob, handle: " << buffer
               << ", vaddr: " << static_cast<void*>(buffer->Map())
               << ", size: " << buffer->size();
  }
  if (has_locked_buffers) {
    LOG(ERROR) << "Warning! Some transfer buffers were locked for CPU use; "
                  "proceeding with IPU transfers; please check results! ";
  }
}

ImxError ImxJob::StartStripe(const StripeConfig& stripe, bool is_first) {
  const ScopedProfileRecord record({KorvaneTimeslice::AP_JOB_SETUP, ""});
  // This already attaches the transfers, which start by themselves. What follows gets their
  // partners going.
  ImxError error = Configure(stripe, is_first);
  if (error != IMX_SUCCESS) {
    LOG(ERROR) << "err = " << error << ", EnqueueJob: LoadDeviceConfig failed";
    return error;
  }
  // Before the programs start, so that the monitor is ready for all they do.
  error = device_.monitor().Start(DescribeForMonitor(graph_, stripe),
                                  stripe.stripe_id);
  if (error == IMX_SUCCESS) error = StartMipiOutputs();
  // The condition also checks the error, so the first processor that does not start ends the loop,
  // and no camera input is enabled after that.
  for (auto program = graph_.programs.begin();
       error == IMX_SUCCESS && program != graph_.programs.end(); ++program) {
    error = StartProcessor(program->first);
  }
  if (error == IMX_SUCCESS) error = StartMipiInputs();
  if (error != IMX_SUCCESS) {
    LOG(ERROR) << "err = " << error << ", EnqueueJob: StartJob failed";
  }
  return error;
}

ImxError ImxJob::FinishStripe(absl::Duration timeout) {
  const ScopedProfileRecord record(
      {KorvaneTimeslice::IPU_TASK, "AP IPU execution"});
  // The outputs are stopped even if this wait fails.
  ImxError error = WaitForInterrupts(timeout);
  // Of several failures, callers want to know the highest number.
  error = std::max(error, StopMipiOutputs());
  // After a failure the monitor is not stopped here. Run tells it with EndJob that the job has
  // failed.
  return error == IMX_SUCCESS ? device_.monitor().Stop() : error;
}

// Gives the ids of the links that match in both direction and target. The list is empty for graphs
// without such links, and callers then leave the hardware alone.
std::vector<uint8_t> ImxJob::GetMipiStreams(bool is_input,
                                            bool to_memory) const {
  std::vector<uint8_t> streams;
  for (const Transfer& transfer : transfers_) {
    const auto& mipi = transfer.node->mipi;
    if (mipi.has_value() && transfer.node->node->is_input == is_input &&
        mipi->to_memory == to_memory) {
      streams.push_back(static_cast<uint8_t>(mipi->id));
    }
  }
  return streams;
}

ImxError ImxJob::SetUpMipiStreams(DeviceConfigurationTimers* timers) {
  for (const Transfer& transfer : transfers_) {
    const auto& mipi = transfer.node->mipi;
    if (!mipi.has_value()) continue;
    // A link is served by exactly one channel, and the timer below is filed under that channel's
    // id.
    if (transfer.node->channels.size() != 1) {
      LOG(ERROR) << "Mipi direct to dram output nodes should have just one "
                    "channel";
      return IMX_FAILURE;
    }
    const ScopedTimer timer(
        &timers->mipi_channel[transfer.node->channels.front().channel_id]);
    // Covers links to memory and to line buffers alike. This only sets them up; enabling them is
    // left to StartMipiOutputs and StartMipiInputs.
    const int32_t error =
        transfer.node->node->is_input
            ? hal_->SetupMipiInputStream(mipi->id, mipi->config)
            : hal_->SetupMipiOutputStream(mipi->id, mipi->config);
    if (error != 0) return IMX_FAILURE;
  }
  return IMX_SUCCESS;
}

ImxError ImxJob::StartMipiOutputs() {
  // The same choice as in StopMipiOutputs, so that each stripe stops just what it started.
  const std::vector<uint8_t> streams = GetMipiStreams(false, false);
  if (streams.empty()) return IMX_SUCCESS;
  const ImxError error =
      ToImxError(hal_->EnableMipiOutputStreams(streams, imx_hal::kNoInterrupt));
  if (error == IMX_SUCCESS) {
    LOG(INFO) << "Starting MIPI Output Streams";
  } else {
    LOG(ERROR) << "Could not enable MIPI Output Streams";
  }
  return error;
}

ImxError ImxJob::StartMipiInputs() {
  // Streams to memory and to line buffers need separate calls, as the flag holds for a whole call.
  // If input 3 goes to memory and input 5 to line buffers, the first call enables 3 and the second
  // one 5.
  for (const bool to_memory : {true, false}) {
    const std::vector<uint8_t> streams = GetMipiStreams(true, to_memory);
    if (streams.empty()) continue;
    if (hal_->EnableMipiInputStreams(streams, imx_hal::kNoInterrupt,
                                     /*to_line_buffers=*/!to_memory) != 0) {
      return IMX_FAILURE;
    }
    LOG(INFO) << "Starting MIPI Input Streams";
  }
  return IMX_SUCCESS;
}

// Called at the end of each stripe, after the wait for its interrupts.
ImxError ImxJob::StopMipiOutputs() {
  const std::vector<uint8_t> streams = GetMipiStreams(false, false);
  if (streams.empty()) return IMX_SUCCESS;
  const ImxError error = ToImxError(hal_->DisableMipiOutputStreams(streams));
  if (error != IMX_SUCCESS) {
    LOG(ERROR) << "Could not disable MIPI Output Streams";
  }
  return error;
}

void ImxJob::PatchData(const StripeConfig& stripe) {
  VLOG(1) << "Patching job for stripe " << stripe.stripe_id;
  const ScopedProfileRecord record(
      {KorvaneTimeslice::STRIPE_TASK,
       absl::StrCat("Patch Job for Stripe: ", stripe.stripe_id)});
  VLOG(2) << "Patching STP config";
  // Each symbol names a data blob, an entry in it and the 16-bit value that this stripe needs
  // there. The values reach the device when Configure uploads the parameters.
  for (const auto& [value, blob_id, entry] : stripe.late_bound_symbols) {
    const util::Status status =
        application_->data_blobs()[blob_id]->UpdateInt16Entry(
            static_cast<int16_t>(value), entry);
    // An entry that cannot be updated is only logged, and the others still get their values.
    if (!status.ok()) LOG(ERROR) << status;
  }
}

// Line buffers, parameters and transfers are set for each stripe. Programs, vector data, camera
// links and interrupts are set for the first one and stay for the rest. The inner blocks end the
// timers before Report reads them.
ImxError ImxJob::Configure(const StripeConfig& stripe, bool is_first) {
  const ScopedProfileRecord record(
      {KorvaneTimeslice::CONFIG_TASK, "AP IPU configuration"});
  const ScopedProfileRecord ipu_record(
      {KorvaneTimeslice::TAVIK_CONFIG, "IPU configuration"}, GetQueue(hal_));
  DeviceConfigurationTimers timers;
  {
    const ScopedTimer timer(&timers.device);
    {
      const ScopedTimer idle_timer(&timers.wait_for_idle);
      // Line buffers must not change under a program that is still running.
      hal_->WaitForAllProcessorsIdle();
    }
    {
      const ScopedTimer line_buffers_timer(&timers.line_buffers);
      for (const auto& [id, config] : stripe.linebuffer_configurations) {
        const ScopedTimer line_buffer_timer(&timers.line_buffer[id]);
        VLOG(2) << "Patching LB config: lbp " << id.first << ",lb " << id.second
                << ", " << config;
        VLOG(3) << "  LB(" << id.first << "," << id.second << ") : " << config;
        if (hal_->SetupLineBuffer(id.first, id.second, config) != 0) {
          return IMX_FAILURE;
        }
      }
    }
    {
      const ScopedTimer processors_timer(&timers.processors);
      // Processors have to be at rest before programs and parameters are written to them.
      ImxError error = ResetProcessors();
      // Programs are the same for all stripes, so they are uploaded once unless the flag asks for
      // more. A failed reset also takes the other branch, and the check after it then returns the
      // error.
      if (error == IMX_SUCCESS &&
          (is_first || FlagValue(FLAGS_force_device_configure))) {
        error =
            imx_internal::UploadPrograms(graph_.programs, &device_, &timers);
      } else {
        VLOG(3) << "  Skip set up of stencil processor programs";
      }
      if (error != IMX_SUCCESS) {
        LOG(ERROR) << "err = " << error
                   << ", Failed to set up stencil processors";
        return error;
      }
      // Brings along what PatchData has changed. Vector data does not go again with later stripes.
      error = imx_internal::UploadParameters(
          /*with_vector_data=*/is_first, application_.get(), &device_, &timers);
      if (error != IMX_SUCCESS) {
        LOG(ERROR) << "err = " << error
                   << ", Failed to transfer array parameters";
        return error;
      }
    }
    // Lives until the end of the block, so it measures both the camera links and the transfers.
    const ScopedTimer transfers_timer(&timers.transfers);
    if (is_first && SetUpMipiStreams(&timers) != IMX_SUCCESS) {
      return IMX_FAILURE;
    }
    // Last of the hardware steps for a stripe, because transfers start as soon as they are
    // attached and need line buffers and processors that are set up.
    const ImxError error = StartTransfers(stripe, &timers);
    if (error != IMX_SUCCESS) return error;
  }
  // The bindings last for all stripes, until Run removes them.
  if (is_first) {
    const ScopedTimer timer(&timers.interrupts);
    const ImxError error = BindProcessorInterrupts(&timers);
    if (error != IMX_SUCCESS) return error;
  }
  timers.Report(FlagValue(FLAGS_runtime_timing_info_log_level));
  return IMX_SUCCESS;
}

ImxError ImxJob::StartTransfers(const StripeConfig& stripe,
                                DeviceConfigurationTimers* timers) {
  for (const Transfer& transfer : transfers_) {
    const auto& mipi = transfer.node->mipi;
    if (mipi.has_value() && mipi->to_memory) continue;  // The other end does.
    // Checked again, although SetBuffers did so: the graph may have been fitted to other image
    // sizes since then.
    const auto image = DescribeImage(transfer);
    if (!image.ok()) {
      LOG(ERROR) << image.status();
      return IMX_INVALID_ARGUMENT;
    }
    VLOG(1) << "API buffer " << *image;
    if (ImxDeviceBuffer* const buffer = GetBuffer(transfer)) {
      VLOG(3) << "Source buffer on host: "
              << imx_internal::DescribeDeviceBuffer(buffer, false);
    }
    for (const DmaChannelInfo& channel : transfer.node->channels) {
      const ScopedTimer timer(&timers->dma_channel[channel.channel_id]);
      VLOG(3) << " DMA(pool: " << channel.line_buffer_address.pool_id
              << ", ch: " << channel.channel_id;
      // Combines the compiled channel, the stripe's changes to it and the image's address into
      // what the hardware needs.
      const auto config = imx_internal::MakeTransferConfig(
          *transfer.node, ForStripe(channel, stripe), *image,
          application_->emulate_32bit_io());
      if (!config.ok()) {
        LOG(ERROR) << "Cannot move " << transfer.node->name << ": "
                   << config.status();
        return IMX_FAILURE;
      }
      VLOG(1) << "DMA config " << *config;
      // Completion has to be notified, since WaitForInterrupts requires an interrupt from the
      // channels of images in device buffers.
      if (hal_->AttachDmaBuffer(channel.channel_id, *config,
                                /*auto_start=*/true,
                                /*notify_on_completion=*/true) != 0) {
        return IMX_FAILURE;
      }
    }
  }
  return IMX_SUCCESS;
}

ImxError ImxJob::ResetProcessors() {
  const std::vector<int32_t>& processors =
      device_.resources().stencil_processors;
  if (IsRemote(hal_)) {
    // Other chips reset all that they have, and others may use some.
    if (static_cast<int32_t>(processors.size()) <
        device_.ipu_description().num_stencil_processors) {
      for (const int32_t stp_id : processors) hal_->ResetProcessor(stp_id);
      return IMX_SUCCESS;
    }
  } else {
    uint64_t enabled = 0, stalled = 0;
    if (hal_->GetAllProcessorStates(&enabled, &stalled) != 0) {
      return IMX_FAILURE;
    }
    for (const auto& [stp_id, program] : graph_.programs) {
      // Looks for processors that are enabled but not stalled. With enabled = 0b0110 and stalled =
      // 0b0010, only bit 2 is left, so processor 2 is stopped, while processor 1 just waits for
      // the reset.
      if (((enabled & ~stalled) >> stp_id & 1) == 0) continue;
      LOG(WARNING) << "ResetProcessors called when stp: " << stp_id
                   << " is still active";
      if (hal_->StopProcessor(stp_id) != 0) return IMX_FAILURE;
    }
  }
  return ToImxError(hal_->ResetAllProcessors());
}

ImxError ImxJob::StartProcessor(int32_t stp_id) {
  if (auto* const remote_hal = ipu::CommandQueueHal::From(hal_)) {
    // The state cannot be read while commands are only being recorded, so the command itself
    // covers both starting and resuming.
    remote_hal->ResumeOrStartStp(stp_id);
    return IMX_SUCCESS;
  }
  imx_hal::ProcessorState state;
  if (hal_->GetProcessorState(stp_id, &state) != 0) return IMX_FAILURE;
  // A processor that is off gets started, a stalled one goes on where it was, and one that already
  // runs is left alone with a warning.
  if (!state.enabled) return ToImxError(hal_->StartProcessor(stp_id));
  if (state.stalled) return ToImxError(hal_->ResumeProcessor(stp_id));
  LOG(WARNING) << "StartStpPrograms called when stp: " << stp_id
               << " is already active";
  return IMX_SUCCESS;
}

ImxError ImxJob::BindProcessorInterrupts(DeviceConfigurationTimers* timers) {
  // Programs on another chip cannot be served from here, so their interrupts are neither bound nor
  // waited for.
  if (IsRemote(hal_)) return IMX_SUCCESS;
  const auto& interrupts = device_.ipu_description().interrupt_desc;
  for (const auto& [stp_id, program] : graph_.programs) {
    const ScopedTimer timer(&timers->interrupt[stp_id]);
    if (hal_->BindStpInterrupt(stp_id, interrupts.GetInterruptForStp(stp_id)) !=
        0) {
      return IMX_FAILURE;
    }
  }
  return IMX_SUCCESS;
}

void ImxJob::UnbindProcessorInterrupts() {
  if (IsRemote(hal_)) return;
  for (const auto& [stp_id, program] : graph_.programs) {
    // Results are ignored, as this also runs after failures, when some processors may never have
    // been bound.
    hal_->BindStpInterrupt(stp_id, imx_hal::kNoInterrupt);
  }
}

// Lists what has to arrive before a stripe is done. With two images of one channel each and one
// program, three interrupts can end a wait, but only those of the two channels are required.
imx_hal::WaitInterrupts ImxJob::MakeInterruptWait(
    absl::Duration timeout) const {
  const auto& interrupts = device_.ipu_description().interrupt_desc;
  imx_hal::WaitInterrupts wait(interrupts);
  for (const Transfer& transfer : transfers_) {
    const auto& mipi = transfer.node->mipi;
    if (mipi.has_value()) {
      if (transfer.node->node->is_input) {
        wait.AddWaitMipiInputInterrupt(mipi->id);
      } else {
        wait.AddWaitMipiOutputInterrupt(mipi->id);
      }
      // The link's own interrupt stands for the whole transfer, so its channel is not added.
      continue;
    }
    for (const DmaChannelInfo& channel : transfer.node->channels) {
      wait.AddWaitInterrupt(
          interrupts.GetInterruptForDmaChannel(channel.channel_id),
          /*required=*/true, /*priority=*/false);
    }
  }
  for (const auto& [stp_id, program] : graph_.programs) {
    // Not required, because a program raises it only to print something, and most stripes may end
    // without that.
    if (!IsRemote(hal_)) wait.AddWaitStpInterrupt(stp_id, /*required=*/false);
  }
  wait.set_timeout(timeout);
  return wait;
}

// Whether a camera sent more than the image processor could take.
ImxError ImxJob::FindOverflow(const imx_hal::TriggeredInterrupts& fired) const {
  for (const auto& entry : fired.interrupts()) {
    // An I/O error counts as overflow only on the interrupt of a camera input. Other errors are
    // left to the result of the wait.
    if (entry.error == -EIO &&
        device_.ipu_description().interrupt_desc.GetInterruptType(
            entry.interrupt_id) == IpuInterruptType::MIPI_INPUT_INTERRUPT) {
      LOG(ERROR) << "Mipi Input Stream Overflow; interrupt id: "
                 << entry.interrupt_id;
      return IMX_MIPI_INPUT_OVERFLOW;
    }
  }
  return IMX_SUCCESS;
}

ImxError ImxJob::WaitForInterrupts(absl::Duration timeout) {
  imx_hal::WaitInterrupts wait = MakeInterruptWait(timeout);
  if (ipu::CommandQueue* const queue = GetQueue(hal_)) {
    const ScopedProfileRecord record(
        {KorvaneTimeslice::TAVIK_EXECUTE, "IPU execution"}, queue);
    // Only records the wait and the acknowledgement. What fired is not known here, so there is
    // nothing to fill in, and all the interrupts waited for are acknowledged.
    hal_->WaitForInterrupts(wait, nullptr);
    hal_->AcknowledgeInterrupts(wait.interrupts_mask());
    return IMX_SUCCESS;
  }
  const absl::Time start = absl::Now();
  // One deadline for all rounds of the loop. With a timeout of 10 seconds and a program that
  // prints after 4, the next wait has at most 6 left.
  const absl::Time deadline = start + timeout;
  // Kept across the rounds, so that channels which finish at different times add up until all the
  // required ones are there.
  imx_hal::TriggeredInterrupts fired(device_.ipu_description().interrupt_desc);
  ImxError error = IMX_SUCCESS;
  while (error == IMX_SUCCESS &&
         !fired.HasAllInterrupts(wait.required_mask())) {
    // Never negative, even if the deadline passed while a program was being served.
    wait.set_timeout(std::max(deadline - absl::Now(), absl::ZeroDuration()));
    VLOG(1) << "Waiting for completion interrupts; all interrupts: " << std::hex
            << wait.interrupts_mask()
            << " required interrupts: " << wait.required_mask();
    const int32_t result = hal_->WaitForInterrupts(wait, &fired);
    if (result < 0) VLOG(1) << DescribeFailedWait(result);
    error = ToImxError(result);
    // Done even if the wait failed, so that interrupts which did arrive are not left pending.
    if (hal_->AcknowledgeInterrupts(fired.interrupts_mask()) != 0) {
      error = std::max(error, IMX_FAILURE);
    }
    error = std::max(error, FindOverflow(fired));
    // Programs that want to print stand still until they are served, and their transfers would not
    // finish without that.
    if (error == IMX_SUCCESS) error = ServeProcessors(deadline, &fired);
  }
  VLOG(1) << "Wait-for-completion return status: " << error;
  if (error != IMX_SUCCESS) {
    LOG(ERROR) << "Job of graph " << graph_.name << " ended with " << error;
  }
  if (FlagValue(FLAGS_runtime_timing_info_log_level) >= 2) {
    LOG(INFO) << "WaitForInterrupts time: " << absl::Now() - start;
    fired.LogTriggeredInterrupts();
  }
  return error;
}

// Programs that want to print something wait until that is done.
ImxError ImxJob::ServeProcessors(absl::Time deadline,
                                 imx_hal::TriggeredInterrupts* fired) {
  const auto& interrupts = device_.ipu_description().interrupt_desc;
  const auto entries = fired->interrupts();  // They change below.
  for (const auto& entry : entries) {
    const int32_t id = entry.interrupt_id;
    if (interrupts.GetInterruptType(id) != IpuInterruptType::STP_INTERRUPT) {
      continue;
    }
    // Removed, so that the next round does not serve it again and a new request from the same
    // processor is noticed.
    fired->RemoveTriggeredInterrupt(id);
    const int32_t stp_id = interrupts.GetStpIdForInterrupt(id);
    VLOG(1) << "Handling STP irq: stp_id=" << stp_id << " irqid=" << id;
    // The payload says which debug statement the program has reached.
    const ImxError error = ServeProcessor(stp_id, entry.payload, deadline);
    if (error != IMX_SUCCESS) return error;
  }
  return IMX_SUCCESS;
}

ImxError ImxJob::ServeProcessor(int32_t stp_id, int32_t statement_id,
                                absl::Time deadline) {
  const auto statement = graph_.debug_statements.find({stp_id, statement_id});
  // An unknown statement prints nothing, but the program still has to be resumed below.
  if (statement != graph_.debug_statements.end()) {
    const std::string text = imx_internal::FormatDebugStatement(
        statement->second, stp_id, device_.ipu_description(), hal_);
    // Written by length and not as a format string, so percent signs in the text come out as they
    // are.
    std::fwrite(text.data(), 1, text.size(), stdout);
  }
  imx_hal::ProcessorState state;
  // The interrupt can arrive before the processor has stalled, and only a stalled one can be
  // resumed. The state is read before the clock, so a processor that has stalled is resumed even
  // after the deadline.
  while (!state.stalled) {
    if (hal_->GetProcessorState(stp_id, &state) != 0) return IMX_FAILURE;
    if (!state.stalled && absl::Now() > deadline) return IMX_TIMEOUT;
  }
  return ToImxError(hal_->ResumeProcessor(stp_id));
}
