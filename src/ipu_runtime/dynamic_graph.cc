/*
 * Produces the compiled graph for one run of a pipeline, fresh from the compiler or from storage.
 * A mode read from the settings selects the steps, and CreateDynamicGraph runs them in a fixed
 * order: compile, save, load, compare. Stored graphs are found by an id derived from the
 * pipeline's name, its parameters and the device's DMA channels, so whoever loads a graph must
 * arrive at the same id as whoever saved it. If compiling, saving or loading fails, the result is
 * null and the graphs made so far are deleted.
 */
#include "ipu_runtime/dynamic_graph.h"

#include <atomic>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "ipu_runtime/buffer_layout.h"
#include "ipu_runtime/ipu_hardware.h"
#include "ipu_runtime/precompiled_graph_path.h"
#include "ipu_runtime/report.h"

namespace ipu_runtime {
namespace {

// What to do, by HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH.
struct Mode {
  const char* name;
  bool compiles;
  bool saves;
  bool loads;
  bool compares;
};
// The flags follow the order of the fields above. A mode that loads returns the loaded graph, even
// if it compiled one too.
constexpr Mode kModes[] = {{"save", true, true, false, false},
                           {"load", false, false, true, false},
                           {"reload", true, true, true, false},
                           {"load_and_compare", true, false, true, true}};
// For every name that is not in the table. Storage is not touched then.
constexpr Mode kCompileOnly = {"none", true, false, false, false};

const Mode& GetMode() {
  const std::string name = GetPrecompiledGraphMode();
  for (const Mode& mode : kModes) {
    if (name == mode.name) return mode;
  }
  return kCompileOnly;
}

// --- The parts of the id. Sums wrap.

uint64_t AddEarlyValues(const PipelineRun& run) {
  uint64_t sum = 0;
  for (const PipelineParameter& parameter : run.parameters) {
    // Halide numbers signed integers 0 and unsigned ones 1, so this leaves out floats and handles.
    // A negative value wraps: -1 and 3 add up to 2.
    if (parameter.is_early && parameter.type.code <= halide_type_uint) {
      sum += static_cast<uint64_t>(parameter.value);
    }
  }
  return sum;
}

uint64_t AddGeometry(const PipelineRun& run, bool is_coarse) {
  uint64_t sum = 0;
  uint64_t digit = 1;
  for (const PipelineParameter& parameter : run.parameters) {
    if (!parameter.IsTransferred()) continue;
    const halide_buffer_t& buffer = *parameter.buffer;
    // The numbers of dimensions become decimal digits, the first buffer's lowest: buffers of 2 and
    // 3 dimensions give 2 + 3 * 10 = 32. Sizes do not matter here, so one id serves images of
    // different sizes.
    if (is_coarse) {
      sum += static_cast<uint64_t>(buffer.dimensions) * digit;
      digit *= 10;
      continue;
    }
    // A buffer without dimensions counts as 1, so that it still changes the sum. Dimensions {0,
    // 20} and {0, 10} give 30. The 64 bits keep a large `min` plus extent from overflowing.
    int64_t geometry = buffer.dimensions == 0 ? 1 : 0;
    for (int i = 0; i < buffer.dimensions; ++i) {
      geometry += int64_t{buffer.dim[i].min} + buffer.dim[i].extent;
    }
    sum += static_cast<uint64_t>(geometry + parameter.stripe_tag);
  }
  return sum;
}

uint32_t GetDmaChannelMask(ImxDevice* device) {
  int32_t ids[IMX_kMaxDmaChannels] = {};
  ImxDeviceDescription description;
  description.core_resource_description_mode =
      IMX_SPECIFIC_RESOURCES_DESCRIPTION;
  // The count goes in as the room in `ids`. The loop below reads it as the number of channels.
  description.core_ids.dma_channels = {ids, IMX_kMaxDmaChannels};
  if (!Succeeds(ImxGetDeviceDescription(device, &description),
                "ImxGetDeviceDescription(context->ipu_hardware_handle, "
                "&device_desc)")) {
    // The id can still be built after a failure, with ffffffff as its last part.
    return ~uint32_t{0};
  }
  uint32_t mask = 0;
  for (int32_t i = 0; i < description.core_ids.dma_channels.count; ++i) {
    // Keeps the shift below the mask's 32 bits. Channels 0, 1 and 3 give 1 + 2 + 8, which the id
    // shows as b.
    mask |= uint32_t{1} << (ids[i] & 31);
  }
  return mask;
}

// --- Stored graphs

struct StoredGraph {
  std::string folder;
  std::string programs;
};

// Nothing, after a report, if nobody said where graphs are kept.
std::optional<StoredGraph> PlaceStoredGraph(const std::string& id) {
  // Counts for the whole process, and atomically since graphs may be created on several threads.
  // When graphs are numbered, each call takes a new folder, so a process that loads must create
  // its graphs in the same order as the one that saved them.
  static std::atomic<int> next_number = 0;
  const std::string root = GetPrecompiledGraphRoot();
  if (root.empty()) {
    ReportUnmet("root_dir != NULL");
    return std::nullopt;
  }
  StoredGraph stored = {absl::StrCat(root, "/", id),
                        GetProgramBinaryFolder(root)};
  if (AreStoredGraphsNumbered()) {
    absl::StrAppend(&stored.folder, "/", next_number++);
  }
  return stored;
}

// Holds on to a graph until somebody wants it.
class CompiledGraphOwner {
 public:
  CompiledGraphOwner() = default;
  ~CompiledGraphOwner() {
    if (graph != nullptr) ImxDeleteCompiledGraph(graph);
  }
  CompiledGraphOwner(const CompiledGraphOwner&) = delete;
  CompiledGraphOwner& operator=(const CompiledGraphOwner&) = delete;
  ImxCompiledGraph* Release() { return std::exchange(graph, nullptr); }

  // Public so that its address can be passed where a graph is returned. It has to be null then, or
  // the graph it held would be lost.
  ImxCompiledGraph* graph = nullptr;
};

// One graph that is compiled, stored and loaded.
class DynamicGraph {
 public:
  // Keeps references to `info` and `graph`, so both must outlive this object. The id is computed
  // here in every mode, which asks the device for its channels.
  DynamicGraph(void* user_context, const ImxCompileGraphInfo& info,
               PipelineGraph* graph)
      : user_context_(user_context),
        info_(info),
        graph_(*graph),
        id_(GetUniqueGraphId(graph->run(), info.device)),
        node_names_(graph->GetNodeNames()) {}

  bool Compile(const PipelineIr& ir, ImxCompiledGraph** compiled) {
    ImxGraph* new_graph = nullptr;
    const std::string name = graph_.run().GetGraphName();
    if (!Succeeds(ImxCreateGraphFromPipelineIr(name.c_str(), ir.data,
                                               static_cast<size_t>(ir.size),
                                               nodes(), node_names_.data(),
                                               graph_.num_nodes(), &new_graph),
                  "ImxCreateGraphFromPipelineIr(cluster_name, pir_ptr, "
                  "pir_size, nodes, node_names, node_count, &graph)")) {
      return false;
    }
    // Comes before compiling, so the PipelineGraph has the new graph even if the next step fails.
    graph_.set_graph(new_graph);
    return Succeeds(ImxCompileGraph(new_graph, &info_, compiled),
                    "ImxCompileGraph(graph, &compile_info, &created_cg)");
  }

  // Unless it has been stored before.
  bool Save(ImxCompiledGraph* compiled) {
    stored_ = PlaceStoredGraph(id_);
    if (!stored_.has_value()) return false;
    // The status of the call below is not looked at. If it leaves the result alone, this value
    // makes the switch end in a failure.
    ImxFindPcgResult result = IMX_PCG_GENERIC_FAILURE;
    ImxFindMatchingPrecompiledGraph(
        stored_->folder.c_str(), IMX_kPcgFileName, stored_->programs.c_str(),
        nodes(), node_names_.data(), graph_.num_nodes(), &info_, &result);
    switch (result) {
      case IMX_PCG_EQUAL_DIMENSIONS:
      case IMX_PCG_SMALLER_THAN_MAXIMUM:
        // The stored graph already serves these sizes, so nothing is written and `compiled`
        // remains the caller's.
        return true;
      case IMX_PCG_NOT_FOUND:
      case IMX_PCG_BIGGER_THAN_MAXIMUM:
        return Succeeds(
            ImxSaveCompiledGraph(stored_->folder.c_str(), IMX_kPcgFileName,
                                 stored_->programs.c_str(), compiled),
            "ImxSaveCompiledGraph( pcg_base_dir, IMX_kPcgFileName, bpisa_dir, "
            "created_cg)");
      case IMX_PCG_GENERIC_FAILURE:
        Report("Find PCG failure: generic failure!\n", user_context_);
        return false;
      // Whatever is stored under this id does not fit and is left as it is. Failing here keeps the
      // mismatch from going unnoticed.
      default:
        Report(
            absl::StrCat("Find PCG failure; either existing pcg",
                         " is incompatible or unequal dimensions.",
                         " Find result: ", static_cast<int32_t>(result), "\n"),
            user_context_);
        return false;
    }
  }

  bool Load(ImxCompiledGraph** loaded) {
    ImxPrecompiledGraphs* const graphs =
        IpuHardware::GetInstance().precompiled_graphs();
    // A set of graphs that is already open takes precedence. It is searched by the id alone,
    // without a folder, and a graph it lacks is not looked for in the folders.
    if (graphs != nullptr) {
      if (ImxCreateCompiledGraph(graphs, id_.c_str(), nodes(),
                                 node_names_.data(), graph_.num_nodes(), &info_,
                                 loaded) == IMX_SUCCESS) {
        return true;
      }
      ReportMissingGraph();
      return false;
    }
    // Save may have chosen the place already. Choosing again would take the next number and look
    // into a different folder.
    if (!stored_.has_value()) stored_ = PlaceStoredGraph(id_);
    return stored_.has_value() &&
           Succeeds(
               ImxLoadMatchingPrecompiledGraph(
                   stored_->folder.c_str(), IMX_kPcgFileName,
                   stored_->programs.c_str(), nodes(), node_names_.data(),
                   graph_.num_nodes(), &info_, loaded),
               "ImxLoadMatchingPrecompiledGraph( pcg_base_dir, "
               "IMX_kPcgFileName, bpisa_dir, nodes, node_names, node_count, "
               "&compile_info, &loaded_cg)");
  }

 private:
  // Nodes and names are parallel arrays of num_nodes() entries, and the host API gets them side by
  // side.
  ImxNode* const* nodes() const { return graph_.nodes().data(); }

  void ReportMissingGraph() {
    Report("Calling ImxCreateCompiledGraph\n", user_context_);
    Report("Could not find PCG!\n", user_context_);
    // Lists the parameters that the id is built from, so that the run can be compared with the one
    // whose graph was stored.
    for (const PipelineParameter& parameter : graph_.run().parameters) {
      if (parameter.IsTransferred()) {
        Report(absl::StrCat("dma parameter: ", ToText(parameter),
                            " buffer value: ", ToText(*parameter.buffer)),
               user_context_);
      } else if (parameter.is_early) {
        Report("early-bound parameter: " + ToText(parameter), user_context_);
      }
    }
  }

  void* const user_context_;
  const ImxCompileGraphInfo& info_;
  PipelineGraph& graph_;
  const std::string id_;
  const std::vector<const char*> node_names_;
  std::optional<StoredGraph> stored_;  // What was saved is loaded from there.
};

}  // namespace

// With neither values nor sizes verified, a graph named "blur" with buffers of 2 and 3 dimensions,
// on channels 0, 1 and 3, gets "vhash_blur_cid_0_ebp_0_dma_32_dev_b". The verification setting
// changes the numbers, so it must be the same when saving and when loading. Names are cut after 64
// characters.
std::string GetUniqueGraphId(const PipelineRun& run, ImxDevice* device) {
  const std::string verified = GetPrecompiledGraphVerification();
  const bool verifies_all = verified == "all";
  const bool verifies_values = verifies_all || verified == "symbols";
  const bool verifies_sizes = verifies_all || verified == "nodes";
  return absl::StrCat("vhash_", run.GetGraphName().substr(0, 64), "_cid_0_ebp_",
                      verifies_values ? AddEarlyValues(run) : 0, "_dma_",
                      AddGeometry(run, !verifies_sizes), "_dev_",
                      absl::Hex(GetDmaChannelMask(device)));
}

ImxCompiledGraph* CreateDynamicGraph(void* user_context, const PipelineIr& ir,
                                     const ImxCompileGraphInfo& info,
                                     PipelineGraph* graph) {
  const Mode& mode = GetMode();
  DynamicGraph dynamic(user_context, info, graph);
  // Each owner deletes its graph on every return unless Release has passed it on. After a reload
  // that is the compiled one, and the caller owns the loaded one.
  CompiledGraphOwner compiled, loaded;
  if (mode.compiles && !dynamic.Compile(ir, &compiled.graph)) return nullptr;
  if (mode.saves && !dynamic.Save(compiled.graph)) return nullptr;
  if (!mode.loads) return compiled.Release();
  if (!dynamic.Load(&loaded.graph)) return nullptr;
  // It says in the log what differs.
  if (mode.compares) ImxCompareCompiledGraphs(compiled.graph, loaded.graph);
  return loaded.Release();
}

}  // namespace ipu_runtime
