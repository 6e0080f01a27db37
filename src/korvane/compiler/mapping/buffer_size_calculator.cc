/*
 * Decides how much each line buffer holds, from what readers and writers need while the pipeline
 * runs step by step. Calculate sizes the images first: one run finds those that could slide, and a
 * second, with these sliding, gives the sizes that count. An image gets a sliding size if it wants
 * one and passes the checks, or else full rows. Constants are sized from the number of elements or
 * lanes. Paddings must be set before, as they affect both the choice and the rows. CheckReaders
 * has to come before Calculate, since it skips images that have a size.
 */
#include "korvane/compiler/mapping/buffer_size_calculator.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/check.h"
#include "base/text_stream.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/parse_number.h"
#include "korvane/compiler/mapping/sliding_buffer.h"
#include "korvane/compiler/mapping/stage_cursor.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/interfaces/hardware/noc_description.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;
using common::hardware::kNocDataBlockHeight;
using common::hardware::kNocDataBlockWidth;
using common::hardware::LineBufferSize;

// Serves rows, columns and entries alike, as blocks are as wide as they are high. 5 becomes 8, and
// 0 stays 0.
int32_t RoundUpToBlock(int64_t length) {
  return static_cast<int32_t>(
      base::RoundUpToCongruent(length, kNocDataBlockHeight, 0));
}

std::string ToText(const BufferStats& stats) {
  base::TextStream text;
  text << "write lines " << stats.write_lines << ", lines from prev "
       << stats.lines_from_prev << ", lines from current "
       << stats.lines_from_current << ", reuse lines " << stats.reuse_lines;
  return text.str();
}

// Rows that the programs of a buffer's readers and writers want on top. Whoever
// asks for none still asks for whole rows.
std::optional<int32_t> ExtraRows(const PipelineBuffer& buffer) {
  const std::vector<std::string> fields =
      buffer.FindOption("__translator_option_fb_extra_rows");
  if (fields.empty()) return std::nullopt;
  // Two fields are required, of which the second is the number. Anything else ends the process.
  CHECK_EQ(fields.size(), 2u) << buffer;
  const int32_t rows = base::StringToInt32(fields[1], 10);
  VLOG(1) << "Adding extra fb rows specified in option: buffer "
          << buffer.program_buffer_name() << ", extra rows " << rows;
  return rows;
}

// Readers whose places change from step to step get a whole window of rows, and
// those that are written meanwhile. 0 if there are none.
int32_t RowsForFractionalReaders(const PipelineBuffer& buffer) {
  int64_t rows = 0;
  for (const PipelineStage* reader : buffer.readers()) {
    if (reader->IsDmaStage() ||
        !buffer.GetProgramBuffer(reader).IsFractional()) {
      continue;
    }
    const int64_t written =
        MakeWriteCursor(Dimension::kRows, *buffer.GetUniqueWriter(), buffer)
            .buffer_range()
            .GetLength();
    const int64_t read = MakeReadCursor(Dimension::kRows, *reader, buffer)
                             .buffer_range()
                             .GetLength();
    // A window can begin anywhere within what one step writes. For 5 rows read and 4 written, 4
    // rounds up to 4, plus 4 makes 8. For 6 read, 5 rounds up to 8, which makes 12.
    rows = std::max(rows, base::RoundUpToCongruent(
                              read - 1, static_cast<int32_t>(written), 0) +
                              written);
    VLOG(1) << "Forcing row = " << rows << " for "
            << buffer.program_buffer_name();
  }
  return static_cast<int32_t>(rows);
}

// Whether the readers' programs let go of rows on their own, and some keep a
// few for the next step.
bool KeepsReusedRows(const PipelineBuffer& buffer) {
  if (buffer.readers().empty()) return false;
  const auto updates_itself = [&buffer](const PipelineStage* reader) {
    return reader->IsComputeStage() &&
           reader->IsInputBufferImplicitlyUpdated(&buffer);
  };
  // All readers must agree with the first, as the answer holds for the buffer as a whole.
  const bool result = updates_itself(buffer.readers().front());
  for (const PipelineStage* reader : buffer.readers()) {
    CHECK_EQ(result, updates_itself(reader)) << buffer;
  }
  return result && std::any_of(buffer.readers().begin(), buffer.readers().end(),
                               [](const PipelineStage* reader) {
                                 return reader->program()->IsOptionSet(
                                     kOptionConsumeAndCommit);
                               });
}

}  // namespace

// The buffer must hold the image's first rows up to the last one that is mirrored above it, and
// enough of its last rows for those below.
int32_t RowsForMirroredEdges(const PipelineBuffer& buffer) {
  if (!IsMirrored(buffer)) return 0;
  const base::Range image = LinesOf(buffer.image_region(), Dimension::kRows);
  int32_t above = 0, below = 0;
  for (const PipelineStage* reader : buffer.readers()) {
    // The cursor stands at the reader's first step, which reaches furthest up. One that begins
    // within the image gives a negative difference, and above stays 0.
    const StageCursor first = MakeReadCursor(Dimension::kRows, *reader, buffer);
    above = std::max(above, image.start - first.buffer_range().start);
    below = std::max(below,
                     LinesReadBeyondImage(Dimension::kRows, *reader, buffer));
  }
  const int32_t edge = buffer.padding().method ==
                               common::hardware::PaddingMethod::MIRROR_INTERIOR
                           ? 1
                           : 0;
  // With MIRROR_INTERIOR, the image at row 0 and 5 rows read above it, this is 0 + 5 + 1 - 1 = 5.
  // A writer of 4 rows a step ends at 3, then at 7, so rows is at least 8.
  const int32_t last_row_above = image.start + above + edge - 1;
  StageCursor writer =
      MakeWriteCursor(Dimension::kRows, *buffer.GetUniqueWriter(), buffer);
  while (writer.buffer_range().end < last_row_above) writer.Advance();
  const int32_t rows =
      std::max(writer.buffer_range().end + 1 - image.start, below + edge + 1);
  // The image's height caps the rows before rounding, so an image of 6 rows may still get 8.
  return RoundUpToBlock(std::min<int64_t>(rows, image.GetLength()));
}

util::Status CheckReaders(const Pipeline& pipeline) {
  for (const PipelineBuffer* buffer : pipeline.buffers()) {
    if (!buffer->IsImage() || buffer->preferred_size().IsValid()) continue;
    if (buffer->readers().size() < 2 || !HasFractionalReader(*buffer)) continue;
    return util::MakeInvalidArgumentStatus()
           << "Multi-reader is not currently supported with fractional "
              "resampling: "
           << buffer->program_buffer_name()
           << ". A stage can write a copy of it for the one that resamples";
  }
  return util::OkStatus();
}

BufferSizeCalculator::BufferSizeCalculator(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, Pipeline* pipeline)
    : processor_(processor), options_(options), pipeline_(*pipeline) {}

void BufferSizeCalculator::Calculate() {
  SizeImages();
  for (PipelineBuffer* buffer : pipeline_.buffers()) {
    CHECK(buffer->kind() != PipelineBuffer::INSTRUCTION) << *buffer;
    // LUT buffers keep the size they came with. Other constants are sized anew, even if they had
    // one.
    if (!buffer->IsImage() && buffer->kind() != PipelineBuffer::LUT) {
      buffer->set_preferred_size(SizeOfConstants(*buffer));
    }
    if (options_.align_linebuffer_params) {
      buffer->set_preferred_size(Aligned(*buffer));
    }
  }
}

// Sliding buffers let their stages run in another order, so that others may
// need more rows.
void BufferSizeCalculator::SizeImages() {
  std::vector<PipelineBuffer*> images;
  for (PipelineBuffer* buffer : pipeline_.buffers()) {
    if (buffer->IsImage() && !buffer->preferred_size().IsValid()) {
      images.push_back(buffer);
    }
  }
  VLOG(2) << "Build and run pipeline runner: first pass";
  RunPipeline({});
  std::map<const PipelineBuffer*, LineBufferSize> first_sizes;
  Buffers sliding_buffers;
  for (PipelineBuffer* buffer : images) {
    const LineBufferSize size = SizeOfImage(buffer);
    first_sizes[buffer] = size;
    if (size.type == common::hardware::MAPPING_SLIDING) {
      sliding_buffers.insert(buffer);
    }
  }
  // What slides after the first pass is only a candidate. SizeOfImage decides again from the new
  // statistics, and a buffer may then fall back to full rows, without a third pass.
  VLOG(2) << "Build and run pipeline runner: second pass";
  RunPipeline(sliding_buffers);
  for (PipelineBuffer* buffer : images) {
    const LineBufferSize size = SizeOfImage(buffer);
    if (size != first_sizes[buffer]) {
      VLOG(1) << "LB size changed after SB constraint for " << buffer->name()
              << "(" << buffer->program_buffer_name()
              << "): before: " << first_sizes[buffer] << ", after: " << size;
    }
    buffer->set_preferred_size(size);
  }
}

void BufferSizeCalculator::RunPipeline(const Buffers& sliding_buffers) {
  rows_ = std::make_unique<PipelineRunner>(Dimension::kRows, pipeline_,
                                           sliding_buffers);
  rows_->Run();
  // Without sliding buffers columns_ stays unset. SlidingSize reads it, which only happens after
  // WantsSlidingBuffer has tested the same option.
  if (!options_.enable_sliding_buffer) return;
  columns_ = std::make_unique<PipelineRunner>(Dimension::kColumns, pipeline_,
                                              sliding_buffers);
  columns_->Run();
}

LineBufferSize BufferSizeCalculator::SizeOfImage(PipelineBuffer* buffer) const {
  const std::optional<int32_t> extra_rows = ExtraRows(*buffer);
  const BufferStats& stats = rows_->GetBufferStats(*buffer);
  VLOG(2) << "Buffer statistics on y for " << buffer->name() << ": "
          << ToText(stats) << ", min required lines "
          << stats.min_required_lines << ", enable sb "
          << !stats.sliding_buffer_disabled;
  LineBufferSize size;
  if (!extra_rows.has_value() && WantsSlidingBuffer(*buffer) &&
      CanUseSlidingBuffer(*buffer)) {
    size = SlidingSize(*buffer);
  }
  // Reached when sliding wasn't tried and when SlidingSize gave up with an empty size.
  if (size.type == common::hardware::MAPPING_UNKNOWN) {
    const int32_t rows = stats.min_required_lines + extra_rows.value_or(0);
    // Extra rows go on top of the runner's minimum only. With a minimum of 3, 2 extra rows and 8
    // for a fractional reader, the result is 8, not 10.
    size = FullWidthSize(*buffer,
                         std::max({rows, RowsForFractionalReaders(*buffer),
                                   RowsForMirroredEdges(*buffer)}));
  }
  return size.IsValid() ? size : SmallestSize(size);
}

bool BufferSizeCalculator::WantsSlidingBuffer(
    const PipelineBuffer& buffer) const {
  if (buffer.kind() == PipelineBuffer::ACCUMULATOR &&
      !options_.enable_sliding_buffer_for_accumulator) {
    return false;
  }
  if (buffer.padding().method == common::hardware::PaddingMethod::CONSTANT &&
      !options_.enable_sliding_buffer_for_const_padded_buffers) {
    return false;
  }
  return options_.enable_sliding_buffer && !buffer.readers().empty();
}

// Splits what the writer adds per step, slide, into fb_rows, which readers still take from the
// step before, and sb_rows, the rest. An empty size means that the buffer can't slide. With a
// slide of 8 and 2 rows from the step before, aligned, fb_rows is 4 and sb_rows 8 - 4 = 4.
LineBufferSize BufferSizeCalculator::SlidingSize(
    const PipelineBuffer& buffer) const {
  const BufferStats& x = columns_->GetBufferStats(buffer);
  const BufferStats& y = rows_->GetBufferStats(buffer);
  const bool is_aligned = options_.align_linebuffer_params;
  const int32_t slide =
      buffer.GetUniqueWriter()->IterationSizeInBuffer(buffer).height;

  LineBufferSize size;
  size.type = common::hardware::MAPPING_SLIDING;
  size.fb_rows = std::max(0, y.lines_from_prev.end);
  size.sb_cols =
      x.min_required_lines + std::max(x.write_lines, x.read_lines.end);
  if (is_aligned) {
    size.fb_rows = RoundUpToBlock(size.fb_rows);
    size.sb_cols = RoundUpToBlock(size.sb_cols);
  }
  // Taken after rounding, so that both parts still add up to slide.
  size.sb_rows = slide - size.fb_rows;
  // If readers need 6 rows from the current step and sb_rows is 4, 2 are reused.
  size.reuse_rows =
      KeepsReusedRows(buffer) ? y.lines_from_current.end - size.sb_rows : 0;

  VLOG(2) << "Buffer statistics on x for " << buffer.name() << ": "
          << ToText(x);
  VLOG(2) << "Sliding buffer params: fb_rows " << size.fb_rows << ", sb_rows "
          << size.sb_rows << ", sb_cols " << size.sb_cols << ", reuse rows "
          << size.reuse_rows;

  base::TextStream reason;
  const int64_t width = buffer.image_region().GetWidth();
  // The first test that fails gives the logged reason. Some of the values above can be negative or
  // too large until these tests have passed, so the size may not be returned before.
  if (x.sliding_buffer_disabled || y.sliding_buffer_disabled) {
    reason << "sliding buffer constrants failed in pipeline runner.";
  } else if (is_aligned && slide % kNocDataBlockHeight != 0) {
    // A slide of 6 with fb_rows of 4 would leave 2 rows, half a block, which Aligned() doesn't
    // accept.
    reason << "write slide is not multiple of NoC height. [" << slide << "]";
  } else if (buffer.image_region().GetHeight() <= 2 * processor_.simd_height) {
    reason << "image is too small. " << buffer.image_region();
  } else if (y.lines_from_current.GetLength() > 1) {
    reason << "non-uniform lines from current write. [" << y.lines_from_current
           << "]";
  } else if (y.reuse_lines.GetLength() > 1) {
    reason << "non-uniform reuse lines. [" << y.reuse_lines << "]";
  } else if (size.reuse_rows < 0) {
    reason << "reuse_rows is negative. [" << size.reuse_rows << "]";
  } else if (size.sb_rows < 0) {
    reason << "sb_rows is negative. [" << size.sb_rows << "]";
  } else if (!buffer.IsWriterAlsoReader() &&
             y.min_required_lines > slide + size.fb_rows) {
    // Its reader may also wait for what the writer hands on later.
    reason << "reader falls behind. [" << y.min_required_lines << "]";
  } else if (size.sb_cols < 1) {
    reason << "no columns are read where they were just written.";
  } else if (size.sb_cols >= width) {
    reason << "image is too small. [sb_cols " << size.sb_cols
           << ", image width " << width << "]";
  } else if (y.lines_from_current.start < size.reuse_rows) {
    reason << "pointer update will fail due to reuse rows., lines from current "
              "write "
           << y.lines_from_current << ", reuse_rows " << y.reuse_lines;
  } else {
    // Needs an sb_rows that passed the tests. The offset must be a multiple of the block height
    // even where alignment isn't asked for.
    size.fb_offset = CalculateFbOffset(buffer, size.sb_rows);
    if (size.fb_offset % kNocDataBlockHeight == 0) return size;
    VLOG(2) << "Disabling sliding buffer for " << buffer.name()
            << " due to unaligned fb_offset: " << size.fb_offset;
    return {};
  }
  VLOG(2) << "Disabling sliding buffer for " << buffer.name() << ": "
          << reason.str();
  return {};
}

LineBufferSize BufferSizeCalculator::FullWidthSize(const PipelineBuffer& buffer,
                                                   int32_t rows) const {
  // Steps may reuse different numbers of rows here, so the upper end counts. SlidingSize refuses
  // such buffers.
  const int32_t reuse_rows = KeepsReusedRows(buffer)
                                 ? rows_->GetBufferStats(buffer).reuse_lines.end
                                 : 0;
  return {common::hardware::MAPPING_FULLWIDTH, rows, reuse_rows};
}

// Turns a size of nothing into one block, such as 0 rows into 4. The checks make sure that this is
// the only thing that was wrong.
LineBufferSize BufferSizeCalculator::SmallestSize(LineBufferSize size) const {
  if (size.type == common::hardware::MAPPING_SLIDING) {
    CHECK_EQ(size.sb_cols, 0);
    size.sb_cols = kNocDataBlockWidth;
  } else {
    CHECK_EQ(size.fb_rows, 0);
    size.fb_rows = kNocDataBlockHeight;
  }
  CHECK(size.IsValid()) << size;
  return size;
}

// CONSTANTS hold each element once, other kinds have entries for every lane.
LineBufferSize BufferSizeCalculator::SizeOfConstants(
    const PipelineBuffer& buffer) const {
  CHECK(!buffer.readers().empty()) << buffer;
  const int64_t num_lanes =
      int64_t{processor_.simd_width} * processor_.simd_height;
  int64_t num_entries = buffer.component_range().GetLength();
  if (buffer.kind() == PipelineBuffer::CONSTANTS) {
    num_entries = buffer.NumElements();
  } else {
    if (buffer.kind() == PipelineBuffer::GROUP_LOCAL) {
      // With 256 lanes and a lane_group_size of 64, 10 components are divided by 4 and rounded up
      // to 3, which makes 3 * 256 = 768 entries.
      num_entries = base::CeilOfRatio(
          num_entries,
          base::ExactRatio(num_lanes, processor_.lane_group_size()));
    }
    num_entries *= num_lanes;
  }
  LineBufferSize size;
  size.type = common::hardware::MAPPING_CONSTANT;
  size.cb_num_entries = static_cast<int32_t>(num_entries);
  return size;
}

// The network moves whole blocks.
LineBufferSize BufferSizeCalculator::Aligned(
    const PipelineBuffer& buffer) const {
  LineBufferSize size = buffer.preferred_size();
  switch (size.type) {
    case common::hardware::MAPPING_FULLWIDTH:
      size.fb_rows = RoundUpToBlock(size.fb_rows);
      break;
    case common::hardware::MAPPING_CONSTANT:
      size.cb_num_entries = RoundUpToBlock(size.cb_num_entries);
      break;
    case common::hardware::MAPPING_SLIDING:
      // Rounding one part alone would break the sum of fb_rows and sb_rows, so SlidingSize has
      // rounded already, and a given size must fit as it is.
      CHECK(size.fb_rows % kNocDataBlockHeight == 0 &&
            size.sb_rows % kNocDataBlockHeight == 0 &&
            size.fb_offset % kNocDataBlockHeight == 0 &&
            size.sb_cols % kNocDataBlockWidth == 0)
          << buffer;
      break;
    case common::hardware::MAPPING_UNKNOWN:
      break;
  }
  return size;
}

}  // namespace korvane::mapping
