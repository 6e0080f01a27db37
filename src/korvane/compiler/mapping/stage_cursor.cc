/*
 * Follows a stage step by step along rows or columns, and keeps the lines it works on next to the
 * buffer lines it reads or writes meanwhile. Move changes both together, and FindBufferRange
 * derives the second from the first. The free functions build cursors or run one to the end of an
 * image. Ranges include both of their ends.
 */
#include "korvane/compiler/mapping/stage_cursor.h"

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;
using base::Range;

Range MoveBy(const Range& range, int32_t distance) {
  return {range.start + distance, range.end + distance};
}

Range ToRange(const BufferAxis::Span& span) {
  return {static_cast<int32_t>(span.first), static_cast<int32_t>(span.last)};
}

StageCursor MakeCursor(Dimension dimension, const PipelineStage& stage,
                       const PipelineBuffer& buffer, bool is_reader,
                       bool advance_to_buffer_start) {
  // Stays null for DMA stages, whose buffer lines are the lines of the stage itself.
  const ProgramBuffer* program_buffer = nullptr;
  if (stage.IsComputeStage()) {
    program_buffer = is_reader ? &buffer.GetProgramBuffer(&stage)
                               : &buffer.GetWriterProgramBuffer(&stage);
  }
  StageCursor cursor(dimension, stage, program_buffer, is_reader);
  if (advance_to_buffer_start) {
    const int32_t start = LinesOf(buffer.image_region(), dimension).start;
    while (cursor.buffer_range().end < start) cursor.Advance();
  }
  return cursor;
}

}  // namespace

Range LinesOf(const base::ImageRegion& region, Dimension dimension) {
  return dimension == Dimension::kColumns ? region.ColumnRange()
                                          : region.RowRange();
}

StageCursor::StageCursor(Dimension dimension, const PipelineStage& stage,
                         const ProgramBuffer* program_buffer, bool is_reader)
    : dimension_(dimension),
      program_buffer_(program_buffer),
      is_reader_(is_reader),
      step_(dimension == Dimension::kColumns ? stage.Stride().x
                                             : stage.Stride().y) {
  // Loops that advance a cursor would not end with a step of 0.
  CHECK_GT(step_, 0) << "A stage that never goes on: " << stage;
  const int32_t start = LinesOf(stage.image_region(), dimension).start;
  // Start 0 and step 16 give 0 to 15. The call of Move below is needed even for 0 iterations,
  // since it fills in the buffer range.
  stage_range_ = {start, start + step_ - 1};
  // Only along a row do accesses belong to other iterations.
  Move(program_buffer == nullptr || dimension == Dimension::kRows
           ? 0
           : Access().min_iteration);
}

const ProgramBuffer::PipelineAccess& StageCursor::Access() const {
  return is_reader_ ? program_buffer_->input_access
                    : program_buffer_->output_access;
}

const BufferAxis& StageCursor::Axis() const {
  return dimension_ == Dimension::kColumns ? program_buffer_->x
                                           : program_buffer_->y;
}

// Negative numbers go back: with a step of 16, -1 turns 0 to 15 into -16 to -1. The edge of the
// image does not stop a cursor.
void StageCursor::Move(int32_t num_iterations) {
  iteration_ += num_iterations;
  stage_range_ = MoveBy(stage_range_, num_iterations * step_);
  buffer_range_ = FindBufferRange();
  CHECK(buffer_range_.IsValid()) << buffer_range_;
}

Range StageCursor::FindBufferRange() const {
  if (program_buffer_ == nullptr) return stage_range_;
  const BufferAxis& axis = Axis();
  const base::ImageRegion& region = Access().region;
  // A valid region is relative to the position and moves along with the stage. If it is unset, the
  // axis works out the lines for the whole step further down.
  if (region.IsValid()) {
    const Range lines = LinesOf(region, dimension_);
    const int64_t first = int64_t{lines.start} + stage_range_.start;
    const int32_t start = axis.FirstElementAt(first);
    if (program_buffer_->IsFractional()) {
      // The number of lines stays the same wherever the position falls between elements.
      return {start, start + static_cast<int32_t>(lines.GetLength()) - 1};
    }
    // Elements that positions share may begin and end between them.
    const int64_t end = axis.scale * (first + lines.GetLength()) - 1;
    // With scale 1, divisor 2 and no offset, positions 0 to 15 end at 15 / 2 = 7. Rounding down
    // matters before the image: positions -16 to -1 end at -1, where plain division would give 0.
    return {start, static_cast<int32_t>(base::FloorOfRatio(
                       end + axis.min_offset, axis.divisor))};
  }
  CHECK(region == base::ImageRegion())
      << "Access region partially set: " << region;
  const BufferAxis::Span positions = {stage_range_.start, stage_range_.end};
  return ToRange(is_reader_ ? axis.AccessedBy(positions)
                            : axis.WrittenBy(positions));
}

int32_t StageCursor::BufferStep() const {
  if (program_buffer_ == nullptr) return step_;
  const BufferAxis& axis = Axis();
  // Rounded up: 16 lines at scale 1 and divisor 3 count as 6.
  return static_cast<int32_t>(
      base::CeilOfRatio(axis.scale * step_, axis.divisor));
}

// Ends at the last step whose buffer range does not end after the other's. The first loop goes on
// while the ends are equal, since several steps can end at the same line, and so overshoots; the
// second comes back.
void StageCursor::AdvanceTo(const StageCursor& other) {
  const int32_t end = other.buffer_range_.end;
  while (buffer_range_.end <= end) Advance();
  while (buffer_range_.end > end) Retreat();
}

Range StageCursor::NextBufferRange() const {
  StageCursor next = *this;
  next.Advance();
  return next.buffer_range_;
}

Range StageCursor::PreviousBufferRange() const {
  StageCursor previous = *this;
  previous.Retreat();
  return previous.buffer_range_;
}

StageCursor MakeReadCursor(Dimension dimension, const PipelineStage& stage,
                           const PipelineBuffer& buffer,
                           bool advance_to_buffer_start) {
  return MakeCursor(dimension, stage, buffer, /*is_reader=*/true,
                    advance_to_buffer_start);
}

StageCursor MakeWriteCursor(Dimension dimension, const PipelineStage& stage,
                            const PipelineBuffer& buffer,
                            bool advance_to_buffer_start) {
  return MakeCursor(dimension, stage, buffer, /*is_reader=*/false,
                    advance_to_buffer_start);
}

int32_t LinesReadBeyondImage(Dimension dimension, const PipelineStage& stage,
                             const PipelineBuffer& buffer) {
  StageCursor cursor = MakeReadCursor(dimension, stage, buffer);
  const int32_t last = LinesOf(stage.image_region(), dimension).end;
  while (cursor.stage_range().end < last) cursor.Advance();
  return cursor.buffer_range().end -
         LinesOf(buffer.image_region(), dimension).end;
}

std::ostream& operator<<(std::ostream& stream, const StageCursor& cursor) {
  // The step in brackets counts lines of the stage, while BufferStep counts those of the buffer.
  return stream << "s" << cursor.stage_range() << ",b" << cursor.buffer_range()
                << "[" << cursor.step() << "]";
}

}  // namespace korvane::mapping
