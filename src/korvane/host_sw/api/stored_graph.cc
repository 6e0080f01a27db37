/*
 * Loads a precompiled graph from a file, judges whether it fits a caller's images, device and
 * parameters, and makes graphs for the device from it. A file is used either as a pipeline, which
 * is installed anew for each graph, or as a finished application, whose stripes and layout are
 * shared by the graphs made from it. Load() fills the members in a fixed order, because later
 * steps read what earlier ones stored. CreateGraph() looks images up without checking that they
 * are there, so Compare() must have matched the same images first.
 */
#include "korvane/host_sw/api/stored_graph.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <string_view>
#include <utility>

#include "absl/strings/str_replace.h"
#include "base/file_path.h"
#include "base/log.h"
#include "base/text_stream.h"
#include "base/vlog.h"
#include "korvane/compiler/mapping/buffer_paddings.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/graph_programs.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/parameter_type.h"
#include "korvane/host_sw/api/static_graph.h"
#include "korvane/host_sw/api/stored_pipeline_graph.h"
#include "korvane/host_sw/profile/profiler.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using korvane::StripeConfig;

util::StatusBuilder Refuse(const char* why) {
  util::StatusBuilder status = util::MakeInvalidArgumentStatus();
  status << "Stored graph: " << why;
  return status;
}

std::string DescribeTransferNodes(const ImxCompiledGraph& graph) {
  base::TextStream text;
  for (const ImxCompiledGraph::TransferNode& transfer : graph.transfer_nodes) {
    text << "  Node: " << transfer.name << "("
         << korvane::mapping::MakeInternalNodeName(transfer.name,
                                                   transfer.node->is_input)
         << ") " << transfer.node->parameter_type << "\n";
  }
  return text.str();
}

bool Contains(const std::vector<int32_t>& ids, int32_t id, const char* unit) {
  if (std::find(ids.begin(), ids.end(), id) != ids.end()) return true;
  LOG(INFO) << "Device does not have " << unit << ": " << id
            << " required by precompiled_graph";
  return false;
}

// Developers may switch that off.
bool VerifiesParameters() {
  // Read once, at the first call, so a later change of the variable has no effect. Unset,
  // "symbols" and "all" mean yes; other values, an empty one included, mean no.
  static const bool verifies = [] {
    const char* const value = std::getenv("HL_IPU_VERIFY_PRECOMPILED_GRAPH");
    return value == nullptr || std::string_view(value) == "symbols" ||
           std::string_view(value) == "all";
  }();
  return verifies;
}

// Extents and minima are left to CompareImages(). A dimension of unknown size matches nothing, not
// even another unknown one.
bool IsSameKind(const ImxParameterType& a, const ImxParameterType& b) {
  if (a.element_type != b.element_type ||
      a.shape.dimensions != b.shape.dimensions) {
    return false;
  }
  for (int32_t i = 0; i < a.shape.dimensions; ++i) {
    if (a.shape.dimension[i].kind != b.shape.dimension[i].kind ||
        a.shape.dimension[i].kind == IMX_UNKNOWN_SIZE) {
      return false;
    }
  }
  return true;
}

}  // namespace

// Gives an error rather than a partly filled graph. The return in the middle is for files with a
// pipeline: CreateGraph() derives application and stripes from it, so those in the file are not
// read.
util::StatusOr<std::unique_ptr<StoredGraph>> StoredGraph::Load(
    const std::string& path, const std::string& program_folder) {
  VLOG(1) << "Loading PCG file: " << path;
  const auto bytes = pellux::ReadFileToVector(path);
  Message message;
  if (!bytes.has_value() ||
      !message.ParseFromArray(bytes->data(), static_cast<int>(bytes->size()))) {
    return Refuse(
        "precompiled_graph->ParseFromZeroCopyStream(&file_input_stream)");
  }
  // It may have no programs, if it only moves images.
  if (message.transfer_nodes().transfer_node().empty()) {
    return Refuse("no graph");
  }
  auto graph = std::make_unique<StoredGraph>();
  // Developers get files in a folder of that name.
  graph->name_ = absl::StrReplaceAll(message.name(), {{"/", "_"}, {"..", "_"}});
  // The pipeline's own hash goes before the message's. With neither, device_hash_ stays empty and
  // Compare() leaves the kind of processor unchecked.
  if (message.pipeline_ir().has_target_device_hash()) {
    graph->device_hash_ = message.pipeline_ir().target_device_hash();
  } else if (message.has_target_device_hash()) {
    graph->device_hash_ = message.target_device_hash();
  }
  // LoadPipeline() takes machine words from the programs, and LoadStripes() takes channels from
  // the nodes, so both lists come first.
  RETURN_IF_ERROR(graph->LoadPrograms(message, program_folder));
  RETURN_IF_ERROR(graph->LoadNodes(message));
  for (const auto& line_buffer :
       message.linebuffer_configurations().linebuffer_configuration()) {
    graph->line_buffer_pools_.insert(
        line_buffer.linebuffer_identifier().lbp_id());
  }
  if (message.has_pipeline_ir()) {
    RETURN_IF_ERROR(graph->LoadPipeline(&message));
    return graph;
  }
  ASSIGN_OR_RETURN(graph->application_,
                   ProtoToApplication(message.application()));
  RETURN_IF_ERROR(AllocateDataBlobs(graph->application_.get()));
  // Stripes are read against application_, and LoadLayout() asks can_resize_, which LoadStripes()
  // sets, so this order matters.
  RETURN_IF_ERROR(graph->LoadStripes(message));
  RETURN_IF_ERROR(graph->LoadLayout(message));
  return graph;
}

util::Status StoredGraph::LoadPrograms(const Message& message,
                                       const std::string& folder) {
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::AP_WRITE, ""});
  for (const auto& blob : message.program_blobs().blob()) {
    ASSIGN_OR_RETURN(ImxCompiledGraph::Program program,
                     LoadProgram(blob, folder));
    // A processor id must be at least 1 and has one program: emplace() leaves an existing entry
    // alone and reports that in second.
    if (blob.stp_id() <= 0 ||
        !programs_.emplace(blob.stp_id(), std::move(program)).second) {
      return Refuse("program for processor ") << blob.stp_id();
    }
  }
  return util::OkStatus();
}

util::Status StoredGraph::LoadNodes(const Message& message) {
  // A name may stand for one input and one output, so the direction is part of the key.
  std::set<std::pair<std::string, bool>> names;
  for (const auto& stored : message.transfer_nodes().transfer_node()) {
    ASSIGN_OR_RETURN(StoredNode node, ProtoToTransferNode(stored));
    if (!names.emplace(node.transfer.name, node.is_input).second) {
      return Refuse("two images ") << node.transfer.name;
    }
    nodes_.push_back(std::move(node));
  }
  RETURN_IF_ERROR(CheckChannels());
  // Symbols that are present but empty differ from absent ones: the former demand that the caller
  // gives no parameters, the latter switch the comparison off.
  if (message.has_external_symbols()) {
    early_parameters_.emplace();
    for (const auto& symbol : message.external_symbols().symbol()) {
      (*early_parameters_)[symbol.name()] = symbol.value();
    }
  }
  return util::OkStatus();
}

// Jobs wait for each of them.
util::Status StoredGraph::CheckChannels() const {
  // A channel may stand once among the nodes without a stream, whatever their direction. Stream
  // ids count per direction, so input stream 0 and output stream 0 can stand side by side.
  std::set<int32_t> channels;
  std::set<std::pair<int32_t, bool>> streams;
  for (const StoredNode& node : nodes_) {
    if (node.transfer.mipi.has_value()) {
      const int32_t id = node.transfer.mipi->id;
      // A node with a stream is told apart by its stream; its channels are not compared here.
      if (streams.emplace(id, node.is_input).second) continue;
      return Refuse("two images in stream ") << id;
    }
    for (const auto& channel : node.transfer.channels) {
      if (channels.insert(channel.channel_id).second) continue;
      return Refuse("two images in channel ") << channel.channel_id;
    }
  }
  return util::OkStatus();
}

// Files have its programs apart from it.
util::Status StoredGraph::LoadPipeline(Message* message) {
  // Swap() moves the pipeline without a copy. The message has the empty one afterwards and must
  // not be asked for it again.
  pipeline_.Swap(message->mutable_pipeline_ir());
  const auto& mappings = pipeline_.pipeline_mapping().stage_mappings();
  for (auto& [id, stage] :
       *pipeline_.mutable_pipeline_graph()->mutable_stage_map()) {
    const auto mapping = mappings.find(id);
    // Stages without a program or a mapping are passed over here and left to the validation at the
    // end, which sees the pipeline with its words filled in.
    if (!stage.has_program() || mapping == mappings.end()) continue;
    const auto program = programs_.find(mapping->second.node_id().id());
    if (program == programs_.end()) return Refuse("no program for ") << id;
    ASSIGN_OR_RETURN(*stage.mutable_program()->mutable_pisa_binary(),
                     GetWords(program->second));
  }
  return pipeline_ir::ValidatePipelineIr(pipeline_);
}

// A graph without them has the same configuration for the whole image.
util::Status StoredGraph::LoadStripes(const Message& message) {
  VLOG(1) << "Loading original stripe configurations from PCG";
  ImxCompiledGraph::Stripes stripes;
  for (const auto& stored : message.stripe_configuration()) {
    ASSIGN_OR_RETURN(
        StripeConfig stripe,
        ProtoToStripe(stored, message.application(), *application_));
    stripes.push_back(std::move(stripe));
  }
  // Has to be set before the next block adds its single configuration, after which the list is no
  // longer empty.
  can_resize_ = !stripes.empty();
  if (stripes.empty()) {
    StripeConfig& whole = stripes.emplace_back();
    ASSIGN_OR_RETURN(whole.linebuffer_configurations,
                     ProtoToLineBuffers(message.linebuffer_configurations()));
    for (const StoredNode& node : nodes_) {
      for (const auto& channel : node.transfer.channels) {
        whole.dma_channel_configurations.emplace(channel.channel_id, channel);
      }
    }
  }
  // The key begins with the pool id. HasResources() needs the pools of the stripes as well as
  // those that Load() gathered.
  for (const StripeConfig& stripe : stripes) {
    for (const auto& [id, config] : stripe.linebuffer_configurations) {
      line_buffer_pools_.insert(id.first);
    }
  }
  stripes_ =
      std::make_shared<const ImxCompiledGraph::Stripes>(std::move(stripes));
  return util::OkStatus();
}

// Fills layout_ if the message has a pipeline graph. Without one, layout_ stays null, and stripes,
// a mapping, a shape or translator options are refused rather than ignored.
util::Status StoredGraph::LoadLayout(const Message& message) {
  if (message.has_pipeline_graph()) {
    ASSIGN_OR_RETURN(layout_, LoadPipelineLayout(message));
    return util::OkStatus();
  }
  // They would be of no use without a pipeline.
  if (can_resize_) {
    return Refuse("proto_pcg.stripe_configuration_size() == 0");
  }
  if (message.has_pipeline_mapping()) {
    return Refuse("!proto_pcg.has_pipeline_mapping()");
  }
  if (message.has_pipeline_shape()) {
    return Refuse("!proto_pcg.has_pipeline_shape()");
  }
  if (message.has_translator_options()) {
    return Refuse("!proto_pcg.has_translator_options()");
  }
  return util::OkStatus();
}

// Name, direction and camera link must agree. The result points into nodes_, is null if nothing
// fits and stays valid as long as nodes_ is unchanged.
const StoredNode* StoredGraph::FindNode(const std::string& name,
                                        const ImxNode& node) const {
  const bool is_camera = node.kind == NodeKind::kMipiTransfer;
  const auto found =
      std::find_if(nodes_.begin(), nodes_.end(), [&](const StoredNode& stored) {
        return stored.transfer.name == name &&
               stored.is_input == node.is_input &&
               stored.transfer.mipi.has_value() == is_camera;
      });
  return found == nodes_.end() ? nullptr : &*found;
}

bool StoredGraph::HasResources(ImxDevice* device) const {
  const IpuResources& resources = device->resources();
  for (const auto& [stp_id, program] : programs_) {
    if (!Contains(resources.stencil_processors, stp_id, "STP")) return false;
  }
  for (const int32_t pool_id : line_buffer_pools_) {
    if (!Contains(resources.line_buffer_pools, pool_id, "LBP")) return false;
  }
  // Streams have channels of their own.
  std::vector<int32_t> camera_channels = resources.dma_channels;
  // Images with a camera link may use the ordinary channels and those of streams in both
  // directions.
  for (const auto* streams :
       {&resources.mipi_inputs, &resources.mipi_outputs}) {
    camera_channels.insert(camera_channels.end(), streams->dma_channels.begin(),
                           streams->dma_channels.end());
  }
  for (const StoredNode& node : nodes_) {
    const auto& mipi = node.transfer.mipi;
    if (mipi.has_value() &&
        !Contains(node.is_input ? resources.mipi_inputs.streams
                                : resources.mipi_outputs.streams,
                  mipi->id, "MIPI stream")) {
      return false;
    }
    // A transfer whose source is the camera terminal counts as one with a camera even if it has no
    // stream itself.
    const bool has_camera =
        mipi.has_value() ||
        node.transfer.source == common::hardware::DMA_CHANNEL_TERMINAL_MIPI;
    for (const auto& channel : node.transfer.channels) {
      if (!Contains(has_camera ? camera_channels : resources.dma_channels,
                    channel.channel_id, "DMA channel")) {
        return false;
      }
    }
  }
  return true;
}

// Passes if the file has no symbols or the check is switched off. Otherwise the counts must agree
// and each stored name must be found; as stored names are distinct, that leaves no room for an
// extra setting. With 2 stored symbols and 3 settings it stops at the count.
bool StoredGraph::HasSameParameters(const ImxCompileGraphInfo& info) const {
  if (!early_parameters_.has_value() || !VerifiesParameters()) return true;
  const int32_t count = info.num_parameter_settings;
  if (static_cast<int64_t>(early_parameters_->size()) != count) {
    LOG(ERROR) << "Symbol size mismatch: proto has "
               << early_parameters_->size()
               << " symbols, but compiled graph has " << count
               << " parameters.";
    return false;
  }
  for (const auto& [name, value] : *early_parameters_) {
    const auto* const end = info.parameter_settings + count;
    const auto* const setting = std::find_if(
        info.parameter_settings, end, [&name = name](const auto& candidate) {
          // Compares the text, as name is a std::string. Settings without a name or value, or with
          // dimensions, do not count as symbols.
          return candidate.name != nullptr && candidate.name == name &&
                 candidate.value != nullptr &&
                 candidate.type.shape.dimensions == 0;
        });
    if (setting == end) {
      LOG(ERROR) << "Could not find parameter: " << name
                 << " in ImxCompileGraphInfo";
      return false;
    }
    const auto given =
        ReadScalarAsInt64(setting->type.element_type, setting->value);
    // given may be empty, if no integer could be read. That differs from each stored value, and
    // the log shows 0 for it.
    if (given != value) {
      LOG(ERROR) << "Mismatched external symbol values; proto: " << value
                 << ", compile graph info: " << given.value_or(0) << ", name "
                 << name;
      return false;
    }
  }
  return true;
}

// Tests go from the device to the images. CompareImages() has to succeed before the size and
// border checks, since HasSameImages() follows the pointer from FindNode() without a test.
ImxFindPcgResult StoredGraph::Compare(const NamedNodes& nodes,
                                      const ImxCompileGraphInfo& info) const {
  if (!HasResources(info.device)) {
    LOG(ERROR) << "Device: " << info.device
               << " does not contain all resources required by precompiled "
                  "graph";
    return IMX_PCG_UNKNOWN_DIMENSIONS;
  }
  // Processors of other kinds know other machine words.
  const int32_t device_hash = info.device->ipu_description().hardware_id;
  if (device_hash_.value_or(device_hash) != device_hash) {
    LOG(ERROR) << "Target device hash mismatch: current = " << device_hash
               << ", pipeline ir device hash = " << *device_hash_;
    return IMX_PCG_INCOMPATIBLE;
  }
  if (!HasSameParameters(info)) {
    LOG(ERROR) << "Verifying external symbols failed";
    return IMX_PCG_INCOMPATIBLE;
  }
  const ImxFindPcgResult result = CompareImages(nodes);
  // A pipeline needs no more checks here: BindNodes() makes new stripes if the shape differs.
  if (!IsMatch(result) || pipeline_.has_pipeline_graph()) return result;
  // Without stripes in the file there is one configuration for the whole image, so sizes, places
  // and borders must be the ones stored.
  if (!can_resize_ && !(HasSameImages(nodes) && HasSameBorders(nodes))) {
    LOG(ERROR) << "Graph " << name_
               << " has no stripes for other images or borders";
    return IMX_PCG_UNEQUAL_DIMENSIONS;
  }
  // Stripes can follow new extents in the first two dimensions, but programs are fixed from the
  // third on. If 640x480x3 is stored, 320x240x3 passes the first test and 320x240x4 does not.
  if (!HasSameImages(nodes, /*first_dimension=*/2) ||
      !HasSameBorders(nodes, /*only_compiled=*/true)) {
    LOG(ERROR) << "Graph " << name_
               << " has no programs for other planes or borders";
    return IMX_PCG_UNEQUAL_DIMENSIONS;
  }
  return result;
}

ImxFindPcgResult StoredGraph::CompareImages(const NamedNodes& nodes) const {
  // Holds stored nodes, not names, so an input and an output with one name count as two. The count
  // after the loop then shows stored images that nobody gave.
  std::set<const StoredNode*> compared;
  // Both flags gather over all images and dimensions. Against a stored 640x480, an image of
  // 320x240 is smaller, one of 800x480 is larger, and one of 320x600 is both and so unequal.
  bool is_smaller = false, is_larger = false;
  for (const auto& [name, node] : nodes) {
    if (!node->IsTransfer()) continue;
    const StoredNode* const stored = FindNode(name, *node);
    if (stored == nullptr) {
      LOG(ERROR) << "Could not find GraphTransferNode: " << name
                 << " in precompiled graph proto";
      return IMX_PCG_INCOMPATIBLE;
    }
    if (!compared.insert(stored).second) {
      LOG(ERROR) << "Two images are called " << name;
      return IMX_PCG_INCOMPATIBLE;
    }
    VLOG(1) << "For transfer node: " << name
            << " Requested (i.e. actual) parameter: " << node->parameter_type
            << " Max (i.e. PCG) parameter: " << stored->type;
    if (!IsSameKind(node->parameter_type, stored->type)) {
      LOG(ERROR) << "Input transfer_nodes incompatible with pcg transfer_nodes";
      return IMX_PCG_INCOMPATIBLE;
    }
    for (int32_t i = 0; i < stored->type.shape.dimensions; ++i) {
      const ImxDimension& actual = node->parameter_type.shape.dimension[i];
      const ImxDimension& maximum = stored->type.shape.dimension[i];
      is_smaller |= actual.extent < maximum.extent;
      is_larger |= actual.extent > maximum.extent;
      // Logged but not judged here. HasSameImages() compares minima for graphs without a pipeline.
      if (actual.min != maximum.min) {
        VLOG(1) << "Parameter 1 min: " << maximum.min
                << "Parameter 2 min: " << actual.min;
      }
    }
  }
  if (compared.size() != nodes_.size()) {
    LOG(ERROR) << "Graph " << name_ << " has " << nodes_.size()
               << " images, not " << compared.size();
    return IMX_PCG_INCOMPATIBLE;
  }
  if (is_smaller && is_larger) {
    LOG(ERROR) << "Input transfer_nodes is unequal (some nodes are larger, and "
                  "some are smaller) compared to pcg transfer_nodes";
    return IMX_PCG_UNEQUAL_DIMENSIONS;
  }
  if (is_larger) {
    LOG(ERROR) << "Actual dimensions in transfer_nodes bigger than maximum "
                  "dimension in corresponding pcg transfer_nodes";
    return IMX_PCG_BIGGER_THAN_MAXIMUM;
  }
  return is_smaller ? IMX_PCG_SMALLER_THAN_MAXIMUM : IMX_PCG_EQUAL_DIMENSIONS;
}

// Also their places.
bool StoredGraph::HasSameImages(const NamedNodes& nodes,
                                int32_t first_dimension) const {
  // Assumes that CompareImages() matched these nodes: FindNode() must not give null, and both
  // shapes must have as many dimensions.
  return std::all_of(nodes.begin(), nodes.end(), [&](const auto& named) {
    const auto& [name, node] = named;
    if (!node->IsTransfer()) return true;
    const ImxShape& actual = node->parameter_type.shape;
    const ImxShape& stored = FindNode(name, *node)->type.shape;
    // Keeps the range valid for small shapes. With one dimension and first_dimension 2, first is
    // 1, and the empty range counts as equal.
    const int32_t first = std::min(first_dimension, actual.dimensions);
    return std::equal(actual.dimension + first,
                      actual.dimension + actual.dimensions,
                      stored.dimension + first,
                      [](const ImxDimension& a, const ImxDimension& b) {
                        return a.extent == b.extent && a.min == b.min;
                      });
  });
}

// What programs find around images, also around those inside.
bool StoredGraph::HasSameBorders(const NamedNodes& nodes,
                                 bool only_compiled) const {
  if (layout_ == nullptr) return true;
  // Built anew at each call, as SetBorders() changes it and layout_ is shared with the graphs.
  const auto bundle = ProtoToPipeline(layout_->pipeline);
  if (!bundle.ok()) return false;
  korvane::Pipeline& pipeline = (*bundle)->pipeline;
  const auto get_borders = [&] {
    std::vector<common::hardware::BufferPadding> borders;
    for (const korvane::PipelineBuffer* buffer : pipeline.buffers()) {
      if (only_compiled && !buffer->is_padding_compiled()) continue;
      borders.push_back(buffer->padding());
      // Each stripe tells programs where its images end.
      if (only_compiled) borders.back().padding_region = {};
    }
    return borders;
  };
  // Has to be read before SetBorders() changes the same pipeline. The second reading, in the last
  // term below, runs just after that, and both lists follow the pipeline's buffers, so they can be
  // compared entry by entry.
  const auto stored = get_borders();
  const auto images = DescribeGraphImages(nodes);
  return images.ok() &&
         SetBorders(*images, layout_->pipeline, &pipeline).ok() &&
         get_borders() == stored;
}

// Can be called repeatedly, as it changes nothing in the stored graph. The nodes must have passed
// Compare(), because the result of FindNode() is used without a test.
util::StatusOr<std::unique_ptr<ImxCompiledGraph>> StoredGraph::CreateGraph(
    const NamedNodes& nodes, ImxDevice* device) const {
  auto graph = std::make_unique<ImxCompiledGraph>(name_);
  if (early_parameters_.has_value()) {
    graph->early_parameters = *early_parameters_;
  }
  if (pipeline_.has_pipeline_graph()) {
    // InstallPipeline() gets a copy and strips the words from that, so pipeline_ keeps them for
    // the next graph.
    if (InstallPipeline(pipeline_, device, graph.get()) != IMX_SUCCESS ||
        BindNodes(nodes, device, graph.get()) != IMX_SUCCESS) {
      return Refuse("no use for its pipeline");
    }
    return graph;
  }
  graph->device = device;
  graph->programs = programs_;
  for (const auto& [stp_id, program] : programs_) {
    if (TransferAhead(*device, program) != IMX_SUCCESS) {
      return Refuse("not copied to the device");
    }
  }
  // Each graph gets an application of its own, while stripes and layout are shared.
  graph->application = application_->Clone();
  graph->stripes = stripes_;
  graph->layout = layout_;
  // Stored stripes fit as they are if sizes, places and borders are the stored ones. Otherwise the
  // graph is marked as needing others.
  graph->needs_stripes =
      can_resize_ && !(HasSameImages(nodes) && HasSameBorders(nodes));
  if (graph->needs_stripes) {
    VLOG(1) << "Updating stripe configurations with new image dimension.";
  }
  for (const auto& [name, node] : nodes) {
    if (!node->IsTransfer()) {
      graph->internal_nodes[name] = node;
      continue;
    }
    // Copies channels and stream from the file, then puts in the caller's node. The stream id
    // stays as stored, while virtual channel and data type come from the node.
    auto& transfer =
        graph->transfer_nodes.emplace_back(FindNode(name, *node)->transfer);
    transfer.node = node;
    if (transfer.mipi.has_value()) {
      transfer.mipi->config.virtual_channel =
          node->mipi.mipi_virtual_channel_id;
      transfer.mipi->config.mipi_data_type = node->mipi.mipi_data_type;
    }
  }
  // Logged here and not above, because the description follows the node pointers that the loop has
  // just set.
  if (graph->needs_stripes) {
    VLOG(1) << "Requires update dimension: " << DescribeTransferNodes(*graph);
  }
  return graph;
}

}  // namespace imx_internal
