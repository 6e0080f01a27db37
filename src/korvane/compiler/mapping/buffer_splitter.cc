/*
 * Splits buffers whose last reader comes late and needs only some of the components. SplitAll
 * works through a queue: Visit picks the last reader, checks that what is read is also written and
 * divides the components, then Split makes two buffers, rewrites the programs and moves the
 * connections over. Both parts join the queue, so what is left can be divided again for the next
 * reader. The distances between stages are computed once, at the start, and serve all visits.
 */
#include "korvane/compiler/mapping/buffer_splitter.h"

#include <algorithm>
#include <cstdint>
#include <deque>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/vlog.h"
#include "korvane/base/graph.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/util/program_util.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::StencilProcessorDescription;
using translation::AccessKind;
using translation::TranslatorOptions;
using Components = std::set<int64_t>;

// The set is sorted, which std::includes and std::set_difference rely on in Visit.
Components ComponentsOf(const PipelineStage& stage,
                        const PipelineBuffer& buffer, AccessKind kind) {
  return translation::CollectAccessIndices(*stage.program(),
                                           buffer.program_buffer_name(), kind);
}

// "[0 1 ]"
std::string ToText(const Components& components) {
  std::string text = "[";
  for (const int64_t component : components) {
    absl::StrAppend(&text, component, " ");
  }
  return text + "]";
}

// MoveAccesses reads the component of an access as a constant, so buffers with dynamic indexes
// stay whole.
bool CanBeSplit(const PipelineBuffer& buffer) {
  return buffer.kind() == PipelineBuffer::INPUT_OUTPUT &&
         !buffer.HasDmaReader() && !buffer.HasDmaWriter() &&
         !IsIndexedDynamically(buffer);
}

// A component's new place.
struct Place {
  std::string buffer_name;
  int64_t component;
};
using Places = std::map<int64_t, Place>;

// Numbers the components of a part from 0 without gaps, in their old order: 2 and 3 become 0 and
// 1.
void AddPlaces(const std::string& buffer_name, const Components& components,
               Places* places) {
  int64_t next = 0;
  for (int64_t component : components) {
    (*places)[component] = {buffer_name, next++};
  }
}

void MoveAccesses(const std::string& buffer_name, const Places& places,
                  Program* program) {
  for (Instruction* access : FindHighLevelAccesses(*program, buffer_name)) {
    VLOG(2) << "Renaming inst: " << *access;
    // The lookup needs a place for every component that is accessed. Early and late ones together
    // are all that is written, and Visit has checked that nothing else is read.
    const Place& place = places.at(access->ReadConstantInput(GRID_INPUT_Z));
    SetInput(access, GRID_INPUT_BUFFER,
             program->GetSymbolOperand(place.buffer_name));
    SetInput(access, GRID_INPUT_Z,
             program->GetConstantOperand(place.component));
  }
}

class BufferSplitter {
 public:
  BufferSplitter(const StencilProcessorDescription& processor,
                 const TranslatorOptions& options, Pipeline* pipeline)
      : processor_(processor),
        options_(options),
        pipeline_(*pipeline),
        stage_graph_(pipeline->BuildStageGraph()) {
    // Has to come before the first visit, which asks for distances. Splitting replaces buffers but
    // keeps the stages, so the graph is not built again.
    stage_graph_.ComputeDistances();
  }

  // What is left of a buffer can be split again.
  util::Status SplitAll() {
    // A copy, because Split adds buffers to the pipeline and removes one while the loop runs.
    unvisited_.assign(pipeline_.buffers().begin(), pipeline_.buffers().end());
    while (!unvisited_.empty()) {
      PipelineBuffer* const buffer = unvisited_.front();
      // Off the queue before the visit, since Split may remove this buffer from the pipeline and
      // puts new ones at the end of the queue.
      unvisited_.pop_front();
      RETURN_IF_ERROR(Visit(buffer));
    }
    return util::OkStatus();
  }

 private:
  util::Status Visit(PipelineBuffer* buffer) {
    if (!CanBeSplit(*buffer)) return util::OkStatus();
    PipelineStage& writer = *buffer->GetUniqueWriter();
    // Null means that no reader is far enough from the writer to make a split worthwhile.
    PipelineStage* const last_reader = FindDistantReader(*buffer, stage_graph_);
    if (last_reader == nullptr) return util::OkStatus();
    VLOG(2) << "Max distance " << stage_graph_.Distance(&writer, last_reader)
            << ", reader " << last_reader->name();
    const Components written =
        ComponentsOf(writer, *buffer, AccessKind::kStore);
    // Checked for all readers before anything changes, so a failure leaves this buffer as it was.
    // Buffers visited earlier may be split already.
    for (const PipelineStage* reader : buffer->readers()) {
      const Components read = ComponentsOf(*reader, *buffer, AccessKind::kLoad);
      if (std::includes(written.begin(), written.end(), read.begin(),
                        read.end())) {
        continue;
      }
      return util::InvalidArgumentError(absl::StrCat(
          "Buffer ", buffer->program_buffer_name(),
          ": write indexes not a superset of read indexes. write indexes ",
          ToText(written), ", read indexes ", ToText(read)));
    }
    // What the last reader needs is late, even if others read it sooner. With 0 to 3 written and 0
    // and 1 read last, 2 and 3 are early.
    const Components late =
        ComponentsOf(*last_reader, *buffer, AccessKind::kLoad);
    Components early;
    std::set_difference(written.begin(), written.end(), late.begin(),
                        late.end(), std::inserter(early, early.end()));
    // Without early components the last reader needs everything that is written, and a second
    // buffer would free nothing.
    if (!early.empty()) Split(early, late, buffer);
    return util::OkStatus();
  }

  // Expects early and late to be disjoint and to cover all that the writer stores. The programs
  // are changed first, then connected to the parts, and the old buffer goes last.
  void Split(const Components& early, const Components& late,
             PipelineBuffer* buffer) {
    const std::string name = buffer->program_buffer_name();
    const std::string names[] = {name + ".splitted_one",
                                 name + ".splitted_two"};
    VLOG(2) << "Splitting buffer components of " << name << " into " << names[0]
            << ToText(early) << " and " << names[1] << ToText(late);
    Places places;
    AddPlaces(names[0], early, &places);
    AddPlaces(names[1], late, &places);
    PipelineBuffer* parts[2];
    for (int i = 0; i < 2; ++i) {
      parts[i] = pipeline_.AddBuffer(names[i], buffer->kind());
      // Readers beyond the edges have to find the same pixels in the parts as before.
      parts[i]->set_padding(buffer->padding());
      unvisited_.push_back(parts[i]);
    }

    // A stage that reads what it writes is changed once, and connected twice.
    std::set<PipelineStage*> changed;
    // Renames the accesses and analyzes the program again, so that the connections made next can
    // go by the new buffer names.
    const auto change = [&](PipelineStage* stage) {
      if (!changed.insert(stage).second) return;
      MoveAccesses(name, places, stage->program());
      translation::ReanalyzeProgram(stage->program(), processor_, options_);
    };
    // Copied, as is the list of readers below, because disconnecting changes the buffer's own
    // list.
    const std::vector<PipelineStage*> writers = buffer->writers();
    for (PipelineStage* writer : writers) {
      change(writer);
      for (PipelineBuffer* part : parts) part->ConnectWriter(writer);
      buffer->DisconnectWriter(writer);
    }
    const std::vector<PipelineStage*> readers = buffer->readers();
    for (PipelineStage* reader : readers) {
      change(reader);
      for (PipelineBuffer* part : parts) {
        // This is what frees rows earlier: a stage that reads only early components is not
        // connected to the late part, and the last reader is not connected to the early one.
        if (reader->program()->ReadsBuffer(part->program_buffer_name())) {
          part->ConnectReader(reader);
        }
      }
      buffer->DisconnectReader(reader);
    }
    // Waits until all connections are made, since a stage may be a writer and a reader of the
    // parts.
    for (PipelineStage* stage : changed) stage->InitializeBufferDependencies();
    pipeline_.RemoveNode(buffer);
  }

  // References, so the processor, the options and the pipeline have to outlive the splitter.
  // SplitBuffers uses it within a single expression.
  const StencilProcessorDescription& processor_;
  const TranslatorOptions& options_;
  Pipeline& pipeline_;
  base::Graph<PipelineStage*> stage_graph_;
  // Buffers still to be visited, including the parts of those that were split.
  std::deque<PipelineBuffer*> unvisited_;
};

}  // namespace

util::Status SplitBuffers(const StencilProcessorDescription& processor,
                          const TranslatorOptions& options,
                          Pipeline* pipeline) {
  return BufferSplitter(processor, options, pipeline).SplitAll();
}

}  // namespace korvane::mapping
