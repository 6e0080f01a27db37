/*
 * Fits a compiled graph to new image sizes and scales without compiling it again.
 * ComputeImageShape turns the extents of the caller's nodes into closed integer ranges for stages
 * and padded buffers. MakeStripes splits the pipeline along them and generates one configuration
 * per stripe; UpdateStripes does both, but only if a range or scale differs from what the graph
 * holds. ConnectTransferNodes reads DMA configurations from the first stripe, so stripes must
 * exist before it runs, and it has to run again once they are replaced.
 */
#include "korvane/host_sw/api/image_resizer.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/pipeline_ir/message_converter.h"
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_reshape_info_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_splitter.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_util.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/parameter_type.h"
#include "korvane/host_sw/api/stripe_configuration_generator.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using korvane::StripeConfig;
using korvane::mapping::CompiledApplication;
using pipeline_ir::ImageShape;
using pipeline_ir::PipelineIr;
using pipeline_ir::PipelineShape;
using pipeline_ir::TransferDescription;

// Both ends belong to the range, so a single row has start == end and an empty range cannot be
// expressed. The three tests cover both narrowing casts, since start <= end carries each limit
// over to the other end. On failure, range is not written.
util::Status SetRange(int64_t start, int64_t end, pipeline_ir::Range* range) {
  if (start > end || start < std::numeric_limits<int32_t>::min() ||
      end > std::numeric_limits<int32_t>::max()) {
    return util::MakeInvalidArgumentStatus()
           << "No image goes from " << start << " to " << end;
  }
  range->set_start(static_cast<int32_t>(start));
  range->set_end(static_cast<int32_t>(end));
  return util::OkStatus();
}

// A min of 4 with an extent of 8 becomes 4 to 11. An extent of 0 would give 4 to 3, which SetRange
// rejects. A scalar gives a shape without dimensions.
util::StatusOr<ImageShape> ToImageShape(const ImxShape& shape) {
  ImageShape result;
  for (int32_t i = 0; i < shape.dimensions; ++i) {
    const auto& [kind, extent, min] = shape.dimension[i];
    int64_t end;
    // With a min near the int64 limit the sum would wrap around before SetRange could see that it
    // is too large.
    if (__builtin_add_overflow(min, extent - 1, &end)) {
      return util::MakeInvalidArgumentStatus() << "Impossible image: " << shape;
    }
    RETURN_IF_ERROR(SetRange(min, end, result.add_dimension()));
  }
  return result;
}

// A stage that reduces a whole image to something else goes over all of what
// its input has.
util::Status AddReductionShapes(const ImageShape& image,
                                const pipeline_ir::Stage& input,
                                const PipelineIr& ir, PipelineShape* shape) {
  // The graph is followed one step only, from the input's buffers to the stages that read them
  // directly. Readers that are not in this list get no region here.
  const auto& reductions = ir.reshape_info().global_reduction_stage_id();
  for (const int32_t buffer_id : input.output_buffer_id()) {
    for (const int32_t reader_id :
         ir.pipeline_graph().buffer_map().at(buffer_id).reader_stage_id()) {
      if (std::find(reductions.begin(), reductions.end(), reader_id) ==
          reductions.end()) {
        continue;
      }
      if (image.dimension_size() < 2) {
        return util::MakeInvalidArgumentStatus()
               << "Stage " << reader_id << " needs rows and columns";
      }
      ImageShape region;
      const auto& edge = pipeline_ir::GetInputEdgeCoordinateParameters(
          buffer_id, reader_id, ir.reshape_info());
      for (int d = 0; d < 2; ++d) {
        const auto& [scale, divisor, offset] =
            std::tuple(edge.dimension(d).scale(), edge.dimension(d).divisor(),
                       edge.dimension(d).offset());
        // The scale is the divisor below, so zero must not get that far, and a negative one would
        // turn the range around.
        if (scale < 1) {
          return util::MakeInvalidArgumentStatus()
                 << "Bad scale for stage " << reader_id;
        }
        const auto& range = image.dimension(d);
        // Solves (scale * x + offset) / divisor for x at both ends of the image. For columns 0 to
        // 639 with scale 2, divisor 1 and offsets 0 to 1, this gives 0 / 2 = 0 and (640 - 1 - 1) /
        // 2 = 319. For columns 0 to 9 with scale 1, divisor 2 and offsets 0, it gives 0 to 19: the
        // + 1 and - 1 around the product include every position that falls on the last column. The
        // sum is made in 64 bits because the end may be the int32 maximum.
        RETURN_IF_ERROR(SetRange(
            base::FloorOfRatio(
                int64_t{divisor} * range.start() - offset.start(), scale),
            base::FloorOfRatio(
                divisor * (int64_t{range.end()} + 1) - 1 - offset.end(), scale),
            region.add_dimension()));
      }
      // A reduction may read several buffers. insert leaves an existing entry alone and returns
      // it, and the loop then widens it to span both regions: 0 to 319 and 10 to 400 become 0 to
      // 400.
      const auto [known, is_new] =
          shape->mutable_stage_shapes()->insert({reader_id, region});
      for (int d = 0; !is_new && d < 2; ++d) {
        auto* const range = known->second.mutable_dimension(d);
        range->set_start(std::min(range->start(), region.dimension(d).start()));
        range->set_end(std::max(range->end(), region.dimension(d).end()));
      }
    }
  }
  return util::OkStatus();
}

// Node and stage are matched by name alone. An output adds just its own region, an input also
// those of its padded buffers and of the reductions that read it, and a gather adds none. After an
// error, shape may be partly filled and has to be dropped.
util::Status AddTransferShape(const ImxCompiledGraph::TransferNode& node,
                              const PipelineIr& ir, PipelineShape* shape) {
  const auto [stage_id, stage] =
      pipeline_ir::FindTransferStageByName(node.name, ir.pipeline_graph());
  if (stage == nullptr) {
    return util::MakeInvalidArgumentStatus()
           << "Cannot find stage with name: " << node.name;
  }
  const ImxShape& image = node.node->parameter_type.shape;
  const TransferDescription& transfer = stage->transfer();
  // More dimensions than the layout has are accepted, and all of them go into the region.
  if (image.dimensions < transfer.layout().num_dimensions()) {
    return util::MakeInvalidArgumentStatus()
           << node.name << " needs more dimensions than " << image;
  }
  if (transfer.is_gather()) {
    for (int32_t d = 0; d < std::min(image.dimensions, 2); ++d) {
      if (image.dimension[d].min == 0) continue;
      return util::MakeInvalidArgumentStatus()
             << "Dma gather buffer can only have 0 offset on dimension " << d
             << ", i.e., START_X/Y == 0, consider using dim(" << d
             << ").set_min() in Halide.";
    }
    return util::OkStatus();  // Its region does not limit what is read.
  }
  ASSIGN_OR_RETURN(const ImageShape region, ToImageShape(image));
  shape->mutable_stage_shapes()->insert({stage_id, region});
  if (transfer.direction() != TransferDescription::HOST_TO_IPU) {
    return util::OkStatus();
  }
  // Borders begin where it ends, even if no other node says so.
  for (const int32_t buffer_id : stage->output_buffer_id()) {
    const auto& buffer = ir.pipeline_graph().buffer_map().at(buffer_id);
    // Only a default, which an internal node that matches this buffer replaces later.
    if (buffer.has_padding_parameter()) {
      (*shape->mutable_buffer_shapes())[buffer_id] = region;
    }
  }
  return AddReductionShapes(region, *stage, ir, shape);
}

// One scale of one edge in one dimension. UpdateStripes uses it both for a new value and for the
// old one that it may have to put back.
struct ScaleChange {
  int32_t edge;
  int32_t dimension;
  int32_t scale;
};

// What differs from the pipeline's scales.
util::StatusOr<std::vector<ScaleChange>> FindScaleChanges(
    const CompiledApplication& application, const PipelineIr& ir) {
  // Each patch ties one parameter to one dimension of a list of edges. Its value is read from the
  // blob of the processor to which the patch's stage is mapped. Edges that have this scale already
  // are left out, so an empty result means that the pipeline agrees with the application. If two
  // patches name the same edge and dimension, both changes may be listed, in patch order.
  std::vector<ScaleChange> changes;
  for (const auto& patch : ir.reshape_info().parameter_patch_info()) {
    const std::string& name = patch.parameter_name();
    ASSIGN_OR_RETURN(
        const auto processor,
        pipeline_ir::ConvertIpuNodeIdentifier(ir.pipeline_mapping()
                                                  .stage_mappings()
                                                  .at(patch.stage_id())
                                                  .node_id()));
    const korvane::mapping::DataBlob* const blob =
        application.FindDataBlob(processor, name);
    if (blob == nullptr) {
      return util::MakeInvalidArgumentStatus()
             << "Cannot find data blob for " << name;
    }
    ASSIGN_OR_RETURN(const int16_t scale, blob->ReadParameter(name));
    VLOG(1) << "Updating scale factor for stage " << patch.stage_id()
            << ": value " << scale << ", parameter name " << name << ", dim "
            << patch.dimension();
    for (const int32_t edge : patch.edge_index()) {
      const auto& parameters =
          ir.reshape_info().edge(edge).coordinate_parameters();
      if (parameters.dimension(patch.dimension()).scale() != scale) {
        VLOG(1) << "  updating edge index: " << edge;
        changes.push_back({edge, patch.dimension(), scale});
      }
    }
  }
  return changes;
}

// Takes its inputs as constants and returns the stripes by value, so a failure at any stripe
// discards those already made and leaves the graph untouched.
util::StatusOr<ImxCompiledGraph::Stripes> CutIntoStripes(
    const PipelineIr& ir, const PipelineShape& image_shape,
    const common::hardware::IpuDescription& ipu,
    const CompiledApplication& application) {
  ASSIGN_OR_RETURN(const std::vector<PipelineShape> stripe_shapes,
                   pipeline_ir::SplitPipelineShape(
                       ir.reshape_info(), ir.pipeline_shape(), image_shape));
  ImxCompiledGraph::Stripes stripes;
  for (const PipelineShape& stripe_shape : stripe_shapes) {
    VLOG(2) << "Stripe shape " << stripes.size() << ": "
            << stripe_shape.DebugString();
    korvane::StripeConfigurationGenerator generator(ir, ipu, image_shape,
                                                    stripe_shape);
    // The number of finished stripes serves as the index of the next one, so the first gets 0.
    ASSIGN_OR_RETURN(StripeConfig stripe,
                     generator.Generate(static_cast<int32_t>(stripes.size())));
    RETURN_IF_ERROR(korvane::ResolveLateBoundSymbols(application, &stripe));
    VLOG(2) << stripe;
    stripes.push_back(std::move(stripe));
  }
  return stripes;
}

}  // namespace

util::Status MakeStripes(const PipelineShape& image_shape,
                         const common::hardware::IpuDescription& ipu,
                         ImxCompiledGraph* graph) {
  VLOG(2) << "Update image dimensions with target shape: "
          << image_shape.DebugString();
  ASSIGN_OR_RETURN(auto stripes, CutIntoStripes(graph->pipeline, image_shape,
                                                ipu, *graph->application));
  // The old set is replaced as a whole, not edited, so whoever still shares it keeps what they
  // had. Both assignments come after the last step that can fail, which keeps stripes and
  // image_shape in step with each other.
  graph->stripes =
      std::make_shared<const ImxCompiledGraph::Stripes>(std::move(stripes));
  graph->image_shape = image_shape;
  return util::OkStatus();
}

// Builds a fresh shape and leaves the graph alone, so UpdateStripes can compare the result with
// the shape in use. The order of the two loops matters: regions of internal nodes must overwrite
// the defaults that AddTransferShape gave to the same buffers.
util::StatusOr<PipelineShape> ComputeImageShape(const ImxCompiledGraph& graph) {
  PipelineShape shape;
  for (const auto& node : graph.transfer_nodes) {
    VLOG(2) << "Transfer node " << node.name;
    RETURN_IF_ERROR(AddTransferShape(node, graph.pipeline, &shape));
  }
  const auto& pipeline_graph = graph.pipeline.pipeline_graph();
  for (const auto& [name, node] : graph.internal_nodes) {
    VLOG(2) << "Padding node " << name;
    ASSIGN_OR_RETURN(const ImageShape region,
                     ToImageShape(node->parameter_type.shape));
    for (const int32_t buffer_id :
         pipeline_ir::FindBuffersWithNamePrefix(name, pipeline_graph)) {
      if (pipeline_graph.buffer_map().at(buffer_id).has_padding_parameter()) {
        // Longer names come later and are more exact.
        (*shape.mutable_buffer_shapes())[buffer_id] = region;
      }
    }
  }
  return shape;
}

// False means that the graph was not touched. After true, the nodes still have the channels of the
// earlier stripes until ConnectTransferNodes runs. The job's application supplies only the scales;
// MakeStripes resolves symbols with the graph's own.
util::StatusOr<bool> UpdateStripes(const CompiledApplication& job_application,
                                   const common::hardware::IpuDescription& ipu,
                                   ImxCompiledGraph* graph) {
  ASSIGN_OR_RETURN(const std::vector<ScaleChange> changes,
                   FindScaleChanges(job_application, graph->pipeline));
  ASSIGN_OR_RETURN(const PipelineShape image_shape, ComputeImageShape(*graph));
  // Either difference alone calls for new stripes: a scale can change while all images keep their
  // sizes.
  if (changes.empty() &&
      pipeline_ir::PipelineShapesEqual(image_shape, graph->image_shape)) {
    return false;
  }
  // Returns the change that undoes the one it makes, so the same lambda serves both directions.
  const auto apply = [graph](const ScaleChange& change) {
    auto* const dimension = graph->pipeline.mutable_reshape_info()
                                ->mutable_edge(change.edge)
                                ->mutable_coordinate_parameters()
                                ->mutable_dimension(change.dimension);
    const int32_t scale_before = dimension->scale();
    dimension->set_scale(change.scale);
    return ScaleChange{change.edge, change.dimension, scale_before};
  };
  std::vector<ScaleChange> way_back;
  for (const ScaleChange& change : changes) way_back.push_back(apply(change));
  // Reads the scales from graph->pipeline, so they have to be set before this call.
  const util::Status status = MakeStripes(image_shape, ipu, graph);
  if (!status.ok()) {
    // Backwards, because an edge may have been changed twice. If a scale went from 4 to 2 and then
    // to 3, way_back holds 4 and 2; undoing 2 first and 4 last restores 4, while the other order
    // would leave 2.
    std::for_each(way_back.rbegin(), way_back.rend(), apply);
    return status;
  }
  return true;
}

util::Status ConnectTransferNodes(ImxCompiledGraph* graph) {
  const PipelineIr& ir = graph->pipeline;
  // There must be at least one stripe. The channel configurations of later stripes are not
  // consulted.
  const StripeConfig& stripe = graph->stripes->front();
  // Several transfers can add channels to the same node, so clearing is done once, ahead of the
  // loop. Without it, a repeated call would append to the earlier channels. A node that no DMA
  // stage matches ends up with none.
  for (auto& node : graph->transfer_nodes) node.channels.clear();
  // Protobuf maps promise no order of iteration, and the order of this walk becomes the order of
  // node->channels.
  for (const auto* entry :
       pipeline_ir::SortedMapEntries(ir.pipeline_mapping().stage_mappings())) {
    const auto& [stage_id, mapping] = *entry;
    if (mapping.node_id().kind() != pipeline_ir::IpuNodeIdentifier::DMA_NODE) {
      continue;
    }
    const TransferDescription& transfer =
        ir.pipeline_graph().stage_map().at(stage_id).transfer();
    std::string_view name = transfer.name();
    ImxCompiledGraph::TransferNode* node = graph->FindTransferNode(name);
    // The full name has been tried first. For "lut.coordinates" the second search is for "lut". If
    // the suffix is absent, rfind returns npos, substr keeps the whole name, and the search fails
    // again.
    if (node == nullptr && transfer.is_gather()) {
      // It sends the places in an image from which another transfer reads.
      name = name.substr(0, name.rfind(".coordinates"));
      node = graph->FindTransferNode(name);
    }
    if (node == nullptr) {
      return util::MakeInvalidArgumentStatus()
             << "The caller has no image for " << transfer.name();
    }
    VLOG(2) << "found xfer node " << node->name << " for " << transfer.name();
    // A gather counts as input whatever its direction says, so its channels run from DRAM to LBP.
    const bool is_input =
        transfer.is_gather() ||
        transfer.direction() == TransferDescription::HOST_TO_IPU;
    // Accumulates, since another transfer of the same node may already have set the mark and a
    // plain assignment could lose it.
    node->is_gather |= transfer.is_gather();
    node->source = is_input ? common::hardware::DMA_CHANNEL_TERMINAL_DRAM
                            : common::hardware::DMA_CHANNEL_TERMINAL_LBP;
    node->destination = is_input ? common::hardware::DMA_CHANNEL_TERMINAL_LBP
                                 : common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
    for (const auto* channel :
         pipeline_ir::SortedMapEntries(mapping.dma_channel_id_map())) {
      const auto config =
          stripe.dma_channel_configurations.find(channel->second);
      if (config == stripe.dma_channel_configurations.end()) {
        return util::MakeInvalidArgumentStatus()
               << "Nothing for DMA channel " << channel->second;
      }
      node->channels.push_back(config->second);
    }
  }
  return util::OkStatus();
}

}  // namespace imx_internal
