/*
 * Replaces connections that span several stages with chains of copies, made by stages in between.
 * Connections are chosen by the scales and divisors in the program buffers, so all compute
 * programs are reanalyzed first. Each connection is then handled on its own: a path from writer to
 * reader is picked, stages on it receive copy instructions, and the reader's inputs are renamed to
 * the last copy. The stage graph is built once, in the constructor, and isn't updated as bypass
 * buffers appear.
 */
#include "korvane/compiler/mapping/pipeline_linearizer.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/graph.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/mirrored_blocks.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/program_util.h"

namespace korvane::mapping {
namespace {

using common::hardware::StencilProcessorDescription;
using translation::TranslatorOptions;
using Stages = std::vector<PipelineStage*>;

struct LongConnection {
  PipelineBuffer* buffer;
  PipelineStage* reader;
};

// How many elements each position has on both axes.
struct Scale {
  int64_t x = 1;
  int64_t y = 1;
};

// What a reader needs of an image.
struct Contents {
  // One position of the copying stage moves scale.x times scale.y elements for each component, so
  // 2 by 1 with one component means two input and output pairs.
  Scale scale;
  std::set<int64_t> components;
  InstructionModifiers element;
};

// None where positions share elements.
std::optional<Scale> ScaleOf(const PipelineBuffer& buffer,
                             const PipelineStage& reader) {
  const ProgramBuffer& program_buffer = buffer.GetProgramBuffer(&reader);
  // With a divisor of 2, as in __img[x/2], neighbouring positions read the same element, and no
  // whole scale says how many elements belong to one position.
  if (program_buffer.x.divisor != 1 || program_buffer.y.divisor != 1) {
    return std::nullopt;
  }
  return Scale{program_buffer.x.scale, program_buffer.y.scale};
}

// How a stage that does not read the buffer yet would: as it does what comes
// from the same writer. None if it reads that in several ways.
std::optional<Scale> ExpectedScale(const PipelineStage& writer,
                                   const PipelineStage& stage) {
  const std::vector<PipelineBuffer*> others =
      writer.OutputBuffersReadBy(&stage);
  // Nothing to compare with, so one element per position is assumed.
  if (others.empty()) return Scale();
  const std::optional<Scale> scale = ScaleOf(*others.front(), stage);
  // The first buffer is compared with itself, too, which is how its own missing scale is noticed.
  // Scales of 2 by 1 and 1 by 1 differ in x and give none.
  for (const PipelineBuffer* other : others) {
    const std::optional<Scale> same = ScaleOf(*other, stage);
    if (!scale || !same || same->x != scale->x || same->y != scale->y) {
      return std::nullopt;
    }
  }
  return scale;
}

// A program mirrors an image wherever it reads it, so it can't copy that, too.
bool IsReadInMirroredBlocks(const PipelineBuffer& buffer) {
  return std::any_of(
      buffer.readers().begin(), buffer.readers().end(),
      [&buffer](const PipelineStage* reader) {
        if (reader->IsDmaStage()) return false;
        const std::vector<Instruction*> accesses = FindHighLevelAccesses(
            *reader->program(), buffer.program_buffer_name());
        return std::any_of(accesses.begin(), accesses.end(),
                           [](const Instruction* access) {
                             return translation::MirrorsBlocks(*access);
                           });
      });
}

class PipelineLinearizer {
 public:
  PipelineLinearizer(const StencilProcessorDescription& processor,
                     const TranslatorOptions& options, Pipeline* pipeline)
      : processor_(processor),
        options_(options),
        pipeline_(*pipeline),
        stage_graph_(pipeline->BuildStageGraph()) {
    stage_graph_.ComputeDistances();
  }

  void Linearize() {
    for (PipelineStage* stage : pipeline_.compute_stages()) Reanalyze(stage);
    // The list is complete before the first change, since Linearize adds buffers and readers to
    // the pipeline that the search walks over.
    for (const LongConnection& connection : FindLongConnections()) {
      Linearize(connection);
    }
  }

 private:
  void Reanalyze(PipelineStage* stage) const {
    translation::ReanalyzeProgram(stage->program(), processor_, options_);
  }

  std::vector<LongConnection> FindLongConnections() const {
    std::vector<LongConnection> connections;
    for (const PipelineStage* stage : stage_graph_.TopologicalOrder()) {
      if (stage->IsDmaStage()) continue;
      for (PipelineBuffer* buffer : stage->output_buffers()) {
        if (!buffer->IsImage() || IsIndexedDynamically(*buffer) ||
            IsReadInMirroredBlocks(*buffer)) {
          continue;
        }
        const ProgramBuffer& written = buffer->GetWriterProgramBuffer(stage);
        if (written.x.divisor != 1 || written.y.divisor != 1) continue;
        PipelineStage* const reader = FindDistantReader(*buffer, stage_graph_);
        // Reroute has to edit the reader's program, so a transfer at the far end keeps its
        // connection.
        if (reader != nullptr && reader->IsComputeStage()) {
          connections.push_back({buffer, reader});
        }
      }
    }
    return connections;
  }

  // For a path p, p2, q, t where p2 already reads the buffer, p2 writes bypass.0, and q reads that
  // and writes bypass.1, which t then reads in place of the buffer. No connection is changed until
  // a scale is known.
  void Linearize(const LongConnection& connection) {
    const auto& [buffer, reader] = connection;
    const std::string& name = buffer->program_buffer_name();
    VLOG(2) << "Linearize long-running buffer: " << buffer->name() << " to "
            << reader->name();
    PipelineStage* const writer = buffer->GetUniqueWriter();
    Stages path = stage_graph_.LongestPath(writer, reader);
    // At least one stage must lie between the two, or path.front() below would have nothing to
    // return once both ends are gone.
    CHECK_GT(path.size(), 2u) << *buffer;
    path.pop_back();
    path.erase(path.begin());

    // Whoever already reads the buffer can begin.
    const auto last = std::find_if(path.rbegin(), path.rend(),
                                   [buffer = buffer](PipelineStage* stage) {
                                     return stage->HasInputBuffer(buffer);
                                   });
    const std::optional<Scale> scale =
        last == path.rend() ? ExpectedScale(*writer, *path.front())
                            : ScaleOf(*buffer, **last);
    if (!scale.has_value()) {
      VLOG(2) << "No stage on the way has all of " << buffer->name();
      return;
    }
    if (last == path.rend()) {
      buffer->ConnectReader(path.front());
    } else {
      // base() points one past the stage found, so its predecessor is that stage itself. In a, b,
      // c with b found, a is dropped and the copies start at b.
      path.erase(path.begin(), std::prev(last.base()));
    }
    Contents contents;
    contents.scale = *scale;

    // Components that the reader doesn't load are not copied; the last copy serves this reader
    // alone.
    contents.components = translation::CollectAccessIndices(
        *reader->program(), name, translation::AccessKind::kLoad);
    contents.element = buffer->GetProgramBuffer(reader).element;
    PipelineBuffer* source = buffer;
    for (size_t i = 0; i < path.size(); ++i) {
      if (i > 0) source->ConnectReader(path[i]);
      PipelineBuffer* const copy = pipeline_.AddBuffer(
          name + ".bypass." + std::to_string(i), PipelineBuffer::INPUT_OUTPUT);
      copy->set_padding(buffer->padding());
      Copy(*source, *copy, contents, path[i]);
      copy->ConnectWriter(path[i]);
      source = copy;
    }
    source->ConnectReader(reader);
    Reroute(*buffer, *source, reader);
    buffer->DisconnectReader(reader);
  }

  // Lets the stage copy one image into another, before it does its own work.
  void Copy(const PipelineBuffer& source, const PipelineBuffer& dest,
            const Contents& contents, PipelineStage* stage) const {
    const Scale& scale = contents.scale;
    const std::string& from = source.program_buffer_name();
    const std::string& to = dest.program_buffer_name();
    VLOG(2) << "Inserting bypass instructions in " << stage->name() << " from "
            << from << " to " << to;
    Program* const program = stage->program();
    // Taken once, before anything is inserted, so that the pairs stay in the order of the loops
    // and ahead of the stage's own instructions.
    Instruction* const first = program->FirstInstruction();
    // Builds either half of a pair with the same coordinates, position times scale plus offset.
    // With scale.x of 2, the offsets 0 and 1 give x*2 and x*2+1, and the divisors stay 1.
    const auto link = [&](Opcode opcode, const std::string& name, int64_t x,
                          int64_t y, int64_t component) {
      return translation::Emitter(first, contents.element)
          .EmitInto(nullptr, opcode,
                    {program->GetSymbolOperand(name),
                     program->GetOperand(SIMPLE_OPERAND_Position, 0), scale.x,
                     x, 1, program->GetOperand(SIMPLE_OPERAND_Position, 1),
                     scale.y, y, 1, component});
    };
    for (int64_t component : contents.components) {
      for (int64_t x = 0; x < scale.x; ++x) {
        for (int64_t y = 0; y < scale.y; ++y) {
          Instruction* const input = link(OPCODE_input, from, x, y, component);
          // The temporary joins the halves: what the input loads is what the output stores.
          input->AddOutput(CreateTempOperand());
          link(OPCODE_output, to, x, y, component)->AddInput(input->Output(0));
        }
      }
    }
    Reanalyze(stage);
    stage->buffer_dependencies().AddDependency(from, to);
  }

  void Reroute(const PipelineBuffer& old_source, const PipelineBuffer& source,
               PipelineStage* reader) const {
    const std::string& from = old_source.program_buffer_name();
    const std::string& to = source.program_buffer_name();
    VLOG(2) << "Renaming input instructions in " << reader->name() << " from "
            << from << " to " << to;
    // Only the buffer's name is replaced. A copy keeps every element at its old coordinates, so
    // offsets and scales of the inputs hold as they are.
    for (Instruction* input : reader->program()->instructions()) {
      if (input->Opcode() != OPCODE_input ||
          GetIoBufferRecord(input).name != from) {
        continue;
      }
      SetInput(input, GRID_INPUT_BUFFER,
               reader->program()->GetSymbolOperand(to));
    }
    Reanalyze(reader);
    reader->buffer_dependencies().RenameInput(from, to);
  }

  // Kept by reference, so the processor, the options and the pipeline must outlive this object.
  const StencilProcessorDescription& processor_;
  const TranslatorOptions& options_;
  Pipeline& pipeline_;
  base::Graph<PipelineStage*> stage_graph_;
};

}  // namespace

void LinearizePipeline(const StencilProcessorDescription& processor,
                       const TranslatorOptions& options, Pipeline* pipeline) {
  PipelineLinearizer(processor, options, pipeline).Linearize();
}

}  // namespace korvane::mapping
