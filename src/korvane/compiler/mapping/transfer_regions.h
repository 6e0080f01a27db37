#ifndef KORVANE_COMPILER_MAPPING_TRANSFER_REGIONS_H_
#define KORVANE_COMPILER_MAPPING_TRANSFER_REGIONS_H_

#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "util/task/statusor.h"

// How a transfer of a compiled pipeline is dealt out to DMA channels. The
// pipeline must know which part of the image everybody covers. That follows
// from the host's images, so what is impossible gives an error.
namespace korvane::mapping {

// Those that the transfer fills, or those that it empties. Each has a channel.
const std::vector<PipelineBuffer*>& GetTransferredBuffers(
    const PipelineStage& transfer);

// What each channel moves of the image.
util::StatusOr<std::vector<base::ImageRegion>> GetChannelRegions(
    const PipelineStage& transfer);

// What is moved at once.
struct TransferSteps {
  Pixels sheet_size;
  int32_t stripe_height;  // In whole sheets.
};
util::StatusOr<TransferSteps> GetTransferSteps(
    const PipelineStage& transfer,
    const translation::TranslatorOptions& options);

// Where a region begins in its line buffer, and in the host's image, which may
// itself begin elsewhere than at 0. What is read out of order has no place
// there.
struct TransferOffsets {
  Pixels line_buffer;
  Pixels image;
};
TransferOffsets GetTransferOffsets(const DmaOperation& operation,
                                   const base::ImageRegion& region,
                                   const Pixels& image_origin);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_TRANSFER_REGIONS_H_
