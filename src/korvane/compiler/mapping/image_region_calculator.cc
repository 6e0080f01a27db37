/*
 * Works backwards from the images that the output transfers carry to the regions that stages and
 * buffers must hold. Calculate() drives it: the transfer regions seed the buffers they send,
 * VisitBuffer() goes from a buffer through its writer to that writer's inputs and widens them, and
 * FitToTransfers() then cuts the buffers that transfers fill back to what these bring. Compute
 * stages follow from the finished buffers. A region that is not valid means that nobody has asked
 * for anything yet. The walk shares path_, visited_ and gather_channels_, so the channels must be
 * collected before the first visit.
 */
#include "korvane/compiler/mapping/image_region_calculator.h"

#include <algorithm>
#include <numeric>
#include <string>

#include "absl/strings/str_split.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/parse_number.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_text.h"
#include "korvane/compiler/representation/pipeline_util.h"
#include "korvane/compiler/representation/region_alignment.h"
#include "korvane/interfaces/hardware/noc_description.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using common::hardware::kNocDataBlockHeight;
using common::hardware::kNocDataBlockWidth;
using common::hardware::PaddingMethod;

// Rounds towards lower values for negative positions too, so a region start of -2 moves to -4 with
// blocks of 4. Rows use the same block width as columns here.
int64_t FloorToBlock(int64_t x) {
  return base::RoundDownToCongruent(x, kNocDataBlockWidth, 0);
}

// A side that is not valid contributes nothing.
ImageRegion Join(const ImageRegion& a, const ImageRegion& b) {
  if (!a.IsValid()) return b;
  return b.IsValid() ? a.Union(b) : a;
}

// A gather transfer covers what its buffer does.
ImageRegion GatherRegion(const PipelineStage& stage) {
  // A coordinate stage sends its buffer out, so that is an input of the stage; a data stage fills
  // an output.
  const std::vector<PipelineBuffer*>& buffers = IsGatherCoordinateStage(stage)
                                                    ? stage.input_buffers()
                                                    : stage.output_buffers();
  CHECK_EQ(buffers.size(), 1u) << stage;
  return buffers.front()->image_region();
}

// Transfers without a buffer have no image, and TransferRegion() must not be called for them
// because it reads the buffer's size. The stage must have a DMA operation.
bool HasTransferImage(const PipelineStage& stage) {
  return stage.dma_operation()->buffer.has_value();
}

RegionAlignment ToRegionAlignment(const StartAddressAlignment& alignment) {
  return {alignment.x, alignment.y, alignment.x_offset, alignment.y_offset};
}

// Beyond a mirrored edge, readers see what lies as far on this side of it.
ImageRegion AddReflections(const PipelineBuffer& buffer,
                           const ImageRegion& image) {
  // Starts from what readers ask for and widens it; the part beyond the image stays in and is cut
  // off by MoveInto() later.
  ImageRegion needed = buffer.image_region();
  // With MIRROR_IMAGE the edge pixel itself is repeated: for an image of 0 to 47, position -1
  // shows 0 and -2 shows 1. Otherwise the edge is the axis, so -1 shows 1 and -2 shows 2.
  const int64_t edge =
      buffer.padding().method == PaddingMethod::MIRROR_IMAGE ? 1 : 0;
  const auto add = [edge](int64_t first, int64_t last, int64_t* begin,
                          int64_t* end) {
    // Both reflections are taken before either end changes, so that one widened end does not feed
    // the other. For an image of 0 to 47 and a need of -2 to 49 with edge 1, they are 1 and 46.
    const int64_t behind_first = 2 * first - edge - *begin;
    const int64_t before_last = 2 * last + edge - *end;
    if (*begin < first) *end = std::max(*end, behind_first);
    if (*end > last) *begin = std::min(*begin, before_last);
  };
  add(image.left, image.right, &needed.left, &needed.right);
  add(image.top, image.bottom, &needed.top, &needed.bottom);
  return needed;
}

// Whether a program goes through the elements unevenly: at a ratio of 3 / 2, it
// reads 0, 1, 3, 4 and 6.
bool HasUnevenSteps(const ProgramBuffer& buffer) {
  // A scale alone gives even strides and a divisor alone gives even repeats; it takes both to make
  // the steps differ.
  const auto is_uneven = [](const BufferAxis& axis) {
    return axis.scale != 1 && axis.divisor != 1;
  };
  return is_uneven(buffer.x) || is_uneven(buffer.y);
}

// How many columns and rows at the start of an output the program leaves out.
Pixels SkippedPixels(const Program& program, const PipelineBuffer& output) {
  constexpr char kOption[] = "__translator_option_skip_output_pixels";
  if (!program.properties().HasStringProperty(kOption)) return {};
  // An entry reads name:columns:rows, as in "__out:8:2". The first one that names the output wins,
  // and an entry with another number of parts stops the program.
  for (const std::string& entry :
       program.properties().GetStringProperty(kOption)) {
    const std::vector<std::string> parts =
        absl::StrSplit(entry, ':', absl::SkipEmpty());
    CHECK_EQ(parts.size(), 3u) << entry;
    if (parts[0] != output.program_buffer_name()) continue;
    return {base::StringToInt32(parts[1], 10),
            base::StringToInt32(parts[2], 10)};
  }
  return {};
}

int64_t SkipNegative(int64_t first, int32_t skipped,
                     const PipelineBuffer& output) {
  // Skipped pixels count from a negative start alone. They must not carry the start beyond 0: with
  // 8 skipped, -8 becomes 0, but -3 would become 5 and fails the check.
  if (first >= 0) return first;
  CHECK_LE(first + skipped, 0) << output;
  return first + skipped;
}

}  // namespace

ImageRegion TransferRegion(const DmaOperation& operation) {
  // Only the start is rounded down. An origin of 6 and a width of 100 give columns 4 to 105 with
  // blocks of 4: the end still follows from the true origin.
  const Pixels& origin = operation.origin;
  return {FloorToBlock(origin.x), origin.x + operation.buffer->width - 1,
          FloorToBlock(origin.y), origin.y + operation.buffer->height - 1};
}

ImageRegion MoveInto(const ImageRegion& target, const ImageRegion& region) {
  if (region.Intersect(target).IsValid()) return region.Intersect(target);
  // Rows are not moved: a region beside the target gets all the target's rows, and callers that
  // need fewer cut them afterwards. One that shares columns but no rows gets the whole target.
  ImageRegion moved = target;
  if (region.IsLeftOf(target)) {
    // The width is kept up to that of the target. A region of 10 columns left of a target at 20 to
    // 99 becomes 20 to 29.
    moved.right = std::min(target.left + region.GetWidth() - 1, target.right);
  } else if (region.IsRightOf(target)) {
    moved.left = std::max(target.right - region.GetWidth() + 1, target.left);
  }
  return moved;
}

ImageRegion StageRegionForOutput(const PipelineStage& stage,
                                 const PipelineBuffer& output) {
  ImageRegion region = output.image_region();
  // The skipped pixels must be taken off before the region is turned into positions of the
  // program, since they are counted in pixels of the output.
  const Pixels skipped = SkippedPixels(*stage.program(), output);
  region.left = SkipNegative(region.left, skipped.x, output);
  region.top = SkipNegative(region.top, skipped.y, output);
  return output.GetWriterProgramBuffer(&stage).IterationRangeForWrittenRegion(
      region);
}

ImageRegionCalculator::ImageRegionCalculator(
    const translation::TranslatorOptions& options, Pipeline* pipeline)
    : options_(options),
      pipeline_(*pipeline),
      alignments_(CollectStageAlignments(*pipeline)) {}

void ImageRegionCalculator::Calculate() {
  // Everything is cleared first because regions are joined later on, and a leftover would widen
  // the result. It would also make CoverUnreadBuffers() take a buffer for one that has readers.
  for (PipelineStage* stage : pipeline_.stages()) stage->set_image_region({});
  for (PipelineBuffer* buffer : pipeline_.buffers()) {
    buffer->set_image_region({});
  }
  SetTransferRegions();
  CalculateBufferRegions();
  // Starts are rounded after the walk but before the stages are calculated, so that the stages
  // also produce the pixels added here. In a chain, the rounding of one buffer is thus not passed
  // on to the inputs of its writer.
  for (PipelineBuffer* buffer : pipeline_.buffers()) {
    ImageRegion region = buffer->image_region();
    region.left = FloorToBlock(region.left);
    region.top = FloorToBlock(region.top);
    buffer->set_image_region(region);
  }
  CalculateStageRegions();
  UpdateComponentRanges(options_.emulate_32bit, &pipeline_);
  // Input transfers are set once more, with their first row at a multiple of the stage's vertical
  // stride: at a stride of 8, row 4 becomes 0. Their buffers were fitted to the earlier regions
  // and are not changed by this.
  for (PipelineStage* stage : pipeline_.dma_stages()) {
    if (!stage->IsInputDmaStage() || !HasTransferImage(*stage)) continue;
    ImageRegion region = IsGatherStage(*stage)
                             ? GatherRegion(*stage)
                             : TransferRegion(*stage->dma_operation());
    region.top = base::RoundDownToCongruent(region.top, stage->Stride().y, 0);
    stage->set_image_region(region);
  }
  VLOG(2) << "After image region calc: " << PipelineToString(pipeline_);
}

void ImageRegionCalculator::SetTransferRegions() {
  for (PipelineStage* stage : pipeline_.dma_stages()) {
    // The region of a gather transfer follows from its buffer, which is not known yet;
    // CalculateStageRegions() fills it in.
    if (!HasTransferImage(*stage) || IsGatherStage(*stage)) continue;
    stage->set_image_region(TransferRegion(*stage->dma_operation()));
  }
}

void ImageRegionCalculator::CalculateBufferRegions() {
  // This must come after SetTransferRegions(), as the outputs take their parts from the regions of
  // the stages.
  const std::vector<PipelineBuffer*> outputs = SplitOutputImages();
  CollectGatherChannels();
  for (PipelineBuffer* buffer : outputs) {
    // Where to gather is known only once it is known what for.
    if (buffer->HasUniqueReader() &&
        IsGatherCoordinateStage(*buffer->GetUniqueReader())) {
      continue;
    }
    VisitBuffer(buffer);
  }
  // Unread buffers can ask for more from the inputs, so the fitting has to wait until they are
  // covered.
  CoverUnreadBuffers();
  FitToTransfers();
}

std::vector<PipelineBuffer*> ImageRegionCalculator::SplitOutputImages() {
  std::vector<PipelineBuffer*> outputs;
  for (PipelineStage* stage : pipeline_.dma_stages()) {
    const std::vector<PipelineBuffer*>& parts = stage->input_buffers();
    outputs.insert(outputs.end(), parts.begin(), parts.end());
    // A single buffer takes the whole image. Transfers without input buffers, such as those into
    // the pipeline, add nothing.
    if (parts.size() < 2) {
      if (!parts.empty()) parts[0]->set_image_region(stage->image_region());
      continue;
    }
    for (const PipelineBuffer* part : parts) {
      CHECK_EQ(part->program_buffer_name(), parts[0]->program_buffer_name());
      CHECK(part->is_cloned() && part->IsImage()) << *part;
    }
    DmaOperation& operation = *stage->dma_operation();
    const ImageRegion& image = stage->image_region();
    const auto num_parts = static_cast<int32_t>(parts.size());
    // Width and boundary belong together: either both are chosen here or both were set before. The
    // choice is stored in the operation, so whoever reads it later sees the same split.
    if (operation.split_width < 1) {
      CHECK_EQ(operation.split_boundary, 0) << *stage;
      // Rounded up so that the parts together span the image: 640 columns in 2 parts make 320
      // each, and 641 make 321.
      operation.split_width =
          static_cast<int32_t>(base::CeilOfRatio(image.GetWidth(), num_parts));
      operation.split_boundary = ChooseSplitBoundary(
          image, {num_parts, operation.split_width,
                  options_.dma_transfer_region_width_words});
    }
    CHECK_GT(operation.split_boundary, 0) << *stage;
    const std::vector<ImageRegion> regions = VerticallySplitRegion(
        image, {num_parts, operation.split_width, operation.split_boundary},
        /*replicate=*/true);
    for (size_t i = 0; i < parts.size(); ++i) {
      CHECK(regions[i].IsValid()) << *parts[i];
      parts[i]->set_image_region(regions[i]);
    }
  }
  return outputs;
}

void ImageRegionCalculator::CoverUnreadBuffers() {
  const std::vector<PipelineStage*>& stages = pipeline_.topological_order();
  // Against the topological order, so that a stage comes up after the stages that read from it and
  // may have widened its outputs.
  for (auto stage = stages.rbegin(); stage != stages.rend(); ++stage) {
    if ((*stage)->IsDmaStage()) continue;
    for (PipelineBuffer* output : (*stage)->output_buffers()) {
      if (!output->IsImage() || output->image_region().IsValid()) continue;
      // The stage's other outputs may already say how far it runs. If none does, it runs one
      // stride from the origin. With two unread outputs, the first gets this single step and the
      // second then follows the first.
      ImageRegion positions = ComputeStageRegion(**stage);
      if (!positions.IsValid()) {
        const Pixels step = (*stage)->Stride();
        positions = {0, step.x - 1, 0, step.y - 1};
      }
      output->set_image_region(
          output->GetWriterProgramBuffer(*stage).WrittenRegion(positions));
      VisitBuffer(output);
    }
  }
}

void ImageRegionCalculator::CollectGatherChannels() {
  for (const PipelineStage* stage : pipeline_.dma_stages()) {
    const DmaOperation& operation = *stage->dma_operation();
    if (!operation.gather_mode) continue;
    const GatherChannelInfo& info = operation.gather_channel_info;
    // Both transfers of a queue fill the same entry, in whichever order they come: the coordinate
    // side gives the buffer and the data side the size of the sheets.
    GatherChannel& channel = gather_channels_[info.fifo_id];
    if (info.type == GatherChannelInfo::kGatherCoordinate) {
      CHECK_EQ(stage->input_buffers().size(), 1u)
          << "Coordinate Stage Should only have one input buffer!";
      channel.coordinates = stage->input_buffers().front();
    } else {
      CHECK_EQ(stage->output_buffers().size(), 1u)
          << "Data Stage Should only have one output buffer!";
      channel.sheet_width = info.sheet_width;
      channel.sheet_height = info.sheet_height;
    }
  }
}

// A stage that reads back what it writes leads to a buffer that is being
// visited already.
void ImageRegionCalculator::VisitBuffer(PipelineBuffer* buffer) {
  // The region was already joined when the walk came here, so stopping loses nothing of it and
  // keeps the recursion finite.
  if (Contains(path_, buffer)) return;
  const auto [visited, is_new] =
      visited_.emplace(buffer, buffer->image_region());
  // A buffer with several readers is visited again when one of them has widened it, since its
  // inputs must then grow too. With an unchanged region there is nothing new to pass on.
  if (!is_new && visited->second == buffer->image_region()) return;
  visited->second = buffer->image_region();
  VLOG(3) << "Visit buffer " << *buffer;

  const PipelineStage* const writer =
      buffer->writers().empty() ? nullptr : buffer->GetUniqueWriter();
  if (writer == nullptr) return;
  // The walk ends at a transfer, except that gathered pixels lead on to the buffer with their
  // places.
  if (writer->IsDmaStage()) {
    UpdateGatherCoordinates(buffer);
    return;
  }
  path_.push_back(buffer);
  for (PipelineBuffer* input : writer->GetInputBuffersOf(*buffer)) {
    // An accumulator may be an input of its own writer; it asks nothing new of itself.
    if (input == buffer || !input->IsImage()) continue;
    UpdateInputBuffer(*writer, *buffer, input);
    VisitBuffer(input);
  }
  path_.pop_back();
}

void ImageRegionCalculator::UpdateInputBuffer(const PipelineStage& stage,
                                              const PipelineBuffer& output,
                                              PipelineBuffer* input) {
  // From the output to positions of the stage, and from there to what the input must hold. If
  // output rows 0 to 49 need input rows from 2 above to 2 below, this yields -2 to 51.
  ImageRegion positions = StageRegionForOutput(stage, output);
  const auto alignment = alignments_.find(&stage);
  if (alignment != alignments_.end()) {
    // Alignment must come before the access is worked out, because a stage that starts earlier
    // also reads earlier.
    positions =
        AlignRegionStart(ToRegionAlignment(alignment->second), positions);
  }
  const ProgramBuffer& program_buffer = input->GetProgramBuffer(&stage);
  ImageRegion region = program_buffer.AccessedRegion(positions);
  if (HasUnevenSteps(program_buffer)) {
    // Whole blocks, as the ratio may change from place to place.
    constexpr int64_t kOverhang = 20;
    const int64_t left = region.left;
    region.left = FloorToBlock(left);
    // The right side gets what the rounding on the left did not use, so the width grows by exactly
    // 20: a left of 6 moves to 4 and the right then moves by 18.
    region.right += kOverhang - (left - region.left);
  }
  region = PadInputRegion(*input, region);
  VLOG(3) << "  Update input buffer " << *input << ", from " << output
          << ", image region " << region;
  // Joined rather than replaced, since other readers may need other parts.
  input->set_image_region(Join(input->image_region(), region));
}

ImageRegion ImageRegionCalculator::PadInputRegion(
    const PipelineBuffer& input, const ImageRegion& region) const {
  const common::hardware::BufferPadding& padding = input.padding();
  const ImageRegion& image = padding.padding_region;
  if (padding.method == PaddingMethod::DO_NOT_PAD) {
    CHECK(!image.IsValid()) << input;
    return region;
  }
  const PipelineStage& writer = *input.GetUniqueWriter();
  // Without a region of its own, padding refers to the image of the transfer that fills the
  // buffer. FitToTransfers() deals with it once all readers are known.
  if (!image.IsValid()) {
    CHECK(writer.IsDmaStage()) << "Padding on non-DMA input buffer " << input
                               << " does not have a valid padding region.";
    return region;
  }
  if (IsGatherDataStage(writer)) {
    LOG(WARNING) << "Gathered Input Buffer " << input
                 << " is enabled with padding, padding will be ignored!";
    return region;
  }
  // Beside the image, a stage still needs its own rows only.
  const ImageRegion columns = MoveInto(image, region);
  // MoveInto() may return all rows of the image, so they are cut to those asked for. If none of
  // these lie in the image, all its rows stay, as the buffer must not end up empty.
  const ImageRegion padded = columns.Intersect(
      {columns.left, columns.right, region.top, region.bottom});
  return padded.IsValid() ? padded : columns;
}

void ImageRegionCalculator::UpdateGatherCoordinates(PipelineBuffer* data) {
  const PipelineStage& writer = *data->GetUniqueWriter();
  if (!IsGatherDataStage(writer)) return;
  const GatherChannel& channel =
      gather_channels_.at(writer.dma_operation()->gather_channel_info.fifo_id);
  const int64_t width = channel.sheet_width;
  const int64_t height = channel.sheet_height;
  const ImageRegion& region = data->image_region();
  // Each sheet has a place. These go out in whole blocks, so the pixels begin
  // where the first block does. Several low sheets share a block of rows.
  const int64_t sheets_in_block =
      kNocDataBlockHeight / std::gcd(kNocDataBlockHeight, height);
  // From pixels to sheets. With sheets 8 wide, pixel 50 lies in sheet 6, which blocks of 4 round
  // down to 4, so the pixels begin at 32.
  const ImageRegion sheets = {
      FloorToBlock(base::FloorOfRatio(region.left, width)),
      base::FloorOfRatio(region.right, width),
      base::RoundDownToCongruent(base::FloorOfRatio(region.top, height),
                                 sheets_in_block, 0),
      base::FloorOfRatio(region.bottom, height)};
  data->set_image_region(
      {width * sheets.left, region.right, height * sheets.top, region.bottom});
  constexpr int64_t kRowsForPlace = 4;
  // A sheet takes one column and four rows of coordinates: sheets 2 to 3 from top to bottom need
  // rows 8 to 15.
  channel.coordinates->set_image_region(
      {sheets.left, sheets.right, kRowsForPlace * sheets.top,
       kRowsForPlace * (sheets.bottom + 1) - 1});
  // CalculateBufferRegions() left this buffer out, so its writer's inputs are reached from here.
  VisitBuffer(channel.coordinates);
}

// No transfer brings more than its image.
void ImageRegionCalculator::FitToTransfers() {
  for (const PipelineStage* stage : pipeline_.dma_stages()) {
    if (stage->dma_operation()->gather_mode) continue;
    for (PipelineBuffer* buffer : stage->output_buffers()) {
      const ImageRegion& image = stage->image_region();
      const ImageRegion needed = IsMirrored(*buffer)
                                     ? AddReflections(*buffer, image)
                                     : buffer->image_region();
      // A buffer that nobody asks for, or whose image repeats, takes everything the transfer
      // brings. With repetition, a row above the first is one of the last, which a plain cut would
      // lose.
      if (!needed.IsValid() || RepeatsWholeImage(*buffer)) {
        buffer->set_image_region(image);
        continue;
      }
      CHECK(image.IsValid())
          << "Invalid stage image region. buffer: " << *buffer << ", writer "
          << *stage;
      ImageRegion region = MoveInto(image, needed);
      // MoveInto() counts back from the right edge here and can land inside a block: 10 columns
      // ending at 99 begin at 90, which becomes 88. The image itself begins at a whole block, so
      // this does not leave it.
      if (needed.IsRightOf(image)) region.left = FloorToBlock(region.left);
      buffer->set_image_region(region);
    }
  }
}

void ImageRegionCalculator::CalculateStageRegions() {
  for (PipelineStage* stage : pipeline_.stages()) {
    if (stage->IsComputeStage()) {
      stage->set_image_region(ComputeStageRegion(*stage));
    } else if (HasTransferImage(*stage)) {
      // Gathered buffers have their final regions by now, including the rounded starts.
      if (IsGatherStage(*stage)) stage->set_image_region(GatherRegion(*stage));
      CHECK(stage->image_region().IsValid()) << *stage;
    }
  }
}

ImageRegion ImageRegionCalculator::ComputeStageRegion(
    const PipelineStage& stage) const {
  ImageRegion region;
  // For reducing sums, the output tells where results go but not how many positions are summed, so
  // the range comes from the images read.
  if (HasReducingAccumulatorOutput(stage)) {
    for (const PipelineBuffer* input : stage.input_buffers()) {
      if (!input->IsImage()) continue;
      region =
          Join(region,
               input->GetProgramBuffer(&stage).IterationRangeForAccessedRegion(
                   input->image_region()));
    }
  }
  // Inputs already tell which positions such sums need.
  const bool knows_pixels = region.IsValid();
  for (const PipelineBuffer* output : stage.output_buffers()) {
    // CoverUnreadBuffers() calls this while some outputs have no region yet; they have no say.
    if (!output->IsImage() || !output->image_region().IsValid()) continue;
    if (knows_pixels && output->kind() == PipelineBuffer::ACCUMULATOR) continue;
    region = Join(region, StageRegionForOutput(stage, *output));
  }
  const auto alignment = alignments_.find(&stage);
  return alignment == alignments_.end()
             ? region
             : AlignRegionStart(ToRegionAlignment(alignment->second), region);
}

}  // namespace korvane::mapping
