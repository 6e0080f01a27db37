#ifndef KORVANE_HOST_SW_HAL_DRIVER_RECORDS_H_
#define KORVANE_HOST_SW_HAL_DRIVER_RECORDS_H_

#include <cstdint>
#include <optional>

#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/interfaces/hardware/line_buffer_config.h"

// Tells an image processor's kernel driver about transfers and line buffers.
// Their sizes come from hosts and stored applications, and it does not check
// them.
namespace imx_hal {

// Why a transfer cannot be done, or null. With slices, one may span several
// line buffer pools.
const char* FindFault(const common::hardware::DmaChannelConfig& config,
                      const common::hardware::IpuDescription& ipu,
                      bool has_slices);

// For a transfer without a fault. The caller adds the channel.
template <typename Terminal>
driver::DmaChannel<Terminal> MakeDmaChannelRecord(
    const common::hardware::DmaChannelConfig& config);

// Nothing if the record has no room for such numbers.
std::optional<driver::LineBuffer> MakeLineBufferRecord(
    int32_t lbp_id, int32_t lb_id,
    const common::hardware::LineBufferConfig& config);

}  // namespace imx_hal

#endif  // KORVANE_HOST_SW_HAL_DRIVER_RECORDS_H_
