/*
 * Checks pipelines with CHECKs that end the process, and reads the padding that programs ask for.
 * VerifyPipelineBuffers looks at each stage first and then at each buffer, where the buffer's kind
 * decides which type its programs must give it and whether components are compared as well.
 * CheckPipelinesMatch pairs the nodes of two pipelines by id and then compares the pairs. The
 * padding functions share one parser for the option's entries, so applying a choice and asking
 * whether there is one agree on which buffers it concerns.
 */
#include "korvane/compiler/mapping/pipeline_checks.h"

#include <algorithm>
#include <map>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "base/check.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_util.h"
#include "korvane/compiler/translation/accumulate_subsample.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::mapping {
namespace {

using common::hardware::BufferPadding;
using common::hardware::PaddingMethod;

// A transfer without input buffers brings data into the pipeline and needs an output. One with
// input buffers takes data out, and must not have an output buffer too.
void VerifyStage(const PipelineStage& stage) {
  const bool has_output = !stage.output_buffers().empty();
  if (stage.IsComputeStage()) {
    CHECK(has_output) << "Compute stage: " << stage
                      << " is missing output buffers\n"
                      << stage.program()->ToString();
  } else if (stage.input_buffers().empty()) {
    CHECK(has_output) << "DMA input stage: " << stage
                      << " is missing output line buffers";
  } else {
    CHECK(!has_output) << "DMA output stage: " << stage
                       << " shouldn't have an output line buffer. It writes "
                          "output to DRAM.";
  }
}

// The stage's program or transfer must know the buffer, and a program as this.
void CheckProgramBufferType(const PipelineStage& stage, const std::string& name,
                            ProgramBufferType type) {
  // A transfer has no program and so no buffer type. Only the name on its pipeline side is
  // compared: output_name if it brings data in, input_name if it takes data out.
  if (stage.IsDmaStage()) {
    const DmaOperation& operation = *stage.dma_operation();
    CHECK_EQ(name, stage.IsInputDmaStage() ? operation.output_name
                                           : operation.input_name)
        << stage;
    return;
  }
  const ProgramBuffer* const buffer = stage.program()->FindBuffer(name);
  CHECK(buffer != nullptr) << name << " of " << stage;
  CHECK_EQ(buffer->type, type)
      << "Buffer type mismatch for " << name
      << ": tables for lut, constants for ldc, images and memories need names "
         "of their own, also in different stages.";
}

void CheckReaderTypes(const PipelineBuffer& buffer, ProgramBufferType type) {
  for (const PipelineStage* reader : buffer.readers()) {
    CheckProgramBufferType(*reader, buffer.program_buffer_name(), type);
  }
}

// Somebody loads it before the pipeline runs, or nobody.
void VerifyLoadedBuffer(const PipelineBuffer& buffer, ProgramBufferType type) {
  // A writer is optional, but if there is one it has to be a transfer, so no program can compute a
  // table or constants for another.
  if (!buffer.writers().empty()) {
    CHECK(buffer.GetUniqueWriter()->IsDmaStage()) << buffer;
  }
  CheckReaderTypes(buffer, type);
}

// One stage must both write and read the buffer, so a single check of its program's buffer type
// covers both sides.
void VerifyPrivateBuffer(const PipelineBuffer& buffer, ProgramBufferType type) {
  const PipelineStage* const writer = buffer.GetUniqueWriter();
  CHECK_EQ(writer, buffer.GetUniqueReader()) << buffer;
  CHECK(writer->IsComputeStage()) << buffer;
  CheckProgramBufferType(*writer, buffer.program_buffer_name(), type);
}

// The map is ordered, so its last key is the highest component, which VerifyWholePixels relies on.
// Components of a host's image have no access and map to null.
struct Components {
  std::map<int64_t, const Instruction*> known;  // Each with its first access.
  bool has_others = false;  // Those are only known at run time.
};

// Whether a condition may leave out some of the loop's rounds.
bool IsInBranchOf(const Instruction& loop, const Instruction& access) {
  // Walks outwards from the access, block by block, and stops at the loop or at the first if. A
  // loop around an if around the access gives true. An if around the loop gives false, because the
  // loop is reached first. Running out of blocks also gives false.
  const Instruction* block = access.block_head();
  while (block != nullptr && block != &loop && block->Opcode() != OPCODE_if) {
    block = block->block_head();
  }
  return block != nullptr && block != &loop;
}

// Which components a stage uses, or the host has.
Components FindComponents(const PipelineStage& stage,
                          const PipelineBuffer& image) {
  Components components;
  if (stage.IsDmaStage()) {
    const auto& on_host = stage.dma_operation()->buffer;
    // Without a description of the host's buffer nothing can be said about its components, so
    // callers must not conclude that one is absent.
    components.has_others = !on_host.has_value();
    if (components.has_others) return components;
    int64_t count = on_host->GetTotalComponents();
    // Here each place in a tile counts as a component of its own: a buffer of 16 x 16 with one
    // component has components 0 to 255.
    if (translation::HasTilesOfBins(image)) {
      count *= on_host->width * on_host->height;
    }
    while (count > 0) components.known[--count] = nullptr;
    return components;
  }
  const std::string& name = image.program_buffer_name();
  for (const Instruction* access :
       FindHighLevelAccesses(*stage.program(), name)) {
    // emplace keeps an entry that is already there, so a component accessed twice stays with the
    // access found first, which is the one that messages show.
    const auto add = [&components, access](int64_t component) {
      components.known.emplace(component, access);
    };
    if (access->HasConstantInput(GRID_INPUT_Z)) {
      add(access->ReadConstantInput(GRID_INPUT_Z));
      continue;
    }
    if ((access->Meta() & META_ACCUMULATE) != 0) {
      // Of sums, it writes all that it may add to.
      const ProgramBuffer& buffer = *stage.program()->FindBuffer(name);
      for (int64_t i = buffer.min_z; i <= buffer.max_z; ++i) add(i);
      continue;
    }
    // A component that isn't constant can still be known if it is the counter of a loop with
    // constant bounds and no condition inside the loop guards the access. Otherwise has_others is
    // set, but the components found through other accesses are kept.
    const Instruction* const loop =
        translation::GetDefiningInstruction(access->Input(GRID_INPUT_Z));
    if (loop == nullptr || !translation::HasConstantLoopBounds(loop) ||
        IsInBranchOf(*loop, *access)) {
      components.has_others = true;
      continue;
    }
    const translation::LoopBounds bounds =
        translation::GetConstantLoopBounds(loop);
    // Counts the rounds down: with start 0, step 2 and 3 rounds this adds 4, 2 and 0. A loop
    // without rounds adds nothing.
    for (int64_t i = translation::CountRounds(bounds); i > 0;) {
      add(bounds.start + --i * bounds.step);
    }
  }
  return components;
}

// Elements of 32 bits lie in two components of 16. A host with a single one of
// those has the lower half.
void VerifyWidth(const PipelineBuffer& image, const PipelineStage& transfer,
                 const PipelineStage& stage) {
  // VerifyComponents calls this with the two stages in both orders. It only goes on when the first
  // is a transfer and the second has a program, so at most one of the two calls compares anything.
  if (!transfer.IsDmaStage() || stage.IsDmaStage()) return;
  const auto& on_host = transfer.dma_operation()->buffer;
  const std::vector<Instruction*> accesses =
      FindHighLevelAccesses(*stage.program(), image.program_buffer_name());
  if (!on_host.has_value() || accesses.empty()) return;
  const Instruction& access = *accesses.front();
  // If the host has 32 bits, the program must access 32 as well. If the host has 16, an access of
  // 32 bits passes only when the host has a single component, and an access of 16 always does.
  const bool is_wide = access.width() > 16;
  CHECK(is_wide == (on_host->bits_per_component > 16) ||
        (is_wide && on_host->GetTotalComponents() == 1))
      << image.program_buffer_name() << " has " << on_host->bits_per_component
      << " bits on the host, and " << access.width() << " in " << access << ". "
      << (is_wide ? "Stages share the most bits that one of them asks for: "
                    "leave .b32 out wherever they read this image"
                  : absl::StrCat(access.Mnemonic(), ".b32 takes them all"));
}

// Transfers leave out planes behind the last that is written, but no part of a
// pixel.
void VerifyWholePixels(const PipelineStage& writer, const Components& written,
                       const PipelineBuffer& image,
                       const PipelineStage& transfer) {
  const auto& on_host = transfer.dma_operation()->buffer;
  // An empty map has no last element to read below, and with components known only at run time the
  // highest one is uncertain.
  if (!on_host.has_value() || written.has_others || written.known.empty()) {
    return;
  }
  // Only the highest component counts. If a program writes up to component 5, the count is 6,
  // which fails for pixels of 4 components, while writing up to component 7 gives 8 and passes.
  const int64_t count = written.known.rbegin()->first + 1;
  CHECK(count % on_host->components_per_plane == 0)
      << writer.program()->name() << " writes " << count << " components of "
      << image.program_buffer_name() << ", whose pixels have "
      << on_host->components_per_plane << " on the host";
}

// Holds each reader against each writer by itself, not against what several writers provide
// together. What has to be covered depends on the reader: a program may read only what the writer
// provides, but for a transfer to the host, what is written must fit into the host's image.
void VerifyComponents(const PipelineBuffer& image) {
  const std::string& name = image.program_buffer_name();
  for (const PipelineStage* writer : image.writers()) {
    const Components written = FindComponents(*writer, image);
    for (const PipelineStage* reader : image.readers()) {
      VerifyWidth(image, *writer, *reader);
      VerifyWidth(image, *reader, *writer);
      const Components read = FindComponents(*reader, image);
      if (reader->IsDmaStage()) {
        VerifyWholePixels(*writer, written, image, *reader);
      }
      // The host may leave room for more than it gets.
      const auto& [used, given, user, giver] =
          reader->IsDmaStage() ? std::tie(written, read, writer, reader)
                               : std::tie(read, written, reader, writer);
      // If the giving side has components known only at run time, none can be proved absent. If
      // only the using side has such components, its known ones are still checked.
      if (given.has_others) continue;
      // This changes only the message, which then adds advice on limiting the bins.
      const bool is_histogram =
          image.kind() == PipelineBuffer::ACCUMULATOR && reader->IsDmaStage();
      // For example, a program that reads component 3 of an image with three components on the
      // host fails, since the host gives only 0, 1 and 2.
      for (const auto& [component, access] : used.known) {
        CHECK(given.known.count(component) != 0)
            << user->program()->name() << ": " << name << " has no component "
            << component << " for " << *access << ". "
            << (giver->IsDmaStage()
                    ? absl::StrCat("The host's image has ", given.known.size())
                    : giver->program()->name() + " doesn't write it")
            << (is_histogram
                    ? ". Something like min t0 <- t0, 63 limits what pixels "
                      "choose. Histograms with more bins than images have "
                      "components go to tiled ones of 16 x 16 pixels"
                    : "");
      }
    }
  }
}

void VerifyBuffer(const PipelineBuffer& buffer) {
  const std::string& name = buffer.program_buffer_name();
  switch (buffer.kind()) {
    case PipelineBuffer::INPUT_OUTPUT:
      // An image may lack a writer, in which case VerifyComponents has no pairs to compare and
      // only the readers' types are checked.
      if (!buffer.writers().empty()) {
        CheckProgramBufferType(*buffer.GetUniqueWriter(), name, IO_OUTPUT);
      }
      CheckReaderTypes(buffer, IO_INPUT);
      VerifyComponents(buffer);
      return;
    case PipelineBuffer::ACCUMULATOR: {
      const PipelineStage* const writer = buffer.GetUniqueWriter();
      CheckProgramBufferType(*writer, name, IO_ACCUMULATOR);
      for (const PipelineStage* reader : buffer.readers()) {
        // The writer may read its own sums. Its program has the buffer as IO_ACCUMULATOR, as
        // checked above, so asking for IO_INPUT would fail there.
        if (reader != writer) CheckProgramBufferType(*reader, name, IO_INPUT);
      }
      VerifyComponents(buffer);
      return;
    }
    case PipelineBuffer::LUT:
      return VerifyLoadedBuffer(buffer, IO_LUT);
    case PipelineBuffer::CONSTANTS:
      return VerifyLoadedBuffer(buffer, IO_CONSTANTS);
    case PipelineBuffer::BLOCK_CONSTANTS:
      return VerifyLoadedBuffer(buffer, IO_BLOCK_CONSTANTS);
    case PipelineBuffer::LOCAL:
      return VerifyPrivateBuffer(buffer, IO_LOCAL);
    case PipelineBuffer::GROUP_LOCAL:
      return VerifyPrivateBuffer(buffer, IO_GROUP_LOCAL);
    case PipelineBuffer::INSTRUCTION:
      return;
  }
}

// The nodes of one pipeline that need a place, with those of the same id.
template <typename Node, typename Find, typename NeedsPlace>
std::vector<std::pair<const Node*, const Node*>> PairUp(
    const std::vector<Node*>& nodes, Find find, NeedsPlace needs_place) {
  // The pairs keep the order of the given nodes. A node that needs a place must have a
  // counterpart, and that one must need a place too, or the process ends.
  std::vector<std::pair<const Node*, const Node*>> pairs;
  for (const Node* node : nodes) {
    if (!needs_place(*node)) continue;
    const Node* const other = find(*node);
    CHECK(other != nullptr) << *node;
    CHECK(needs_place(*other)) << *node;
    pairs.emplace_back(node, other);
  }
  return pairs;
}

bool HaveSameAlignment(const Program& one, const Program& two) {
  // Either both programs have an alignment or neither does. Two without one match, and the values
  // are fetched only once both are known to exist.
  if (one.HasStartAddressAlignment() != two.HasStartAddressAlignment()) {
    return false;
  }
  if (!one.HasStartAddressAlignment()) return true;
  const StartAddressAlignment a = one.GetStartAddressAlignment();
  const StartAddressAlignment b = two.GetStartAddressAlignment();
  return a.x == b.x && a.y == b.y && a.x_offset == b.x_offset &&
         a.y_offset == b.y_offset;
}

void CheckProgramBuffersMatch(const PipelineBuffer& buffer,
                              const ProgramBuffer& one,
                              const ProgramBuffer& two) {
  // Only the ratios and write offsets have to agree. Other differences between the two program
  // buffers pass.
  CHECK(one.SameRatio(two)) << buffer;
  CHECK_EQ(one.x.write_offsets, two.x.write_offsets) << buffer;
  CHECK_EQ(one.y.write_offsets, two.y.write_offsets) << buffer;
}

BufferPadding ParsePadding(std::string_view method,
                           const base::ImageRegion& image) {
  // The second member is the value or the period, depending on the method: 0 is the value for
  // "zero", and 1 the period for "repeat". Only the mirroring methods carry the image's region.
  // Names must match exactly, and an unknown one ends the process.
  if (method == "none") return {};
  if (method == "zero") return {PaddingMethod::CONSTANT, 0, {}};
  if (method == "repeat") return {PaddingMethod::PERIODIC, 1, {}};
  if (method == "repeat_image") return {PaddingMethod::PERIODIC, 0, {}};
  if (method == "mirror_image") return {PaddingMethod::MIRROR_IMAGE, 0, image};
  if (method == "mirror_interior") {
    return {PaddingMethod::MIRROR_INTERIOR, 0, image};
  }
  LOG(FATAL) << "Invalid padding method option: " << method;
  return {};
}

// The beginnings of buffers' names, each with its method.
std::vector<std::pair<std::string, std::string>> GetEnforcedPaddings(
    const PipelineStage& stage) {
  constexpr char kOption[] = "__translator_option_enforce_padding_method";
  const ProgramProperties& properties = stage.program()->properties();
  std::vector<std::pair<std::string, std::string>> paddings;
  // Without the option the list is empty, which callers take as no choice.
  if (!properties.HasStringProperty(kOption)) return paddings;
  for (const std::string& entry : properties.GetStringProperty(kOption)) {
    const std::vector<std::string> parts =
        absl::StrSplit(entry, ':', absl::SkipEmpty());
    // "__in:zero" gives the two parts "__in" and "zero". Empty parts are dropped, so "__in:" has
    // just one and ends the process, as does an entry with three.
    CHECK_EQ(parts.size(), 2u) << entry;
    paddings.emplace_back(parts[0], parts[1]);
  }
  return paddings;
}

}  // namespace

void VerifyPipelineBuffers(const Pipeline& pipeline) {
  // Stages come first, so one without an output is reported as such before a buffer check can trip
  // over the same gap.
  for (const PipelineStage* stage : pipeline.stages()) VerifyStage(*stage);
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    VerifyBuffer(*buffer);
  }
}

void CheckPipelinesMatch(const Pipeline& one, const Pipeline& two) {
  // Pairs are made before anything is compared, so a node without a counterpart ends the process
  // ahead of any difference in names or kinds.
  const auto stages = PairUp(
      one.stages(),
      [&two](const PipelineStage& stage) {
        return two.FindStageById(stage.stage_id());
      },
      DoesRequireMapping);
  const auto buffers = PairUp(
      one.buffers(),
      [&two](const PipelineBuffer& buffer) {
        return two.FindBufferById(buffer.buffer_id());
      },
      [](const PipelineBuffer& buffer) { return buffer.RequiresLineBuffer(); });

  for (const auto& [a, b] : stages) {
    CHECK_EQ(a->IsDmaStage(), b->IsDmaStage()) << *a;
    CHECK_EQ(a->program_or_operation_name(), b->program_or_operation_name())
        << *a;
    if (a->IsComputeStage()) {
      CHECK(HaveSameAlignment(*a->program(), *b->program())) << *a;
    }
  }
  for (const auto& [a, b] : buffers) {
    CHECK_EQ(a->kind(), b->kind()) << *a;
    CHECK_EQ(a->program_buffer_name(), b->program_buffer_name()) << *a;
    // Only the method is compared. Buffers that differ in the padding's value or region still
    // match.
    CHECK(a->padding().method == b->padding().method) << *a;
  }
  for (const auto& [a, b] : stages) {
    if (a->IsDmaStage()) continue;
    // Goes through every pair of buffers for each pair of stages and picks those connected to the
    // stage in the first pipeline. Transfers were skipped above because they have no program
    // buffers to compare.
    for (const auto& [buffer_a, buffer_b] : buffers) {
      if (a->HasInputBuffer(buffer_a)) {
        CheckProgramBuffersMatch(*buffer_a, buffer_a->GetProgramBuffer(a),
                                 buffer_b->GetProgramBuffer(b));
      }
      // This is no alternative to the case before: a stage that reads its own sums has the same
      // buffer as input and output, and both sides are compared.
      if (a->HasOutputBuffer(buffer_a)) {
        CheckProgramBuffersMatch(*buffer_a, buffer_a->GetWriterProgramBuffer(a),
                                 buffer_b->GetWriterProgramBuffer(b));
      }
    }
  }
}

void ApplyEnforcedPaddingMethods(Pipeline* pipeline) {
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    for (const auto& [name, method] : GetEnforcedPaddings(*stage)) {
      for (PipelineBuffer* input : stage->input_buffers()) {
        // The name is only a beginning, so "__in" also chooses for "__in2". If several entries or
        // stages choose for one buffer, the last one visited wins.
        if (!absl::StartsWith(input->program_buffer_name(), name)) continue;
        input->set_padding(ParsePadding(method, input->image_region()));
      }
    }
  }
}

// Asks the programs' options and not the buffer's padding, so the answer doesn't depend on whether
// ApplyEnforcedPaddingMethods has run. The method plays no part: "none" is a choice too.
bool IsPaddingEnforced(const PipelineBuffer& buffer) {
  for (const PipelineStage* reader : buffer.readers()) {
    if (reader->IsDmaStage()) continue;
    for (const auto& [name, method] : GetEnforcedPaddings(*reader)) {
      if (absl::StartsWith(buffer.program_buffer_name(), name)) return true;
    }
  }
  return false;
}

DmaTransferDescription MakeDmaTransferDescription(const DmaOperation& operation,
                                                  int32_t id) {
  // Exactly one of the names must be empty, since the empty one tells the direction: without an
  // input name, the transfer goes into the pipeline.
  CHECK_NE(operation.input_name.empty(), operation.output_name.empty())
      << operation.name;
  // The region below needs the buffer's width and height. Its bounds are inclusive, so an origin
  // of 4 and a width of 64 give 4 to 67.
  CHECK(operation.buffer.has_value()) << operation.name;
  return {
      operation.name,
      operation.input_name.empty(),
      {operation.origin.x, operation.origin.x + operation.buffer->width - 1,
       operation.origin.y, operation.origin.y + operation.buffer->height - 1},
      id,
      translation::MovesSheetOfTiles(operation)};
}

}  // namespace korvane::mapping
