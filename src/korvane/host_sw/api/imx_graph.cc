/*
 * Names each new graph by a process-wide counter and the optional cluster name, and deletes graphs
 * on request.
 */
#include "korvane/host_sw/api/imx_graph.h"

#include <atomic>
#include <cstdint>

#include "absl/strings/str_cat.h"
#include "base/vlog.h"

namespace {

std::string MakeGraphName(const char* cluster_name) {
  static std::atomic<uint32_t> num_graphs = 0;
  // Read and raised in one atomic step, so two threads cannot share a number.
  std::string name = absl::StrCat("graph", num_graphs++);
  if (cluster_name != nullptr) absl::StrAppend(&name, "_", cluster_name);
  return name;
}

}  // namespace

ImxGraph::ImxGraph(const char* cluster_name)
    : name(MakeGraphName(cluster_name)) {
  VLOG(1) << "Creating ImxGraph: " << name;
}

ImxError ImxDeleteGraph(ImxGraph* graph) {
  delete graph;
  return IMX_SUCCESS;
}
