/*
 * Looks for stored graphs in a folder and in the folders directly inside it, and makes compiled
 * graphs of them for the caller's nodes. Load turns a file into a StoredGraph, FindMatch keeps the
 * first whose Compare accepts the nodes and settings, and CreateGraph builds the result on a
 * device. Finding and loading search the disk on every call. Preloading reads the graphs once into
 * an ImxPrecompiledGraphs, from which ImxCreateCompiledGraph can then create graphs by folder
 * name, as often as needed.
 */
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <system_error>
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

// A folder with exactly this many entries is still searched to its end; one more ends the search
// with a problem.
constexpr int kMaxFolders = 10000;

// Where graphs are looked for.
struct Place {
  std::string folder;
  std::string file_name;
  std::string program_folder;  // Without one, programs lie beside their graph.
};

Place MakePlace(const char* folder, const char* file_name,
                const char* program_folder) {
  // A null program folder becomes an empty string, which Load takes to mean the graph's own
  // folder. The other two must not be null, since std::string cannot be made from a null pointer.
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

// Whether there is a file that can be read. Opening a pipe would wait for its
// writer.
bool IsReadable(const std::string& path) {
  // With an error code, is_regular_file returns false for a missing path instead of throwing. It
  // has to come first, so that only regular files are ever opened.
  std::error_code error;
  return std::filesystem::is_regular_file(path, error) &&
         std::ifstream(path).good();
}

// Null if there is no file, or a damaged one.
std::unique_ptr<StoredGraph> Load(const Place& place,
                                  const std::string& folder) {
  const std::string path = base::ResolvePath(folder, place.file_name);
  // A missing file is no error and is not logged, since a search tries folders that may hold no
  // graph.
  if (!IsReadable(path)) return nullptr;
  // With no program folder, each graph's programs are sought in its own folder: a graph in
  // root/a/3 uses root/a/3, not root.
  auto graph = StoredGraph::Load(
      path, place.program_folder.empty() ? folder : place.program_folder);
  if (graph.ok()) return *std::move(graph);
  LOG(ERROR) << path << ": " << graph.status();
  return nullptr;
}

struct Match {
  std::unique_ptr<StoredGraph> graph;  // Null if there is none.
  ImxFindPcgResult result = IMX_PCG_NOT_FOUND;
  std::string problem;  // Why not all folders were looked at.
};

// The first graph that works with these images: that of the folder itself, or
// of one in it.
Match FindMatch(const Place& place, const NamedNodes& nodes,
                const ImxCompileGraphInfo& info) {
  Match match;
  const auto try_folder = [&](const std::string& folder) {
    std::unique_ptr<StoredGraph> graph = Load(place, folder);
    if (graph == nullptr) return false;
    const ImxFindPcgResult result = graph->Compare(nodes, info);
    // A failed comparison leaves match.result at IMX_PCG_NOT_FOUND, so callers never see in which
    // way a graph differed. A graph for larger images can be a match too, and it ends the search
    // even if a later folder holds one of the exact size.
    if (!imx_internal::IsMatch(result)) return false;
    match.graph = std::move(graph);
    match.result = result;
    return true;
  };
  if (try_folder(place.folder)) return match;
  base::DirectoryIterator folders;
  if (!folders.TryOpen(place.folder)) {
    match.problem = "Load Matching PCGs: error opening base directory '" +
                    place.folder + "': " + folders.error().message();
    return match;
  }
  int num_folders = 0;
  for (auto name = folders.Next(); name.has_value(); name = folders.Next()) {
    if (num_folders++ == kMaxFolders) {
      match.problem =
          "FindOrLoadMatchingPrecompiledGraph exceeded maximum number of "
          "directories to visit.";
      return match;
    }
    if (try_folder(base::JoinPath(place.folder, *name))) return match;
  }
  // Next gives no value at the end and after an error alike, so the error must be asked for
  // separately.
  if (folders.error()) {
    match.problem =
        "Load Matching PCGs: error reading base directory: " + place.folder;
  }
  return match;
}

ImxError CreateGraph(const StoredGraph& stored, const NamedNodes& nodes,
                     ImxDevice* device, ImxCompiledGraph** compiled_graph) {
  // The stored graph is const and stays usable, so ImxCreateCompiledGraph can make several graphs
  // from one. The output pointer is written only on success, and the caller then owns the graph.
  auto graph = stored.CreateGraph(nodes, device);
  if (!graph.ok()) {
    LOG(ERROR) << graph.status();
    return IMX_FAILURE;
  }
  *compiled_graph = (*std::move(graph)).release();
  return IMX_SUCCESS;
}

// The graph of the folder, or the first one in a folder in it. Null if there is
// none. False if the folder cannot be read.
bool LoadFirst(const Place& place, const std::string& folder,
               std::unique_ptr<StoredGraph>* graph) {
  *graph = Load(place, folder);
  // A graph in the folder itself hides those in its subfolders.
  if (*graph != nullptr) return true;
  base::DirectoryIterator folders;
  if (!folders.Open(folder)) {
    LOG(ERROR) << "Preload PCGs: error opening base directory: " << folder;
    return false;
  }
  for (auto name = folders.Next(); name.has_value(); name = folders.Next()) {
    *graph = Load(place, base::JoinPath(folder, *name));
    if (*graph != nullptr) return true;
  }
  if (!folders.error()) return true;
  LOG(ERROR) << "Preload PCGs: error reading base directory: " << folder;
  return false;
}

}  // namespace

ImxError ImxFindMatchingPrecompiledGraph(
    const char* base_dir, const char* file_name, const char* program_dir,
    ImxNode* const* nodes, const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo* info, ImxFindPcgResult* result) {
  // This loads graphs in full and then drops them, so loading afterwards searches again. The
  // reason for an incomplete search in match.problem is dropped too; only
  // ImxLoadMatchingPrecompiledGraph logs it.
  const Match match = FindMatch(MakePlace(base_dir, file_name, program_dir),
                                GetNodes(nodes, node_names, node_count), *info);
  *result = match.result;
  return match.graph != nullptr ? IMX_SUCCESS : IMX_FAILURE;
}

ImxError ImxLoadMatchingPrecompiledGraph(
    const char* base_dir, const char* file_name, const char* program_dir,
    ImxNode* const* nodes, const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo* info, ImxCompiledGraph** compiled_graph) {
  const absl::Time start = absl::Now();
  const NamedNodes named_nodes = GetNodes(nodes, node_names, node_count);
  const Match match = FindMatch(MakePlace(base_dir, file_name, program_dir),
                                named_nodes, *info);
  if (!match.problem.empty()) LOG(ERROR) << match.problem;
  if (match.graph == nullptr ||
      CreateGraph(*match.graph, named_nodes, info->device, compiled_graph) !=
          IMX_SUCCESS) {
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
  // On this failure *graphs is not written. On the later ones it already points to a new object,
  // which the caller has to delete.
  if (!folders.Open(place.folder)) {
    LOG(ERROR) << "Preload PCGs: error opening root directory";
    return IMX_FAILURE;
  }
  // What was loaded before an error can be used.
  *graphs = new ImxPrecompiledGraphs;
  auto& stored_graphs = (*graphs)->stored_graphs;
  for (auto name = folders.Next(); name.has_value(); name = folders.Next()) {
    std::unique_ptr<StoredGraph> graph;
    if (!LoadFirst(place, base::JoinPath(place.folder, *name), &graph)) {
      return IMX_FAILURE;
    }
    // The key is the name of the folder in the root, even if the graph lay one level deeper: one
    // in root/b/7 is stored as b. A folder without a graph gets no entry.
    if (graph != nullptr) stored_graphs[*name] = std::move(graph);
  }
  if (folders.error()) {
    LOG(ERROR) << "Preload PCGs: error reading root directory: "
               << place.folder;
    return IMX_FAILURE;
  }
  LOG(INFO) << "Preloaded " << stored_graphs.size()
            << " PCGs! Elapsed time(us): " << MicrosecondsSince(start);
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
  // IMX_NOT_FOUND above means that no such graph was preloaded; IMX_FAILURE means that it does not
  // suit these nodes or settings, or that creating it failed.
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
