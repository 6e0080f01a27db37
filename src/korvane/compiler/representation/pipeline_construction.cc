/*
 * Turns programs and transfers, which know their buffers just by name, into a graph in topological
 * order. Before that, missing transfers for tables and constants are added, and programs are told
 * what is preloaded. ReconnectStages does the linking: it drops old connections, links programs
 * and then transfers through one BufferFinder, takes over line buffer mappings and options, and
 * sorts the stages. FinalizePipeline does this for the whole pipeline, then checks that transfers
 * lead somewhere and buffers have one source. What doesn't fit comes back as a status, while a
 * broken call order ends the process.
 */
#include "korvane/compiler/representation/pipeline_construction.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/base/parse_number.h"
#include "util/task/status_builder.h"

namespace korvane {
namespace {

// How a stage is connected to the buffers that its program declares, in this
// order.
constexpr struct {
  // Also the index into the result of GetBufferNamesByType(). As buffers are added when first
  // named, the order of the rows decides the order of new buffers: a program's outputs come before
  // its inputs.
  ProgramBufferType type;
  PipelineBuffer::Kind kind;
  // Accumulators and memories set both flags, which makes the stage a writer and a reader of the
  // same buffer.
  bool writes;
  bool reads;
} kConnections[] = {
    {IO_OUTPUT, PipelineBuffer::INPUT_OUTPUT, true, false},
    {IO_ACCUMULATOR, PipelineBuffer::ACCUMULATOR, true, true},
    {IO_INPUT, PipelineBuffer::INPUT_OUTPUT, false, true},
    {IO_LUT, PipelineBuffer::LUT, false, true},
    {IO_CONSTANTS, PipelineBuffer::CONSTANTS, false, true},
    {IO_LOCAL, PipelineBuffer::LOCAL, true, true},
    {IO_BLOCK_CONSTANTS, PipelineBuffer::BLOCK_CONSTANTS, false, true},
    {IO_GROUP_LOCAL, PipelineBuffer::GROUP_LOCAL, true, true},
};

// The buffers of a pipeline by the names that programs use.
class BufferFinder {
 public:
  explicit BufferFinder(Pipeline* pipeline) : pipeline_(*pipeline) {
    for (PipelineBuffer* buffer : pipeline->buffers()) {
      // Several programs can have a memory of the same name, so a name alone can't find the right
      // one. GetOrAddMemory() searches for them instead.
      if (!PipelineBuffer::IsMemory(buffer->kind())) {
        buffers_.emplace(buffer->program_buffer_name(), buffer);
      }
    }
  }

  // Images and tables have one name for all programs. The buffer may have
  // another kind only if nobody has said more than that it is an image.
  PipelineBuffer* GetOrAdd(const std::string& name, PipelineBuffer::Kind kind) {
    if (PipelineBuffer::IsMemory(kind)) return GetOrAddMemory(name, kind);
    // A reference to the entry in the map, so that a buffer added on the next line is also
    // remembered for later stages.
    PipelineBuffer*& buffer = buffers_[name];
    if (buffer == nullptr) buffer = pipeline_.AddBuffer(name, kind);
    // An image first seen as INPUT_OUTPUT becomes an ACCUMULATOR or LUT when a later program says
    // so. In the other order the more specific kind stays, since it is no longer INPUT_OUTPUT
    // here.
    if (buffer->kind() == PipelineBuffer::INPUT_OUTPUT) buffer->set_kind(kind);
    return buffer;
  }

 private:
  PipelineBuffer* GetOrAddMemory(const std::string& name,
                                 PipelineBuffer::Kind kind) {
    for (PipelineBuffer* buffer : pipeline_.buffers()) {
      // A memory without a writer was given up by Disconnect() and can be used again. One that
      // still has a writer belongs to another program, even if name and kind are the same. The
      // caller must connect the writer at once, or the next program would get the same memory.
      if (buffer->kind() == kind && buffer->program_buffer_name() == name &&
          buffer->writers().empty()) {
        return buffer;
      }
    }
    return pipeline_.AddBuffer(name, kind);
  }

  // Not owned, so the pipeline must outlive the finder.
  Pipeline& pipeline_;
  std::map<std::string, PipelineBuffer*> buffers_;
};

void Disconnect(PipelineStage* stage) {
  // A copy, because disconnecting works on both sides and changes the stage's own list during the
  // loop. The same holds for the inputs below.
  const std::vector<PipelineBuffer*> outputs = stage->output_buffers();
  for (PipelineBuffer* buffer : outputs) {
    VLOG(2) << "Disconnect output buffer " << buffer->name() << " for stage "
            << stage->name();
    buffer->DisconnectWriter(stage);
  }
  const std::vector<PipelineBuffer*> inputs = stage->input_buffers();
  for (PipelineBuffer* buffer : inputs) {
    VLOG(2) << "Disconnect input buffer " << buffer->name() << " for stage "
            << stage->name();
    buffer->DisconnectReader(stage);
  }
}

void ConnectComputeStage(PipelineStage* stage, BufferFinder* buffers) {
  const std::vector<std::set<std::string>> names =
      stage->program()->GetBufferNamesByType();
  for (const auto& [type, kind, writes, reads] : kConnections) {
    for (const std::string& name : names[type]) {
      PipelineBuffer* const buffer = buffers->GetOrAdd(name, kind);
      if (writes) buffer->ConnectWriter(stage);
      if (reads) buffer->ConnectReader(stage);
    }
  }
}

bool IsConfiguredTransfer(const PipelineStage* stage) {
  return stage->IsDmaStage() && !stage->IsSkipConfigureDmaStage();
}

util::Status ConnectDmaStage(PipelineStage* stage, BufferFinder* buffers) {
  const std::string& input = stage->dma_operation()->input_name;
  const std::string& output = stage->dma_operation()->output_name;
  // A transfer has the image processor on one side only, so exactly one of the names must be set.
  // Both empty and both set are refused.
  if (input.empty() == output.empty()) {
    return util::MakeInvalidArgumentStatus()
           << (input.empty() ? "Input DMA stage has no consumer: "
                             : "DMA stage has both an input and an output: ")
           << *stage;
  }
  if (output.empty()) {
    buffers->GetOrAdd(input, PipelineBuffer::INPUT_OUTPUT)
        ->ConnectReader(stage);
    return util::OkStatus();
  }
  // Programs are connected first, so a table or constant already has its kind here, and asking for
  // a plain image doesn't change it.
  PipelineBuffer* const buffer =
      buffers->GetOrAdd(output, PipelineBuffer::INPUT_OUTPUT);
  buffer->ConnectWriter(stage);
  // Counted after connecting, so the stage itself is included and the error names the later of two
  // transfers. Those that skip their configuration may share the buffer.
  if (std::count_if(buffer->writers().begin(), buffer->writers().end(),
                    IsConfiguredTransfer) > 1) {
    return util::MakeInvalidArgumentStatus()
           << "Second transfer into a buffer: " << *stage;
  }
  return util::OkStatus();
}

constexpr char kStaysInProcessor[] =
    "A transfer reads what stays in the processor: ";

// Compilation asks who writes a buffer, and whether a table is loaded before
// the pipeline runs. Local buffers belong to their program.
util::Status CheckConnections(const PipelineBuffer& buffer) {
  const bool is_local = PipelineBuffer::IsMemory(buffer.kind());
  const auto num_writers =
      std::count_if(buffer.writers().begin(), buffer.writers().end(),
                    [](const PipelineStage* stage) {
                      // Stages with programs count as well, unlike in IsConfiguredTransfer(): two
                      // programs that write the same image are refused.
                      return !stage->IsSkipConfigureDmaStage();
                    });
  if (num_writers > 1 && !is_local) {
    return util::MakeInvalidArgumentStatus()
           << "Multiple writers found that are not skipped dma stages. "
           << buffer << ": one stage writes " << buffer.program_buffer_name()
           << ", not "
           << absl::StrJoin(buffer.writers(), " and ",
                            [](std::string* text, const PipelineStage* stage) {
                              absl::StrAppend(
                                  text, stage->program_or_operation_name());
                            });
  }
  // Typically a table that one transfer loads and another is meant to store. Images may pass
  // straight from transfer to transfer.
  if (!buffer.IsImage() && buffer.HasDmaReader() && buffer.HasDmaWriter()) {
    return util::MakeInvalidArgumentStatus() << kStaysInProcessor << buffer;
  }
  return util::OkStatus();
}

util::Status CheckDmaStage(const Pipeline& pipeline,
                           const PipelineStage& stage) {
  // Producers and consumers are known only after ReconnectStages(), so this check has to follow
  // it.
  if (stage.IsInputDmaStage()) {
    if (!stage.ConsumerStages().empty()) return util::OkStatus();
    return util::MakeInvalidArgumentStatus()
           << "Input DMA stage has no consumer: " << stage
           << ". No program reads " << stage.dma_operation()->output_name;
  }
  if (!stage.ProducerStages().empty()) return util::OkStatus();
  // Whoever stores there may have meant an image.
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    // A transfer never gets a program's memory but a new image of the same name, which nobody
    // writes. If a buffer of that name does have a writer, such as a LOCAL one, it explains the
    // mistake better than a missing producer.
    if (buffer->program_buffer_name() != stage.dma_operation()->input_name ||
        buffer->writers().empty()) {
      continue;
    }
    return util::MakeInvalidArgumentStatus() << kStaysInProcessor << *buffer;
  }
  return util::MakeInvalidArgumentStatus()
         << "Ouptut DMA stage has no producer: " << stage
         << ". No program writes " << stage.dma_operation()->input_name;
}

// What programs say about the buffer's place. All must say the same.
util::Status ImportPreferredMapping(PipelineBuffer* buffer) {
  for (const auto* stages : {&buffer->readers(), &buffer->writers()}) {
    for (const PipelineStage* stage : *stages) {
      const std::string& name = buffer->program_buffer_name();
      if (stage->IsDmaStage() || !stage->program()->IsLineBufferMapped(name)) {
        continue;
      }
      const LineBufferMapping& mapping =
          stage->program()->GetLineBufferMapping(name);
      const LineBufferMapping& old = buffer->preferred_mapping();
      // The first mapping is taken as it is, and later ones must agree with it. A mapping kept
      // from an earlier connection counts too, so reconnected programs can't move a placed buffer
      // to another line buffer.
      if ((old.size.IsValid() || old.IsAllocated()) &&
          !IsSameLineBuffer(mapping, old)) {
        return util::MakeInvalidArgumentStatus()
               << "Inconsistent mappings for pipeline buffer: " << *buffer
               << ". Previously specified mapping: " << old
               << ", other specified mapping: " << mapping;
      }
      // Agreement covers the line buffer and not every detail, so the last mapping stays. Writers
      // come after readers and therefore have the last word.
      buffer->set_preferred_mapping(mapping);
    }
  }
  return util::OkStatus();
}

// A program can have its buffers spread over several pools: "__in:2:4".
util::Status ApplyLineBufferSpanningOption(PipelineBuffer* buffer) {
  const std::vector<std::string> fields = buffer->FindOption(kLbpSpanning);
  if (fields.empty()) return util::OkStatus();
  // The name, the width of the slice id and its lowest bit. "__mid:2:1" gives 1 << 2 = 4 slices,
  // with the id starting at bit 1. Missing fields, text that is no number and unsupported widths
  // all end in the error below.
  if (fields.size() == 3) {
    const auto id_width = base::ParseInteger<int32_t>(fields[1], 10);
    const auto id_lsb = base::ParseInteger<int32_t>(fields[2], 10);
    if (id_width.has_value() && id_lsb.has_value() &&
        LineBufferMapping::IsSliceIdSupported(*id_width, *id_lsb)) {
      buffer->SetSlices(*id_width, *id_lsb);
      return util::OkStatus();
    }
  }
  return util::MakeInvalidArgumentStatus()
         << kLbpSpanning << " has no width and position of slices for "
         << *buffer;
}

}  // namespace

void AddDmaStagesForPrograms(Pipeline* pipeline) {
  // Buffers come into being when stages are connected, so this must run before FinalizePipeline().
  CHECK(pipeline->buffers().empty());
  std::set<std::string> filled;
  for (const PipelineStage* stage : pipeline->dma_stages()) {
    filled.insert(stage->dma_operation()->output_name);
  }
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    const std::vector<std::set<std::string>> names =
        stage->program()->GetBufferNamesByType();
    for (const ProgramBufferType type :
         {IO_CONSTANTS, IO_LUT, IO_BLOCK_CONSTANTS}) {
      for (const std::string& name : names[type]) {
        // Already brought by a given transfer, or added for an earlier program. Programs that
        // share a table thus share one transfer.
        if (!filled.insert(name).second) continue;
        // Its buffer stays unset, which is how SetPreloadBufferLists() recognizes what is loaded
        // in advance.
        auto operation = std::make_unique<DmaOperation>();
        operation->name = operation->output_name = name;
        pipeline->AddDmaStage(std::move(operation));
      }
    }
  }
  // Last, so that the lists include the transfers just added.
  SetPreloadBufferLists(pipeline);
}

void SetPreloadBufferLists(Pipeline* pipeline) {
  std::set<std::string> loaded;
  for (const PipelineStage* stage : pipeline->dma_stages()) {
    const DmaOperation& operation = *stage->dma_operation();
    if (operation.buffer.has_value()) continue;
    CHECK(!operation.output_name.empty()) << operation.name;
    loaded.insert(operation.output_name);
  }
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    const std::set<std::string> names = stage->program()->GetBufferNames();
    std::vector<std::string> list;
    // Needs both ranges sorted, which the sets ensure. With __k loaded, a program that uses __k
    // and __mid gets the list "__k", and one that uses neither table nor constant gets an empty
    // list.
    std::set_intersection(loaded.begin(), loaded.end(), names.begin(),
                          names.end(), std::back_inserter(list));
    ProgramProperties& properties = stage->program()->properties();
    if (properties.HasStringProperty(kPreloadBufferList)) {
      LOG(INFO) << "WARNING: Over-writing existing preload buffer list.";
    }
    properties.SetStringProperty(kPreloadBufferList, std::move(list));
  }
}

util::Status FinalizePipeline(Pipeline* pipeline) {
  // Both checks below look at finished connections, so nothing can be checked earlier. They cover
  // the whole pipeline, and ReconnectStages() alone doesn't make them.
  RETURN_IF_ERROR(ReconnectStages(pipeline->stages(), pipeline));
  for (const PipelineStage* stage : pipeline->dma_stages()) {
    RETURN_IF_ERROR(CheckDmaStage(*pipeline, *stage));
  }
  for (const PipelineBuffer* buffer : pipeline->buffers()) {
    RETURN_IF_ERROR(CheckConnections(*buffer));
  }
  return util::OkStatus();
}

util::Status ReconnectStages(const std::vector<PipelineStage*>& stages,
                             Pipeline* pipeline) {
  // Knows the buffers that are there already, so stages connected again find their old ones by
  // name instead of adding new ones.
  BufferFinder buffers(pipeline);
  for (PipelineStage* stage : stages) {
    VLOG(2) << "Resolve buffers for " << *stage;
    // All stages let go before the first is connected. Otherwise memories would still look taken,
    // and old writers would be counted with the new.
    Disconnect(stage);
  }
  for (PipelineStage* stage : stages) {
    if (stage->IsDmaStage()) continue;
    stage->program()->set_pipeline(pipeline);
    ConnectComputeStage(stage, &buffers);
  }
  for (PipelineStage* stage : stages) {
    if (!stage->IsDmaStage()) continue;
    RETURN_IF_ERROR(ConnectDmaStage(stage, &buffers));
  }
  // Only now, since a stage's dependencies rest on connections that stages later in the list may
  // have added.
  for (PipelineStage* stage : stages) stage->InitializeBufferDependencies();
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    // Before the spanning option, because taking over a mapping also sets the number of slices and
    // would undo what the option asks for.
    RETURN_IF_ERROR(ImportPreferredMapping(buffer));
    RETURN_IF_ERROR(ApplyLineBufferSpanningOption(buffer));
  }
  return pipeline->ComputeTopologicalOrder();
}

}  // namespace korvane
