#include "korvane/compiler/mapping/pipeline_runner.h"

#include <algorithm>
#include <cstdint>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/mapping/stage_cursor.h"
#include "korvane/compiler/mapping/stage_runner.h"

namespace korvane::mapping {

using analysis::BufferAccessPair;
using analysis::Dimension;

PipelineRunner::PipelineRunner(
    Dimension dimension, const Pipeline& pipeline,
    const std::set<const PipelineBuffer*>& sliding_candidates) {
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    if (!buffer->IsImage()) continue;
    buffers_.emplace(
        buffer, std::make_unique<BufferRunner>(
                    dimension, *buffer, sliding_candidates.count(buffer) > 0));
  }
  const auto find_runner =
      [this](const PipelineStage& stage) -> const StageRunner& {
    return *runners_.at(&stage);
  };
  for (PipelineStage* stage : pipeline.topological_order()) {
    if (!stage->HasImageInputBuffer() && !stage->HasImageOutputBuffer()) {
      continue;
    }
    auto runner = std::make_unique<StageRunner>(
        stage, LinesOf(stage->image_region(), dimension), find_runner);
    AddAccesses(dimension, runner.get());
    stages_.push_back(stage);
    runners_.emplace(stage, std::move(runner));
  }
  for (const auto& [buffer, runner] : buffers_) {
    CHECK(runner->HasWriter() || !runner->HasReaders())
        << "Only a loop that never runs writes "
        << buffer->program_buffer_name() << " in "
        << buffer->GetUniqueWriter()->program()->name();
  }
}

PipelineRunner::~PipelineRunner() = default;

void PipelineRunner::AddAccesses(Dimension dimension, StageRunner* runner) {
  const PipelineStage& stage = *runner->stage();
  std::vector<BufferAccessPair> accesses =
      analysis::GetBufferAccessList(stage, dimension);
  if (dimension == Dimension::kRows) {
    // It lets go of the rows that it has read when all is written.
    std::stable_partition(accesses.begin(), accesses.end(),
                          [](const BufferAccessPair& access) {
                            return access.type != BUFFER_READ_END;
                          });
  }
  for (const BufferAccessPair& access : accesses) {
    const auto found = buffers_.find(access.buffer);
    if (found == buffers_.end()) continue;
    BufferRunner* const buffer = found->second.get();
    int32_t reader_id = 0;
    switch (access.type) {
      case BUFFER_READ_START:
        reader_id = access.buffer->ReaderIndex(&stage);
        buffer->AddReadCursor(MakeReadCursor(dimension, stage, *access.buffer),
                              reader_id);
        break;
      case BUFFER_READ_END:
        reader_id = access.buffer->ReaderIndex(&stage);
        break;
      case BUFFER_WRITE_START:
        buffer->SetWriteCursor(
            MakeWriteCursor(dimension, stage, *access.buffer));
        break;
      case BUFFER_WRITE_END:
        break;
    }
    runner->AddAccess({buffer, access.type, reader_id});
  }
}

const BufferStats& PipelineRunner::GetBufferStats(
    const PipelineBuffer& buffer) const {
  const auto found = buffers_.find(&buffer);
  CHECK(found != buffers_.end()) << buffer;
  return found->second->stats();
}

// A transfer into the pipeline may stop once nobody needs it any more.
bool PipelineRunner::IsFinished() const {
  return std::all_of(
      stages_.begin(), stages_.end(), [this](const PipelineStage* stage) {
        return stage->IsInputDmaStage() || runners_.at(stage)->IsFinished();
      });
}

void PipelineRunner::Run() {
  VLOG(2) << "Running pipeline runner:";
  while (!IsFinished()) {
    if (!RunStages(stages_, WritePolicy::kNormal)) {
      CHECK(ForceWrites()) << "Deadlock in pipeline runner!";
    }
  }
}

bool PipelineRunner::RunStages(const Stages& stages, WritePolicy policy) {
  VLOG(3) << "\nRunning pipeline: write policy "
          << static_cast<int32_t>(policy);
  bool has_advanced = false;
  for (const PipelineStage* stage : stages) {
    StageRunner& runner = *runners_.at(stage);
    if (runner.IsFinished() || !runner.Run(policy)) continue;
    has_advanced = true;
    if (policy != WritePolicy::kNormal) break;
  }
  return has_advanced;
}

bool PipelineRunner::ForceWrites() {
  const base::Graph<PipelineStage*> graph = BuildDependencyGraph();
  VLOG(3) << "No stage advanced! " << graph.ToString();
  const auto circles = graph.StronglyConnectedComponents();
  for (const WritePolicy policy :
       {WritePolicy::kForced, WritePolicy::kAlways}) {
    for (const Stages& circle : circles) {
      if (RunStages(InOrderOfNeed(circle), policy)) return true;
    }
  }
  return false;
}

PipelineRunner::Stages PipelineRunner::InOrderOfNeed(Stages stages) const {
  const auto missing_lines = [this](const PipelineStage* stage) -> int64_t {
    const StageRunner::Access& access = runners_.at(stage)->next_access();
    if (access.IsRead()) return 0;
    return std::max<int64_t>(0, access.buffer->MissingLines());
  };
  std::stable_sort(stages.begin(), stages.end(),
                   [&](const PipelineStage* a, const PipelineStage* b) {
                     return missing_lines(a) < missing_lines(b);
                   });
  return stages;
}

base::Graph<PipelineStage*> PipelineRunner::BuildDependencyGraph() const {
  base::Graph<PipelineStage*> graph(stages_);
  for (PipelineStage* stage : stages_) {
    const StageRunner& runner = *runners_.at(stage);
    if (runner.IsFinished()) continue;
    const StageRunner::Access& access = runner.next_access();
    if (access.type == BUFFER_READ_START) {
      graph.AddEdge(stage, access.buffer->buffer().GetUniqueWriter());
      continue;
    }
    CHECK_NE(access.type, BUFFER_WRITE_END) << *stage;
    const BufferRunner& output = access.type == BUFFER_READ_END
                                     ? *runner.FindUnreadOutput()
                                     : *access.buffer;
    for (PipelineStage* reader : output.buffer().readers()) {
      // Readers that wait for this write don't keep it from happening.
      if (output.CanRead(output.buffer().ReaderIndex(reader)) ||
          !runner.CanSlide(output)) {
        graph.AddEdge(stage, reader);
      }
    }
  }
  return graph;
}

}  // namespace korvane::mapping
