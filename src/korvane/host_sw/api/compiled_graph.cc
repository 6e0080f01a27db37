/*
 * Looks up transfer nodes by name and disposes of compiled graphs: embedded ones lose their nodes
 * and device but live on, others are deleted.
 */
#include "korvane/host_sw/api/compiled_graph.h"

#include <algorithm>

ImxCompiledGraph::TransferNode* ImxCompiledGraph::FindTransferNode(
    std::string_view node_name) {
  const auto found = std::find_if(
      transfer_nodes.begin(), transfer_nodes.end(),
      [node_name](const auto& node) { return node.name == node_name; });
  return found != transfer_nodes.end() ? &*found : nullptr;
}

ImxError ImxDeleteCompiledGraph(ImxCompiledGraph* compiled_graph) {
  // Null counts as success, since deleting it does nothing.
  if (compiled_graph == nullptr || !compiled_graph->is_embedded) {
    delete compiled_graph;
    return IMX_SUCCESS;
  }
  compiled_graph->transfer_nodes.clear();
  compiled_graph->internal_nodes.clear();
  compiled_graph->device = nullptr;
  return IMX_SUCCESS;
}
