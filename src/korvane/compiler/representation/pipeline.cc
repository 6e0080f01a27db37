/*
 * Builds and edits the graph of stages and buffers and answers questions about it as a whole. One
 * list owns the nodes, while the stage, buffer and order lists hold plain pointers into it, so
 * adding and removing must keep them in step. The programs hang from the compute stages without
 * being owned. The topological order and the dump locations are snapshots: stages added later
 * aren't in them until they are computed again.
 */
#include "korvane/compiler/representation/pipeline.h"

#include <algorithm>
#include <iterator>
#include <tuple>
#include <utility>

#include "base/check.h"
#include "korvane/compiler/representation/pipeline_util.h"
#include "korvane/compiler/representation/program_clone.h"
#include "korvane/compiler/representation/program_pass.h"
#include "util/task/status_builder.h"

namespace korvane {
namespace {

// Null if there is none.
template <typename Node, typename Predicate>
Node* FindNode(const std::vector<Node*>& nodes, Predicate predicate) {
  const auto found = std::find_if(nodes.begin(), nodes.end(), predicate);
  return found == nodes.end() ? nullptr : *found;
}

std::string JoinNames(const std::vector<PipelineStage*>& stages) {
  std::string names;
  for (const PipelineStage* stage : stages) {
    names += (names.empty() ? "" : ", ") + stage->program_or_operation_name();
  }
  return names;
}

// Walks through all stages instead of stopping at the first match, so that a second one is caught.
// The member pointer selects which of the operation's strings is compared.
PipelineStage* FindUniqueDmaStage(const std::vector<PipelineStage*>& stages,
                                  std::string DmaOperation::*field,
                                  std::string_view name) {
  PipelineStage* result = nullptr;
  for (PipelineStage* stage : stages) {
    if (stage->dma_operation()->*field != name) continue;
    CHECK(result == nullptr) << "Second DMA stage for " << name;
    result = stage;
  }
  return result;
}

// Keeps the counter above every id handed out, so kNextId can't meet one that a caller chose. With
// the counter at 2, an explicit 7 is returned and moves it to 8; an explicit 3 after that leaves
// it at 8. Other negative ids are fatal.
int32_t TakeId(int32_t id, int32_t* next_id) {
  if (id == Pipeline::kNextId) id = *next_id;
  CHECK_GE(id, 0);
  *next_id = std::max(*next_id, id + 1);
  return id;
}

bool NamesProcessor(const PipelineStage* stage) {
  // A property of -1 counts as no processor, just like a missing one.
  const ProgramProperties& properties = stage->program()->properties();
  return properties.HasIntegerProperty(kMappedStpId) &&
         properties.GetIntegerProperty(kMappedStpId) != -1;
}

bool HasManualRegions(const PipelineStage* stage) {
  return !stage->program()->manual_buffer_image_regions().empty();
}

template <typename Predicate>
int64_t Count(const std::vector<PipelineStage*>& stages, Predicate predicate) {
  return std::count_if(stages.begin(), stages.end(), predicate);
}

template <typename Visitor>
void ForEachOutput(const std::vector<PipelineStage*>& compute_stages,
                   Visitor visit) {
  for (const PipelineStage* stage : compute_stages) {
    for (const Instruction* instruction : stage->program()->instructions()) {
      for (const Operand* output : instruction->Outputs()) {
        visit(*stage, *instruction, *output);
      }
    }
  }
}

}  // namespace

bool operator<(const DumpLocation& a, const DumpLocation& b) {
  return std::tie(a.program_name, a.instruction_id, a.operand_text) <
         std::tie(b.program_name, b.instruction_id, b.operand_text);
}

PipelineStage* Pipeline::AddStage(Program* program, int32_t stage_id) {
  PipelineStage* const stage =
      AddNode(std::make_unique<PipelineStage>(TakeStageId(stage_id), program));
  stages_.push_back(stage);
  compute_stages_.push_back(stage);
  return stage;
}

PipelineStage* Pipeline::AddDmaStage(std::unique_ptr<DmaOperation> operation,
                                     int32_t stage_id) {
  PipelineStage* const stage = AddNode(std::make_unique<PipelineStage>(
      TakeStageId(stage_id), std::move(operation)));
  stages_.push_back(stage);
  dma_stages_.push_back(stage);
  return stage;
}

PipelineBuffer* Pipeline::AddBuffer(std::string_view program_buffer_name,
                                    PipelineBuffer::Kind kind,
                                    int32_t buffer_id) {
  // With kNextId this finds nothing, as TakeId lets no negative id through.
  CHECK(FindBufferById(buffer_id) == nullptr) << buffer_id;
  PipelineBuffer* const buffer = AddNode(
      std::make_unique<PipelineBuffer>(TakeId(buffer_id, &next_buffer_id_),
                                       std::string(program_buffer_name), kind));
  buffers_.push_back(buffer);
  return buffer;
}

// The stage must leave the lists before it is freed, or they would keep a dangling pointer.
// ReleasePrograms no longer reaches its program afterwards.
void Pipeline::RemoveNode(PipelineStage* stage) {
  Remove(stage, &stages_);
  Remove(stage, stage->IsDmaStage() ? &dma_stages_ : &compute_stages_);
  Remove(stage, &topological_order_);
  DeleteNode(stage);
}

void Pipeline::RemoveNode(PipelineBuffer* buffer) {
  Remove(buffer, &buffers_);
  DeleteNode(buffer);
}

// A stage that already has a processor is fatal. Both stages end up marked as cloned. The buffer
// dependencies are copied, but connecting the clone to buffers is left to the caller.
PipelineStage* Pipeline::CloneComputeStage(PipelineStage* stage,
                                           int32_t clone_number) {
  CHECK(!stage->HasMappedIpuNode()) << *stage;
  PipelineStage* const clone =
      AddStage(CloneProgram(*stage->program(), clone_number).release());
  clone->set_is_merged(stage->is_merged());
  clone->buffer_dependencies() = stage->buffer_dependencies();
  stage->set_is_cloned(true);
  clone->set_is_cloned(true);
  return clone;
}

// The copy gets a new id and no connections. Of the mapping, only the width and position of the
// slice id are carried over, not the choice of a line buffer.
PipelineBuffer* Pipeline::CloneBuffer(PipelineBuffer* buffer) {
  PipelineBuffer* const clone =
      AddBuffer(buffer->program_buffer_name(), buffer->kind());
  const common::hardware::LineBufferAddress& address =
      buffer->preferred_mapping().address;
  clone->set_padding(buffer->padding());
  clone->SetSlices(address.slice_id_width, address.slice_id_lsb);
  buffer->set_is_cloned(true);
  clone->set_is_cloned(true);
  return clone;
}

PipelineStage* Pipeline::FindStageById(int32_t stage_id) const {
  return FindNode(stages_, [stage_id](const PipelineStage* stage) {
    return stage->stage_id() == stage_id;
  });
}

PipelineBuffer* Pipeline::FindBufferById(int32_t buffer_id) const {
  return FindNode(buffers_, [buffer_id](const PipelineBuffer* buffer) {
    return buffer->buffer_id() == buffer_id;
  });
}

// Takes the first match in the order of adding. A clone shares the name of its original but is
// added later, so the original comes first.
PipelineBuffer* Pipeline::FindBufferByProgramBufferName(
    std::string_view name) const {
  return FindNode(buffers_, [name](const PipelineBuffer* buffer) {
    return !PipelineBuffer::IsMemory(buffer->kind()) &&
           buffer->program_buffer_name() == name;
  });
}

PipelineStage* Pipeline::FindStageByProgram(const Program* program) const {
  return FindNode(compute_stages_, [program](const PipelineStage* stage) {
    return stage->program() == program;
  });
}

// What fills the buffer has it as its output, hence the match on output_name; FindOutputDmaStage
// is the mirror image.
PipelineStage* Pipeline::FindInputDmaStage(std::string_view buffer_name) const {
  return FindUniqueDmaStage(dma_stages_, &DmaOperation::output_name,
                            buffer_name);
}

PipelineStage* Pipeline::FindOutputDmaStage(
    std::string_view buffer_name) const {
  return FindUniqueDmaStage(dma_stages_, &DmaOperation::input_name,
                            buffer_name);
}

PipelineStage* Pipeline::FindDmaStage(std::string_view name) const {
  return FindUniqueDmaStage(dma_stages_, &DmaOperation::name, name);
}

// The stages stay, but without programs. Methods that look into these, such as GetProgramType or
// IsMapped, must not be called on them any more.
void Pipeline::ReleasePrograms() {
  for (PipelineStage* stage : compute_stages_) {
    delete stage->program();
    stage->ForgetProgram();
  }
}

void Pipeline::DefineSymbolInAllPrograms(std::string_view name, int64_t value) {
  for (const PipelineStage* stage : compute_stages_) {
    stage->program()->DefineSymbol(name, value);
  }
}

ProgramType Pipeline::GetProgramType() const {
  if (compute_stages_.empty()) return PROGRAM_NONE;
  const ProgramType type = compute_stages_.front()->program()->Type();
  for (const PipelineStage* stage : compute_stages_) {
    CHECK_EQ(type, stage->program()->Type())
        << "Mixed program type detected in the pipeline.";
  }
  return type;
}

bool Pipeline::HasManualImageRegionOverrides() const {
  // Collects the stages without regions, to name them in the message. With regions in two of three
  // programs, one stage is left here: 1 < 3 means that some have regions, and the stage left over
  // makes the check fail. With regions in none, 3 < 3 is false. CheckManualMapping reports such a
  // mix as a status instead.
  std::vector<PipelineStage*> others;
  std::copy_if(compute_stages_.begin(), compute_stages_.end(),
               std::back_inserter(others), [](const PipelineStage* stage) {
                 return !HasManualRegions(stage);
               });
  const bool has_any = others.size() < compute_stages_.size();
  CHECK(!has_any || others.empty())
      << "has partial manual buffer image region overrides.  "
      << "This is not yet supported: no .buffer_image_region in "
      << JoinNames(others);
  return has_any;
}

// Numbers the names in the order of their first appearance. If one program has "in" and "tmp" and
// the next has "tmp" and "out", they get 0, 1 and 1, 2, so both agree on "tmp".
void Pipeline::AssignBufferIndices() {
  std::map<std::string, int32_t> indices;
  for (const PipelineStage* stage : compute_stages_) {
    Program* const program = stage->program();
    // A VISA program that lists no buffers yet is preprocessed first, or the loop below would find
    // nothing to number.
    if (program->buffers().empty() && program->Type() == PROGRAM_VISA) {
      RunProgramPass(ProgramPass::kPreprocess, program);
    }
    for (ProgramBuffer& buffer : program->buffers()) {
      const auto count = static_cast<int32_t>(indices.size());
      // emplace leaves a known name alone and returns its entry, so the count is used for new
      // names only.
      buffer.line_buffer.address.lb_id =
          indices.emplace(buffer.name, count).first->second;
    }
  }
}

base::Graph<PipelineStage*> Pipeline::BuildStageGraph() const {
  base::Graph<PipelineStage*> graph(stages_);
  for (PipelineStage* stage : stages_) {
    for (PipelineStage* consumer : stage->ConsumerStages()) {
      graph.AddEdge(stage, consumer);
    }
  }
  return graph;
}

// Without a cycle, the mapping isn't checked here. An unmapped pipeline with a cycle gets an error
// and keeps its previous order.
util::Status Pipeline::ComputeTopologicalOrder() {
  const base::Graph<PipelineStage*> graph = BuildStageGraph();
  if (!graph.HasCycle()) {
    topological_order_ = graph.TopologicalOrder();
    return util::OkStatus();
  }
  if (!IsMapped()) {
    return util::MakeInvalidArgumentStatus()
           << "Pipeline shouldn't have cycles except in HISA path. Each waits "
              "for another one: "
           << JoinNames(graph.StronglyConnectedComponents().front());
  }
  // In a cycle no order can put every producer first, so the order of adding takes its place. It
  // is set even if the check then fails.
  topological_order_ = stages_;
  return CheckManualMapping();
}

// One program with a processor is enough; CheckManualMapping rejects the pipeline if others have
// none.
bool Pipeline::IsMapped() const {
  return Count(compute_stages_, NamesProcessor) > 0;
}

util::Status Pipeline::CheckManualMapping() const {
  const auto num_stages = static_cast<int64_t>(compute_stages_.size());
  const int64_t num_mapped = Count(compute_stages_, NamesProcessor);
  if (num_mapped > 0 && num_mapped < num_stages) {
    return util::InvalidArgumentError(
        "partial mapping is not yet supported: only some programs name a "
        "processor");
  }
  // Here either all programs name a processor or none does, and num_mapped > 0 tells which. In the
  // first case each buffer that needs a line buffer must have one, in the second none may. The
  // buffers must be connected by now, since RequiresLineBuffer looks at their writers and readers.
  for (const PipelineBuffer* buffer : buffers_) {
    if (buffer->RequiresLineBuffer() &&
        buffer->IsAllocated() != (num_mapped > 0)) {
      return util::MakeInvalidArgumentStatus()
             << (num_mapped > 0
                     ? "partial mapping is not yet supported"
                     : "mapping information should not be specified in "
                       "affinity mapping.")
             << " Processors and line buffers must be chosen together: "
             << *buffer;
    }
  }
  const int64_t num_regions = Count(compute_stages_, HasManualRegions);
  if (num_regions > 0 && num_regions < num_stages) {
    return util::InvalidArgumentError(
        "has partial manual buffer image region overrides.  "
        "This is not yet supported");
  }
  return util::OkStatus();
}

// Starts afresh on each call. If several outputs carry the same operand id, the one visited last
// is kept.
void Pipeline::RecordDumpLocations() {
  dump_locations_.clear();
  ForEachOutput(compute_stages_, [this](const PipelineStage& stage,
                                        const Instruction& instruction,
                                        const Operand& output) {
    dump_locations_[output.id()] = {stage.program()->name(), instruction.id(),
                                    output.ToString()};
  });
}

// Matches outputs by operand id with the last recording: the key is the old place, the value the
// new one. Operands not recorded are skipped, and recorded ones that no program writes any more
// are absent.
std::map<DumpLocation, DumpLocation> Pipeline::TranslateDumpLocations() const {
  std::map<DumpLocation, DumpLocation> translated;
  ForEachOutput(compute_stages_, [&](const PipelineStage& stage,
                                     const Instruction& instruction,
                                     const Operand& output) {
    const auto found = dump_locations_.find(output.id());
    if (found == dump_locations_.end()) return;
    const IpuNode* const processor = stage.GetMappedIpuNode();
    // On a mapped stage the hardware number replaces the program name, so "blur" on processor 3
    // becomes "3".
    translated[found->second] = {
        processor == nullptr ? stage.program()->name()
                             : std::to_string(processor->hardware_number()),
        instruction.id(), output.ToString()};
  });
  return translated;
}

// When the list grows, only the unique_ptrs move and not the nodes, so the plain pointers in the
// other lists stay valid.
template <typename Node>
Node* Pipeline::AddNode(std::unique_ptr<Node> node) {
  Node* const result = node.get();
  nodes_.push_back(std::move(node));
  return result;
}

// The node must have left the other lists before. One that this pipeline doesn't own is fatal.
void Pipeline::DeleteNode(const PipelineNode* node) {
  const auto found = std::find_if(
      nodes_.begin(), nodes_.end(),
      [node](const auto& candidate) { return candidate.get() == node; });
  CHECK(found != nodes_.end());
  nodes_.erase(found);
}

int32_t Pipeline::TakeStageId(int32_t stage_id) {
  CHECK(FindStageById(stage_id) == nullptr) << stage_id;
  return TakeId(stage_id, &next_stage_id_);
}

// Null means only that the program has no pipeline. The lookup passes over memories, so the name
// of one is fatal like an unknown name, unless an image or table shares it.
PipelineBuffer* PipelineBufferOf(const Program& program,
                                 std::string_view name) {
  if (program.pipeline() == nullptr) return nullptr;
  PipelineBuffer* const buffer =
      program.pipeline()->FindBufferByProgramBufferName(name);
  CHECK(buffer != nullptr) << name << " of " << program.name();
  return buffer;
}

common::hardware::BufferPadding GetBufferPadding(const Program& program,
                                                 std::string_view name) {
  const PipelineBuffer* const buffer = PipelineBufferOf(program, name);
  return buffer == nullptr ? common::hardware::BufferPadding()
                           : buffer->padding();
}

}  // namespace korvane
