#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_RUNNER_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_RUNNER_H_

#include <map>
#include <memory>
#include <set>
#include <vector>

#include "korvane/base/graph.h"
#include "korvane/compiler/analysis/buffer_access_list.h"
#include "korvane/compiler/mapping/line_buffer_runner.h"
#include "korvane/compiler/representation/pipeline.h"

namespace korvane::mapping {

class StageRunner;

// Lets the stages of a pipeline write and read their line buffers, line by
// line, to find out how many lines each buffer must hold:
//
//   PipelineRunner runner(analysis::Dimension::kRows, pipeline, candidates);
//   runner.Run();
//   Resize(buffer, runner.GetBufferStats(*buffer).min_required_lines);
//
// Buffers start without lines and get more only if nobody can go on otherwise.
// Candidates would like to be sliding buffers: all readers of such a buffer
// must keep up with its writer.
//
// Stages need image regions, and the pipeline its topological order.
class PipelineRunner {
 public:
  PipelineRunner(analysis::Dimension dimension, const Pipeline& pipeline,
                 const std::set<const PipelineBuffer*>& sliding_candidates);
  ~PipelineRunner();

  // Once. A pipeline in which nobody can go on ends the process.
  void Run();

  // The buffer must hold an image.
  const BufferStats& GetBufferStats(const PipelineBuffer& buffer) const;

 private:
  using Stages = std::vector<StageRunner*>;

  void AddStage(PipelineStage* stage, analysis::Dimension dimension);
  void AddAccesses(const std::vector<analysis::BufferAccessPair>& accesses,
                   analysis::Dimension dimension, StageRunner* runner);
  bool IsFinished() const;
  bool RunStages(const Stages& stages, WritePolicy policy);
  bool ForceWrites();
  // An edge leads from each stage to one that it waits for.
  base::Graph<StageRunner*> BuildDependencyGraph() const;
  // Who can write with the fewest additional lines comes first.
  static Stages InOrderOfNeed(Stages stages);

  std::map<const PipelineBuffer*, std::unique_ptr<BufferRunner>> buffers_;
  std::vector<std::unique_ptr<StageRunner>> runners_;
  Stages stages_;  // The same, in topological order.
  std::map<const PipelineStage*, StageRunner*> readers_;
  std::map<const PipelineBuffer*, StageRunner*> writers_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_RUNNER_H_
