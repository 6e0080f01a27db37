/*
 * Works out what the channels of a transfer move, in which steps and from which offsets.
 * GetChannelRegions gives a region for each buffer from GetTransferredBuffers, or a single one
 * when gathering. GetTransferSteps finds the sheet size and the height of a step, which must be a
 * whole number of sheets. GetTransferOffsets describes where a region begins.
 */
#include "korvane/compiler/mapping/transfer_regions.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/common/mipi_parameter_values_calculator.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/region_splitting.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/interfaces/hardware/noc_description.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using common::hardware::kNocDataBlockHeight;
using common::hardware::kNocDataBlockWidth;

// Channels move whole blocks, but nothing beyond the image.
ImageRegion RoundToBlocks(ImageRegion region, const ImageRegion& image) {
  // Only the right edge moves. With blocks of 4 columns, 8 to 17 is 10 columns wide, grows to 12
  // and ends at 19, unless the image ends before.
  region.right =
      region.left +
      base::RoundUpToCongruent(region.GetWidth(), kNocDataBlockWidth, 0) - 1;
  return region.Intersect(image);
}

// Copies of a stage share the image.
std::vector<ImageRegion> SplitImage(const ImageRegion& image,
                                    const DmaOperation& operation,
                                    size_t num_buffers) {
  if (num_buffers == 1) return {image};
  return VerticallySplitRegion(
      image,
      {static_cast<int32_t>(num_buffers), operation.split_width,
       operation.split_boundary},
      /*replicate=*/true);
}

// The sizes from the options hold unless the transfer is a MIPI one or gathers, and MIPI wins
// where both are true. Inputs are then narrowed, whichever size was chosen.
util::StatusOr<Pixels> GetSheetSize(
    const PipelineStage& transfer,
    const translation::TranslatorOptions& options) {
  const DmaOperation& operation = *transfer.dma_operation();
  Pixels size = {options.dma_transfer_region_width_words,
                 options.dma_transfer_sheet_height_rows};
  if (transfer.IsMipiDmaStage()) {
    ASSIGN_OR_RETURN(
        const auto calculator,
        MipiParameterValuesCalculator::Create(*operation.transfer_description));
    size = {calculator.MaxSheetWidth(transfer.IsInputDmaStage()
                                         ? MipiDirection::kInput
                                         : MipiDirection::kOutput),
            kNocDataBlockHeight};
  } else if (operation.gather_mode) {
    size = {operation.gather_channel_info.sheet_width,
            operation.gather_channel_info.sheet_height};
  }
  // The sheet is kept within the first buffer's width, in whole blocks, but is at least one block
  // wide. With blocks of 4, a sheet of 64 becomes 28 for 30 columns, and 4 for 3 columns.
  if (transfer.IsInputDmaStage()) {
    const int64_t width =
        transfer.output_buffers().front()->image_region().GetWidth();
    size.x = static_cast<int32_t>(std::min<int64_t>(
        size.x, std::max<int64_t>(
                    base::RoundDownToCongruent(width, kNocDataBlockWidth, 0),
                    kNocDataBlockWidth)));
    VLOG(1) << "Shrinking sheet width to " << size.x;
  }
  return size;
}

}  // namespace

const std::vector<PipelineBuffer*>& GetTransferredBuffers(
    const PipelineStage& transfer) {
  return transfer.IsInputDmaStage() ? transfer.output_buffers()
                                    : transfer.input_buffers();
}

util::StatusOr<std::vector<ImageRegion>> GetChannelRegions(
    const PipelineStage& transfer) {
  const DmaOperation& operation = *transfer.dma_operation();
  const ImageRegion image = TransferRegion(operation);
  const std::vector<PipelineBuffer*>& buffers = GetTransferredBuffers(transfer);
  if (operation.gather_mode) return {{buffers.front()->image_region()}};
  std::vector<ImageRegion> regions;
  // Outputs have all their regions before the loop, while inputs add one in each turn, so
  // regions[i] exists either way.
  if (transfer.IsOutputDmaStage()) {
    regions = SplitImage(image, operation, buffers.size());
  }
  for (size_t i = 0; i < buffers.size(); ++i) {
    const ImageRegion& stored = buffers[i]->image_region();
    if (transfer.IsInputDmaStage()) {
      regions.push_back(RoundToBlocks(stored, image));
    }
    // An output can only send what its buffer holds. An input may be wider than the buffer, since
    // it was rounded to blocks.
    if (!regions[i].IsValid() || !stored.IsValid() ||
        (transfer.IsOutputDmaStage() && !stored.DoesInclude(regions[i]))) {
      return util::MakeInvalidArgumentStatus()
             << "Buffer region: " << stored
             << ", channel region: " << regions[i] << " of " << transfer;
    }
    // Steps that are to end with those of other stages may begin above the
    // image. Inside it, the first pixel that is moved is the buffer's first.
    if (regions[i].top == image.top) {
      // With the image at row 0 and the transfer's region from row -8, this gives -8. It comes
      // after the check, as the stored region needn't reach so high.
      regions[i].top = std::min(image.top, transfer.image_region().top);
    }
  }
  return regions;
}

util::StatusOr<TransferSteps> GetTransferSteps(
    const PipelineStage& transfer,
    const translation::TranslatorOptions& options) {
  const DmaOperation& operation = *transfer.dma_operation();
  ASSIGN_OR_RETURN(const Pixels sheet_size, GetSheetSize(transfer, options));
  // A later choice replaces an earlier one: the stride, then a stripe height other than 0, then
  // the sheet height when gathering.
  int32_t height = operation.stride.y;
  if (operation.stripe_height != 0) height = operation.stripe_height;
  if (operation.gather_mode)
    height = operation.gather_channel_info.sheet_height;
  // The signs are tested first, so the remainder never divides by 0. A height of 16 goes with
  // sheets of 4 rows but not of 6.
  if (height <= 0 || sheet_size.y <= 0 || height % sheet_size.y != 0) {
    return util::MakeInvalidArgumentStatus()
           << "Stripe-height " << height
           << " is not a multiple of sheet-height " << sheet_size.y
           << " (dma_transfer_region_height_rows, "
              "dma_transfer_sheet_height_rows)";
  }
  return TransferSteps{sheet_size, height};
}

TransferOffsets GetTransferOffsets(const DmaOperation& operation,
                                   const ImageRegion& region,
                                   const Pixels& image_origin) {
  const Pixels corner = {static_cast<int32_t>(region.left),
                         static_cast<int32_t>(region.top)};
  // Without gathering, the two offsets add up to the corner: for (64, 16) and an origin of (32, 0)
  // they are (32, 0) and (32, 16). Gathering puts the whole corner in the first.
  if (operation.gather_mode) return {corner, {}};
  return {image_origin, {corner.x - image_origin.x, corner.y - image_origin.y}};
}

}  // namespace korvane::mapping
