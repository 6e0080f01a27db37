/*
 * Copies decisions out of a pipeline into maps keyed by ids and, for shapes and buffer sizes, puts
 * them back into a pipeline with the same ids. A shape is recorded by its constructor, can be
 * merged with another and goes back through ApplyTo. A mapping is read from the nodes that stages
 * and slices are mapped to. ApplyBufferSizes takes sizes alone and adapts them to the image at
 * hand. A stage or buffer whose id is not found ends the process.
 */
#include "korvane/compiler/mapping/pipeline_shape.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/compiler/common/line_buffer_util.h"
#include "korvane/compiler/mapping/buffer_size_calculator.h"
#include "korvane/compiler/mapping/dma_node.h"
#include "korvane/compiler/mapping/sliding_buffer.h"
#include "korvane/compiler/mapping/storage_node.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using common::hardware::LineBufferSize;

// The constructor and ApplyTo must skip the same buffers. If ApplyTo asked for one that was not
// recorded, Find would end the process.
bool HasShape(const PipelineBuffer& buffer) {
  return buffer.IsImage() || buffer.RequiresLineBuffer();
}

// The result refers into the map and lives no longer than its entry. The node only serves the
// message.
template <typename Map>
const typename Map::mapped_type& Find(const Map& map, int32_t id,
                                      const PipelineNode& node) {
  const auto found = map.find(id);
  CHECK(found != map.end()) << "No shape for " << node;
  return found->second;
}

}  // namespace

int64_t PipelineShape::BufferShape::SizeInBytes() const {
  return LineBufferSizeInBytes(size, region, component_range);
}

PipelineShape::PipelineShape(const Pipeline& pipeline) {
  for (const PipelineStage* stage : pipeline.stages()) {
    stages_.emplace(stage->stage_id(), stage->image_region());
  }
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    if (!HasShape(*buffer)) continue;
    buffers_.emplace(
        buffer->buffer_id(),
        BufferShape{buffer->image_region(), buffer->component_range(),
                    buffer->preferred_size()});
  }
}

// Ids that the shape alone knows are ignored. Without sizes the buffers keep their preferred
// sizes, but regions and components are replaced either way.
void PipelineShape::ApplyTo(bool with_sizes, Pipeline* pipeline) const {
  for (PipelineStage* stage : pipeline->stages()) {
    stage->set_image_region(Find(stages_, stage->stage_id(), *stage));
  }
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    if (!HasShape(*buffer)) continue;
    const BufferShape& shape = Find(buffers_, buffer->buffer_id(), *buffer);
    buffer->set_image_region(shape.region);
    buffer->set_component_range(shape.component_range);
    if (with_sizes) buffer->set_preferred_size(shape.size);
  }
}

void PipelineShape::Merge(const PipelineShape& other) {
  for (auto& [id, region] : stages_) {
    const auto found = other.stages_.find(id);
    CHECK(found != other.stages_.end()) << "stage" << id;
    // An invalid region takes no part in a union; the other one is used as it is. Two valid ones
    // such as {0, 47, 0, 63} and {-4, 10, 8, 100} give {-4, 47, 0, 100}.
    if (!region.IsValid()) {
      region = found->second;
    } else if (found->second.IsValid()) {
      region = region.Union(found->second);
    }
  }
  for (auto& [id, shape] : buffers_) {
    const auto found = other.buffers_.find(id);
    CHECK(found != other.buffers_.end()) << "buffer" << id;
    // The larger shape is taken whole, since its region, components and size belong together. With
    // equal bytes the present one stays.
    if (found->second.SizeInBytes() > shape.SizeInBytes()) {
      shape = found->second;
    }
  }
}

std::ostream& operator<<(std::ostream& stream, const PipelineShape& shape) {
  stream << "PipelineShape: \n";
  for (const auto& [id, region] : shape.stages()) {
    stream << "  " << id << " : " << region << "\n";
  }
  for (const auto& [id, buffer] : shape.buffers()) {
    stream << "  " << id << " : " << buffer.region << " "
           << buffer.component_range << " " << buffer.size << ", bytes "
           << buffer.SizeInBytes() << "\n";
  }
  return stream;
}

PipelineMapping::PipelineMapping(const Pipeline& pipeline) {
  for (const PipelineStage* stage : pipeline.stages()) {
    // A DMA stage without a buffer may have no node, so it must be passed over before the CHECK.
    if (stage->IsDmaStage() && !stage->dma_operation()->buffer.has_value()) {
      continue;
    }
    const IpuNode* const node = stage->GetMappedIpuNode();
    CHECK(node != nullptr) << *stage;
    if (stage->IsComputeStage()) {
      processors_.emplace(stage->stage_id(), node->id());
    } else if (!stage->IsSkipConfigureDmaStage()) {
      // What is left here are DMA stages, which the cast relies on. Those that skip configuration
      // must be mapped as well, but get no entry.
      channels_.emplace(
          stage->stage_id(),
          static_cast<const DmaNode*>(node)->GetChannelIds(*stage));
    }
  }
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    for (int32_t slice = 0; slice < buffer->num_slices(); ++slice) {
      // Unmapped slices are left out, so slices() need not have an entry for each slice of a
      // buffer.
      if (!buffer->HasMappedIpuNode(slice)) continue;
      const auto& node =
          static_cast<const StorageNode&>(*buffer->GetMappedIpuNode(slice));
      const int32_t base = node.GetBaseAddress(*buffer, slice);
      const bool is_sliding =
          buffer->preferred_size().type == common::hardware::MAPPING_SLIDING;
      // The window of a sliding buffer starts where the fb part of the slice ends: a base of 256
      // and a part of 1024 bytes give 1280.
      slices_[{buffer->buffer_id(), slice}] = {
          node.id(), node.LineBufferOf(*buffer, slice), base,
          is_sliding
              ? base + static_cast<int32_t>(buffer->SliceFbSizeInBytes(slice))
              : 0,
          buffer->SliceSizeInBytes(slice)};
    }
  }
}

std::ostream& operator<<(std::ostream& stream, const PipelineMapping& mapping) {
  stream << "PipelineMapping: \n";
  for (const auto& [id, stp_id] : mapping.stencil_processors()) {
    stream << "  stage" << id << " -> stp" << stp_id << "\n";
  }
  for (const auto& [id, channels] : mapping.dma_channels()) {
    stream << "  stage" << id << " -> dma channels";
    for (const int32_t channel : channels) stream << " " << channel;
    stream << "\n";
  }
  for (const auto& [key, slice] : mapping.slices()) {
    stream << "  buffer" << key.first << "." << key.second << " -> ["
           << slice.lbp_id << ":" << slice.lb_id << ":" << slice.fb_base_address
           << ":" << slice.sb_base_address << ":" << slice.size_in_bytes
           << "]\n";
  }
  return stream;
}

void ApplyBufferSizes(const std::map<int32_t, LineBufferSize>& sizes,
                      Pipeline* pipeline) {
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    if (!buffer->RequiresLineBuffer()) continue;
    // A copy, because the offset and the rows are fitted to this buffer below.
    LineBufferSize size = Find(sizes, buffer->buffer_id(), *buffer);
    CHECK(size.IsValid()) << size << " of " << *buffer;
    if (size.type == common::hardware::MAPPING_SLIDING) {
      // The offset depends on the buffer as well as on sb_rows, so one that came along with the
      // size is replaced.
      size.fb_offset = CalculateFbOffset(*buffer, size.sb_rows);
    }
    // Rows can only grow here: if mirrored edges need 6, a size with 4 rows gets 6 and one with 16
    // keeps them.
    size.fb_rows = std::max(size.fb_rows, RowsForMirroredEdges(*buffer));
    buffer->set_preferred_size(size);
  }
}

}  // namespace korvane::mapping
