#ifndef KORVANE_HOST_SW_API_IPU_RESOURCE_ALLOCATOR_H_
#define KORVANE_HOST_SW_API_IPU_RESOURCE_ALLOCATOR_H_

#include <cstdint>
#include <vector>

#include "absl/time/time.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace imx_internal {

// The units of an image processor that a device may use, by their ids, in the
// order in which it got them.
struct IpuResources {
  struct MipiStreams {
    std::vector<int32_t> streams;
    std::vector<int32_t> dma_channels;  // Of each stream.
  };

  std::vector<int32_t> stencil_processors;  // Count from 1.
  std::vector<int32_t> line_buffer_pools;
  std::vector<int32_t> dma_channels;  // Without those of streams.
  MipiStreams mipi_inputs;
  MipiStreams mipi_outputs;
};

// Claims what somebody wants, and the interrupts that go with it. Only where
// all core units or a list of them are wanted, without streams, it waits until
// others have freed them; anything else has the lowest ids that are free now.
//
// Nothing remains claimed after a failure. What has succeeded is given back
// when the HAL is gone.
ImxError AllocateIpuResources(const ImxDeviceDescription& wanted,
                              absl::Duration timeout,
                              const common::hardware::IpuDescription& ipu,
                              imx_hal::HalInterface* hal,
                              IpuResources* resources);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_IPU_RESOURCE_ALLOCATOR_H_
