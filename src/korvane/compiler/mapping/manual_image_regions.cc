/*
 * Gives each image buffer the region that programs name for it, or that of the transfer that moves
 * it. Regions are cleared first, then those of the programs are set, and those of the transfers
 * come last and are compared with what is already there. An invalid region stands for one not yet
 * set, and a second source has to agree with the first, or a CHECK ends the process.
 */
#include "korvane/compiler/mapping/manual_image_regions.h"

#include <set>
#include <string>

#include "base/check.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;

// Several stages may name the region, but only one.
void OverrideRegion(const ImageRegion& region, PipelineBuffer* buffer) {
  const ImageRegion& old = buffer->image_region();
  CHECK(!old.IsValid() || old == region)
      << "Inconsistent manual image region override found for "
      << buffer->program_buffer_name() << ": " << region << " vs " << old;
  buffer->set_image_region(region);
}

// Programs may name the region of a transferred image, but no other one.
void SetTransferredRegion(const ImageRegion& region, PipelineBuffer* buffer) {
  const ImageRegion& old = buffer->image_region();
  CHECK(!old.IsValid() || old == region)
      << "Found inconsistent manual region override for "
      << buffer->program_buffer_name() << ": " << old << " and " << region;
  buffer->set_image_region(region);
}

template <typename Visitor>
void ForEachBuffer(const PipelineStage& stage, Visitor visit) {
  // A buffer that is both input and output is visited twice, which does no harm: the visitors here
  // give it the same region again.
  for (PipelineBuffer* input : stage.input_buffers()) visit(input);
  for (PipelineBuffer* output : stage.output_buffers()) visit(output);
}

bool HasImage(const PipelineStage& transfer) {
  return transfer.dma_operation()->buffer.has_value();
}

}  // namespace

void ApplyManualImageRegions(bool emulate_32bit_io, Pipeline* pipeline) {
  // Regions left from an earlier run would count as set, and the checks would compare the new ones
  // with them.
  for (PipelineStage* stage : pipeline->stages()) stage->set_image_region({});
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    buffer->set_image_region({});
  }
  // Collected before the compute stages are looked at, since these may leave out the region of a
  // transferred buffer but of no other.
  std::set<const PipelineBuffer*> transferred;
  for (const PipelineStage* stage : pipeline->dma_stages()) {
    if (!HasImage(*stage)) continue;
    ForEachBuffer(*stage,
                  [&](PipelineBuffer* buffer) { transferred.insert(buffer); });
  }

  for (PipelineStage* stage : pipeline->compute_stages()) {
    const auto& regions = stage->program()->manual_buffer_image_regions();
    // Each compute stage has to name at least one region, even if all its images are transferred.
    CHECK(!regions.empty())
        << "Stage program does not have buffer region override: " << *stage;
    ForEachBuffer(*stage, [&](PipelineBuffer* buffer) {
      if (!buffer->IsImage()) return;
      const std::string& name = buffer->program_buffer_name();
      const auto region = regions.find(name);
      if (region == regions.end()) {
        CHECK(transferred.count(buffer) > 0)
            << "If any buffer specifies a manual buffer image region, all "
               "buffers must specify a manual buffer image region. "
            << name << " does not have one.";
        // Stays invalid for now: the loop over the transfers fills it in.
        return;
      }
      CHECK(region->second.IsValid()) << "Invalid manual image region for "
                                         "buffer: "
                                      << name << ": " << region->second;
      OverrideRegion(region->second, buffer);
    });
    // A valid region of a single position, as both ends belong to it.
    stage->set_image_region({0, 0, 0, 0});
  }

  UpdateComponentRanges(emulate_32bit_io, pipeline);
  for (PipelineStage* stage : pipeline->dma_stages()) {
    if (!HasImage(*stage)) continue;
    const ImageRegion region = TransferRegion(*stage->dma_operation());
    stage->set_image_region(region);
    ForEachBuffer(*stage, [&](PipelineBuffer* buffer) {
      // Here a program's region meets that of the transfer. If the program said 0:31 for an image
      // that is transferred as 0:63, the process ends.
      SetTransferredRegion(region, buffer);
    });
  }
}

}  // namespace korvane::mapping
