/*
 * Plans the stripes of a compiled graph anew for the present shapes of its nodes and for scale
 * factors known only at run time. ReadLateScales collects the factors from the application's data
 * blobs, and ResizeLayout takes them as its input. It restores the pipeline from the stored
 * layout, writes borders, transfer images and scales into it, and then has the stripes planned and
 * configured from that one pipeline. The graph gets its new stripes and scales after the last step
 * that can fail, so an error leaves the old ones in place.
 */
#include "korvane/host_sw/api/layout_resizer.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "base/vlog.h"
#include "korvane/compiler/mapping/buffer_paddings.h"
#include "korvane/compiler/mapping/striping.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_text.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/pipeline_configurator.h"
#include "korvane/host_sw/api/stored_pipeline_graph.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using common::hardware::LineBufferAddressMode;
using common::hardware::LineBufferSize;
using korvane::BufferAxis;
using korvane::Pipeline;
using korvane::PipelineStage;
using korvane::mapping::CompiledApplication;
using korvane::mapping::DmaTransferDescription;
using korvane::mapping::GraphImage;
using korvane::mapping::Stripe;

// Brings both kinds of nodes into one list of names and nodes, the internal ones first, for
// DescribeGraphImages.
NamedNodes GetNodes(const ImxCompiledGraph& graph) {
  NamedNodes nodes(graph.internal_nodes.begin(), graph.internal_nodes.end());
  for (const auto& node : graph.transfer_nodes) {
    nodes.emplace_back(node.name, node.node);
  }
  return nodes;
}

// Lets the transfers move the nodes' images.
util::StatusOr<std::vector<DmaTransferDescription>> SetImages(
    const ImxCompiledGraph& graph, const Pipeline& pipeline) {
  std::vector<DmaTransferDescription> transfers;
  for (const auto& node : graph.transfer_nodes) {
    const PipelineStage* const stage = FindTransfer(node, pipeline);
    if (stage == nullptr) {
      return util::MakeInvalidArgumentStatus()
             << "Cannot find DMA stage with name " << node.name;
    }
    ASSIGN_OR_RETURN(const base::ImageRegion image,
                     GetImageRegion(node.node->parameter_type.shape));
    // The operation belongs to the pipeline's stage. Writing to it changes what PlanStripes sees
    // later, although the pipeline is const here.
    korvane::DmaOperation* const transfer = stage->dma_operation();
    korvane::mapping::SetTransferRegion(image, transfer);
    transfer->stripe_height = node.node->dma_stripe_height;
    // Copies of a stage share stripes of other widths at other places.
    transfer->split_width = transfer->split_boundary = 0;
    ASSIGN_OR_RETURN(transfer->transfer_description,
                     DescribeTransferImage(*node.node, {}));
    // Built from the operation, so it has to follow all the changes above. The results keep the
    // order of the graph's transfer nodes.
    transfers.push_back(korvane::mapping::MakeDmaTransferDescription(
        *transfer, node.node->stripe_tag));
  }
  return transfers;
}

// Turns a late-bound factor of one axis into a fixed one; axes that are fixed already stay as they
// are. The map must hold the buffer's name, since at() throws without it.
void SetScale(const LateScales& scales, const PipelineStage& stage,
              char axis_name, BufferAxis* axis) {
  if (!axis->run_time_scale.is_late_bound()) return;
  // With a stored scale of 8 and a minimum of 2, a value of 0 becomes 2, 5 stays 5 and 12 becomes
  // 8. The upper limit is applied last, so it wins over the minimum.
  const std::string name = axis->run_time_scale.buffer_name();
  // The program has limits for it, also if nobody has set it. The stored scale
  // is the largest.
  const auto scale = static_cast<int32_t>(std::min<int64_t>(
      std::max({1, int32_t{scales.at(name)}, axis->run_time_scale.min()}),
      axis->scale));
  VLOG(1) << "Updating late-bound scale factor " << axis_name << ": buffer "
          << name << ", factor " << scale << ", " << stage.name();
  axis->scale = scale;
  // Begins with an empty run time scale, so that no buffer name or limit of the old one remains
  // beside the fixed factor.
  axis->run_time_scale = {};
  axis->run_time_scale.Set(scale);
}

void SetScales(const LateScales& scales, const Pipeline& pipeline) {
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    for (const auto& buffer : stage->program()->buffers()) {
      // The list of buffers is read-only here, so each is looked up again by name to get one that
      // can be changed.
      auto* const access = stage->program()->FindBuffer(buffer.name);
      SetScale(scales, *stage, 'x', &access->x);
      SetScale(scales, *stage, 'y', &access->y);
    }
  }
}

// Programs may read it as a byte, which has a word of its own.
util::StatusOr<int16_t> ReadScale(const korvane::mapping::DataBlob& table,
                                  const std::string& name) {
  // An empty host buffer has no byte to look at, so it goes on to ReadParameter like the wider
  // types.
  if (table.host_size_in_bytes() > 0) {
    const uint8_t byte = *table.host_address();
    if (table.data_type() == common::software::DATA_TYPE_UINT8) return byte;
    // The sign matters: the byte 255 is -1 here but 255 in an unsigned table. SetScale raises a
    // negative factor to at least 1.
    if (table.data_type() == common::software::DATA_TYPE_INT8) {
      return static_cast<int8_t>(byte);
    }
  }
  return table.ReadParameter(name);
}

// Graphs of other sizes may do without.
util::Status CheckStrides(const Pipeline& pipeline) {
  for (const PipelineStage* stage : pipeline.stages()) {
    const auto stride = stage->Stride();
    // Both directions need a step of at least 1; a single 0 is enough to refuse the whole
    // pipeline.
    if (stride.x >= 1 && stride.y >= 1) continue;
    return util::MakeInvalidArgumentStatus()
           << "Nobody knows the steps of stage " << stage->stage_id();
  }
  return util::OkStatus();
}

// Only the code of the programs tells how they address line buffers.
void KeepAddressModes(const korvane::StripeConfig& old,
                      korvane::StripeConfig* stripe) {
  // Changes just the address mode and leaves the rest of each new configuration alone. A line
  // buffer that the old stripe does not have keeps the mode it came with.
  for (auto& [id, config] : stripe->linebuffer_configurations) {
    const auto found = old.linebuffer_configurations.find(id);
    if (found != old.linebuffer_configurations.end()) {
      config.address_mode = found->second.address_mode;
    }
  }
}

}  // namespace

// The result has one entry for each buffer name on the edges, whichever axis uses it. A name
// without a blob is an error here, not a factor of 1, so that a wrong layout does not go
// unnoticed.
util::StatusOr<LateScales> ReadLateScales(
    const CompiledApplication& application, const PipelineLayout& layout) {
  LateScales scales;
  for (const auto& edge : layout.pipeline.edge()) {
    for (const std::string& name :
         {edge.scale_buffer_name_x(), edge.scale_buffer_name_y()}) {
      // An empty name means that the edge has no such buffer for this axis. Names that several
      // edges or both axes share are read once.
      if (name.empty() || scales.count(name) != 0) continue;
      const korvane::mapping::DataBlob* blob = nullptr;
      for (const auto& [stage_id, stp_id] :
           layout.mapping.stencil_processors()) {
        // The first processor that has the blob decides; the others are not compared with it.
        if (blob != nullptr) break;
        blob = application.FindDataBlob({common::hardware::STP_NODE, stp_id},
                                        name);
      }
      if (blob == nullptr) {
        return util::MakeInvalidArgumentStatus()
               << "Cannot find data blob for " << name;
      }
      ASSIGN_OR_RETURN(scales[name], ReadScale(*blob, name));
    }
  }
  return scales;
}

// Needs a graph with a layout and at least one old stripe, because the address modes are taken
// from the first.
util::Status ResizeLayout(const LateScales& scales, ImxCompiledGraph* graph) {
  const PipelineLayout& layout = *graph->layout;
  // The bundle owns the pipeline, so it has to live until the function returns.
  ASSIGN_OR_RETURN(const std::unique_ptr<PipelineBundle> bundle,
                   ProtoToPipeline(layout.pipeline));
  Pipeline* const pipeline = &bundle->pipeline;
  // Checked before any work on the pipeline, as stripes cannot be planned without known steps.
  RETURN_IF_ERROR(CheckStrides(*pipeline));
  ASSIGN_OR_RETURN(const std::vector<GraphImage> images,
                   DescribeGraphImages(GetNodes(*graph)));
  RETURN_IF_ERROR(SetBorders(images, layout.pipeline, pipeline));
  ASSIGN_OR_RETURN(const std::vector<DmaTransferDescription> transfers,
                   SetImages(*graph, *pipeline));
  VLOG(2) << "Restored pipeline from proto: "
          << korvane::PipelineToString(*pipeline);
  VLOG(2) << "Restored pipeline mapping: " << layout.mapping;
  VLOG(2) << "Restored pipeline shape: " << layout.shape;
  for (const auto& node : graph->transfer_nodes) {
    VLOG(2) << "Restored transfer nodes: " << node.name;
  }
  // Must come before PlanStripes, which would otherwise see factors that are still open.
  SetScales(scales, *pipeline);
  // Line buffers keep the sizes of the stored shape. The callback below holds this map by
  // reference and applies it to the pipeline that PlanStripes passes in.
  std::map<int32_t, LineBufferSize> sizes;
  for (const auto& [id, shape] : layout.shape.buffers()) {
    sizes[id] = shape.size;
  }
  ASSIGN_OR_RETURN(const std::vector<Stripe> stripes,
                   korvane::mapping::PlanStripes(
                       transfers, layout.options, layout.shape,
                       [&sizes](Pipeline* p) {
                         korvane::mapping::ApplyBufferSizes(sizes, p);
                       },
                       pipeline));
  // Works on the same pipeline after planning, so it sees the scales and images set above.
  ASSIGN_OR_RETURN(ImxCompiledGraph::Stripes configs,
                   ConfigureStripes(stripes, layout.mapping, layout.options,
                                    *graph, pipeline));
  // There may be more or fewer stripes than before, so they are not matched one to one: if 3
  // become 5, all 5 take their modes from the first old one. This has to happen before the old
  // stripes are replaced.
  for (korvane::StripeConfig& config : configs) {
    KeepAddressModes(graph->stripes->front(), &config);
  }
  // Makes a new list instead of changing the old one, so whoever still shares the old pointer
  // keeps consistent stripes.
  graph->stripes =
      std::make_shared<const ImxCompiledGraph::Stripes>(std::move(configs));
  graph->needs_stripes = false;
  // Keeps the factors these stripes were planned for together with them.
  graph->late_scales = scales;
  return util::OkStatus();
}

}  // namespace imx_internal
