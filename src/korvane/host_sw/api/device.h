#ifndef KORVANE_HOST_SW_API_DEVICE_H_
#define KORVANE_HOST_SW_API_DEVICE_H_

#include <memory>

#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/ipu_resource_allocator.h"
#include "korvane/host_sw/api/job_queue.h"
#include "korvane/host_sw/api/performance_monitor.h"
#include "korvane/host_sw/api/vector_ram_pool.h"
#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/host_sw/hal/hardware_setup.h"
#include "korvane/interfaces/hardware/hw_config.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// An image processor, or some of its units, that somebody has acquired: what it
// is, what drives it, and what all jobs on it share.
//
// Any thread may use the queue and the vector RAM; the rest serves one thread
// at a time.
class ImxDevice {
 public:
  // Waits that long for units that others have.
  static ImxError Create(const ImxDeviceDescription& description,
                         absl::Duration timeout,
                         std::unique_ptr<ImxDevice>* device);
  ImxDevice(const ImxDevice&) = delete;
  ImxDevice& operator=(const ImxDevice&) = delete;

  const common::hardware::HwConfig& hw_config() const {
    return setup_->hw_config();
  }
  const common::hardware::IpuDescription& ipu_description() const {
    return setup_->ipu_description();
  }
  const imx_internal::IpuResources& resources() const { return resources_; }
  // Graphs are mapped to it one by one, each with the mutex.
  korvane::mapping::IpuTarget* target() const { return target_.get(); }
  absl::Mutex* target_mutex() { return &target_mutex_; }

  imx_hal::HalInterface* hal() const { return hal_.get(); }
  imx_internal::JobQueue& job_queue() { return job_queue_; }
  imx_internal::PerformanceMonitor& monitor() { return monitor_; }
  // Null if the host uploads word by word: see UseDmaForUpload().
  imx_internal::VectorRamPool* vector_ram() const { return vector_ram_.get(); }

  // The last thing to do. After a failure it may be tried again.
  ImxError Release();

 private:
  ImxDevice(std::unique_ptr<imx_hal::HardwareSetup> setup,
            std::unique_ptr<imx_hal::HalInterface> hal);

  ImxError Initialize(const ImxDeviceDescription& description,
                      absl::Duration timeout);
  ImxError CreateVectorRam();

  const std::unique_ptr<imx_hal::HardwareSetup> setup_;
  const std::unique_ptr<imx_hal::HalInterface> hal_;
  imx_internal::IpuResources resources_;
  std::unique_ptr<korvane::mapping::IpuTarget> target_;
  absl::Mutex target_mutex_;
  std::unique_ptr<imx_internal::VectorRamPool> vector_ram_;
  imx_internal::PerformanceMonitor monitor_;
  imx_internal::JobQueue job_queue_;  // Last: its thread uses the rest.
};

namespace imx_internal {

// Whether DMA channels take programs and parameters to stencil processors. Else
// the host does it, word by word. The same for all of a process.
bool UseDmaForUpload();

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_DEVICE_H_
