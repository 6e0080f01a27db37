#ifndef KORVANE_HOST_SW_API_TRANSFER_REGIONS_H_
#define KORVANE_HOST_SW_API_TRANSFER_REGIONS_H_

#include <utility>
#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/host_sw/api/imx.h"
#include "util/task/statusor.h"

// How a transfer of a compiled pipeline is dealt out to DMA channels. The
// pipeline must know which part of the image everybody covers. That follows
// from the host's images, so what is impossible gives an error.
namespace imx_internal {

// Those that the transfer fills, or those that it empties. Each has a channel.
const std::vector<korvane::PipelineBuffer*>& GetTransferredBuffers(
    const korvane::PipelineStage& transfer);

// What each channel moves of the image.
util::StatusOr<std::vector<base::ImageRegion>> GetChannelRegions(
    const korvane::PipelineStage& transfer);

// What is moved at once.
struct TransferSteps {
  korvane::Pixels sheet_size;
  int32_t stripe_height;  // In whole sheets.
};
util::StatusOr<TransferSteps> GetTransferSteps(
    const korvane::PipelineStage& transfer,
    const korvane::translation::TranslatorOptions& options);

// Where a region begins in its line buffer, and in the host's image, which may
// itself begin elsewhere than at 0. What is read out of order has no place
// there.
struct TransferOffsets {
  korvane::Pixels line_buffer;
  korvane::Pixels image;
};
TransferOffsets GetTransferOffsets(const korvane::DmaOperation& operation,
                                   const base::ImageRegion& region,
                                   const ImxShape& image);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_TRANSFER_REGIONS_H_
