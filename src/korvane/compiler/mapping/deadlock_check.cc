/*
 * Decides whether the transfers of a mapped pipeline could block each other for good. It builds a
 * graph whose nodes are the network's links and whose edges lead from a link that a transfer holds
 * to the one it needs next. IsMappingDeadlockPossible adds the path of every transfer from a stage
 * to a buffer and from a buffer to a reader, and then looks for a cycle.
 */
#include "korvane/compiler/mapping/deadlock_check.h"

#include <cstddef>
#include <set>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/graph.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane::mapping {
namespace {

using common::hardware::NocDescription;

// Which links of the network wait for which others.
class LinkDependencies {
 public:
  explicit LinkDependencies(const NocDescription& noc) : noc_(noc) {}

  // A transfer holds each link until the next one is free.
  void AddTransfer(const PipelineNode& from, const PipelineNode& to) {
    // Without two mapped ends there is no path, so the answer covers just the transfers whose ends
    // are both mapped.
    if (!from.HasMappedIpuNode() || !to.HasMappedIpuNode()) return;
    const int32_t start = from.GetMappedIpuNode()->hardware_number();
    const int32_t end = to.GetMappedIpuNode()->hardware_number();
    VLOG(3) << "Calculating path from node " << start << " to node " << end;
    const std::vector<Link> path = noc_.GetNocPath(start, end);
    if (path.size() < 2) VLOG(3) << "  No channel dependencies on this path";
    // A path of n links gives n - 1 edges; one with a single link never holds one while it waits
    // for another.
    for (size_t i = 1; i < path.size(); ++i) {
      const Link& held = path[i - 1];
      const Link& next = path[i];
      VLOG(3) << "  Channel dependency between " << held.first << "->"
              << held.second << " and " << next.first << "->" << next.second;
      graph_.AddEdge(Find(held), Find(next));
    }
  }

  bool HasCycle() const { return graph_.HasCycle(); }

 private:
  using Link = std::pair<int32_t, int32_t>;

  // Two transfers over the same link must meet in one graph node, or no cycle could close. The
  // address in the set serves as that node: a std::set doesn't move its elements when others are
  // inserted.
  const Link* Find(const Link& link) {
    const auto [found, is_new] = links_.insert(link);
    if (is_new) graph_.AddNode(&*found);
    return &*found;
  }

  // Held by reference, so the description must outlive this object.
  const NocDescription& noc_;
  std::set<Link> links_;
  base::Graph<const Link*> graph_;
};

}  // namespace

bool IsMappingDeadlockPossible(const Pipeline& pipeline,
                               const common::hardware::IpuDescription& ipu) {
  VLOG(3) << "Checking if current mapping can produce deadlock in NoC";
  if (FeaturesOf(ipu.isa_version).is_free_of_deadlocks) return false;
  // An empty order would add no transfers and so look free of deadlocks.
  CHECK(!pipeline.topological_order().empty())
      << "Pipeline has not yet been built in topological order";
  LinkDependencies dependencies(*ipu.noc_desc);
  for (const PipelineStage* stage : pipeline.topological_order()) {
    for (const PipelineBuffer* output : stage->output_buffers()) {
      // The buffer ends one transfer and starts others, so no edge joins the last link into it to
      // the first link out of it.
      dependencies.AddTransfer(*stage, *output);
      for (const PipelineStage* reader : output->readers()) {
        dependencies.AddTransfer(*output, *reader);
      }
    }
  }
  const bool is_possible = dependencies.HasCycle();
  VLOG(3) << (is_possible
                  ? "Current mapping is NOT deadlock-free!"
                  : "Current mapping is guaranteed to be deadlock-free!");
  return is_possible;
}

}  // namespace korvane::mapping
