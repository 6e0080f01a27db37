/*
 * Turns a graph with programs into an ImxCompiledGraph for one device. ImxCompileGraph checks the
 * request, reads the options and fixes the early parameters in the programs, then takes the
 * programs out of the graph and runs Compile under the device's target mutex. Compile fills the
 * new graph step by step: nodes and programs first, then the application, the stripes and the
 * layout, since later steps are handed what earlier ones stored. The caller gets the new graph
 * only if all steps succeed.
 */
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "absl/synchronization/mutex.h"
#include "base/file_path.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/base/directory.h"
#include "korvane/compiler/driver/compile_door.h"
#include "korvane/compiler/driver/graph_compiler.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/host_sw/api/compile_options.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/debug_statements.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/graph_programs.h"
#include "korvane/host_sw/api/image_description.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/imx_graph.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/pipeline_configurator.h"
#include "korvane/host_sw/api/stored_pipeline_graph.h"
#include "korvane/host_sw/profile/profiler.h"
#include "util/task/status_builder.h"

// Compiles the programs of a graph for a device.

using common::hardware::TranslatorConfig;
using imx_internal::CompileOptions;
using imx_internal::NamedNodes;
using korvane::Pipeline;
using korvane::PipelineBuffer;
using korvane::PipelineStage;
using korvane::mapping::GraphImage;
using korvane::translation::CompiledGraph;
using korvane::translation::GraphCompilerOptions;

namespace {

// A translator configuration has to be listed here before ImxCompileGraph accepts it; others end
// in IMX_FAILURE.
bool CanCompileFor(TranslatorConfig config) {
  switch (config) {
    case TranslatorConfig::API_DEFAULT:
    case TranslatorConfig::TAVIK:
    case TranslatorConfig::PELMAR:
    case TranslatorConfig::BORVELL:
      return true;
    default:
      return false;
  }
}

// Nothing is written without a folder.
std::string MakeDumpFolder(const std::string& root, const std::string& name) {
  const char* const variable = std::getenv("HL_IPU_DUMP_PATH");
  // An empty variable counts as unset, so root applies. The two choices have different types,
  // which makes the result a temporary string that the reference keeps alive.
  const std::string& chosen =
      variable != nullptr && *variable != '\0' ? variable : root;
  if (chosen.empty()) return "";
  const std::string path = base::ResolvePath(chosen, name);
  if (base::MakeDirectories(path)) return path;
  // A missing folder does not stop the compilation: the empty path returned below means no dump,
  // as if none had been asked for.
  LOG(ERROR) << "Cannot create dump directory: " << path << " -- "
             << std::strerror(errno);
  return "";
}

// The compiled graph stores bare pointers to the nodes of the source graph and does not own them,
// unlike the nodes that AddGatherNodes makes.
void AddNodes(const NamedNodes& nodes, ImxCompiledGraph* graph) {
  for (const auto& [name, node] : nodes) {
    if (node->IsTransfer()) {
      graph->transfer_nodes.push_back({node, name});
    } else {
      graph->internal_nodes[name] = node;
    }
  }
}

// Programs that read an image out of order first give the places that they
// want. Nobody but the image processor needs these.
void AddGatherNodes(const Pipeline& pipeline, const CompiledGraph& compiled,
                    ImxCompiledGraph* graph) {
  for (const PipelineStage* stage : pipeline.dma_stages()) {
    if (!korvane::mapping::IsGatherCoordinateStage(*stage)) continue;
    auto node = std::make_unique<ImxNode>();
    node->kind = imx_internal::NodeKind::kDmaTransfer;
    node->parameter_type.element_type = IMX_INT16;
    node->storage = {IMX_INT16, IMX_LAYOUT_LINEAR_PLANAR};
    // The node gets the size of the region computed for the stage's first input buffer: a region
    // 64 wide and 48 high gives the extents 64 and 48.
    const base::ImageRegion& places =
        compiled.image_shape.buffers()
            .at(stage->input_buffers().front()->buffer_id())
            .region;
    ImxShape& shape = node->parameter_type.shape;
    shape.dimensions = 2;
    shape.dimension[0].extent = places.GetWidth();
    shape.dimension[1].extent = places.GetHeight();
    const std::string& name = stage->dma_operation()->input_name;
    VLOG(2) << "Update" << name << " to " << places;
    // The pointer must be taken before the move below, which leaves the local variable null. The
    // node itself stays where it is, so the pointer holds as long as own_nodes keeps it.
    graph->transfer_nodes.push_back({node.get(), name});
    graph->own_nodes.push_back(std::move(node));
  }
}

util::Status AddPrograms(const Pipeline& pipeline,
                         const CompiledGraph& compiled,
                         ImxCompiledGraph* graph) {
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    const int32_t stp_id =
        compiled.mapping.stencil_processors().at(stage->stage_id());
    // The key includes the processor, so equal numbers in the programs of two stages do not
    // overwrite each other.
    for (auto& [number, statement] :
         imx_internal::FindDebugStatements(*stage->program())) {
      graph->debug_statements[{stp_id, number}] = std::move(statement);
    }
    const auto& words = compiled.programs.at(stp_id);
    // The index creates the entry that MakeProgram then fills. Whatever error comes back is
    // reported as lack of memory.
    if (imx_internal::MakeProgram(words.name,
                                  {words.binary.begin(), words.binary.end()},
                                  &graph->programs[stp_id]) != IMX_SUCCESS) {
      return util::InternalError("No memory for " + words.name);
    }
  }
  return util::OkStatus();
}

// A graph may be made without them, or with one for something else.
util::Status CheckInputs(const Pipeline& pipeline) {
  // A transfer with a buffer has to write to images only.
  for (const PipelineStage* stage : pipeline.dma_stages()) {
    // Tables have transfers, too, but no image of the host.
    if (!stage->dma_operation()->buffer.has_value()) continue;
    for (const PipelineBuffer* buffer : stage->output_buffers()) {
      if (buffer->IsImage()) continue;
      return util::MakeInvalidArgumentStatus()
             << buffer->program_buffer_name()
             << " is no image. Tables come with each job's late parameters";
    }
  }
  // An image without a writer would be read without ever getting content. Other buffers may lack a
  // writer here.
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    if (buffer->IsImage() && buffer->writers().empty()) {
      return util::MakeInvalidArgumentStatus()
             << "Nobody gives " << buffer->program_buffer_name();
    }
  }
  return util::OkStatus();
}

// The graph has its device.
util::Status Compile(const NamedNodes& nodes,
                     const GraphCompilerOptions& options, Pipeline* pipeline,
                     ImxCompiledGraph* graph) {
  // Comes first so that bad inputs are reported by buffer name, before the compiler runs and
  // before the graph is filled.
  RETURN_IF_ERROR(CheckInputs(*pipeline));
  ASSIGN_OR_RETURN(const std::vector<GraphImage> images,
                   imx_internal::DescribeGraphImages(nodes));
  ASSIGN_OR_RETURN(CompiledGraph compiled,
                   korvane::translation::CompileGraph(
                       images, options, graph->device->target(), pipeline));
  AddNodes(nodes, graph);
  AddGatherNodes(*pipeline, compiled, graph);
  RETURN_IF_ERROR(AddPrograms(*pipeline, compiled, graph));
  // The graph takes over the application before its blobs are allocated, so they end up in what it
  // keeps. The other parts of compiled are still needed below.
  graph->application = std::move(compiled.application);
  RETURN_IF_ERROR(imx_internal::AllocateDataBlobs(graph->application.get()));
  ASSIGN_OR_RETURN(
      ImxCompiledGraph::Stripes stripes,
      imx_internal::ConfigureStripes(compiled.stripes, compiled.mapping,
                                     compiled.options, *graph, pipeline));
  // Needs at least one stripe, and has to run before the next step moves the stripes away.
  RETURN_IF_ERROR(imx_internal::ConnectNodes(*pipeline, compiled.mapping,
                                             stripes.front(), graph));
  graph->stripes =
      std::make_shared<const ImxCompiledGraph::Stripes>(std::move(stripes));
  // ImxCompareCompiledGraphs later reads the pipeline and mapping from here. The pipeline is
  // stored as a proto because the Pipeline itself belongs to ImxCompileGraph and ends with that
  // call.
  graph->layout = std::make_shared<const imx_internal::PipelineLayout>(
      imx_internal::PipelineLayout{imx_internal::PipelineToProto(*pipeline),
                                   compiled.mapping, compiled.shape,
                                   compiled.options});
  return util::OkStatus();
}

}  // namespace

ImxError ImxCompileGraph(ImxGraph* graph, const ImxCompileGraphInfo* info,
                         ImxCompiledGraph** compiled_graph) {
  // The programs are null if the graph never had any, and also after an earlier call has reached
  // Compile, as that call took them.
  if (info == nullptr || info->device == nullptr || info->num_options < 0 ||
      graph->programs == nullptr) {
    LOG(ERROR) << "IMX Validation failed: no device, or graph " << graph->name
               << " has no programs to compile";
    return IMX_INVALID_ARGUMENT;
  }
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::GRAPH_COMPILE, "Compile graph",
       graph->name});
  // Only transfers are held against the DMA limits of this device; other nodes pass unchecked.
  for (const auto& [name, node] : graph->nodes) {
    if (node->IsTransfer() &&
        !imx_internal::IsWithinHardwareLimits(
            node->parameter_type, info->device->ipu_description().dma_desc)) {
      LOG(ERROR) << "Imx transfer node: " << reinterpret_cast<uintptr_t>(node)
                 << " does not satisfy dma hardware restrictions.";
      return IMX_PARAMETER_MISMATCH;
    }
  }
  const TranslatorConfig config =
      info->device->hw_config().compiler_config.imx_api_translator_config;
  if (!CanCompileFor(config)) {
    LOG(ERROR) << "Nothing can be compiled for this device, with translator "
                  "configuration "
               << static_cast<int32_t>(config);
    return IMX_FAILURE;
  }
  CompileOptions options;
  // These two are set before ReadCompileOptions gets the options, so it starts from them. With the
  // default translator configuration the assembler is off, with the other accepted ones it is on.
  options.dump_path = FlagValue(FLAGS_dump_path);
  options.uses_assembler = config != TranslatorConfig::API_DEFAULT;
  ImxError error = imx_internal::ReadCompileOptions(*info, &options);
  if (error != IMX_SUCCESS) return error;
  if (!options.generates_pisa) {
    LOG(ERROR) << "vISA simulation is not compatible with driver HAL.";
    return IMX_INVALID_ARGUMENT;
  }
  // From here on, the graph's programs change.
  auto new_graph = std::make_unique<ImxCompiledGraph>(graph->name);
  error = imx_internal::DefineEarlyParameters(*info, graph->programs.get(),
                                              &new_graph->early_parameters);
  if (error != IMX_SUCCESS) return error;
  // Until here the path was the root, from now on it is the folder of this graph. It is made only
  // once the options and early parameters are accepted, so a refused call leaves no folder behind.
  options.dump_path = MakeDumpFolder(options.dump_path, graph->name);
  new_graph->device = info->device;
  // The graph loses its programs even if the compilation fails, so it cannot be compiled a second
  // time.
  const auto programs = std::move(graph->programs);
  // Held until the function returns, so graphs for the same device are compiled one after the
  // other. Compile reads the device's target under it.
  const absl::MutexLock lock(info->device->target_mutex());
  const util::Status status =
      korvane::translation::AnswerFailures("compiler", [&] {
        // The options are filled by position, in the order of the fields of GraphCompilerOptions.
        return Compile(graph->nodes,
                       {config, options.has_stripes, options.uses_assembler,
                        options.dump_path},
                       programs.get(), new_graph.get());
      });
  // Returning here frees the partly filled graph together with the nodes it owns.
  if (!status.ok()) {
    LOG(ERROR) << "Graph " << graph->name << " cannot be compiled: " << status;
    return IMX_FAILURE;
  }
  *compiled_graph = new_graph.release();
  // The caller owns the graph now. On each earlier return *compiled_graph is left as it was.
  return IMX_SUCCESS;
}
