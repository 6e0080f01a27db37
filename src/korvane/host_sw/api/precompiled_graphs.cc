/*
 * Keeps a list of serialised pipelines, turns those for a given device into graphs, and later
 * binds a caller's nodes to one of them by name. The calls build on each other: blobs are
 * registered first, then preloaded into a set of graphs, from which ImxStaticCreateCompiledGraph
 * picks. A graph whose device is set counts as in use; it is neither replaced by preloading nor
 * handed out again.
 */
#include "korvane/host_sw/api/precompiled_graphs.h"

#include <cstddef>
#include <utility>
#include <vector>

#include "absl/time/clock.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/static_graph.h"
#include "korvane/host_sw/profile/profiler.h"

using pipeline_ir::PipelineIr;

namespace {

// Serialised pipelines in this library, for all kinds of devices.
using EmbeddedPipelines = std::vector<std::pair<const void*, size_t>>;

// Grows while the library is loaded, before other objects are made.
EmbeddedPipelines& GetEmbeddedPipelines() {
  // Made at the first call, so registration works whatever order static objects are initialised
  // in. It is never deleted and thus stays usable while the process exits. Nothing locks the list,
  // so additions must not overlap with other uses.
  static auto* const pipelines = new EmbeddedPipelines;
  return *pipelines;
}

ImxError Preload(PipelineIr pipeline, ImxDevice* device,
                 ImxPrecompiledGraphs* graphs) {
  // A copy, because the pipeline is moved away below while the name is still needed.
  const std::string name = pipeline.pipeline_name();
  const auto found = graphs->graphs.find(name);
  // Replacing a graph in use would destroy it under callers that hold its pointer. Keeping it
  // counts as success.
  if (found != graphs->graphs.end() && found->second->device != nullptr) {
    return IMX_SUCCESS;
  }
  auto new_graph = std::make_unique<ImxCompiledGraph>(name);
  new_graph->is_embedded = true;
  const ImxError error = imx_internal::InstallPipeline(std::move(pipeline),
                                                       device, new_graph.get());
  if (error != IMX_SUCCESS) return error;
  // Stored only after installation has succeeded, so a failure leaves an earlier graph of this
  // name in place. Otherwise that one is destroyed here.
  graphs->graphs[name] = std::move(new_graph);
  VLOG(1) << "loaded built-in graph for pipeline name: " << name;
  return IMX_SUCCESS;
}

}  // namespace

// Keeps the pointer, not the bytes, so the data must stay valid for later preloading. Nothing is
// parsed yet; a damaged blob shows up only then.
void RegisterEmbeddedPrecompiledGraph(const void* pipeline_ir, size_t size) {
  GetEmbeddedPipelines().emplace_back(pipeline_ir, size);
}

// Counts blobs for all devices, so a true answer does not promise a graph for the caller's.
ImxError ImxHasStaticallyCompiledGraphs(bool* has_graphs) {
  *has_graphs = !GetEmbeddedPipelines().empty();
  return IMX_SUCCESS;
}

ImxError ImxPreloadCompiledGraphsFromPipelineIrs(
    ImxDevice* device, ImxPrecompiledGraphs** graphs) {
  const absl::Time start = absl::Now();
  LOG(INFO) << "Creating PCG from Pipeline IRs";
  // A set that the caller passes in is extended. Errors further down leave it with the graphs
  // loaded so far.
  if (*graphs == nullptr) *graphs = new ImxPrecompiledGraphs;
  const EmbeddedPipelines& pipelines = GetEmbeddedPipelines();
  if (pipelines.empty()) {
    LOG(ERROR) << "No PipelineIr blobs to preload";
    return IMX_FAILURE;
  }
  int num_loaded = 0;
  for (const auto& [data, size] : pipelines) {
    PipelineIr pipeline;
    // The device is known only after parsing, so a damaged blob ends the preload even if it was
    // meant for another one.
    if (imx_internal::ParsePipeline(data, size, &pipeline) != IMX_SUCCESS) {
      return IMX_FAILURE;
    }
    VLOG(1) << "Found Pipeline IR blob: name " << pipeline.pipeline_name()
            << ", device hash " << pipeline.target_device_hash();
    if (!pipeline.has_target_device_hash()) {
      LOG(ERROR) << "The blob at " << data << " is for no device";
      return IMX_FAILURE;
    }
    // Blobs for other devices are normal. If none fits, the call still succeeds, with 0 graphs
    // loaded.
    if (pipeline.target_device_hash() !=
        device->ipu_description().hardware_id) {
      continue;
    }
    const ImxError error = Preload(std::move(pipeline), device, *graphs);
    if (error != IMX_SUCCESS) return error;
    // Also counts graphs that Preload has kept because they are in use.
    ++num_loaded;
  }
  LOG(INFO) << "Preloaded " << num_loaded << " built-in graphs in "
            << absl::ToInt64Microseconds(absl::Now() - start) << " usec ("
            << pipelines.size() << " graphs for all target devices found)";
  return IMX_SUCCESS;
}

ImxError ImxStaticCreateCompiledGraph(
    ImxPrecompiledGraphs* graphs, const char* base_name, ImxNode* const* nodes,
    const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo* info, ImxCompiledGraph** compiled_graph) {
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::GRAPH_CREATE, "Create compiled graph",
       base_name});
  const absl::Time start = absl::Now();
  *compiled_graph = nullptr;
  if (graphs == nullptr) {
    LOG(ERROR) << "Precompiled graph handle is null.";
    return IMX_FAILURE;
  }
  const auto found = graphs->graphs.find(base_name);
  if (found == graphs->graphs.end()) {
    LOG(ERROR) << "Create compiled graph: no PCG matching base name: "
               << base_name;
    return IMX_NOT_FOUND;
  }
  // The set goes on owning the graph; callers get a plain pointer that is valid as long as the set
  // keeps it.
  ImxCompiledGraph* const graph = found->second.get();
  const int32_t device_hash = info->device->ipu_description().hardware_id;
  if (graph->pipeline.target_device_hash() != device_hash) {
    LOG(ERROR) << "Target device hash mismatch: current = " << device_hash
               << ", pipeline ir device hash = "
               << graph->pipeline.target_device_hash();
    return IMX_FAILURE;
  }
  // This has its own error code, so callers can tell a graph that is taken from one that is
  // absent. The output stays null.
  if (graph->device != nullptr) {
    LOG(INFO) << "Pre-created compiled graph is being used.";
    return IMX_PRECOMPILED_GRAPH_IN_USE;
  }
  std::vector<std::pair<std::string, const ImxNode*>> named_nodes;
  // Both arrays need node_count entries, with names and nodes in the same order.
  for (int32_t i = 0; i < node_count; ++i) {
    named_nodes.emplace_back(node_names[i], nodes[i]);
  }
  const ImxError error =
      imx_internal::BindNodes(named_nodes, info->device, graph);
  // The output is still null here, so a graph whose nodes could not be bound never reaches the
  // caller.
  if (error != IMX_SUCCESS) return error;
  LOG(INFO) << "Created Compiled Graph from cache: " << base_name
            << ", Elapsed time(us): "
            << absl::ToInt64Microseconds(absl::Now() - start);
  *compiled_graph = graph;
  return IMX_SUCCESS;
}
