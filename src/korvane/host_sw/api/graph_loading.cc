#include <cstdint>
#include <fstream>
#include <memory>
#include <string>
#include <utility>

#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/file_path.h"
#include "base/log.h"
#include "korvane/base/directory.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/imx_graph.h"
#include "korvane/host_sw/api/precompiled_graphs.h"
#include "korvane/host_sw/api/stored_graph.h"
#include "korvane/host_sw/profile/profiler.h"

// Finds compiled graphs in files.

using imx_internal::NamedNodes;
using imx_internal::StoredGraph;

namespace {

constexpr int kMaxFolders = 10000;

// Where graphs are looked for.
struct Place {
  std::string folder;
  std::string file_name;
  std::string program_folder;  // Without one, programs lie beside their graph.
};

Place MakePlace(const char* folder, const char* file_name,
                const char* program_folder) {
  return {folder, file_name, program_folder == nullptr ? "" : program_folder};
}

NamedNodes GetNodes(ImxNode* const* nodes, const char* const* names,
                    int32_t count) {
  NamedNodes result;
  for (int32_t i = 0; i < count; ++i) result.emplace_back(names[i], nodes[i]);
  return result;
}

int64_t MicrosecondsSince(absl::Time start) {
  return absl::ToInt64Microseconds(absl::Now() - start);
}

// Null if there is no file, or a damaged one.
std::unique_ptr<StoredGraph> Load(const Place& place,
                                  const std::string& folder) {
  const std::string path = base::ResolvePath(folder, place.file_name);
  if (!std::ifstream(path).good()) return nullptr;
  auto graph = StoredGraph::Load(
      path, place.program_folder.empty() ? folder : place.program_folder);
  if (graph.ok()) return *std::move(graph);
  LOG(ERROR) << path << ": " << graph.status();
  return nullptr;
}

// The first graph that works with these images: that of the folder itself, or
// of one in it. Null if there is none.
std::unique_ptr<StoredGraph> FindMatch(const Place& place,
                                       const NamedNodes& nodes,
                                       const ImxCompileGraphInfo& info,
                                       ImxFindPcgResult* result) {
  const auto try_folder = [&](const std::string& folder) {
    std::unique_ptr<StoredGraph> graph = Load(place, folder);
    if (graph == nullptr) return graph;
    *result = graph->Compare(nodes, info);
    if (!imx_internal::IsMatch(*result)) graph.reset();
    return graph;
  };
  std::unique_ptr<StoredGraph> graph = try_folder(place.folder);
  base::DirectoryIterator folders;
  if (graph == nullptr && folders.Open(place.folder)) {
    for (int i = 0; graph == nullptr; ++i) {
      const auto name = folders.Next();
      if (!name.has_value()) break;
      if (i == kMaxFolders) {
        LOG(ERROR) << "FindOrLoadMatchingPrecompiledGraph exceeded maximum "
                      "number of directories to visit.";
        break;
      }
      graph = try_folder(base::JoinPath(place.folder, *name));
    }
  }
  if (graph == nullptr) *result = IMX_PCG_NOT_FOUND;
  return graph;
}

ImxError CreateGraph(const StoredGraph& stored, const NamedNodes& nodes,
                     ImxDevice* device, ImxCompiledGraph** compiled_graph) {
  auto graph = stored.CreateGraph(nodes, device);
  if (!graph.ok()) {
    LOG(ERROR) << graph.status();
    return IMX_FAILURE;
  }
  *compiled_graph = (*std::move(graph)).release();
  return IMX_SUCCESS;
}

// The graph of the folder, or the first one in a folder in it.
std::unique_ptr<StoredGraph> LoadFirst(const Place& place,
                                       const std::string& folder) {
  std::unique_ptr<StoredGraph> graph = Load(place, folder);
  base::DirectoryIterator folders;
  if (graph != nullptr || !folders.Open(folder)) return graph;
  for (auto name = folders.Next(); graph == nullptr && name.has_value();
       name = folders.Next()) {
    graph = Load(place, base::JoinPath(folder, *name));
  }
  return graph;
}

}  // namespace

ImxError ImxFindMatchingPrecompiledGraph(
    const char* base_dir, const char* file_name, const char* program_dir,
    ImxNode* const* nodes, const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo* info, ImxFindPcgResult* result) {
  return FindMatch(MakePlace(base_dir, file_name, program_dir),
                   GetNodes(nodes, node_names, node_count), *info,
                   result) != nullptr
             ? IMX_SUCCESS
             : IMX_FAILURE;
}

ImxError ImxLoadMatchingPrecompiledGraph(
    const char* base_dir, const char* file_name, const char* program_dir,
    ImxNode* const* nodes, const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo* info, ImxCompiledGraph** compiled_graph) {
  const absl::Time start = absl::Now();
  const NamedNodes named_nodes = GetNodes(nodes, node_names, node_count);
  ImxFindPcgResult result;
  const std::unique_ptr<StoredGraph> stored = FindMatch(
      MakePlace(base_dir, file_name, program_dir), named_nodes, *info, &result);
  if (stored == nullptr || CreateGraph(*stored, named_nodes, info->device,
                                       compiled_graph) != IMX_SUCCESS) {
    LOG(ERROR) << "Load Matching PCG: could not find match! Elapsed time(us): "
               << MicrosecondsSince(start);
    return IMX_FAILURE;
  }
  LOG(INFO) << "Load Matching PCG succeeded! Elapsed time(us): "
            << MicrosecondsSince(start);
  return IMX_SUCCESS;
}

ImxError ImxPreloadPrecompiledGraphs(const char* root_dir,
                                     const char* file_name,
                                     const char* program_dir,
                                     ImxPrecompiledGraphs** graphs) {
  const absl::Time start = absl::Now();
  const Place place = MakePlace(root_dir, file_name, program_dir);
  base::DirectoryIterator folders;
  if (!folders.Open(place.folder)) {
    LOG(ERROR) << "Preload PCGs: error opening root directory";
    return IMX_FAILURE;
  }
  auto new_graphs = std::make_unique<ImxPrecompiledGraphs>();
  for (auto name = folders.Next(); name.has_value(); name = folders.Next()) {
    auto graph = LoadFirst(place, base::JoinPath(place.folder, *name));
    if (graph != nullptr) new_graphs->stored_graphs[*name] = std::move(graph);
  }
  if (folders.error()) {
    LOG(ERROR) << "Preload PCGs: error reading root directory: "
               << place.folder;
    return IMX_FAILURE;
  }
  LOG(INFO) << "Preloaded " << new_graphs->stored_graphs.size()
            << " PCGs! Elapsed time(us): " << MicrosecondsSince(start);
  *graphs = new_graphs.release();
  return IMX_SUCCESS;
}

ImxError ImxCreateCompiledGraph(ImxPrecompiledGraphs* graphs,
                                const char* base_name, ImxNode* const* nodes,
                                const char* const* node_names,
                                int32_t node_count,
                                const ImxCompileGraphInfo* info,
                                ImxCompiledGraph** compiled_graph) {
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::GRAPH_CREATE, "Create compiled graph",
       base_name});
  const absl::Time start = absl::Now();
  const auto found = graphs->stored_graphs.find(base_name);
  if (found == graphs->stored_graphs.end()) {
    LOG(ERROR) << "Create compiled graph: no PCG matching base name: "
               << base_name;
    return IMX_NOT_FOUND;
  }
  const StoredGraph& stored = *found->second;
  const NamedNodes named_nodes = GetNodes(nodes, node_names, node_count);
  if (!imx_internal::IsMatch(stored.Compare(named_nodes, *info))) {
    return IMX_FAILURE;
  }
  const ImxError error =
      CreateGraph(stored, named_nodes, info->device, compiled_graph);
  if (error == IMX_SUCCESS) {
    LOG(INFO) << "Created Compiled Graph from PCG! Elapsed time(us): "
              << MicrosecondsSince(start);
  }
  return error;
}
