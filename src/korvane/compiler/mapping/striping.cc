/*
 * Cuts output images into vertical stripes and finds the pipeline shape for each. SplitOutputs
 * turns the wanted widths into one region per output and stripe, and evens out counts that differ
 * by one. PlanStripes puts these regions on the output DMA stages of a single pipeline, works out
 * its shape and takes a copy, stripe after stripe, so on success the pipeline is left as the last
 * stripe set it. JoinShapes merges the copies into one shape, and ApplyStripe puts a planned
 * stripe back without working it out again.
 */
#include "korvane/compiler/mapping/striping.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/region_splitting.h"
#include "korvane/compiler/mapping/shape_calculation.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_splitter.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/interfaces/hardware/noc_description.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using common::hardware::kNocDataBlockWidth;
using pipeline_ir::kMaxStripes;
using translation::TranslatorOptions;

// Stages need some columns to begin with, the more the wider stripes are.
constexpr int32_t kWideStripe = 32;

util::StatusOr<std::vector<ImageRegion>> SplitImage(
    const DmaTransferDescription& transfer) {
  const ImageRegion& image = transfer.region;
  // A negative width becomes 0 here, which the next check refuses. Others grow to whole blocks, so
  // that a wish for 30 columns gives stripes of 32.
  const int64_t width = base::RoundUpToCongruent(
      std::max<int64_t>(transfer.id, 0), kNocDataBlockWidth, 0);
  // This has to come before the loop below: a width of 0 would never move it on, and 2^31 columns
  // with a width of 1 would make it build a huge number of regions.
  if (!image.IsValid() || width == 0 ||
      base::CeilOfRatio(image.GetWidth(), width) > kMaxStripes) {
    return util::MakeInvalidArgumentStatus()
           << "No stripes of " << transfer.id << " columns for "
           << transfer.name << ", " << image;
  }
  if (transfer.is_whole) return std::vector<ImageRegion>{image};
  std::vector<ImageRegion> regions;
  // The right edge is part of a region. Columns 0 to 99 in steps of 32 give 0-31, 32-63, 64-95 and
  // the rest, 96-99.
  for (int64_t left = image.left; left <= image.right; left += width) {
    regions.push_back({left, std::min(left + width - 1, image.right), image.top,
                       image.bottom});
  }
  VLOG(2) << "Striping ranges for node " << transfer.name << ", image region "
          << image << ", stripe_width " << width << ", num_stripes "
          << regions.size();
  for (const ImageRegion& region : regions) VLOG(2) << "  regions: " << region;
  return regions;
}

void SetOutputs(const StripeOutputs& outputs, Pipeline* pipeline) {
  for (const PipelineStage* stage : pipeline->dma_stages()) {
    if (!stage->IsOutputDmaStage()) continue;
    // Outputs without an entry keep the region they have, so an empty map changes nothing.
    const auto region = outputs.find(stage->dma_operation()->name);
    if (region != outputs.end()) {
      SetTransferRegion(region->second, stage->dma_operation());
    }
  }
}

}  // namespace

// The first pass cuts each output by itself and finds the largest number of stripes. The second
// needs that number to fit the other outputs to it.
util::StatusOr<std::vector<StripeOutputs>> SplitOutputs(
    const std::vector<DmaTransferDescription>& transfers,
    const TranslatorOptions& options) {
  VLOG(2) << "Build striping information";
  std::map<std::string, std::vector<ImageRegion>> regions;
  size_t num_stripes = 1;
  std::string most;  // The image with so many.
  for (const DmaTransferDescription& transfer : transfers) {
    if (transfer.is_input || transfer.id == 0) continue;
    ASSIGN_OR_RETURN(regions[transfer.name], SplitImage(transfer));
    if (regions[transfer.name].size() > num_stripes) {
      num_stripes = regions[transfer.name].size();
      most = transfer.name;
    }
  }
  if (regions.empty()) return std::vector<StripeOutputs>(1);
  // The second pass counts on this: with enable_dma_gather there is one stripe, so an output
  // without a width can be left out of the map.
  if (options.enable_dma_gather && num_stripes != 1) {
    return util::MakeInvalidArgumentStatus()
           << "Images that are read out of order cannot be cut into stripes";
  }
  std::vector<StripeOutputs> stripes(num_stripes);
  for (const DmaTransferDescription& transfer : transfers) {
    if (transfer.is_input) continue;
    if (transfer.id == 0) {
      if (options.enable_dma_gather) continue;  // There is one stripe anyway.
      return util::MakeInvalidArgumentStatus()
             << "Not all DMA output nodes have user specified stripe width: "
             << transfer.name;
    }
    std::vector<ImageRegion>& parts = regions[transfer.name];
    // One missing stripe is made up for by moving the right end of the image again. With stripes
    // of 32, 96 columns make three beside four for 128 columns, and the fourth is 92 to 95. An
    // image that stays whole is repeated as a whole.
    if (parts.size() + 1 == num_stripes) {
      ImageRegion last = parts.back();
      if (!transfer.is_whole) {
        last.left =
            std::max(last.right - kNocDataBlockWidth + 1, transfer.region.left);
      }
      VLOG(1) << "  Adding extra stripe for " << transfer.name
              << " due to inconsistent stripe numbers: " << last;
      parts.push_back(last);
    }
    if (parts.size() != num_stripes) {
      return util::MakeInvalidArgumentStatus()
             << "Output nodes have different number of stripes (differeice > "
                "1)Use v=2 for more information. "
             << transfer.name << " has " << parts.size() << ", and " << most
             << " " << num_stripes << ". Wider stripes of " << most
             << " would be fewer. Otherwise, one of them needs a graph of its "
                "own";
    }
    // Stripes that are too narrow grow over their neighbours: 132 columns in stripes of 64 end
    // with 128 to 131, which becomes 100 to 131.
    ExtendSplitRegions(
        transfer.id > kWideStripe ? kWideStripe : kNocDataBlockWidth, &parts);
    for (size_t i = 0; i < num_stripes; ++i) {
      stripes[i][transfer.name] = parts[i];
    }
  }
  return stripes;
}

// The order of steps matters: the shape follows from the output regions, the line buffers are
// sized after that, and the copy comes last to hold both.
util::StatusOr<std::vector<Stripe>> PlanStripes(
    const std::vector<DmaTransferDescription>& transfers,
    const TranslatorOptions& options, const PipelineShape& original,
    absl::FunctionRef<void(Pipeline*)> size_line_buffers, Pipeline* pipeline) {
  ASSIGN_OR_RETURN(const std::vector<StripeOutputs> outputs,
                   SplitOutputs(transfers, options));
  std::vector<Stripe> stripes;
  for (const StripeOutputs& stripe_outputs : outputs) {
    SetOutputs(stripe_outputs, pipeline);
    if (options.fast_boundary_matcher) {
      CalculateShapeLike(original, options, pipeline);
    } else {
      CalculateShape(options, pipeline);
    }
    size_line_buffers(pipeline);
    stripes.push_back({stripe_outputs, PipelineShape(*pipeline)});
    VLOG(2) << "stripe_info[" << stripes.size() - 1
            << "]: " << stripes.back().shape;
  }
  return stripes;
}

// Needs at least one stripe, as the merge starts from the first shape.
PipelineShape JoinShapes(const std::vector<Stripe>& stripes,
                         const Pipeline& pipeline) {
  PipelineShape shape = stripes.front().shape;
  for (const Stripe& stripe : stripes) shape.Merge(stripe.shape);
  // Images of other widths are cut at other places.
  std::map<std::string, std::vector<PipelineShape::BufferShape*>> copies;
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    const auto copy = shape.buffers().find(buffer->buffer_id());
    if (!buffer->is_cloned() || copy == shape.buffers().end()) continue;
    // These point into shape itself, so writing through them below changes the result.
    copies[buffer->program_buffer_name()].push_back(&copy->second);
  }
  for (const auto& [name, shapes] : copies) {
    const PipelineShape::BufferShape largest = **std::max_element(
        shapes.begin(), shapes.end(), [](const auto* a, const auto* b) {
          return a->SizeInBytes() < b->SizeInBytes();
        });
    for (PipelineShape::BufferShape* copy : shapes) *copy = largest;
  }
  VLOG(2) << "Max pipeline shape: " << shape;
  return shape;
}

void SetTransferRegion(const ImageRegion& region, DmaOperation* operation) {
  operation->origin = {static_cast<int32_t>(region.left),
                       static_cast<int32_t>(region.top)};
  for (auto* const image :
       {&operation->buffer, &operation->transfer_description}) {
    if (!image->has_value()) continue;
    (*image)->width = region.GetWidth();
    (*image)->height = region.GetHeight();
  }
}

void ApplyStripe(const Stripe& stripe, Pipeline* pipeline) {
  SetOutputs(stripe.outputs, pipeline);
  stripe.shape.ApplyTo(/*with_sizes=*/true, pipeline);
}

}  // namespace korvane::mapping
