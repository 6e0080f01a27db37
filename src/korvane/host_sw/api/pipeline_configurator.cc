/*
 * Turns a mapped pipeline into what the hardware is told for a job: symbols for stencil
 * processors, settings for DMA channels and settings for line buffers, one set per stripe.
 * ConfigureStripes first settles where line buffers lie, then applies one stripe after another to
 * the shared pipeline and has PipelineConfigurator read the result, so the pipeline must hold the
 * right stripe whenever Configure runs. Errors travel up as statuses and end the whole job's
 * configuration. ConnectNodes comes last: it copies finished channels into the graph's transfer
 * nodes and relies on the checks made before.
 */
#include "korvane/host_sw/api/pipeline_configurator.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

#include "base/vlog.h"
#include "korvane/compiler/common/line_buffer_util.h"
#include "korvane/compiler/common/mipi_parameter_values_calculator.h"
#include "korvane/compiler/mapping/stage_symbols.h"
#include "korvane/compiler/mapping/transfer_regions.h"
#include "korvane/compiler/representation/line_buffer_mapping.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/mipi_streams.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/transfer_config.h"
#include "korvane/interfaces/hardware/processor_features.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using common::hardware::LineBufferAddress;
using common::hardware::LineBufferAddressMode;
using common::hardware::LineBufferConfig;
using korvane::DmaChannelInfo;
using korvane::PipelineBuffer;
using korvane::PipelineStage;
using korvane::StripeConfig;
using korvane::mapping::PipelineMapping;

// More than any line buffer holds. Stored scales can ask for anything, which
// would take forever to cut into slices.
constexpr int64_t kMaxCoordinate = 1 << 20;

// Measures how far the image reaches from the origin on either side, not its size. A right edge of
// 1048576 still passes, 1048577 does not.
bool IsTooLarge(const base::ImageRegion& image) {
  return std::max(-image.left, image.right) > kMaxCoordinate ||
         std::max(-image.top, image.bottom) > kMaxCoordinate;
}

// Inputs only: a MIPI output does not make a graph one with a camera.
bool IsCamera(const ImxCompiledGraph::TransferNode& node) {
  return node.node->kind == NodeKind::kMipiTransfer && node.node->is_input;
}

// Of a transfer that goes past all line buffers.
LineBufferAddress NoLineBuffer() {
  // A default mapping's address stands for none. AddTransfer also starts from it, then fills in
  // pool, line buffer and pointer.
  return korvane::LineBufferMapping().address;
}

korvane::Pixels OriginOf(const ImxShape& image) {
  const auto min = [&image](int32_t dimension) {
    // Dimensions that the shape lacks begin at 0, so a shape with a single dimension starting at 5
    // has the origin {5, 0}.
    return static_cast<int32_t>(
        dimension < image.dimensions ? image.dimension[dimension].min : 0);
  };
  return {min(0), min(1)};
}

}  // namespace

// Whether there is a camera is settled once for the graph, because SetPace needs it for the other
// transfers, too, whichever node comes first.
PipelineConfigurator::PipelineConfigurator(
    const korvane::Pipeline& pipeline, const PipelineMapping& mapping,
    const korvane::translation::TranslatorOptions& options,
    const ImxCompiledGraph& graph)
    : pipeline_(pipeline),
      mapping_(mapping),
      options_(options),
      graph_(graph),
      ipu_(graph.device->ipu_description()),
      has_camera_(std::any_of(graph.transfer_nodes.begin(),
                              graph.transfer_nodes.end(), IsCamera)) {}

// Expects that the pipeline already has the regions of this stripe. The id itself is recorded and
// decides which symbols are collected, but it selects no region.
util::StatusOr<StripeConfig> PipelineConfigurator::Configure(
    int32_t stripe_id) const {
  StripeConfig config;
  config.stripe_id = stripe_id;
  if (options_.use_late_bound_pipeline_symbols) {
    for (const PipelineStage* stage : pipeline_.compute_stages()) {
      AddProgram(*stage, &config);
    }
    // Must follow the loop above, since it works on the symbols gathered in the config.
    RETURN_IF_ERROR(
        korvane::ResolveLateBoundSymbols(*graph_.application, &config));
  }
  for (const auto& node : graph_.transfer_nodes) {
    RETURN_IF_ERROR(AddTransfer(node, &config)) << "of " << node.name;
  }
  // Slices are ordered by buffer, then by slice. With the keys (3,0), (3,1) and (4,0), buffer 3
  // starts at the first and stops at the third. A buffer without slices adds nothing.
  for (const PipelineBuffer* buffer : pipeline_.buffers()) {
    // As many as the mapping knows.
    for (auto slice = mapping_.slices().lower_bound({buffer->buffer_id(), 0});
         slice != mapping_.slices().end() &&
         slice->first.first == buffer->buffer_id();
         ++slice) {
      RETURN_IF_ERROR(AddLineBuffer(*buffer, slice->first.second, &config));
    }
  }
  // Overrides change or erase line buffers by id, so these have to be in the config by now.
  for (const auto& node : graph_.transfer_nodes) {
    RETURN_IF_ERROR(ApplyOverrides(node, &config)) << "of " << node.name;
  }
  // Comes after the overrides, so that it sees the numbers of consumers that they set, not just
  // those counted from the pipeline's readers.
  RETURN_IF_ERROR(korvane::ChainLineBuffers(ipu_.lbp_desc, &config));
  RETURN_IF_ERROR(CheckChains(config));
  return config;
}

// Older drivers cannot be told of them.
util::Status PipelineConfigurator::CheckChains(
    const StripeConfig& config) const {
  // Where the processor can pair line buffers, chains need no further check. Elsewhere, a single
  // one fails the stripe.
  if (common::hardware::FeaturesOf(ipu_.isa_version).pairs_line_buffers) {
    return util::OkStatus();
  }
  for (const auto& [id, line_buffer] : config.linebuffer_configurations) {
    if (line_buffer.enable_chaining) {
      return util::MakeInvalidArgumentStatus()
             << "More than " << ipu_.lbp_desc.max_num_line_buffer_consumers
             << " stages read the image in line buffer " << id.first << ":"
             << id.second;
    }
  }
  return util::OkStatus();
}

// Keeps only what the program has a place for.
void PipelineConfigurator::AddProgram(const PipelineStage& stage,
                                      StripeConfig* config) const {
  const auto stp = mapping_.stencil_processors().find(stage.stage_id());
  // Stages that were given no stencil processor have nowhere to put symbols.
  if (stp == mapping_.stencil_processors().end()) return;
  const int32_t stp_id = stp->second;
  auto& symbols = config->stp_configurations[stp_id];
  // Stripe 0 gets the full set. Later ones ask for x_only, so a symbol left out there is not in
  // their config at all.
  for (const auto& [name, value] :
       korvane::mapping::CollectStageMetadataSymbols(
           stage, /*collect_name_only=*/false,
           /*x_only=*/config->stripe_id != 0)) {
    if (graph_.application->FindDataBlob({common::hardware::STP_NODE, stp_id},
                                         name) != nullptr) {
      // If a name comes twice, the first value stays.
      symbols.emplace(name, value);
    }
  }
}

// For a graph with a camera that also reads and writes DRAM: the camera gets the MIPI interval and
// the MIPI limit of outstanding requests, the DRAM input keeps the usual interval but may have
// just 1 request outstanding, and the DRAM output gets the MIPI interval with the full limit.
void PipelineConfigurator::SetPace(const ImxNode& node,
                                   DmaChannelInfo* channel) const {
  const auto& dma = ipu_.dma_desc;
  const int32_t retry_interval = FlagValue(FLAGS_dma_retry_interval_override);
  const bool is_mipi = node.kind == NodeKind::kMipiTransfer;
  // A flag of 0 means that nobody set it, so an interval of 0 cannot be asked for.
  channel->retry_interval =
      retry_interval != 0 ? retry_interval : dma.default_retry_interval;
  // Replaces even an interval from the flag.
  if (is_mipi || (has_camera_ && !node.is_input)) {
    channel->retry_interval = dma.mipi_dma_retry_interval;
  }
  channel->noc_outstanding = dma.max_noc_outstanding;
  if (node.is_input && is_mipi) {
    channel->noc_outstanding = dma.mipi_input_noc_outstanding;
  } else if (node.is_input && has_camera_) {
    channel->noc_outstanding = 1;
  }
}

util::Status PipelineConfigurator::AddTransfer(
    const ImxCompiledGraph::TransferNode& node, StripeConfig* config) const {
  // Such a node leaves no channel in the config. ConnectNodes skips the same nodes and would
  // otherwise look for a channel that is not there.
  if (node.node->overrides.skip_configure_dma != 0) return util::OkStatus();
  const PipelineStage* const stage = FindTransfer(node, pipeline_);
  const auto channels = stage == nullptr
                            ? mapping_.dma_channels().end()
                            : mapping_.dma_channels().find(stage->stage_id());
  // Covers both a name without a transfer stage and a stage without channels.
  if (channels == mapping_.dma_channels().end()) {
    return util::MakeInvalidArgumentStatus() << "No transfer";
  }
  const std::vector<int32_t>& channel_ids = channels->second;
  if (IsDirectMipiTransfer(*stage)) {
    ASSIGN_OR_RETURN(DmaChannelInfo channel, DescribeDirectTransfer(*stage));
    channel.channel_id = channel_ids.front();
    VLOG(1) << "Configure Direct-to-DRAM DMA " << channel.channel_id;
    // Direct transfers take no part in SetPace, as their description already holds the pace.
    // Should both ends name the same channel, the second emplace changes nothing, which is fine
    // because both descriptions are equal.
    config->dma_channel_configurations.emplace(channel.channel_id, channel);
    return util::OkStatus();
  }
  const std::vector<PipelineBuffer*>& buffers =
      korvane::mapping::GetTransferredBuffers(*stage);
  // The loop below pairs channels with buffers by index, so the numbers must agree first.
  if (channel_ids.size() != buffers.size()) {
    return util::MakeInvalidArgumentStatus()
           << channel_ids.size() << " channels for " << buffers.size()
           << " buffers";
  }
  ASSIGN_OR_RETURN(const std::vector<base::ImageRegion> regions,
                   korvane::mapping::GetChannelRegions(*stage));
  ASSIGN_OR_RETURN(const korvane::mapping::TransferSteps steps,
                   korvane::mapping::GetTransferSteps(*stage, options_));
  for (size_t i = 0; i < buffers.size(); ++i) {
    const PipelineBuffer& buffer = *buffers[i];
    const auto slice = mapping_.slices().find({buffer.buffer_id(), 0});
    // A channel addresses a single line buffer, so a buffer cut into several slices cannot be
    // transferred.
    if (slice == mapping_.slices().end() || buffer.num_slices() != 1) {
      return util::MakeInvalidArgumentStatus()
             << "LBP spanning not supported for DMA: " << buffer;
    }
    DmaChannelInfo channel;
    channel.channel_id = channel_ids[i];
    LineBufferAddress address = NoLineBuffer();
    address.pool_id = slice->second.lbp_id;
    address.lb_id = slice->second.lb_id;
    // Inputs fill the buffer through pointer 0. An output is one of the buffer's readers and has
    // to use the pointer of its own place among them.
    address.ptr_id = stage->IsInputDmaStage() ? 0 : buffer.ReaderIndex(stage);
    ASSIGN_OR_RETURN(channel.line_buffer_address,
                     korvane::SplitLineBufferAddress(ipu_.lbp_desc, address));
    const korvane::mapping::TransferOffsets offsets =
        korvane::mapping::GetTransferOffsets(
            *stage->dma_operation(), regions[i],
            OriginOf(node.node->parameter_type.shape));
    channel.line_buffer_offset = offsets.line_buffer;
    channel.image_offset = offsets.image;
    // Stages that read the image, too, may need more of it on the left.
    const auto left = static_cast<int32_t>(regions[i].left);
    // Keeps an output from starting in columns that were stored for other readers. If the buffer
    // begins at -8, the region at 0 and the offset is -8, it becomes 0; an offset of 4 would stay.
    if (stage->IsOutputDmaStage() && buffer.image_region().left < left) {
      channel.line_buffer_offset.x =
          std::max(channel.line_buffer_offset.x, left);
    }
    channel.image_region = regions[i];
    channel.component_range = buffer.component_range();
    channel.sheet_size = steps.sheet_size;
    channel.stripe_height = steps.stripe_height;
    channel.gather_mode = stage->dma_operation()->gather_mode;
    // The pace is not set yet, so this check cannot depend on it.
    RETURN_IF_ERROR(CheckTransfer(node, channel, ipu_));
    SetPace(*node.node, &channel);
    config->dma_channel_configurations.emplace(channel.channel_id, channel);
  }
  return util::OkStatus();
}

// Both ends say the same.
util::StatusOr<DmaChannelInfo> PipelineConfigurator::DescribeDirectTransfer(
    const PipelineStage& transfer) const {
  // An output has no description of the camera's stream, so its first producer is asked instead.
  // This needs a direct transfer, whose output has such a producer.
  const PipelineStage& camera = transfer.IsInputDmaStage()
                                    ? transfer
                                    : *transfer.ProducerStages().front();
  ASSIGN_OR_RETURN(const auto calculator,
                   korvane::MipiParameterValuesCalculator::Create(
                       *camera.dma_operation()->transfer_description,
                       /*as_bytes=*/true));
  const auto& dma = ipu_.dma_desc;
  DmaChannelInfo channel;
  channel.line_buffer_address = NoLineBuffer();
  channel.image_region = camera.image_region();
  channel.sheet_size = {
      calculator.MaxSheetWidth(korvane::MipiDirection::kInput),
      dma.mipi_dma_sheet_height};
  channel.stripe_height = kDirectMipiStripeHeight;
  channel.noc_outstanding = dma.mipi_input_noc_outstanding;
  channel.retry_interval = dma.mipi_dma_retry_interval;
  return channel;
}

util::Status PipelineConfigurator::AddLineBuffer(const PipelineBuffer& buffer,
                                                 int32_t slice_id,
                                                 StripeConfig* config) const {
  // Has to come before sizes and slices are computed, which is what takes so long for huge images.
  if (IsTooLarge(buffer.image_region())) {
    return util::MakeInvalidArgumentStatus() << "Too large: " << buffer;
  }
  const auto& place = mapping_.slices().at({buffer.buffer_id(), slice_id});
  // Also catches the stripes for which MakeRoom found no room: it then hands back the old sizes,
  // and the first slice that needs more ends here.
  if (buffer.SliceSizeInBytes(slice_id) > place.size_in_bytes) {
    return util::MakeInvalidArgumentStatus()
           << "Allocated size is smaller than required size: "
           << place.size_in_bytes << " vs " << buffer.SliceSizeInBytes(slice_id)
           << ", " << buffer;
  }
  korvane::PlacedLineBuffer placed;
  placed.size = buffer.preferred_size();
  placed.region = buffer.SliceRegion(slice_id);
  placed.components = buffer.component_range();
  // Counts readers in this pipeline. ApplyOverrides may replace it when another graph reads the
  // buffer, too.
  placed.num_consumers = static_cast<int32_t>(buffer.readers().size());
  placed.padding = buffer.padding();
  if (buffer.UsesPhysicalAddressing()) {
    placed.address_mode = LineBufferAddressMode::PHYSICAL;
  }
  placed.fb_base_address = place.fb_base_address;
  // A window goes right behind the rows that the stripe keeps.
  const util::StatusOr<LineBufferConfig> line_buffer =
      korvane::MakeLineBufferConfig(placed);
  RETURN_IF_ERROR(line_buffer.status()) << "of " << buffer;
  config->linebuffer_configurations.emplace(
      StripeConfig::LineBufferId(place.lbp_id, place.lb_id), *line_buffer);
  return util::OkStatus();
}

// Several graphs may share a line buffer.
util::Status PipelineConfigurator::ApplyOverrides(
    const ImxCompiledGraph::TransferNode& node, StripeConfig* config) const {
  const ImxTransferNodeOverrides& overrides = node.node->overrides;
  // An input without DMA passes, since its readers are in this pipeline. For an output, the
  // readers may be elsewhere and nobody here can count them.
  if (overrides.skip_configure_dma != 0 && !node.node->is_input &&
      overrides.linebuffer_num_consumers <= 0) {
    return util::MakeInvalidArgumentStatus()
           << "Number of consumers needs to be specified if the DMA is not the "
              "final consumer of a buffer because the job does not know how "
              "many consumers of the buffer the next job will have.";
  }
  if (overrides.skip_configure_linebuffer == 0 &&
      overrides.has_linebuffer_num_consumers == 0) {
    return util::OkStatus();
  }
  // Nodes are matched to buffers by name, and just the first slice is considered.
  const PipelineBuffer* const buffer =
      pipeline_.FindBufferByProgramBufferName(node.name);
  const auto slice = buffer == nullptr
                         ? mapping_.slices().end()
                         : mapping_.slices().find({buffer->buffer_id(), 0});
  if (slice == mapping_.slices().end()) {
    return util::MakeInvalidArgumentStatus()
           << "Attempted to override linebuffer configurations for a "
              "TransferNode that did not have a corresponding Linebuffer (such "
              "as a MIPI related TransferNode).";
  }
  const StripeConfig::LineBufferId id = {slice->second.lbp_id,
                                         slice->second.lb_id};
  // Wins over a number of consumers given as well. The slice keeps its place in the mapping; just
  // its settings are left out of this job.
  if (overrides.skip_configure_linebuffer != 0) {
    config->linebuffer_configurations.erase(id);
    return util::OkStatus();
  }
  const int32_t num_consumers = overrides.linebuffer_num_consumers;
  // From MIRLOX on, two line buffers may share the consumers. If one serves 8, the range is 1 to
  // 16 there and 1 to 8 before.
  const int32_t num_line_buffers =
      ipu_.lbp_desc.lbp_version < common::hardware::LbpVersion::MIRLOX ? 1 : 2;
  if (num_consumers < 1 ||
      num_consumers >
          num_line_buffers * ipu_.lbp_desc.max_num_line_buffer_consumers) {
    return util::MakeInvalidArgumentStatus()
           << "No line buffer has " << num_consumers << " consumers";
  }
  config->linebuffer_configurations.at(id).num_consumers = num_consumers;
  return util::OkStatus();
}

namespace {

// Line buffers got their room for the largest scale. With that of a job,
// stripes may begin at other columns and need more. Then all behind them move
// up, if there is room. Else it is left to the configurator to say so.
PipelineMapping MakeRoom(const std::vector<korvane::mapping::Stripe>& stripes,
                         const PipelineMapping& mapping, int64_t pool_size,
                         korvane::Pipeline* pipeline) {
  // Works on a copy, so that each early return can hand back the mapping as it was, never one that
  // is half moved.
  PipelineMapping result = mapping;
  bool needs_more = false;
  for (const korvane::mapping::Stripe& stripe : stripes) {
    // Leaves the pipeline at the last stripe that was tried. ConfigureStripes applies them again
    // from the start.
    korvane::mapping::ApplyStripe(stripe, pipeline);
    for (const PipelineBuffer* buffer : pipeline->buffers()) {
      if (IsTooLarge(buffer->image_region())) return mapping;
      for (auto& [key, place] : result.slices()) {
        if (key.first != buffer->buffer_id()) continue;
        const int64_t size = buffer->SliceSizeInBytes(key.second);
        // Keeps the largest need of the stripes: with room for 1000 bytes and needs of 900, 1200
        // and 1100, the slice ends up with 1200. Room never shrinks.
        if (size <= place.size_in_bytes) continue;
        place.size_in_bytes = size;
        needs_more = true;
      }
    }
  }
  if (!needs_more) return mapping;
  std::vector<PipelineMapping::Slice*> places;
  for (auto& [key, place] : result.slices()) places.push_back(&place);
  // Moving up in order of address keeps the slices of a pool in their old order, so none can
  // overtake another.
  std::stable_sort(places.begin(), places.end(),
                   [](const auto* a, const auto* b) {
                     return a->fb_base_address < b->fb_base_address;
                   });
  std::map<int32_t, int64_t> ends;  // By pool.
  for (PipelineMapping::Slice* place : places) {
    int64_t& end = ends[place->lbp_id];
    // Slices move no further than they must, and gaps absorb growth. At 0, 100 and 400, with sizes
    // of 160 (once 100), 50 and 50, they end up at 0, 160 and 400.
    const int64_t base = std::max<int64_t>(place->fb_base_address, end);
    end = base + place->size_in_bytes;
    if (end > pool_size) return mapping;
    place->fb_base_address = static_cast<int32_t>(base);
  }
  return result;
}

}  // namespace

// One placement serves all stripes, so a line buffer stays at the same address throughout the job.
util::StatusOr<ImxCompiledGraph::Stripes> ConfigureStripes(
    const std::vector<korvane::mapping::Stripe>& stripes,
    const PipelineMapping& mapping,
    const korvane::translation::TranslatorOptions& options,
    const ImxCompiledGraph& graph, korvane::Pipeline* pipeline) {
  const auto& pool = graph.device->ipu_description().lbp_desc;
  // The pool's size is widened before it is multiplied, so the bytes cannot overflow 32 bits.
  const PipelineMapping places =
      MakeRoom(stripes, mapping, int64_t{pool.size_kbytes} * 1024, pipeline);
  const PipelineConfigurator configurator(*pipeline, places, options, graph);
  VLOG(2) << "Building stripe configurations";
  ImxCompiledGraph::Stripes configs;
  for (const korvane::mapping::Stripe& stripe : stripes) {
    // Must precede Configure, which reads regions and sizes from the pipeline.
    korvane::mapping::ApplyStripe(stripe, pipeline);
    // The id is the number of stripes done so far: 0, then 1, and so on. If one fails, none are
    // returned.
    ASSIGN_OR_RETURN(
        StripeConfig config,
        configurator.Configure(static_cast<int32_t>(configs.size())));
    VLOG(2) << config;
    configs.push_back(std::move(config));
  }
  return configs;
}

// Needs a stripe that Configure made with the same pipeline and mapping. Channels are appended, so
// a second call on the same graph would list them twice.
util::Status ConnectNodes(const korvane::Pipeline& pipeline,
                          const korvane::mapping::PipelineMapping& mapping,
                          const StripeConfig& stripe, ImxCompiledGraph* graph) {
  // Shared by the nodes of the graph, so it must outlive the loop.
  MipiStreamConfigurator streams(graph->device->ipu_description());
  for (auto& node : graph->transfer_nodes) {
    if (node.node->overrides.skip_configure_dma != 0) continue;
    // May be dereferenced because AddTransfer has refused nodes without a stage.
    const PipelineStage& transfer = *FindTransfer(node, pipeline);
    node.is_gather = transfer.dma_operation()->gather_mode;
    const bool is_direct = IsDirectMipiTransfer(transfer);
    const auto outside = node.node->kind == NodeKind::kMipiTransfer
                             ? common::hardware::DMA_CHANNEL_TERMINAL_MIPI
                             : common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
    node.source = node.node->is_input
                      ? outside
                      : common::hardware::DMA_CHANNEL_TERMINAL_LBP;
    node.destination = node.node->is_input
                           ? common::hardware::DMA_CHANNEL_TERMINAL_LBP
                           : outside;
    const std::vector<int32_t>& channel_ids =
        mapping.dma_channels().at(transfer.stage_id());
    if (transfer.IsMipiDmaStage()) {
      ASSIGN_OR_RETURN(node.mipi, streams.Configure(*node.node, transfer,
                                                    channel_ids.front()));
    } else if (is_direct) {
      // This is the DRAM end of a direct transfer. It was taken for an ordinary output above, with
      // a line buffer as its source, but its data comes straight from the camera.
      node.source = common::hardware::DMA_CHANNEL_TERMINAL_MIPI;
    }
    for (const int32_t id : channel_ids) {
      node.channels.push_back(stripe.dma_channel_configurations.at(id));
    }
  }
  return util::OkStatus();
}

// Null if the pipeline has no transfer of that name in the node's direction.
const PipelineStage* FindTransfer(const ImxCompiledGraph::TransferNode& node,
                                  const korvane::Pipeline& pipeline) {
  return node.node->is_input ? pipeline.FindInputDmaStage(node.name)
                             : pipeline.FindOutputDmaStage(node.name);
}

}  // namespace imx_internal
