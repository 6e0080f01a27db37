/*
 * Turns a serialized pipeline into a graph that can run on a device.
 * ImxStaticCreateGraphFromPipelineIr parses the bytes and pairs images with names;
 * ImxStaticCompileGraph then installs a copy of the pipeline and binds the images to it.
 * Installing depends on the pipeline and the kind of processor, while binding depends on the
 * caller's images and on the units that this device holds. Binding comes second, since it reads
 * the pipeline that installing left in the compiled graph. Errors are logged here and become
 * ImxError codes.
 */
#include "korvane/host_sw/api/static_graph.h"

#include <algorithm>
#include <fstream>
#include <string>
#include <vector>

#include "base/file_path.h"
#include "base/log.h"
#include "base/vlog.h"
#include "google/protobuf/text_format.h"
#include "korvane/base/directory.h"
#include "korvane/compiler/mapping/compiled_application_builder.h"
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_util.h"
#include "korvane/compiler/pipeline_ir/validate_pipeline_ir.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/graph_programs.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/image_resizer.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/ipu_resource_allocator.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/transfer_config.h"
#include "korvane/host_sw/profile/profiler.h"
#include "util/task/status_builder.h"

using imx_internal::NodeKind;
using korvane::ScopedProfileRecord;
using pipeline_ir::PipelineIr;
using profiler::KorvaneTimeslice;

namespace {

// For developers, whose simulator reads it: test configurations name the file.
// The graph works without it, too.
void DumpPipeline(const ImxGraph& graph, const std::string& dump_path) {
  // Graph names carry a number of their own, so the dumps of two graphs with the same cluster name
  // get separate folders.
  const std::string folder = base::JoinPath(dump_path, graph.name);
  std::ofstream file;
  // If the folder cannot be made, the stream stays closed, the write below fails, and the check
  // after flush() logs it.
  if (base::MakeDirectories(folder)) file.open(folder + "/pipeline.pirl");
  std::string text;
  google::protobuf::TextFormat::PrintToString(graph.pipeline, &text);
  file << text;
  if (!file.flush()) LOG(ERROR) << "Cannot write pipeline.pirl to " << folder;
}

}  // namespace

namespace imx_internal {
namespace {

// Validation has to come first, as the later steps and InstallPipeline rely on a sound mapping: a
// program's stage is looked up there with at(), which ends the process if the stage is missing.
util::Status InstallData(const ImxDevice& device, ImxCompiledGraph* graph) {
  RETURN_IF_ERROR(pipeline_ir::ValidatePipelineIr(graph->pipeline));
  ASSIGN_OR_RETURN(graph->application,
                   korvane::mapping::BuildCompiledApplicationFromPipelineIr(
                       graph->pipeline, device.ipu_description()));
  RETURN_IF_ERROR(AllocateDataBlobs(graph->application.get()));
  return MakeStripes(graph->pipeline.pipeline_shape(), device.ipu_description(),
                     graph);
}

util::Status CheckUnit(const std::vector<int32_t>& ids, int32_t id,
                       const char* unit) {
  if (std::find(ids.begin(), ids.end(), id) != ids.end()) {
    return util::OkStatus();
  }
  return util::MakeInvalidArgumentStatus()
         << "The device does not have " << unit << " " << id;
}

// Those that this device lacks may be another's.
util::Status CheckUnits(const pipeline_ir::PipelineMapping& mapping,
                        const IpuResources& units) {
  for (const auto& [stage_id, stage] : mapping.stage_mappings()) {
    if (stage.node_id().kind() == pipeline_ir::IpuNodeIdentifier::STP_NODE) {
      RETURN_IF_ERROR(CheckUnit(units.stencil_processors, stage.node_id().id(),
                                "stencil processor"));
    }
    for (const auto& [buffer_id, channel_id] : stage.dma_channel_id_map()) {
      RETURN_IF_ERROR(CheckUnit(units.dma_channels, channel_id, "DMA channel"));
    }
  }
  for (const auto& [buffer_id, buffer] : mapping.buffer_mappings()) {
    for (const auto& location : buffer.location()) {
      // Other locations name no line buffer pool, so their node ids would be looked up in the
      // wrong list.
      if (!location.has_line_buffer_location()) continue;
      RETURN_IF_ERROR(CheckUnit(units.line_buffer_pools,
                                location.node_id().id(), "line buffer pool"));
    }
  }
  return util::OkStatus();
}

// Fills the graph's node lists, then fits stripes and channels to the images. It may stop halfway
// with nodes already added; BindNodes clears them.
util::Status TryToBindNodes(const NamedNodes& nodes, const ImxDevice& device,
                            ImxCompiledGraph* graph) {
  RETURN_IF_ERROR(
      CheckUnits(graph->pipeline.pipeline_mapping(), device.resources()));
  for (const auto& [name, node] : nodes) {
    switch (node->kind) {
      case NodeKind::kDmaTransfer:
        // transfer_nodes is a list, so a duplicate has to be looked for by name. internal_nodes is
        // keyed by name, and a later node replaces an earlier one.
        if (graph->FindTransferNode(name) != nullptr) {
          return util::MakeInvalidArgumentStatus()
                 << "Two images are called " << name;
        }
        graph->transfer_nodes.push_back({node, name});
        break;
      case NodeKind::kInternal:
        graph->internal_nodes[name] = node;
        break;
      case NodeKind::kMipiTransfer:
        return util::MakeInvalidArgumentStatus()
               << "Graphs of this library have no camera links: " << name;
    }
  }
  ASSIGN_OR_RETURN(const pipeline_ir::PipelineShape image_shape,
                   ComputeImageShape(*graph));
  // InstallData made stripes for the size that the pipeline was compiled for. They serve as they
  // are if the images give the same shape, and are made anew otherwise.
  if (!pipeline_ir::PipelineShapesEqual(image_shape, graph->image_shape)) {
    RETURN_IF_ERROR(MakeStripes(image_shape, device.ipu_description(), graph));
  }
  // Nodes were added above with just an image and a name. The loop below checks their channels, so
  // this must run before it.
  RETURN_IF_ERROR(ConnectTransferNodes(graph));
  for (const auto& node : graph->transfer_nodes) {
    for (const korvane::DmaChannelInfo& channel : node.channels) {
      RETURN_IF_ERROR(CheckTransfer(node, channel, device.ipu_description()))
          << "of " << node.name;
    }
  }
  return util::OkStatus();
}

}  // namespace

ImxError ParsePipeline(const void* data, size_t size, PipelineIr* pipeline) {
  if (data == nullptr) {
    LOG(ERROR) << "Invalid Pipeline IR pointer.";
    return IMX_INVALID_ARGUMENT;
  }
  // The parser takes an int. Without the first test a size of 4294967297 would become 1, and a
  // single byte would be parsed. An empty blob is a valid message with no fields and passes.
  if (size > INT32_MAX ||
      !pipeline->ParseFromArray(data, static_cast<int>(size))) {
    LOG(ERROR) << "Unable to parse the blob at " << data
               << " as PipelineIr proto";
    return IMX_INVALID_ARGUMENT;
  }
  return IMX_SUCCESS;
}

ImxError InstallPipeline(PipelineIr pipeline, ImxDevice* device,
                         ImxCompiledGraph* graph) {
  const ScopedProfileRecord record({KorvaneTimeslice::AP_WRITE, ""});
  graph->pipeline = std::move(pipeline);
  VLOG(2) << "Populating ImxCompiledGraph with target shape: "
          << graph->pipeline.pipeline_shape().DebugString();
  VLOG(2) << "Populating ImxCompiledGraph with Pipeline IR: "
          << graph->pipeline.DebugString();
  const util::Status status = InstallData(*device, graph);
  if (!status.ok()) {
    LOG(ERROR) << "Graph " << graph->name << " cannot be used: " << status;
    return IMX_FAILURE;
  }
  VLOG(2) << "Compiled application: " << *graph->application;
  const PipelineIr& ir = graph->pipeline;
  // Protobuf maps have no fixed order; sorting makes the programs reach the device in the same
  // order in each run.
  for (const auto* entry :
       pipeline_ir::SortedMapEntries(ir.pipeline_graph().stage_map())) {
    const auto& [stage_id, stage] = *entry;
    if (!stage.has_program()) continue;
    const int32_t stp_id =
        ir.pipeline_mapping().stage_mappings().at(stage_id).node_id().id();
    ImxCompiledGraph::Program* const program = &graph->programs[stp_id];
    ImxError error = MakeProgram(stage.program().name(),
                                 stage.program().pisa_binary(), program);
    if (error == IMX_SUCCESS) error = TransferAhead(*device, *program);
    if (error != IMX_SUCCESS) return error;
  }
  // Until here ir refers to this pipeline, and MakeProgram reads the words from it. The programs
  // are in graph->programs by now, and what stays of the pipeline is still needed by BindNodes.
  pipeline_ir::ClearPisaBinaries(&graph->pipeline);
  return IMX_SUCCESS;
}

ImxError BindNodes(const NamedNodes& nodes, ImxDevice* device,
                   ImxCompiledGraph* graph) {
  const util::Status status = TryToBindNodes(nodes, *device, graph);
  if (status.ok()) {
    graph->device = device;
    return IMX_SUCCESS;
  }
  LOG(ERROR) << "Graph " << graph->name
             << " cannot have these images: " << status;
  // The nodes belong to the caller that failed. Left in place, the same names would be refused as
  // duplicates at the next attempt.
  graph->transfer_nodes.clear();
  graph->internal_nodes.clear();
  return IMX_FAILURE;
}

}  // namespace imx_internal

// The graph goes to the caller on success; on failure *graph is left as it was and the new one is
// freed. A null cluster_name is accepted and gives a name without that part.
ImxError ImxStaticCreateGraphFromPipelineIr(
    const char* cluster_name, const void* pipeline_ir, size_t pipeline_ir_size,
    ImxNode* const* nodes, const char* const* node_names, int32_t node_count,
    ImxGraph** graph) {
  auto new_graph = std::make_unique<ImxGraph>(cluster_name);
  const ScopedProfileRecord record(
      {KorvaneTimeslice::GRAPH_CREATE, "Create graph", new_graph->name});
  const ImxError error = imx_internal::ParsePipeline(
      pipeline_ir, pipeline_ir_size, &new_graph->pipeline);
  if (error != IMX_SUCCESS) return error;
  for (int32_t i = 0; i < node_count; ++i) {
    // Only transfer nodes need a stage of their name. Internal nodes are taken without a check
    // here.
    if (nodes[i]->IsTransfer() &&
        pipeline_ir::FindTransferStageByName(
            node_names[i], new_graph->pipeline.pipeline_graph())
                .second == nullptr) {
      LOG(ERROR) << "Cannot find transfer stage with name: " << node_names[i];
      return IMX_INVALID_ARGUMENT;
    }
    new_graph->nodes.emplace_back(node_names[i], nodes[i]);
  }
  *graph = new_graph.release();
  return IMX_SUCCESS;
}

ImxError ImxStaticCompileGraph(ImxGraph* graph, const ImxCompileGraphInfo* info,
                               ImxCompiledGraph** compiled_graph) {
  // A graph that was compiled has its pipeline cleared below, so a second call ends here.
  if (info->device == nullptr || !graph->pipeline.has_pipeline_graph()) {
    LOG(ERROR) << "IMX Validation failed: no device, or graph " << graph->name
               << " is compiled already";
    return IMX_INVALID_ARGUMENT;
  }
  const ScopedProfileRecord record(
      {KorvaneTimeslice::GRAPH_COMPILE, "Compile graph", graph->name});
  const std::string dump_path = FlagValue(FLAGS_dump_path);
  // Written before compiling, so a pipeline that is refused can be looked at, too.
  if (!dump_path.empty()) DumpPipeline(*graph, dump_path);

  auto new_graph = std::make_unique<ImxCompiledGraph>(graph->name);
  // Installs a copy. If this or the binding fails, the graph still has its pipeline and can be
  // compiled again.
  ImxError error = imx_internal::InstallPipeline(graph->pipeline, info->device,
                                                 new_graph.get());
  if (error != IMX_SUCCESS) return error;
  error = imx_internal::BindNodes(graph->nodes, info->device, new_graph.get());
  if (error != IMX_SUCCESS) return error;
  graph->pipeline.Clear();
  *compiled_graph = new_graph.release();
  return IMX_SUCCESS;
}
