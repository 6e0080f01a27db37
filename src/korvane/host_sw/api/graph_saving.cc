/*
 * Builds a PrecompiledGraph message from a compiled graph and writes it to a file, with the
 * programs in files of their own. ImxSaveCompiledGraph settles the paths and makes the folders,
 * then Save fills the message part by part. Program files come first and the graph's file last, so
 * a graph's file is not written unless its programs are stored. A failure on the way can leave
 * program files behind, but an older graph file stays as it was.
 */
#include <algorithm>
#include <filesystem>
#include <string>
#include <system_error>

#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/file_path.h"
#include "base/log.h"
#include "korvane/base/directory.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/graph_programs.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/pipeline_layout.h"
#include "korvane/host_sw/api/proto/precompiled_graph.pb.h"
#include "korvane/host_sw/api/stored_records.h"
#include "util/task/status_builder.h"

// Writes compiled graphs into files. stored_graph.h reads them.

using imx_internal::StorePipelineLayout;
using precompiled_graph_proto::PrecompiledGraph;

namespace {

bool MakeFolder(const char* path) {
  if (base::MakeDirectories(path)) return true;
  LOG(ERROR) << "PrecompiledGraphSaver: Could not make directories: \"" << path
             << "\"";
  return false;
}

// Stripes are made anew from the pipeline, unless cameras give the images.
void StoreStripes(const ImxCompiledGraph& graph, PrecompiledGraph* stored) {
  const bool has_camera =
      std::any_of(graph.transfer_nodes.begin(), graph.transfer_nodes.end(),
                  [](const auto& node) { return node.mipi.has_value(); });
  // With a camera, nothing from this function goes into the file: no pipeline, no layout and no
  // stripes.
  if (has_camera) return;
  if (graph.layout == nullptr) {
    *stored->mutable_pipeline_ir() = graph.pipeline;
  } else {
    StorePipelineLayout(*graph.layout, stored);
    // A layout is enough by itself unless it has late bound symbols; then the stripes are stored
    // beside it. Graphs without a layout store both the pipeline and the stripes.
    if (!graph.layout->options.use_late_bound_pipeline_symbols) return;
  }
  for (const korvane::StripeConfig& stripe : *graph.stripes) {
    *stored->add_stripe_configuration() =
        imx_internal::StripeToProto(stripe, *graph.application);
  }
}

// The graph must have at least one stripe, since the line buffers are taken from the first one.
util::Status Save(const ImxCompiledGraph& graph, const std::string& path,
                  const std::string& program_folder) {
  // Checked before anything is written, so a graph in this state leaves no files.
  if (graph.needs_stripes) {
    return util::MakeInvalidArgumentStatus() << "It has other images by now";
  }
  PrecompiledGraph stored;
  stored.set_name(graph.name);
  stored.set_target_device_hash(graph.device->ipu_description().hardware_id);
  *stored.mutable_application() =
      imx_internal::ApplicationToProto(*graph.application);
  // Each blob holds the name, size and type of a program's file, not its bytes. Two entries with
  // equal programs get the same file name and differ in their stp_id.
  for (const auto& [stp_id, program] : graph.programs) {
    ASSIGN_OR_RETURN(
        *stored.mutable_program_blobs()->add_blob(),
        imx_internal::SaveProgram(program, stp_id, program_folder));
  }
  *stored.mutable_linebuffer_configurations() =
      imx_internal::LineBuffersToProto(
          graph.stripes->front().linebuffer_configurations);
  for (const auto& node : graph.transfer_nodes) {
    // Refused rather than dropped, as a graph loaded without this mark would read the node in
    // order.
    if (node.is_gather) {
      return util::MakeInvalidArgumentStatus()
             << "Files cannot say that " << node.name
             << " is read out of order";
    }
    *stored.mutable_transfer_nodes()->add_transfer_node() =
        imx_internal::TransferNodeToProto(node);
  }
  for (const auto& [name, value] : graph.early_parameters) {
    auto* const symbol = stored.mutable_external_symbols()->add_symbol();
    symbol->set_name(name);
    symbol->set_value(value);
  }
  StoreStripes(graph, &stored);
  const util::Status status =
      imx_internal::WriteWholeFile(path, stored.SerializeAsString());
  // The caller logs the status of every failure as well; this line adds the path for the case that
  // the last write fails.
  if (!status.ok()) {
    LOG(ERROR) << "IMX Validation failed: (output_file.good())" << path;
  }
  return status;
}

}  // namespace

// Any cause of failure comes back as IMX_FAILURE, and the log has the details.
ImxError ImxSaveCompiledGraph(const char* base_dir, const char* file_name,
                              const char* program_dir,
                              ImxCompiledGraph* compiled_graph) {
  const absl::Time start = absl::Now();
  const std::string path = base::ResolvePath(base_dir, file_name);
  // That's where they are looked for.
  if (program_dir == nullptr || *program_dir == '\0') program_dir = base_dir;
  // Takes the error instead of an exception. A path that cannot be examined just goes without the
  // warning.
  std::error_code error;
  if (std::filesystem::exists(path, error)) {
    LOG(WARNING) << "PrecompiledGraphSaver: File " << base_dir << "/"
                 << file_name << " already exists; will overwrite.";
  }
  // Both folders must exist before Save, because WriteWholeFile opens files and does not make
  // folders.
  if (!MakeFolder(base_dir) || !MakeFolder(program_dir)) return IMX_FAILURE;
  const util::Status status = Save(*compiled_graph, path, program_dir);
  if (!status.ok()) {
    LOG(ERROR) << "Graph " << compiled_graph->name
               << " is not saved: " << status;
    return IMX_FAILURE;
  }
  LOG(INFO) << "Saved Compiled Graph: " << path << " Elapsed time(us): "
            << absl::ToInt64Microseconds(absl::Now() - start);
  return IMX_SUCCESS;
}
