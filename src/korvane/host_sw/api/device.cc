/*
 * Opens, describes, resets and releases an image processor for the C functions of the API. Both
 * ways of getting a device go through GetDevice, which applies the options and lets
 * ImxDevice::Create build the hardware setup, its HAL and then the device, whose Initialize claims
 * the units. The IDs of these units stay in resources_, from which the mapping target, the vector
 * RAM and the descriptions for callers are made. A device must go back through ImxReleaseDevice,
 * which gives up the hardware before it deletes the object.
 */
#include "korvane/host_sw/api/device.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "absl/memory/memory.h"
#include "absl/strings/str_cat.h"
#include "absl/time/clock.h"
#include "base/log.h"
#include "korvane/base/environment.h"
#include "korvane/host_sw/api/execution_platform.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/memory_allocator.h"
#include "korvane/host_sw/api/pending_commands.h"
#include "korvane/host_sw/api/session.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/host_sw/command/hal/command_queue_setup.h"
#include "korvane/host_sw/hal/ipu_hardware_setup.h"
#include "korvane/host_sw/profile/profiler.h"

using common::hardware::ExecutionPlatform;
using common::hardware::HardwareVersionMajor;
using imx_internal::CompletePendingCommands;

namespace {

// The session decides how the hardware is reached: with a command issuer, the setup works through
// its command queue, otherwise it is created directly from the path. Null if the queue's setup
// cannot be configured, which Create reports as IMX_FAILURE.
std::unique_ptr<imx_hal::HardwareSetup> CreateSetup(const std::string& path) {
  ipu::CommandIssuer* const issuer =
      imx_internal::Session::GetInstance().issuer();
  if (issuer == nullptr) return imx_hal::CreateHardwareSetup(path);
  auto setup = std::make_unique<ipu::CommandQueueSetup>(issuer);
  if (setup->ConfigureHardwareFromDevPath(path) != 0) return nullptr;
  return setup;
}

// A comma follows each ID, the last one too: "STP" with 1 and 2 gives "STP Ids: [1,2,] ". The
// space at the end separates the lists that Initialize logs in one line.
std::string ListIds(const char* name, const std::vector<int32_t>& ids) {
  std::string text = absl::StrCat(name, " Ids: [");
  for (const int32_t id : ids) absl::StrAppend(&text, id, ",");
  return text + "] ";
}

// Both directions of a caller's list.
void CopyIds(const std::vector<int32_t>& ids, ImxNumberList* list) {
  // Callers may ask twice: without an array they learn the size, with one they get the IDs. On
  // input, count is then the capacity, on output the number copied. Of three IDs, a count of 2
  // gets the first two, a count of 5 becomes 3, and a negative one becomes 0.
  const auto size = static_cast<int32_t>(ids.size());
  if (list->numbers == nullptr) {
    list->count = size;
  } else {
    list->count = std::clamp(list->count, 0, size);
    std::copy_n(ids.begin(), list->count, list->numbers);
  }
}

ImxError GetDevice(const ImxDeviceDescription& description, int32_t num_options,
                   const char* const* options, absl::Duration timeout,
                   ImxDevice** device) {
  *device = nullptr;
  // Before Create, which reads flags while it sets up the device.
  imx_internal::ApplyOptions(options, num_options);
  std::unique_ptr<ImxDevice> new_device;
  // Create fills new_device only if it succeeds, so after an error the caller's pointer is null.
  const ImxError error = ImxDevice::Create(description, timeout, &new_device);
  korvane::Profiler::GetInstance().Record(
      {profiler::KorvaneTimeslice::CONFIG_TASK, "IPU initialization"});
  *device = new_device.release();
  return error;
}

}  // namespace

ImxError ImxDevice::Create(const ImxDeviceDescription& description,
                           absl::Duration timeout,
                           std::unique_ptr<ImxDevice>* device) {
  auto setup = CreateSetup(
      description.device_path == nullptr ? "" : description.device_path);
  if (setup == nullptr) return IMX_FAILURE;
  auto hal = setup->CreateHal();
  if (hal == nullptr || hal->Initialize() != 0) return IMX_FAILURE;

  imx_internal::SetExecutionPlatform(setup->hw_config().execution_platform);
  auto new_device =
      absl::WrapUnique(new ImxDevice(std::move(setup), std::move(hal)));
  const ImxError error = new_device->Initialize(description, timeout);
  // Initialize sets target_ as soon as the units are allocated, so a target means that there are
  // units to release, even if a later step failed. The caller gets the error of that step, not the
  // result of the release.
  if (error != IMX_SUCCESS) {
    // Without units, there is nothing to give back.
    if (new_device->target_ != nullptr) new_device->Release();
    return error;
  }
  *device = std::move(new_device);
  return IMX_SUCCESS;
}

// The monitor keeps to the members, since the parameters have been moved from by then. It needs
// setup_ and hal_ to be initialized before it, so their order in the class matters.
ImxDevice::ImxDevice(std::unique_ptr<imx_hal::HardwareSetup> setup,
                     std::unique_ptr<imx_hal::HalInterface> hal)
    : setup_(std::move(setup)),
      hal_(std::move(hal)),
      monitor_(&setup_->ipu_description(), hal_.get()),
      job_queue_(imx_internal::GetDeviceTimeout()) {}

ImxError ImxDevice::Initialize(const ImxDeviceDescription& description,
                               absl::Duration timeout) {
  korvane::Profiler& profiler = korvane::Profiler::GetInstance();
  auto* const remote_hal = ipu::CommandQueueHal::From(hal_.get());
  // Only a HAL that works through a command queue has a queue to profile. This starts before the
  // allocation, so that it is covered as well.
  if (remote_hal != nullptr && profiler.IsEnabled()) {
    profiler.StartIpuProfiling(remote_hal->queue());
  }
  ImxError error = imx_internal::AllocateIpuResources(
      description, timeout, ipu_description(), hal_.get(), &resources_);
  if (error != IMX_SUCCESS) return error;
  const auto& [processors, pools, channels, inputs, outputs] = resources_;
  // The target takes the MIPI channels of both directions as one list, inputs first. resources_
  // still keeps them apart.
  std::vector<int32_t> mipi_channels = inputs.dma_channels;
  mipi_channels.insert(mipi_channels.end(), outputs.dma_channels.begin(),
                       outputs.dma_channels.end());
  target_ = korvane::mapping::IpuTarget::Create(
      ipu_description(), {processors, pools, channels, mipi_channels});
  // Here error is still IMX_SUCCESS, so a device that does without DMA passes the check below
  // without any vector RAM.
  if (imx_internal::UseDmaForUpload()) error = CreateVectorRam();
  if (error != IMX_SUCCESS) return error;
  error = monitor_.ReadConfigs(FlagValue(FLAGS_performance_monitor_config));
  if (error != IMX_SUCCESS) return error;
  LOG(INFO) << "IPU Device: handle=" << this
            << " resources=" << ListIds("STP", processors)
            << ListIds("LBP", pools) << ListIds("Core DMA Channel", channels)
            << ListIds("MIPI Input Dma Channel", inputs.dma_channels)
            << ListIds("MIPI Output Dma Channel", outputs.dma_channels);
  return IMX_SUCCESS;
}

ImxError ImxDevice::CreateVectorRam() {
  const imx_internal::MemoryAllocator* const allocator =
      imx_internal::MemoryAllocator::GetInstance();
  if (allocator == nullptr) return IMX_OUT_OF_MEMORY;
  constexpr int64_t kMaxSets = 16;  // Each has a few hundred kilobytes.
  // Clamped while still signed: -1 gives 0 sets rather than a huge size_t, and 20 gives 16. The
  // pool has this many sets for each stencil processor of the device, so 4 processors with 2 sets
  // each make 8.
  const auto num_sets = static_cast<size_t>(
      std::clamp<int64_t>(FlagValue(FLAGS_vram_image_sets), 0, kMaxSets));
  vector_ram_ = imx_internal::VectorRamPool::Create(
      *allocator, ipu_description().stp_desc,
      resources_.stencil_processors.size() * num_sets);
  return vector_ram_ != nullptr ? IMX_SUCCESS : IMX_OUT_OF_MEMORY;
}

// Leaves the object itself alive, as both callers still need it afterwards. Older pending commands
// are taken out and dropped before the cleanup, so that they do not decide the result, which comes
// from completing those that are pending after it.
ImxError ImxDevice::Release() {
  job_queue_.Stop();
  auto* const remote_hal = ipu::CommandQueueHal::From(hal_.get());
  // What a failed job has left to do for the next one may fail as well.
  if (remote_hal != nullptr) remote_hal->TakePendingCommands();
  hal_->Cleanup();
  return CompletePendingCommands(hal_.get()) ? IMX_SUCCESS : IMX_FAILURE;
}

// The environment is read at the first call only, so later changes have no effect and all devices
// of a process upload in the same way. DMA is the default.
bool imx_internal::UseDmaForUpload() {
  static const bool use_dma =
      !base::GetEnv("KORVANE_USE_CSR_FOR_UPLOAD", false);
  return use_dma;
}

ImxError ImxGetDeviceWithOptions(const ImxDeviceDescription* description,
                                 int32_t num_options,
                                 const char* const* options,
                                 ImxDevice** device) {
  return GetDevice(*description, num_options, options, absl::ZeroDuration(),
                   device);
}

ImxError ImxGetDeviceWithOptionsBlocking(
    const ImxDeviceDescription* description, int32_t num_options,
    const char* const* options, uint64_t timeout_ns, ImxDevice** device) {
  const absl::Time start = absl::Now();
  // Durations are made from signed numbers, so a larger timeout would turn negative: UINT64_MAX
  // would become -1 ns. Capped at INT64_MAX, it means about 292 years.
  const ImxError error = GetDevice(
      *description, num_options, options,
      absl::Nanoseconds(std::min<uint64_t>(timeout_ns, INT64_MAX)), device);
  if (error != IMX_SUCCESS) {
    LOG(WARNING) << "Timeout when trying to get IPU device; timeout value(ns): "
                 << timeout_ns;
    return IMX_TIMEOUT;
  }
  LOG(INFO) << "Time to acquire IPU (blocking bulk allocation): "
            << absl::Now() - start;
  return IMX_SUCCESS;
}

ImxError ImxGetDeviceDescription(ImxDevice* device,
                                 ImxDeviceDescription* description) {
  // Both modes are checked before anything is written, so a description with an unsupported one
  // comes back unchanged.
  for (const ImxResourceDescriptionMode mode :
       {description->core_resource_description_mode,
        description->io_resource_description_mode}) {
    if (mode == IMX_NO_RESOURCES_DESCRIPTION ||
        mode == IMX_SPECIFIC_RESOURCES_DESCRIPTION) {
      continue;
    }
    LOG(ERROR) << "Devices are not described in mode " << mode;
    return IMX_INVALID_ARGUMENT;
  }
  const imx_internal::IpuResources& resources = device->resources();
  if (description->core_resource_description_mode ==
      IMX_SPECIFIC_RESOURCES_DESCRIPTION) {
    ImxCoreResourceIds& ids = description->core_ids;
    CopyIds(resources.stencil_processors, &ids.stencil_processors);
    CopyIds(resources.line_buffer_pools, &ids.line_buffer_pools);
    CopyIds(resources.dma_channels, &ids.dma_channels);
  }
  if (description->io_resource_description_mode ==
      IMX_SPECIFIC_RESOURCES_DESCRIPTION) {
    // Callers get the numbers of the streams here, not the MIPI DMA channels that Initialize logs
    // and hands to the target.
    CopyIds(resources.mipi_inputs.streams, &description->mipi_inputs);
    CopyIds(resources.mipi_outputs.streams, &description->mipi_outputs);
  }
  return IMX_SUCCESS;
}

ImxError ImxGetDeviceIdentifier(ImxDevice* device,
                                ImxDeviceIdentifier* identifier) {
  identifier->device_hash = device->ipu_description().hardware_id;
  return IMX_SUCCESS;
}

ImxError ImxResetDevice(ImxDevice* device) {
  const HardwareVersionMajor version =
      device->ipu_description().hardware_version_major;
  const ExecutionPlatform platform = device->hw_config().execution_platform;
  // Other chips, and simulators linked into the process, count as reset without anything being
  // done, so callers need not tell them apart.
  if (version != HardwareVersionMajor::TAVIK_MAJOR ||
      platform == ExecutionPlatform::DIRECT_LINKED_SIMULATOR) {
    LOG(INFO) << "ImxTavikResetDevice is not supported for hardware version "
                 "major: "
              << static_cast<int32_t>(version)
              << " execution platform: " << static_cast<int32_t>(platform);
    return IMX_SUCCESS;
  }
  const absl::Time start = absl::Now();
  // Pending commands are completed only if the reset itself succeeded, and both must succeed.
  if (device->hal()->ResetIpu() != 0 ||
      !CompletePendingCommands(device->hal())) {
    return IMX_FAILURE;
  }
  LOG(INFO) << "Time to reset IPU: " << absl::Now() - start;
  return IMX_SUCCESS;
}

// After an error the device still exists and belongs to the caller, and no measurements are
// written. After success the pointer is no longer valid. The results must be written before the
// deletion, because the monitor is part of the device.
ImxError ImxReleaseDevice(ImxDevice* device) {
  const ImxError error = device->Release();
  if (error != IMX_SUCCESS) return error;
  device->monitor().WriteResults(FlagValue(FLAGS_performance_monitor_out));
  delete device;
  return IMX_SUCCESS;
}

ImxError ImxWaitForQueueEmpty(ImxDevice* device) {
  return device->job_queue().WaitForQueueEmpty();
}
