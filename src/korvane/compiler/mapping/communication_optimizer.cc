/*
 * Reduces what stages hand to each other, in two passes. The first removes unread images one at a
 * time, with the code that makes them, until none is left. The second looks at the remaining
 * images and packs those that are written at a whole multiple of the position: the pixels of one
 * position become components of a single pixel. Both edit the programs directly and analyze them
 * again afterwards, because later decisions go by the analyzed ratios and component ranges.
 */
#include "korvane/compiler/mapping/communication_optimizer.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/pipeline_pruner.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/program_preparation.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::mapping {
namespace {

// Stages that add to an image are connected as its readers, too.
bool Reads(const PipelineStage& stage, const PipelineBuffer& buffer) {
  // A reader that does not write the image counts without a look at its program. For a writer,
  // only a real input counts, not the accumulation that connects it as a reader.
  if (!buffer.HasWriter(&stage)) return true;
  const std::vector<Instruction*> accesses =
      FindHighLevelAccesses(*stage.program(), buffer.program_buffer_name());
  return std::any_of(accesses.begin(), accesses.end(),
                     [](const Instruction* access) {
                       return access->Opcode() == OPCODE_input;
                     });
}

// The removal edits the writer's program, so images without a writer and those that DMA fills do
// not qualify. An image with no readers at all does.
bool IsUnread(const PipelineBuffer* buffer) {
  return buffer->IsImage() && !buffer->writers().empty() &&
         !buffer->HasDmaWriter() &&
         std::none_of(buffer->readers().begin(), buffer->readers().end(),
                      [buffer](const PipelineStage* reader) {
                        return Reads(*reader, *buffer);
                      });
}

// Their stages may have read others only for them.
void RemoveUnreadImages(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, Pipeline* pipeline) {
  for (;;) {
    // Also runs after the last removal, so a stage that has just lost its only output does not
    // stay behind.
    RemoveIdleStages(pipeline);
    const std::vector<PipelineBuffer*>& buffers = pipeline->buffers();
    const auto unread = std::find_if(buffers.begin(), buffers.end(), IsUnread);
    if (unread == buffers.end()) return;
    // The pointer is taken out of the list because RemoveNode changes that list. The next round
    // searches it from the start.
    PipelineBuffer* const buffer = *unread;
    const std::string& name = buffer->program_buffer_name();
    PipelineStage* const writer = buffer->GetUniqueWriter();
    for (Instruction* access :
         FindHighLevelAccesses(*writer->program(), name)) {
      RemoveInstruction(access, /*recursive=*/true);
    }
    buffer->DisconnectWriter(writer);
    // A writer that accumulates is connected on both sides, and both have to go before the buffer
    // does.
    if (buffer->HasReader(writer)) buffer->DisconnectReader(writer);
    writer->buffer_dependencies().BypassBuffer(name);
    pipeline->RemoveNode(buffer);
    translation::ReanalyzeProgram(writer->program(), processor, options);
    // Needs the new analysis to see which inputs the program no longer loads. Images that lose
    // their last reader here are found in the next round.
    DisconnectDroppedInputs(writer, pipeline);
  }
}

// PackAccess splits offsets into position and rest as numbers, so both have to be constants in
// each access.
bool HasConstantPlaces(const PipelineStage* stage, const std::string& name) {
  const std::vector<Instruction*> accesses =
      FindHighLevelAccesses(*stage->program(), name);
  return std::all_of(
      accesses.begin(), accesses.end(), [](const Instruction* access) {
        return access->HasConstantInput(GRID_INPUT_X + GRID_OFFSET) &&
               access->HasConstantInput(GRID_INPUT_Y + GRID_OFFSET);
      });
}

// What a loop counts on its own could be any number, and twice that is more
// than a component can be.
bool HasKnownComponents(const ProgramBuffer& buffer) {
  constexpr int64_t kMaxComponents = 256;
  return buffer.max_z < kMaxComponents;
}

// Whether all stages have the same pixels at each position. Padding counts
// pixels, so it would repeat others.
bool CanBePacked(const PipelineBuffer& buffer) {
  // Packing changes the layout of the image, which a DMA reader would notice.
  if (buffer.HasDmaReader() ||
      buffer.padding().method != common::hardware::PaddingMethod::DO_NOT_PAD) {
    return false;
  }
  const PipelineStage* const writer = buffer.GetUniqueWriter();
  const ProgramBuffer& written = buffer.GetWriterProgramBuffer(writer);
  // One scaled direction is enough. With x*2 and y there are two pixels for each position; x/2 has
  // a divisor and does not qualify.
  return (written.x.scale != 1 || written.y.scale != 1) &&
         written.x.divisor == 1 && written.y.divisor == 1 &&
         HasConstantPlaces(writer, written.name) &&
         HasKnownComponents(written) &&
         std::all_of(
             buffer.readers().begin(), buffer.readers().end(),
             [&](const PipelineStage* reader) {
               // A reader at x sees single pixels of an image written at x*2, and these have no
               // common position in both stages.
               const ProgramBuffer& read = buffer.GetProgramBuffer(reader);
               return read.SameRatio(written) && HasKnownComponents(read) &&
                      HasConstantPlaces(reader, written.name);
             });
}

// The pixel's place among those of its position becomes a part of its
// component.
void PackAccess(int64_t scale_x, int64_t scale_y, Instruction* access) {
  Program* const program = access->program();
  const auto take_offset = [&](int coordinate, int64_t scale) {
    const int64_t offset = access->ReadConstantInput(coordinate + GRID_OFFSET);
    // Rounds down, also below zero, so the rest stays between 0 and scale - 1. At scale 2, offset
    // -1 is position -1 with rest 1; rounding toward zero would give rest -1 and no valid
    // component.
    const int64_t position = base::FloorOfRatio(offset, scale);
    SetInput(access, coordinate + GRID_SCALE, program->GetConstantOperand(1));
    SetInput(access, coordinate + GRID_OFFSET,
             program->GetConstantOperand(position));
    return offset - position * scale;
  };
  const int64_t x = take_offset(GRID_INPUT_X, scale_x);
  const int64_t y = take_offset(GRID_INPUT_Y, scale_y);
  // The new component is z * scale_x * scale_y + y * scale_x + x. At 2 by 2, component 0 of the
  // pixel at x*2+1, y*2+1 becomes 3, and component 1 of the pixel at x*2, y*2 becomes 4.
  SetInput(access, GRID_INPUT_Z,
           translation::CreateAddressCalculation(
               access, access->Input(GRID_INPUT_Z), scale_x * scale_y,
               y * scale_x + x));
}

}  // namespace

void OptimizeCommunication(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, Pipeline* pipeline) {
  // Comes first, so that no access is packed that is about to disappear.
  RemoveUnreadImages(processor, options, pipeline);
  // The loop can go over the pipeline's own list, since packing changes programs but neither adds
  // nor removes buffers.
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    if (!buffer->IsImage() || buffer->writers().empty() ||
        buffer->HasDmaWriter() || !CanBePacked(*buffer)) {
      continue;
    }

    const std::string& name = buffer->program_buffer_name();
    PipelineStage* const writer = buffer->GetUniqueWriter();
    const ProgramBuffer& written = buffer->GetWriterProgramBuffer(writer);
    // Copied before any program changes: analyzing the writer again makes its scales 1, while
    // other stages may still have to be packed with the old ones.
    const int64_t scale_x = written.x.scale;
    const int64_t scale_y = written.y.scale;
    VLOG(1) << "Transforming " << name;
    std::vector<PipelineStage*> stages = buffer->readers();
    // A writer that accumulates may already be among the readers. Packing it twice would multiply
    // its components again, at 2 by 2 from 2 to 8.
    if (!buffer->HasReader(writer)) stages.push_back(writer);
    for (PipelineStage* stage : stages) {
      for (Instruction* access :
           FindHighLevelAccesses(*stage->program(), name)) {
        PackAccess(scale_x, scale_y, access);
      }
      translation::ReanalyzeProgram(stage->program(), processor, options);
    }
  }
}

}  // namespace korvane::mapping
