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
    if (!from.HasMappedIpuNode() || !to.HasMappedIpuNode()) return;
    const std::vector<Link> path =
        noc_.GetNocPath(from.GetMappedIpuNode()->hardware_number(),
                        to.GetMappedIpuNode()->hardware_number());
    for (size_t i = 1; i < path.size(); ++i) {
      graph_.AddEdge(Find(path[i - 1]), Find(path[i]));
    }
  }

  bool HasCycle() const { return graph_.HasCycle(); }

 private:
  using Link = std::pair<int32_t, int32_t>;

  const Link* Find(const Link& link) {
    const auto [found, is_new] = links_.insert(link);
    if (is_new) graph_.AddNode(&*found);
    return &*found;
  }

  const NocDescription& noc_;
  std::set<Link> links_;
  base::Graph<const Link*> graph_;
};

}  // namespace

bool IsMappingDeadlockPossible(const Pipeline& pipeline,
                               const common::hardware::IpuDescription& ipu) {
  VLOG(3) << "Checking if current mapping can produce deadlock in NoC";
  if (FeaturesOf(ipu.isa_version).is_free_of_deadlocks) return false;
  CHECK(!pipeline.topological_order().empty())
      << "Pipeline has not yet been built in topological order";
  LinkDependencies dependencies(*ipu.noc_desc);
  for (const PipelineStage* stage : pipeline.topological_order()) {
    for (const PipelineBuffer* output : stage->output_buffers()) {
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
