/*
 * Decides whether a line buffer can make do with a window of rows that slides down the image, and
 * works out where that window begins. Both go by row cursors for the buffer's one writer and its
 * readers, which give the buffer rows touched in each step. CalculateFbOffset repeats none of the
 * checks of CanUseSlidingBuffer, so it belongs after a positive answer, and it needs a single
 * reader.
 */
#include "korvane/compiler/mapping/sliding_buffer.h"

#include <algorithm>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/stage_cursor.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/interfaces/hardware/noc_description.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;
using common::hardware::PaddingMethod;

StageCursor WriteCursor(const PipelineBuffer& buffer, bool at_start = false) {
  return MakeWriteCursor(Dimension::kRows, *buffer.GetUniqueWriter(), buffer,
                         at_start);
}

StageCursor ReadCursor(const PipelineBuffer& buffer,
                       const PipelineStage& reader, bool at_start = false) {
  return MakeReadCursor(Dimension::kRows, reader, buffer, at_start);
}

// Whether a program finds its places in the buffer only when it runs.
bool IsIndexedDynamically(const PipelineBuffer& buffer,
                          const PipelineStage& reader) {
  // A DMA stage has no program buffer to ask, so the kind of stage is tested first.
  return reader.IsComputeStage() &&
         buffer.GetProgramBuffer(&reader).is_indexed_dynamically;
}

// Null if it can.
const char* WhyNotSliding(const PipelineBuffer& buffer) {
  if (!AccessPatternsMatch(buffer)) return "access pattern mismatch";
  const int64_t top = buffer.image_region().top;
  for (const PipelineStage* reader : buffer.readers()) {
    // The cursor stands at the reader's first step. If that begins after the top row, this reader
    // skips the rows before it.
    if (ReadCursor(buffer, *reader).buffer_range().start > top) {
      return "input region not covering buffer region";
    }
  }
  // Constant padding takes nothing from the image, while mirroring, for one, needs rows of it
  // again.
  const PaddingMethod padding = buffer.padding().method;
  if (padding != PaddingMethod::DO_NOT_PAD &&
      padding != PaddingMethod::CONSTANT) {
    return "padding constraint violated";
  }
  if (buffer.GetUniqueWriter()->IsMipiDmaStage()) {
    return "MIPI input cannot use sliding buffer.";
  }
  return nullptr;
}

}  // namespace

bool AccessPatternsMatch(const PipelineBuffer& buffer) {
  for (const PipelineStage* stage : buffer.readers()) {
    const StageCursor writer = WriteCursor(buffer);
    StageCursor reader = ReadCursor(buffer, *stage);
    // With unequal steps the two would drift apart, and the single position compared below could
    // not speak for the whole image.
    if (writer.BufferStep() != reader.BufferStep()) {
      VLOG(2) << "Stride mismatch " << reader << " " << writer;
      return false;
    }
    // The reader now stands at its last step that needs no row after the writer's first step.
    reader.AdvanceTo(writer);
    if (reader.buffer_range().start < writer.buffer_range().start) {
      VLOG(2) << "Early read start " << reader << " " << writer;
      return false;
    }
    // What an earlier write brought needs no later one.
    if (reader.buffer_range().end <= writer.PreviousBufferRange().end) {
      VLOG(2) << "Late read start " << reader << " " << writer;
      return false;
    }
  }
  return true;
}

bool CanUseSlidingBuffer(const PipelineBuffer& buffer) {
  if (std::any_of(buffer.readers().begin(), buffer.readers().end(),
                  [&buffer](const PipelineStage* reader) {
                    return IsIndexedDynamically(buffer, *reader);
                  })) {
    return false;
  }
  if (const char* const reason = WhyNotSliding(buffer)) {
    VLOG(2) << "No sliding buffer for " << buffer.name() << ": " << reason;
    return false;
  }
  // AccessPatternsMatch accepts several readers if each keeps in step, so they are turned down
  // here.
  if (buffer.readers().size() > 1) {
    VLOG(2) << "Disabling sliding buffer for " << buffer.name()
            << " due to DAG constraints: multiple readers or multiple buffers "
               "between writer and reader.";
    return false;
  }
  VLOG(2) << "Can use sliding buffer: " << buffer.name();
  return true;
}

int32_t CalculateFbOffset(const PipelineBuffer& buffer, int32_t sliding_rows) {
  const PipelineStage& stage = *buffer.GetUniqueWriter();
  const StageCursor writer = WriteCursor(buffer, /*at_start=*/true);
  VLOG(2) << "Calculating fb_offset for " << buffer << " " << writer;
  // Programs may leave out the first rows of a step, which count nevertheless.
  const base::Range& rows = writer.stage_range();
  // With 12 sliding rows and a step of 16 that writes only rows 12 to 15, this is still 0.
  // Starting from 12 would give 12 + 12 - 16 = 8 and fail the last check.
  const int64_t first_row = stage.IsDmaStage()
                                ? rows.start
                                : buffer.GetWriterProgramBuffer(&stage)
                                      .y.WrittenBy({rows.start, rows.end})
                                      .first;
  const int32_t top = buffer.image_region().RowRange().start;
  CHECK_EQ(0, base::remainder_round_minus_inf(
                  top, common::hardware::kNocDataBlockHeight))
      << buffer;
  auto offset = static_cast<int32_t>(sliding_rows - top + first_row);
  // From row 0 and with a step of 16, 12 sliding rows give 12 - 16 = -4. Only one step is taken
  // off, so 40 rows would leave 24 and fail the check below.
  if (offset > 0) offset -= writer.BufferStep();
  // A reader that starts above the buffer's top needs one more whole step of room. This has to
  // come second, since the subtraction above can be what makes the offset 0.
  if (offset == 0 &&
      ReadCursor(buffer, *buffer.GetUniqueReader(), /*at_start=*/true)
              .buffer_range()
              .start < top) {
    offset = -writer.BufferStep();
  }
  CHECK_LE(offset, 0) << buffer;
  VLOG(1) << "fb_offset = " << offset;
  return offset;
}

}  // namespace korvane::mapping
