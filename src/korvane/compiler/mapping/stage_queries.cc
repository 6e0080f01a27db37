/*
 * Answers questions about stages and buffers from the state of the pipeline, and apart from
 * UpdateComponentRanges(), which stores its results in the buffers, changes nothing. Most answers
 * depend on whether a stage is a transfer or runs a program: transfers are judged by their DMA
 * operation, compute stages by the program buffers that they use. Functions that ask for a
 * buffer's unique writer need a buffer that has one.
 */
#include "korvane/compiler/mapping/stage_queries.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

using common::hardware::PaddingMethod;
using common::software::BufferDescription;

constexpr int64_t kStrongReduction = 256;

base::Range ComponentsOf(const ProgramBuffer& buffer) {
  return {static_cast<int32_t>(buffer.min_z),
          static_cast<int32_t>(buffer.max_z)};
}

// With emulation, a component of 32 bits counts as two, so three become six. That is checked to
// happen for linear layouts only; other widths keep their number.
int32_t NumComponents(const BufferDescription& image, PipelineBuffer::Kind kind,
                      bool emulate_32bit_io) {
  if (kind == PipelineBuffer::CONSTANTS) CHECK_EQ(image.planes, 1);
  const auto num_components = static_cast<int32_t>(image.GetTotalComponents());
  if (!emulate_32bit_io || image.bits_per_component != 32) {
    return num_components;
  }
  CHECK_EQ(image.layout, common::software::BUFFER_LAYOUT_LINEAR);
  return 2 * num_components;
}

// A transfer without an outside buffer is no gather stage, even if its gather mode is set.
bool IsGatherStageOfType(const PipelineStage& stage,
                         GatherChannelInfo::Type type) {
  if (!stage.IsDmaStage()) return false;
  const DmaOperation& operation = *stage.dma_operation();
  return operation.buffer.has_value() && operation.gather_mode &&
         operation.gather_channel_info.type == type;
}

}  // namespace

// Compute stages, MIPI transfers and stages with others combined into them need a place whatever
// their buffers are. Other transfers are judged by the pipeline's side of the transfer: the
// outputs of an input transfer, the inputs of any other. Without buffers there the answer is no.
bool DoesRequireMapping(const PipelineStage& stage) {
  if (stage.IsComputeStage() || stage.IsMipiDmaStage() ||
      !stage.combined_stages().empty()) {
    return true;
  }
  const std::vector<PipelineBuffer*>& buffers =
      stage.IsInputDmaStage() ? stage.output_buffers() : stage.input_buffers();
  const bool required =
      !buffers.empty() && buffers.front()->RequiresLineBuffer();
  // The first buffer has decided, so the others are checked to say the same.
  for (const PipelineBuffer* buffer : buffers) {
    CHECK_EQ(required, buffer->RequiresLineBuffer()) << *buffer;
  }
  return required;
}

// A program that writes the buffer decides by its own range, whatever the emulation. For a
// transfer the outside buffer decides, from 0 to its number of components less one. If it has
// none, the ranges of the readers are joined: 0:1 and 2:3 give 0:3.
base::Range ComponentRange(const PipelineBuffer& buffer,
                           bool emulate_32bit_io) {
  const PipelineStage* const writer = buffer.GetUniqueWriter();
  if (writer->IsComputeStage()) {
    return ComponentsOf(buffer.GetWriterProgramBuffer(writer));
  }
  const DmaOperation& operation = *writer->dma_operation();
  if (operation.buffer.has_value()) {
    return {
        0,
        NumComponents(*operation.buffer, buffer.kind(), emulate_32bit_io) - 1};
  }
  base::Range range;
  for (const PipelineStage* reader : buffer.readers()) {
    range.Union(ComponentsOf(buffer.GetProgramBuffer(reader)));
  }
  return range;
}

void UpdateComponentRanges(bool emulate_32bit_io, Pipeline* pipeline) {
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    buffer->set_component_range(ComponentRange(*buffer, emulate_32bit_io));
  }
}

// Direction and type must both fit: coordinates leave the pipeline and data comes in. An output
// transfer of the data type is therefore neither kind.
bool IsGatherCoordinateStage(const PipelineStage& stage) {
  return stage.IsOutputDmaStage() &&
         IsGatherStageOfType(stage, GatherChannelInfo::kGatherCoordinate);
}

bool IsGatherDataStage(const PipelineStage& stage) {
  return stage.IsInputDmaStage() &&
         IsGatherStageOfType(stage, GatherChannelInfo::kGatherData);
}

bool IsGatherStage(const PipelineStage& stage) {
  return IsGatherCoordinateStage(stage) || IsGatherDataStage(stage);
}

// Both axes must reach the limit: divisors of 256 along x and 1 along y are not enough.
bool IsReducingAccumulator(const PipelineBuffer& buffer) {
  if (buffer.kind() != PipelineBuffer::ACCUMULATOR) return false;
  const ProgramBuffer& sums =
      buffer.GetWriterProgramBuffer(buffer.GetUniqueWriter());
  return sums.x.divisor >= kStrongReduction &&
         sums.y.divisor >= kStrongReduction;
}

bool HasReducingAccumulatorOutput(const PipelineStage& stage) {
  return stage.IsComputeStage() &&
         std::any_of(stage.output_buffers().begin(),
                     stage.output_buffers().end(),
                     [](const PipelineBuffer* output) {
                       return IsReducingAccumulator(*output);
                     });
}

// Constant padding doesn't count, since its values don't come from the image that the stage is
// still writing.
bool HasPaddedSelfReadOutput(const PipelineStage& stage) {
  return std::any_of(stage.output_buffers().begin(),
                     stage.output_buffers().end(),
                     [](const PipelineBuffer* output) {
                       const PaddingMethod method = output->padding().method;
                       return method != PaddingMethod::DO_NOT_PAD &&
                              method != PaddingMethod::CONSTANT &&
                              output->IsWriterAlsoReader();
                     });
}

// A period of 0 stands for the size of the image; any other period repeats just a part.
bool RepeatsWholeImage(const PipelineBuffer& buffer) {
  return buffer.padding().method == PaddingMethod::PERIODIC &&
         buffer.padding().value_or_period == 0;
}

bool IsMirrored(const PipelineBuffer& buffer) {
  const PaddingMethod method = buffer.padding().method;
  return method == PaddingMethod::MIRROR_IMAGE ||
         method == PaddingMethod::MIRROR_INTERIOR;
}

bool IsIndexedDynamically(const PipelineBuffer& buffer) {
  const auto is_indexed = [&buffer](const PipelineStage* stage) {
    // Comes first because a transfer has no program to ask.
    if (stage->IsDmaStage()) return false;
    const ProgramBuffer* const program_buffer =
        stage->program()->FindBuffer(buffer.program_buffer_name());
    // A program may lack a buffer of this name, which then counts as not indexed.
    return program_buffer != nullptr && program_buffer->is_indexed_dynamically;
  };
  return std::any_of(buffer.writers().begin(), buffer.writers().end(),
                     is_indexed) ||
         std::any_of(buffer.readers().begin(), buffer.readers().end(),
                     is_indexed);
}

PipelineStage* FindDistantReader(const PipelineBuffer& buffer,
                                 const base::Graph<PipelineStage*>& stages) {
  PipelineStage* distant_reader = nullptr;
  // Starts at 1, the distance of a direct follower, so that such readers are passed over. Of
  // readers equally far away the first stays: distances 1, 3 and 3 give the second reader.
  int32_t greatest = 1;
  for (PipelineStage* reader : buffer.readers()) {
    const int32_t distance = stages.Distance(buffer.GetUniqueWriter(), reader);
    if (distance <= greatest) continue;
    greatest = distance;
    distant_reader = reader;
  }
  return distant_reader;
}

bool HasFractionalReader(const PipelineBuffer& buffer) {
  const auto is_fractional = [](const BufferAxis& axis) {
    // Both must differ from 1: 2 / 3 is fractional, while 2 / 1 and 1 / 3 are not.
    return axis.scale != 1 && axis.divisor != 1;
  };
  return std::any_of(buffer.readers().begin(), buffer.readers().end(),
                     [&](const PipelineStage* reader) {
                       if (reader->IsDmaStage()) return false;
                       const ProgramBuffer& read =
                           buffer.GetProgramBuffer(reader);
                       return is_fractional(read.x) || is_fractional(read.y);
                     });
}

// Stages without an alignment have no entry, so a lookup may fail. The map is ordered by the
// addresses of the stages, so its order can differ between runs of the compiler.
std::map<const PipelineStage*, StartAddressAlignment> CollectStageAlignments(
    const Pipeline& pipeline) {
  std::map<const PipelineStage*, StartAddressAlignment> alignments;
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    if (!stage->program()->HasStartAddressAlignment()) continue;
    alignments.emplace(stage, stage->program()->GetStartAddressAlignment());
  }
  return alignments;
}

// Uses the least common multiple for each axis: a step of 16 with an alignment of 6 gives 48, the
// smallest distance that is a multiple of both. The offsets of the alignment play no part, as they
// move all starts alike.
Pixels DistanceOfStarts(const PipelineStage& stage) {
  const Pixels step = stage.Stride();
  if (stage.IsDmaStage() || !stage.program()->HasStartAddressAlignment()) {
    return step;
  }
  const StartAddressAlignment alignment =
      stage.program()->GetStartAddressAlignment();
  return {std::lcm(step.x, alignment.x), std::lcm(step.y, alignment.y)};
}

std::string AlignmentToString(const StartAddressAlignment& alignment) {
  base::TextStream text;
  text << alignment.x << ":" << alignment.y << "/" << alignment.x_offset << ":"
       << alignment.y_offset;
  return text.str();
}

// Nothing separates the direction from the name, so an input "x" ends in "_inx". Code that takes
// such names apart must allow for that.
std::string MakeInternalNodeName(std::string_view name, bool is_input) {
  return std::string("__imx_internal_node")
      .append(is_input ? "_in" : "_out")
      .append(name);
}

}  // namespace korvane::mapping
