#ifndef KORVANE_HOST_SW_API_TRANSFER_CONFIG_H_
#define KORVANE_HOST_SW_API_TRANSFER_CONFIG_H_

#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/stripe_configuration.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/interfaces/software/buffer_description.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

namespace imx_internal {

// What a DMA channel is told so that it moves its part of a host's image, which
// says where it is. Fails if that part is not in the image.
util::StatusOr<common::hardware::DmaChannelConfig> MakeTransferConfig(
    const ImxCompiledGraph::TransferNode& node,
    const korvane::DmaChannelInfo& channel,
    const common::software::BufferDescription& image, bool emulate_32bit_io);

// Whether the image processor can do that with an image of this layout and
// place. Drivers refuse it, too, but only once a job runs.
util::Status CheckTransfer(const ImxCompiledGraph::TransferNode& node,
                           const korvane::DmaChannelInfo& channel,
                           const common::hardware::IpuDescription& ipu);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_TRANSFER_CONFIG_H_
