/*
 * Simulates how stages pass lines of images to each other in one dimension, to find out how many
 * lines each buffer needs. The constructor makes a BufferRunner per image and StageRunners for the
 * stages that touch images, and gives these their accesses in order. Run lets them take turns.
 * When none gets any further, ForceWrites builds the graph of who waits for whom and makes a write
 * happen in one of its components. GetBufferStats then gives the numbers.
 */
#include "korvane/compiler/mapping/pipeline_runner.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <string>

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
  VLOG(2) << "Build pipeline runner: x_dimension "
          << (dimension == Dimension::kColumns);
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    if (!buffer->IsImage()) continue;
    buffers_.emplace(
        buffer, std::make_unique<BufferRunner>(
                    dimension, *buffer, sliding_candidates.count(buffer) > 0));
  }
  for (PipelineStage* stage : pipeline.topological_order()) {
    AddStage(stage, dimension);
  }
  // BuildDependencyGraph relies on this, as it looks up the writer of an image that a stage waits
  // to read.
  for (const auto& [buffer, runner] : buffers_) {
    CHECK(runner->HasWriter() || !runner->HasReaders())
        << "Only a loop that never runs writes "
        << buffer->program_buffer_name() << " in "
        << buffer->GetUniqueWriter()->program()->name();
  }
}

PipelineRunner::~PipelineRunner() = default;

void PipelineRunner::AddStage(PipelineStage* stage, Dimension dimension) {
  if (!stage->HasImageInputBuffer() && !stage->HasImageOutputBuffer()) return;
  VLOG(3) << "Initialize access map for " << stage->name();
  std::vector<BufferAccessPair> accesses =
      analysis::GetBufferAccessList(*stage, dimension);
  if (dimension == Dimension::kRows) {
    // It lets go of the rows that it has read when all is written.
    std::stable_partition(accesses.begin(), accesses.end(),
                          [](const BufferAccessPair& access) {
                            return access.type != BUFFER_READ_END;
                          });
  }
  const auto add_runner = [&](const std::vector<BufferAccessPair>& part) {
    runners_.push_back(std::make_unique<StageRunner>(
        stage, LinesOf(stage->image_region(), dimension),
        [this](const PipelineStage& reader) -> const StageRunner& {
          return *readers_.at(&reader);
        }));
    // Plain pointers stay valid while runners_ grows, since that moves the unique_ptrs and not the
    // runners.
    stages_.push_back(runners_.back().get());
    AddAccesses(part, dimension, stages_.back());
  };
  if (!stage->IsInputDmaStage()) return add_runner(accesses);
  // Each buffer has a channel, which waits for no other.
  for (const PipelineBuffer* buffer : stage->output_buffers()) {
    std::vector<BufferAccessPair> channel;
    std::copy_if(accesses.begin(), accesses.end(), std::back_inserter(channel),
                 [buffer](const BufferAccessPair& access) {
                   return access.buffer == buffer;
                 });
    add_runner(channel);
  }
}

void PipelineRunner::AddAccesses(const std::vector<BufferAccessPair>& accesses,
                                 Dimension dimension, StageRunner* runner) {
  const PipelineStage& stage = *runner->stage();
  for (const BufferAccessPair& access : accesses) {
    const auto found = buffers_.find(access.buffer);
    // Buffers that aren't images have no runner, so their accesses don't hold up the stage.
    if (found == buffers_.end()) continue;
    BufferRunner* const buffer = found->second.get();
    // Stays 0 for writes. Both ends of a read need the reader's index, but only the start adds a
    // cursor, so that there is one per read.
    int32_t reader_id = 0;
    switch (access.type) {
      case BUFFER_READ_START:
        reader_id = access.buffer->ReaderIndex(&stage);
        buffer->AddReadCursor(MakeReadCursor(dimension, stage, *access.buffer),
                              reader_id);
        readers_[&stage] = runner;
        break;
      case BUFFER_READ_END:
        reader_id = access.buffer->ReaderIndex(&stage);
        break;
      case BUFFER_WRITE_START:
        buffer->SetWriteCursor(
            MakeWriteCursor(dimension, stage, *access.buffer));
        writers_[access.buffer] = runner;
        break;
      case BUFFER_WRITE_END:
        break;
    }
    runner->AddAccess({buffer, access.type, reader_id});
  }
}

// Knows images only; another buffer fails the check.
const BufferStats& PipelineRunner::GetBufferStats(
    const PipelineBuffer& buffer) const {
  const auto found = buffers_.find(&buffer);
  CHECK(found != buffers_.end()) << buffer;
  return found->second->stats();
}

// A transfer into the pipeline may stop once nobody needs it any more.
bool PipelineRunner::IsFinished() const {
  return std::all_of(
      stages_.begin(), stages_.end(), [](const StageRunner* stage) {
        return stage->stage()->IsInputDmaStage() || stage->IsFinished();
      });
}

void PipelineRunner::Run() {
  VLOG(2) << "Running pipeline runner:";
  for (const StageRunner* stage : stages_) {
    VLOG(3) << "Adding target stage " << stage->name();
  }
  while (!IsFinished()) {
    // Writes are forced only after a whole round in which no stage advanced, and then normal
    // rounds go on. If forcing doesn't help either, the process ends here.
    if (!RunStages(stages_, WritePolicy::kNormal)) {
      CHECK(ForceWrites()) << "Deadlock in pipeline runner!";
    }
  }
}

bool PipelineRunner::RunStages(const Stages& stages, WritePolicy policy) {
  VLOG(3) << "\nRunning pipeline: write policy "
          << static_cast<int32_t>(policy);
  bool has_advanced = false;
  for (StageRunner* stage : stages) {
    if (stage->IsFinished() || !stage->Run(policy)) continue;
    has_advanced = true;
    // One forced write may be enough to free the others, so they get a normal round before the
    // next is forced.
    if (policy != WritePolicy::kNormal) break;
  }
  return has_advanced;
}

bool PipelineRunner::ForceWrites() {
  const base::Graph<StageRunner*> graph = BuildDependencyGraph();
  VLOG(3) << "No stage advanced! " << graph.ToString();
  const auto circles = graph.StronglyConnectedComponents();
  for (const Stages& circle : circles) {
    std::string names;
    for (const StageRunner* stage : circle) names += " " + stage->name();
    VLOG(3) << "SCC:" << names;
  }
  // kAlways gets its turn only when kForced has moved nothing in any component. A stage outside of
  // all circles is a component of its own, so it is tried too.
  for (const WritePolicy policy :
       {WritePolicy::kForced, WritePolicy::kAlways}) {
    for (const Stages& circle : circles) {
      if (RunStages(InOrderOfNeed(circle), policy)) return true;
    }
  }
  return false;
}

// Puts the writes that lack the fewest lines first, so that these are forced before others. Reads
// count as 0, and equal stages keep their order: stages that miss 8, 0 and 2 lines are tried as 0,
// 2, 8.
PipelineRunner::Stages PipelineRunner::InOrderOfNeed(Stages stages) {
  const auto missing_lines = [](const StageRunner* stage) -> int64_t {
    const StageRunner::Access& access = stage->next_access();
    if (access.IsRead()) return 0;
    return std::max<int64_t>(0, access.buffer->MissingLines());
  };
  std::stable_sort(stages.begin(), stages.end(),
                   [&](const StageRunner* a, const StageRunner* b) {
                     return missing_lines(a) < missing_lines(b);
                   });
  return stages;
}

base::Graph<StageRunner*> PipelineRunner::BuildDependencyGraph() const {
  VLOG(3) << "Build dependency graph";
  // Finished stages stay in the graph, but no edge starts from them.
  base::Graph<StageRunner*> graph(stages_);
  for (StageRunner* stage : stages_) {
    if (stage->IsFinished()) continue;
    // An edge leads from a stage to one that it waits for, so a circle means that its stages wait
    // for each other.
    const StageRunner::Access& access = stage->next_access();
    if (access.type == BUFFER_READ_START) {
      StageRunner* const writer = writers_.at(&access.buffer->buffer());
      VLOG(3) << "  adding reader to writer edge: " << stage->name() << " -> "
              << writer->name();
      graph.AddEdge(stage, writer);
      continue;
    }
    CHECK_NE(access.type, BUFFER_WRITE_END) << *stage->stage();
    // At the end of a read, the stage waits for the readers of an output and not for those of the
    // buffer it has read, so the edges have to go to the former.
    const BufferRunner& output = access.type == BUFFER_READ_END
                                     ? *stage->FindUnreadOutput()
                                     : *access.buffer;
    for (PipelineStage* reader : output.buffer().readers()) {
      // Readers that wait for this write don't keep it from happening.
      const bool can_read = output.CanRead(output.buffer().ReaderIndex(reader));
      // A reader that can read has yet to take lines that are already there, so it gets an edge in
      // any case. One that can't is left out only if the stage can slide this output; if not, it
      // holds up the write as well.
      if (can_read || !stage->CanSlide(output)) {
        VLOG(3) << "  adding writer to reader edge" << (can_read ? "" : " (sb)")
                << ": " << stage->name() << " -> " << reader->name();
        graph.AddEdge(stage, readers_.at(reader));
      }
    }
  }
  return graph;
}

}  // namespace korvane::mapping
