/*
 * Fuses compute stages, so that images between them can turn into registers or local arrays.
 * Transform reads the hints, merges siblings and then producers with consumers until no pair is
 * left, checks that hinted stages came together and orders the pipeline anew. Searches collect
 * pairs that pass a test, and MergePairs tests them again before it fuses them. A refusal leaves
 * its reason with the hints for that pair, where the final check finds it. The first stage of a
 * pair survives; the second is removed and its program deleted.
 */
#include "korvane/compiler/mapping/pipeline_stage_merger.h"

#include <algorithm>

#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/core_memory_mapper.h"
#include "korvane/compiler/translation/kernel_fusion.h"
#include "korvane/compiler/translation/local_buffer_promotion.h"
#include "korvane/compiler/translation/mirrored_blocks.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/program_util.h"
#include "korvane/compiler/translation/util/shared_elements.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using common::hardware::PaddingMethod;

constexpr char kMergeGroup[] = "__hint_stage_merge_group";

// A merged stage still answers to the names of its parts.
std::vector<std::string> MergeNames(const PipelineStage& stage) {
  // A name like "a . b" gives a and b: empty pieces are dropped and spaces around the others
  // removed.
  std::vector<std::string> names =
      absl::StrSplit(stage.program()->name(), '.', absl::SkipWhitespace());
  for (std::string& name : names) absl::StripAsciiWhitespace(&name);
  return names;
}

// Takes the first stage that has the name among its parts, or gives null if there is none.
PipelineStage* FindStageByMergeName(const Pipeline& pipeline,
                                    const std::string& name) {
  for (PipelineStage* stage : pipeline.compute_stages()) {
    const std::vector<std::string> names = MergeNames(*stage);
    if (std::find(names.begin(), names.end(), name) != names.end()) {
      return stage;
    }
  }
  return nullptr;
}

// Sums are finished once the program has gone over all that they add up, and
// are others where it goes further for neighbours.
bool AddsUp(const Program& program) {
  return std::any_of(program.instructions().begin(),
                     program.instructions().end(),
                     [](const Instruction* instruction) {
                       return (instruction->Meta() & META_ACCUMULATE) != 0;
                     });
}

// A merged program would read before the end of an if or a loop brings the last
// value.
bool WritesInBlocks(const Program& program, const std::string& buffer_name) {
  const std::vector<Instruction*> accesses =
      FindHighLevelAccesses(program, buffer_name);
  // An output outside of blocks has no block head. Reads don't matter here, wherever they are.
  return std::any_of(accesses.begin(), accesses.end(),
                     [](const Instruction* access) {
                       return access->Opcode() == OPCODE_output &&
                              access->block_head() != nullptr;
                     });
}

// --- Alignments

bool CanShareAlignment(const Program& one, const Program& two) {
  // With one alignment or none there is nothing to reconcile. Two can be combined by their common
  // multiple, but only if neither has an offset.
  if (!one.HasStartAddressAlignment() || !two.HasStartAddressAlignment()) {
    return true;
  }
  const auto has_offset = [](const StartAddressAlignment& alignment) {
    return alignment.x_offset != 0 || alignment.y_offset != 0;
  };
  return !has_offset(one.GetStartAddressAlignment()) &&
         !has_offset(two.GetStartAddressAlignment());
}

void ShareAlignment(Program* one, Program* two) {
  if (!one->HasStartAddressAlignment() || !two->HasStartAddressAlignment()) {
    return;
  }
  const StartAddressAlignment a = one->GetStartAddressAlignment();
  const StartAddressAlignment b = two->GetStartAddressAlignment();
  // Multiples of 4 and multiples of 6 meet at multiples of 12, which suit both programs. The
  // offsets can be 0, since CanShareAlignment has refused others.
  const StartAddressAlignment both = {
      static_cast<int32_t>(base::LeastCommonMultiple(a.x, b.x)),
      static_cast<int32_t>(base::LeastCommonMultiple(a.y, b.y)), 0, 0};
  one->SetStartAddressAlignment(both);
  two->SetStartAddressAlignment(both);
}

// --- Buffers

bool HaveCommonBuffer(const std::vector<PipelineBuffer*>& some,
                      const std::vector<PipelineBuffer*>& others) {
  // Compares pointers, not names. If either list is empty, nothing is common.
  return std::find_first_of(some.begin(), some.end(), others.begin(),
                            others.end()) != some.end();
}

// Whether a program reads at a scale that is only known when it runs. Nobody
// can rewrite that for other positions, as neighbours need.
bool HasLateScale(const Program& program) {
  const auto& instructions = program.instructions();
  return std::any_of(
      instructions.begin(), instructions.end(), [](const Instruction* access) {
        // Both scales must be constant; a single late one makes the whole program count as late.
        return IsImageAccess(access) &&
               !(access->HasConstantInput(GRID_INPUT_X + GRID_SCALE) &&
                 access->HasConstantInput(GRID_INPUT_Y + GRID_SCALE));
      });
}

// A program has one ratio for all that it reads of an image.
bool ReadAtSameRatios(const PipelineStage& one, const PipelineStage& two) {
  // A buffer that the other stage doesn't read can't conflict, so going through the inputs of one
  // side is enough.
  return std::all_of(one.input_buffers().begin(), one.input_buffers().end(),
                     [&](const PipelineBuffer* buffer) {
                       return !two.HasInputBuffer(buffer) ||
                              buffer->GetProgramBuffer(&one).SameRatio(
                                  buffer->GetProgramBuffer(&two));
                     });
}

// Whether a program lets each lane choose which component it reads.
bool ChoosesComponents(const Program& program, const std::string& buffer_name) {
  const std::vector<Instruction*> accesses =
      FindHighLevelAccesses(program, buffer_name);
  return std::any_of(accesses.begin(), accesses.end(),
                     [](const Instruction* access) {
                       // A scalar index is the same for all lanes, while another kind can differ
                       // from lane to lane.
                       return !access->Input(GRID_INPUT_Z)->IsScalar();
                     });
}

// Such lanes only see what is around one sheet. What two programs use of an
// image can be further apart.
bool ShareChosenComponents(const Program& one, const Program& two) {
  return std::any_of(one.buffers().begin(), one.buffers().end(),
                     [&](const ProgramBuffer& buffer) {
                       // It is enough that one of the two chooses, provided that both use the
                       // buffer.
                       return two.FindBuffer(buffer.name) != nullptr &&
                              (ChoosesComponents(one, buffer.name) ||
                               ChoosesComponents(two, buffer.name));
                     });
}

// Whether both mirror the blocks of an image alike: a program does so wherever
// it reads the image, or nowhere.
bool MirrorAlike(const Program& one, const Program& two) {
  return std::all_of(
      one.buffers().begin(), one.buffers().end(),
      [&](const ProgramBuffer& buffer) {
        const auto here = FindHighLevelAccesses(one, buffer.name);
        const auto there = FindHighLevelAccesses(two, buffer.name);
        // One access can speak for its program, as it mirrors everywhere or nowhere. A program
        // that doesn't access the image has nothing to disagree about.
        return here.empty() || there.empty() ||
               translation::AreMirroredAlike(*here.front(), *there.front());
      });
}

// Whether the tables and memories of both find room together. Some registers
// live there, too.
bool FitIntoMemory(const common::hardware::StencilProcessorDescription& stp,
                   const Program& one, const Program& two) {
  constexpr int32_t kRegisters = 16;
  int64_t free_in_lanes = stp.private_memory_entries - kRegisters;
  int64_t free_scalars =
      stp.scalar_memory_entries + stp.const_memory_entries - kRegisters;
  // Constants draw on the scalar budget, local memories and tables on that of the lanes. Other
  // types take nothing here.
  const auto place = [&](const ProgramBuffer& buffer) {
    const int64_t entries = buffer.max_z - buffer.min_z + 1;
    if (buffer.type == IO_CONSTANTS) free_scalars -= entries;
    if (buffer.type == IO_LOCAL) free_in_lanes -= entries;
    if (buffer.type == IO_LUT) {
      // Tables are spread over partitions and the lanes of a group, rounded up: 300 entries in one
      // partition with groups of 16 lanes take 19 per lane.
      free_in_lanes -=
          base::CeilOfRatio(entries, translation::CountTablePartitions(buffer) *
                                         stp.lane_group_size());
    }
  };
  for (const ProgramBuffer& buffer : one.buffers()) place(buffer);
  for (const ProgramBuffer& buffer : two.buffers()) {
    // A buffer that both know was counted with the first program. If the first writes it and the
    // second indexes it dynamically, an array is added: three components at a scale of 2 by 2 take
    // 12 entries in each lane.
    const ProgramBuffer* const shared = one.FindBuffer(buffer.name);
    if (shared == nullptr) {
      place(buffer);
    } else if (shared->IsOutputType() && buffer.is_indexed_dynamically) {
      // An array takes the place of the image between them.
      free_in_lanes -=
          (buffer.max_z - buffer.min_z + 1) * buffer.x.scale * buffer.y.scale;
    }
  }
  return free_in_lanes >= 0 && free_scalars >= 0;
}

void MoveBuffers(PipelineStage* from, PipelineStage* to) {
  // The loops go over copies, because disconnecting takes buffers out of the stage's own lists.
  const std::vector<PipelineBuffer*> inputs = from->input_buffers();
  for (PipelineBuffer* buffer : inputs) {
    buffer->DisconnectReader(from);
    // Both stages may have read this image, and the remaining one must be its reader only once.
    if (!to->HasInputBuffer(buffer)) buffer->ConnectReader(to);
  }
  const std::vector<PipelineBuffer*> outputs = from->output_buffers();
  for (PipelineBuffer* buffer : outputs) {
    buffer->DisconnectWriter(from);
    // No such test is needed for writers, as pairs with a common output are refused beforehand. A
    // buffer between the two stages now has the remaining one as writer and as reader, which is
    // what UpdateConnections expects.
    buffer->ConnectWriter(to);
  }
}

bool IsAccessTo(const std::string& buffer_name, Opcode opcode,
                const Instruction* instruction) {
  return instruction->Opcode() == opcode &&
         GetIoBufferRecord(instruction).name == buffer_name;
}

// Whether a program reads single pixels of the buffer for all lanes.
bool IsReadAsScalar(const PipelineBuffer& buffer) {
  const auto is_scalar_broadcast = [](const Instruction* consumer) {
    return consumer->Opcode() == OPCODE_broadcast &&
           consumer->Output(0)->IsScalar();
  };
  for (const PipelineStage* reader : buffer.readers()) {
    // DMA stages have no program to search.
    if (reader->IsDmaStage()) continue;
    for (const Instruction* input : reader->program()->instructions()) {
      if (!IsAccessTo(buffer.program_buffer_name(), OPCODE_input, input)) {
        continue;
      }
      for (const Operand* value : input->Outputs()) {
        if (value->IsData() &&
            std::any_of(value->consumers().begin(), value->consumers().end(),
                        is_scalar_broadcast)) {
          return true;
        }
      }
    }
  }
  return false;
}

// Where positions share an element, all must see the value that it gets.
void BroadcastSharedElements(
    const common::hardware::StencilProcessorDescription& stp,
    const std::string& buffer_name, Program* program) {
  for (Instruction* output : program->instructions()) {
    if (!IsAccessTo(buffer_name, OPCODE_output, output)) continue;
    const ProgramBuffer& buffer = GetIoBufferRecord(output);
    // With a divisor of 2, positions 4 and 5 share element 2. An image would keep one value there,
    // but lanes that pass values on in registers would go on with two different ones.
    if (buffer.x.divisor == 1 && buffer.y.divisor == 1) continue;
    Operand* const value = output->Input(GRID_INPUT_VALUE);
    // A scalar is already the same for all lanes and needs no broadcast.
    if (!value->IsScalar()) {
      // Lanes exchange words. Readers take their bytes from there.
      InstructionModifiers modifiers = output->modifiers();
      if (output->width() < 16) modifiers = InstructionModifiers::Unsigned16();
      // The result has an operand of its own, so that other uses of the value still see what each
      // lane has computed.
      Operand* const shared =
          value->IsRegister() ? CreateOperandLike(value) : CreateTempOperand();
      SetInput(output, GRID_INPUT_VALUE,
               translation::Emitter(output, modifiers)
                   .EmitInto(shared, OPCODE_broadcast,
                             {value, 0, 0, buffer.x.divisor, buffer.y.divisor})
                   ->Output(0));
    }
    // Runs for scalars, too. Divisors larger than a sheet are cut down to its width or height.
    translation::AlignToSharedElements(
        std::min<int64_t>(buffer.x.divisor, stp.simd_width),
        std::min<int64_t>(buffer.y.divisor, stp.simd_height), program);
  }
}

// Arrays in the processor's memory that have taken the place of a buffer.
void AddLocalArrays(const std::string& buffer_name, PipelineStage* stage,
                    Pipeline* pipeline) {
  for (const ProgramBuffer& array : stage->program()->buffers()) {
    if (array.type != IO_LOCAL && array.type != IO_GROUP_LOCAL) continue;
    // The prefix keeps out the program's own arrays and those that replaced other buffers.
    if (!absl::StartsWith(array.name, buffer_name + ".localized.")) continue;
    PipelineBuffer* const buffer =
        pipeline->AddBuffer(array.name, PipelineBuffer::LOCAL);
    // One stage is both writer and reader, since both sides of the former buffer are now in its
    // program.
    buffer->ConnectWriter(stage);
    buffer->ConnectReader(stage);
  }
}

// Lets the pipeline know what has become of a buffer that the stage wrote and
// read.
void UpdateConnections(PipelineStage* stage, PipelineBuffer* buffer,
                       Pipeline* pipeline) {
  const std::string& name = buffer->program_buffer_name();
  // What promotion left in the program decides. An accumulator keeps all its connections, a
  // remaining output loses this stage as a reader, and a buffer that is gone leaves the pipeline.
  const ProgramBuffer* const left = stage->program()->FindBuffer(name);
  if (left != nullptr && left->type == IO_ACCUMULATOR) return;
  buffer->DisconnectReader(stage);
  if (left != nullptr) {
    CHECK(left->type == IO_OUTPUT)
        << "Invalid buffer type after register promotion: " << left->type;
    stage->buffer_dependencies().RemoveInput(name);
    return;
  }
  // RemoveNode comes last, because the steps before it still need the buffer and its name.
  buffer->DisconnectWriter(stage);
  stage->buffer_dependencies().BypassBuffer(name);
  pipeline->RemoveNode(buffer);
}

// --- Why stages stay apart

// Programs may give one name to different constants, or to memories, and take
// the pixels of one image for others, with a sign or without. The image may
// have been split since.
bool CanShareNames(const Program& one, const Program& two) {
  if (!one.symbol_table().HasSameExternalTypes(two.symbol_table())) {
    return false;
  }
  const auto is_memory = [](const ProgramBuffer* buffer) {
    return buffer != nullptr &&
           (buffer->type == IO_LOCAL || buffer->type == IO_GROUP_LOCAL);
  };
  const auto& symbols = one.symbol_table().symbols();
  return std::all_of(symbols.begin(), symbols.end(), [&](const auto& named) {
    const auto& [name, symbol] = named;
    // A name that only one program has can't clash. External symbols must agree in value and in
    // how they are stored. Other shared names pass unless either side uses them for a memory, as
    // the fused program would have one memory for both.
    if (!two.HasSymbol(name)) return true;
    const SymbolInfo& other = two.symbol_table().GetSymbol(name);
    if (symbol.kind != other.kind) return false;
    return symbol.kind == SYMBOL_EXTERNAL
               ? symbol.value == other.value &&
                     symbol.store_in_buffer == other.store_in_buffer
               : !is_memory(one.FindBuffer(name)) &&
                     !is_memory(two.FindBuffer(name));
  });
}

// Options, and what a program reserves. Alignments find a way.
bool CanShareNumbers(const Program& one, const Program& two) {
  const ProgramProperties& others = two.properties();
  const auto& numbers = one.properties().integers();
  return std::all_of(numbers.begin(), numbers.end(), [&](const auto& number) {
    const auto& [name, value] = number;
    // Alignments pass even if they differ, because CanShareAlignment judges them and
    // ShareAlignment makes them equal before the fusion. So does a number that the other program
    // doesn't have.
    return absl::StartsWith(name, "__start_address_alignment_") ||
           !others.HasIntegerProperty(name) ||
           others.GetIntegerProperty(name) == value;
  });
}

// Why two programs can't be one, whatever the sizes of their images, or null.
const char* FindDifference(const Program& one, const Program& two) {
  // Alignments need a test of their own, as CanShareNumbers passes over them. The reasons are
  // literals, so callers may hand the pointer on.
  if (!CanShareAlignment(one, two)) {
    VLOG(1) << "Cannot merge " << one.name() << " & " << two.name()
            << " due to different alignment: , prod "
            << AlignmentToString(one.GetStartAddressAlignment()) << ", cons "
            << AlignmentToString(two.GetStartAddressAlignment());
    return "different alignment";
  }
  if (!CanShareNumbers(one, two)) return "different properties";
  if (!CanShareNames(one, two)) return "one name for different things";
  return MirrorAlike(one, two) ? nullptr
                               : "blocks that only one of them mirrors";
}

// A refusal doesn't undo the merge: the fused stage then goes on writing and reading the buffer as
// before.
bool CanPromote(const PipelineBuffer& buffer) {
  if (buffer.padding().method != PaddingMethod::DO_NOT_PAD) {
    VLOG(2) << "Buffer has padding method. Shouldn't do promotion: " << buffer;
    return false;
  }
  if (!IsReadAsScalar(buffer)) return true;
  VLOG(2) << "Cannot promote buffer due to scalarization in Tavik";
  return false;
}

}  // namespace

// Takes any strategy as it is; Transform refuses one that is out of range.
PipelineStageMerger::PipelineStageMerger(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, MergeStrategy strategy,
    Pipeline* pipeline)
    : processor_(processor),
      options_(options),
      strategy_(strategy),
      pipeline_(*pipeline) {}

util::Status PipelineStageMerger::Transform() {
  if (strategy_ < NO_MERGE || strategy_ > ALWAYS_MERGE) {
    return util::MakeInvalidArgumentStatus()
           << "Unknown stage merge strategy: " << strategy_;
  }
  // Hints must be read before the first merge, as they are kept in the programs, some of which
  // merging deletes.
  RETURN_IF_ERROR(ReadHints());
  // A vertical merge can bring together inputs that make new siblings, so these are tried again
  // after it. If there was none, the siblings have just been exhausted and nothing is left to do.
  do {
    MergeHorizontally();
  } while (MergeVertically());
  // Comes after the merges, so the pipeline has already changed when a hint turns out to have
  // failed.
  RETURN_IF_ERROR(CheckHints());
  // Merging has removed stages and moved buffers, so an order from before no longer holds.
  return pipeline_.ComputeTopologicalOrder();
}

// --- Hints

util::Status PipelineStageMerger::ReadHints() {
  for (const PipelineStage* stage : pipeline_.compute_stages()) {
    const ProgramProperties& properties = stage->program()->properties();
    if (!properties.HasStringProperty(kMergeGroup)) continue;
    const std::vector<std::string>& group =
        properties.GetStringProperty(kMergeGroup);
    // A single name makes no pair, so there is nothing to ask for.
    if (group.size() == 1) continue;
    for (const std::string& name : group) {
      // Dots separate the parts of a merged name. MergeNames would split such a name, and no
      // lookup would find it.
      if (absl::StrContains(name, '.')) {
        return util::InvalidArgumentError(absl::StrCat(
            "merge_stage_group cannot specify stage names containing '.': ",
            name));
      }
      // The loop below passes over equal names, so a duplicate would go unnoticed there.
      if (std::count(group.begin(), group.end(), name) > 1) {
        return util::InvalidArgumentError(
            absl::StrCat("Duplicate entry in merge group: ", name));
      }
      for (const std::string& other : group) {
        if (other == name) continue;
        VLOG(2) << "Merge hint: " << name << " & " << other;
        // Sorting makes a & b and b & a the same key: a group of a, b and c gets three entries,
        // though each pair comes up twice.
        hints_[std::minmax(name, other)];
      }
    }
  }
  return util::OkStatus();
}

util::Status PipelineStageMerger::CheckHints() const {
  for (const auto& [names, obstacle] : hints_) {
    const auto& [one, two] = names;
    for (const std::string& name : {one, two}) {
      // Unknown names must be caught first. Two of them would both give null and pass for one
      // stage in the comparison below.
      if (FindStageByMergeName(pipeline_, name) != nullptr) continue;
      return util::InvalidArgumentError(
          absl::StrCat("No stage to merge is called ", name));
    }
    // Parts count, not whole names: a and b are together if a stage is called a.c.b. The obstacle
    // is the last one that Refuse noted for the pair.
    if (FindStageByMergeName(pipeline_, one) !=
        FindStageByMergeName(pipeline_, two)) {
      return util::InvalidArgumentError(absl::StrCat(
          "Stages failed to merge: ", one, " & ", two, " due to ", obstacle));
    }
  }
  return util::OkStatus();
}

// Stages called a.b and c bring up the hints a & c and b & c. The pointers lead into hints_, so
// that Refuse can write there, and an empty result means that the pair isn't hinted.
std::vector<std::string*> PipelineStageMerger::FindHints(const Pair& pair) {
  std::vector<std::string*> obstacles;
  for (const std::string& name : MergeNames(*pair.first)) {
    for (const std::string& other : MergeNames(*pair.second)) {
      const auto hint = hints_.find(std::minmax(name, other));
      if (hint != hints_.end()) obstacles.push_back(&hint->second);
    }
  }
  return obstacles;
}

// Gives false so that tests can return it directly or put it behind a condition. A later refusal
// overwrites the reason of an earlier one.
bool PipelineStageMerger::Refuse(const Pair& pair, const char* obstacle) {
  VLOG(2) << "Cannot merge " << pair.first->program_or_operation_name() << " & "
          << pair.second->program_or_operation_name() << " due to " << obstacle;
  for (std::string* hint : FindHints(pair)) *hint = obstacle;
  return false;
}

// --- Pairs

bool PipelineStageMerger::MergeHorizontally() {
  bool has_merged = false;
  while (true) {
    // Pairs are collected before anything is merged, since merging takes stages out of the list
    // that the loops go over. The first pair found can still be merged, so a round removes at
    // least one stage and the search ends.
    std::vector<Pair> pairs;
    const std::vector<PipelineStage*>& stages = pipeline_.compute_stages();
    for (auto one = stages.begin(); one != stages.end(); ++one) {
      for (auto two = one + 1; two != stages.end(); ++two) {
        const Pair pair = {*one, *two};
        if (CanMergeSiblings(pair)) pairs.push_back(pair);
      }
    }
    if (pairs.empty()) return has_merged;
    MergePairs(pairs, &PipelineStageMerger::CanMergeSiblings,
               &PipelineStageMerger::MergeSiblings);
    has_merged = true;
  }
}

bool PipelineStageMerger::MergeVertically() {
  bool has_merged = false;
  while (true) {
    std::vector<Pair> pairs;
    // The producer comes first in a pair and is therefore the stage that remains. ConsumerStages
    // may also name DMA stages, which the test turns down.
    for (PipelineStage* producer : pipeline_.compute_stages()) {
      for (PipelineStage* consumer : producer->ConsumerStages()) {
        const Pair pair = {producer, consumer};
        if (CanMergeWithConsumer(pair)) pairs.push_back(pair);
      }
    }
    if (pairs.empty()) return has_merged;
    MergePairs(pairs, &PipelineStageMerger::CanMergeWithConsumer,
               &PipelineStageMerger::MergeWithConsumer);
    has_merged = true;
  }
}

// Each stage takes part once. The others wait for the next search, and so do
// pairs that another merge has made impossible.
void PipelineStageMerger::MergePairs(const std::vector<Pair>& pairs,
                                     Test can_merge, Merge merge) {
  std::set<const PipelineStage*> merged;
  for (const Pair& pair : pairs) {
    // This must come before the test, because the second stage of a merged pair has left the
    // pipeline and its program is deleted.
    if (merged.count(pair.first) > 0 || merged.count(pair.second) > 0) continue;
    if (!(this->*can_merge)(pair)) continue;
    merged.insert({pair.first, pair.second});
    (this->*merge)(pair);
  }
}

bool PipelineStageMerger::CanMergeSiblings(const Pair& pair) {
  const PipelineStage& one = *pair.first;
  const PipelineStage& two = *pair.second;
  const bool is_hinted = !FindHints(pair).empty();
  // A hint replaces both the strategy's consent and the common input. Other pairs are dropped
  // without a reason, as there is no hint to note it with.
  if (!is_hinted &&
      (strategy_ == NO_MERGE ||
       !HaveCommonBuffer(one.input_buffers(), two.input_buffers()))) {
    return false;
  }
  // A stage that needs the other's result can't run side by side with it. Such pairs are left to
  // the vertical search.
  if (one.DependsOn(&two) || one.FeedsInto(&two)) {
    return Refuse(pair, "producer/consumer relation.");
  }
  if (HaveCommonBuffer(one.output_buffers(), two.output_buffers())) {
    return Refuse(pair, "multiple writers");
  }
  const char* const difference = FindDifference(*one.program(), *two.program());
  if (difference != nullptr) return Refuse(pair, difference);
  // Hints override this and the limit on memory, but neither the differences above nor the ratios
  // below.
  if (!is_hinted && ShareChosenComponents(*one.program(), *two.program())) {
    return Refuse(pair, "components that lanes choose");
  }
  if (!is_hinted &&
      !FitIntoMemory(processor_, *one.program(), *two.program())) {
    return Refuse(pair, "too little memory");
  }
  return ReadAtSameRatios(one, two) ||
         Refuse(pair, "different sizing factors.");
}

bool PipelineStageMerger::CanMergeWithConsumer(const Pair& pair) {
  const PipelineStage& producer = *pair.first;
  const PipelineStage& consumer = *pair.second;
  // Has to come first, since a DMA stage has no program that could be compared.
  if (consumer.IsDmaStage()) return false;
  const char* const difference =
      FindDifference(*producer.program(), *consumer.program());
  if (difference != nullptr) return Refuse(pair, difference);
  // If another stage lay on a second path between the two, the merged stage would have to run both
  // before and after it.
  if (!translation::IsSoleConnection(producer, consumer)) {
    return Refuse(pair, "multiple paths in DAG");
  }
  if (HaveCommonBuffer(producer.output_buffers(), consumer.output_buffers())) {
    return Refuse(pair, "multiple writers");
  }
  const bool is_hinted = !FindHints(pair).empty();
  if (!is_hinted &&
      ShareChosenComponents(*producer.program(), *consumer.program())) {
    return Refuse(pair, "components that lanes choose");
  }
  if (!is_hinted &&
      !FitIntoMemory(processor_, *producer.program(), *consumer.program())) {
    return Refuse(pair, "too little memory");
  }
  bool has_same_access = true;
  // One unsuitable buffer is enough to refuse the pair, even if others between the stages would
  // do.
  for (const PipelineBuffer* buffer : producer.OutputBuffersReadBy(&consumer)) {
    // The fused program only has the producer's values at hand, not what another stage writes into
    // the buffer.
    if (buffer->writers().size() != 1) {
      return Refuse(pair, "multiple writers");
    }
    if (WritesInBlocks(*producer.program(), buffer->program_buffer_name())) {
      return Refuse(pair, "conditional writes");
    }
    const ProgramBuffer& written = buffer->GetWriterProgramBuffer(&producer);
    const ProgramBuffer& read = buffer->GetProgramBuffer(&consumer);
    if (!written.SameRatio(read)) {
      return Refuse(pair, "different sizing factors");
    }
    // With the same geometry the consumer reads just what was written for its own position.
    // Otherwise the producer's code must also work for neighbours, which is why some tests below
    // apply to that case alone.
    const bool is_same = written.SameGeometry(read);
    // Accumulators are refused in either case, other sums only where neighbours are needed.
    if (buffer->kind() == PipelineBuffer::ACCUMULATOR ||
        (!is_same && AddsUp(*producer.program()))) {
      return Refuse(pair, "sums");
    }
    if (!is_same && (HasLateScale(*producer.program()) ||
                     HasLateScale(*consumer.program()))) {
      return Refuse(pair, "scales of each job");
    }
    // A merged stage may also write what lies around the image.
    if (buffer->padding().method != PaddingMethod::DO_NOT_PAD &&
        !(is_same && is_hinted)) {
      return Refuse(pair, "padding between them");
    }
    // Whether a neighbour has another element depends on the position: with a divisor of 2, going
    // from 4 to 5 stays in element 2, but going from 5 to 6 leads to element 3.
    if (!is_same && (written.x.divisor != 1 || written.y.divisor != 1)) {
      return Refuse(pair, "neighbours of shared elements");
    }
    // Lanes only pass an element on to those of their own sheet.
    if (written.x.divisor > processor_.simd_width ||
        written.y.divisor > processor_.simd_height) {
      return Refuse(pair, "elements of several sheets");
    }
    has_same_access = has_same_access && is_same;
  }
  if (!ReadAtSameRatios(producer, consumer)) {
    return Refuse(pair, "different sizing factors");
  }
  // The merge is possible from here on, and the question is whether it is wanted. A hint or
  // ALWAYS_MERGE also accepts neighbours; otherwise all buffers between the stages must have the
  // same geometry on both sides.
  if (is_hinted || strategy_ == ALWAYS_MERGE) return true;
  if (strategy_ == NO_MERGE) {
    return Refuse(pair, "no merge strategy");
  }
  return has_same_access || Refuse(pair, "different access pattern");
}

// --- Merging

void PipelineStageMerger::MergeSiblings(const Pair& pair) {
  VLOG(2) << "Horizontally merging " << *pair.first << " & " << *pair.second;
  Fuse(pair);
}

void PipelineStageMerger::MergeWithConsumer(const Pair& pair) {
  VLOG(2) << "Vertically merging " << *pair.first << " & " << *pair.second;
  // Must be asked before Fuse, which removes the consumer.
  const std::vector<PipelineBuffer*> between =
      pair.first->OutputBuffersReadBy(pair.second);
  Fuse(pair);
  // Each buffer is judged for itself, so some may be promoted while others stay.
  for (PipelineBuffer* buffer : between) PromoteBuffer(pair.first, buffer);
}

void PipelineStageMerger::Fuse(const Pair& pair) {
  const auto& [stage, other] = pair;
  // Fetched now, because the stage is gone by the time its program is deleted.
  Program* const added = other->program();
  Program* const program = stage->program();
  // Comes before the fusion, so that both programs agree on their alignment by then.
  ShareAlignment(program, added);
  translation::FuseKernels(processor_, program, added);
  // Parts a.b and c become a.b.c, from which MergeNames gets back the names that hints use.
  program->set_name(absl::StrCat(program->name(), ".", added->name()));
  stage->set_is_merged(true);
  // Dependencies and buffers must be taken over while the other stage is still in the pipeline.
  stage->buffer_dependencies().AddDependencies(other->buffer_dependencies());
  MoveBuffers(other, stage);
  pipeline_.RemoveNode(other);
  // The pipeline knows programs, but its user owns them.
  delete added;
}

void PipelineStageMerger::PromoteBuffer(PipelineStage* stage,
                                        PipelineBuffer* buffer) {
  // A copy, because UpdateConnections may remove the buffer while AddLocalArrays still needs its
  // name.
  const std::string name = buffer->program_buffer_name();
  if (!CanPromote(*buffer)) {
    VLOG(2) << "Cannot promote buffer: " << *buffer;
    return;
  }
  // Looks for the outputs to this buffer, so it has to run before promotion replaces them.
  BroadcastSharedElements(processor_, name, stage->program());
  // The merged stage is a reader itself. A second one means that the buffer is still needed
  // outside, so its output must stay.
  const bool has_other_readers = buffer->readers().size() > 1;
  translation::GlobalToLocalPromotion(
      stage->program(), name,
      {has_other_readers, options_.local_buffer_promotion})
      .Translate();
  // Both calls go by what promotion has left in the program, so they must follow it.
  UpdateConnections(stage, buffer, &pipeline_);
  AddLocalArrays(name, stage, &pipeline_);
}

}  // namespace korvane::mapping
