#ifndef KORVANE_HOST_SW_API_JOB_H_
#define KORVANE_HOST_SW_API_JOB_H_

#include <cstdint>
#include <memory>
#include <vector>

#include "absl/synchronization/notification.h"
#include "absl/time/time.h"
#include "korvane/compiler/common/interrupt_config.h"
#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/device_buffer.h"
#include "korvane/host_sw/api/device_configuration_timers.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/stripe_configuration.h"
#include "korvane/interfaces/software/buffer_description.h"

// A graph with its images and parameters, which can run again and again:
//
//   ImxJob job(graph);
//   if (job.SetBuffers(bindings, num_bindings) != IMX_SUCCESS) ...
//   job.SetLateParameters(settings, num_settings);
//   job.Execute(timeout);
//
// The graph, its device and the buffers must live longer. One thread at a time.
// Changes wait until the device's queue has finished the job.
class ImxJob {
 public:
  explicit ImxJob(ImxCompiledGraph* graph);
  // Waits until the queue is done with it: who waits for the queue may have
  // given up before.
  ~ImxJob();
  ImxJob(const ImxJob&) = delete;
  ImxJob& operator=(const ImxJob&) = delete;

  // All images need a buffer that is large enough; those of earlier calls
  // count.
  ImxError SetBuffers(const ImxTransferNodeBinding* bindings, int32_t count);
  ImxError SetLateParameters(const ImxParameterSetting* settings,
                             int32_t count);
  // Before the job runs, if its images or scales may differ from those before.
  ImxError UpdateImageDimensions();

  // When the device's queue is empty.
  ImxError Execute(absl::Duration timeout);
  // In the device's queue.
  ImxError Enqueue(absl::Duration timeout);
  // What would be left behind without doing any work.
  void PretendToExecute() { MarkOutputs(); }

 private:
  struct Transfer {
    const ImxCompiledGraph::TransferNode* node;
    ImxBufferConfig binding = {};
    bool is_bound = false;
  };

  // Null for camera links, and before there is one.
  static ImxDeviceBuffer* GetBuffer(const Transfer& transfer) {
    return transfer.node->mipi.has_value() ? nullptr
                                           : transfer.binding.device_buffer;
  }

  // To be held by the queue's work, whether that will run or not.
  std::shared_ptr<void> MakeQueueTicket();
  // Until this job can change.
  void WaitForQueue() const;

  // Says whether it had to.
  util::StatusOr<bool> FitGraphToImages();

  ImxError ExecuteNow(absl::Duration timeout);

  // Tells the image processor what to do, and waits for it unless that is on
  // another chip.
  ImxError Run(absl::Duration timeout);
  ImxError RunStripes(absl::Duration timeout);
  void StopWork();
  ImxError WaitForCopies();
  void WarnOfLockedBuffers() const;
  ImxError StartStripe(const korvane::StripeConfig& stripe, bool is_first);
  ImxError FinishStripe(absl::Duration timeout);

  void PatchData(const korvane::StripeConfig& stripe);
  ImxError Configure(const korvane::StripeConfig& stripe, bool is_first);
  ImxError StartTransfers(const korvane::StripeConfig& stripe,
                          imx_internal::DeviceConfigurationTimers* timers);
  ImxError ResetProcessors();
  ImxError StartProcessor(int32_t stp_id);

  // Camera links. Programs have to run before something comes in, and outputs
  // have to be ready before that.
  std::vector<uint8_t> GetMipiStreams(bool is_input, bool to_memory) const;
  ImxError SetUpMipiStreams(imx_internal::DeviceConfigurationTimers* timers);
  ImxError StartMipiOutputs();
  ImxError StartMipiInputs();
  ImxError StopMipiOutputs();

  // Those of processors come when a program wants to print something.
  ImxError BindProcessorInterrupts(
      imx_internal::DeviceConfigurationTimers* timers);
  void UnbindProcessorInterrupts();
  imx_hal::WaitInterrupts MakeInterruptWait(absl::Duration timeout) const;
  ImxError WaitForInterrupts(absl::Duration timeout);
  ImxError FindOverflow(const imx_hal::TriggeredInterrupts& fired) const;
  ImxError ServeProcessors(absl::Time deadline,
                           imx_hal::TriggeredInterrupts* fired);
  ImxError ServeProcessor(int32_t stp_id, int32_t statement_id,
                          absl::Time deadline);

  // For the graph's own images.
  ImxError CreateOwnBuffers();
  util::StatusOr<common::software::BufferDescription> DescribeImage(
      const Transfer& transfer) const;
  void MarkOutputs();
  void DumpInputs() const;  // For developers.

  ImxCompiledGraph& graph_;
  ImxDevice& device_;
  imx_hal::HalInterface* const hal_;
  std::vector<Transfer> transfers_;  // As the graph's nodes.
  std::vector<imx_internal::DeviceBufferPtr> own_buffers_;
  std::unique_ptr<korvane::mapping::CompiledApplication> application_;
  std::shared_ptr<const ImxCompiledGraph::Stripes> stripes_;
  // Comes when the newest work in the queue is gone. Null before there is any.
  std::shared_ptr<absl::Notification> queue_is_done_;
};

#endif  // KORVANE_HOST_SW_API_JOB_H_
