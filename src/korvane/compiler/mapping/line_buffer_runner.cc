/*
 * Simulates how one line buffer fills and drains in one dimension, to find how many lines it has
 * to hold at once. The writer and each reader have a cursor for the lines of their next step, and
 * a position that tells how far they have come. CanRead and CanWrite compare these and change
 * nothing, the Start methods update the statistics, and the Finish methods move position and
 * cursor on. Cursors have to be set before the first step, and a stage that has done its
 * iterations ends with EndReads or EndWrites, so that nobody waits for it any longer.
 */
#include "korvane/compiler/mapping/line_buffer_runner.h"

#include <algorithm>
#include <limits>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/mapping/stage_queries.h"

namespace korvane::mapping {
namespace {

using base::Range;

void AddValue(int64_t value, Range* range) {
  const int32_t number = static_cast<int32_t>(value);
  range->Union({number, number});
}

// Both ends of a range belong to it: 0:7 and 6:13 share 6:7, which is 2 lines. Disjoint ranges are
// sorted out first, since they would give a start beyond the end.
int64_t LengthOfOverlap(const Range& a, const Range& b) {
  if (!a.Overlaps(b)) return 0;
  return Range{std::max(a.start, b.start), std::min(a.end, b.end)}.GetLength();
}

}  // namespace

BufferRunner::BufferRunner(analysis::Dimension dimension,
                           const PipelineBuffer& buffer,
                           bool sliding_buffer_candidate)
    : dimension_(dimension),
      buffer_(buffer),
      range_(LinesOf(buffer.image_region(), dimension)),
      write_position_(range_.start) {
  stats_.sliding_buffer_candidate = sliding_buffer_candidate;
}

void BufferRunner::SetWriteCursor(const StageCursor& cursor) {
  CHECK(!write_cursor_.has_value()) << buffer_;
  write_cursor_ = cursor;
  stats_.write_lines = static_cast<int32_t>(cursor.buffer_range().GetLength());
}

void BufferRunner::AddReadCursor(const StageCursor& cursor, int32_t reader_id) {
  AddValue(cursor.buffer_range().GetLength(), &stats_.read_lines);
  // Where positions share lines, some steps share more of them than others.
  Range reuse_lines;
  // Walks a copy of the cursor over the image, so that the reader itself still begins at its first
  // step.
  StageCursor step = cursor;
  do {
    AddValue(LengthOfOverlap(step.buffer_range(), step.NextBufferRange()),
             &reuse_lines);
    step.Advance();
  } while (step.buffer_range().start <= range_.end);
  stats_.reuse_lines.Union(reuse_lines);
  const PipelineStage* const writer = buffer_.GetUniqueWriter();
  const bool is_writer =
      buffer_.HasReader(writer) && buffer_.ReaderIndex(writer) == reader_id;
  // The largest overlap of two steps is what the reader keeps throughout. If reads of 0:9 and 8:17
  // overlap the most, that is 2.
  readers_.emplace(reader_id,
                   Reader{cursor, range_.start, reuse_lines.end, is_writer});
}

int32_t BufferRunner::Clamp(int32_t line) const {
  return std::clamp(line, range_.start, range_.end);
}

int32_t BufferRunner::NextWriteEnd() const {
  const int32_t end = write_cursor_->buffer_range().end;
  return end >= range_.start ? Clamp(end) + 1 : range_.start;
}

// The slowest reader decides which lines have to stay. Without readers this is the largest
// int32_t, so that MissingLines is negative and a write never asks for room.
int32_t BufferRunner::MinReadPosition() const {
  int32_t position = std::numeric_limits<int32_t>::max();
  for (const auto& [id, reader] : readers_) {
    position = std::min(position, reader.position);
  }
  return position;
}

int64_t BufferRunner::MissingLines() const {
  return int64_t{NextWriteEnd()} - MinReadPosition() -
         stats_.min_required_lines;
}

// --- Reading

bool BufferRunner::CanRead(int32_t reader_id) const {
  const Reader& reader = readers_.at(reader_id);
  const int32_t end = reader.cursor.buffer_range().end;
  if (reader.is_writer || end < range_.start || Clamp(end) < write_position_) {
    return true;
  }
  VLOG(3) << "  Cannot read " << reader_id << ": " << *this;
  return false;
}

void BufferRunner::StartRead(int32_t reader_id) {
  const Reader& reader = readers_.at(reader_id);
  const Range& lines = reader.cursor.buffer_range();
  // Reads that reach over the border would distort the counts, so they are left out.
  if (!range_.Contains(lines)) return;
  // FinishWrite has already moved the cursor on, so the latest write is the previous range. A
  // stage that reads its own output does so before that, while the cursor is still at it. A read
  // of 6:15 after a write of 8:15 takes 8 lines from it and 2 from earlier ones.
  const Range latest_write = reader.is_writer
                                 ? write_cursor_->buffer_range()
                                 : write_cursor_->PreviousBufferRange();
  const int64_t from_current = LengthOfOverlap(lines, latest_write);
  const int64_t from_prev = lines.GetLength() - from_current;
  AddValue(from_current, &stats_.lines_from_current);
  AddValue(from_prev, &stats_.lines_from_prev);
  VLOG(3) << "  Can read    : " << *this << ", from current " << from_current
          << ", from previous " << from_prev;
}

void BufferRunner::FinishRead(int32_t reader_id) {
  VLOG(3) << "  Read " << reader_id << "       : " << *this;
  Reader& reader = readers_.at(reader_id);
  // What comes before the next read is done, but for lines that it always
  // keeps.
  const int32_t last_done =
      std::min(reader.cursor.NextBufferRange().start - 1,
               reader.cursor.buffer_range().end - reader.reuse_lines);
  reader.position =
      last_done >= range_.start ? Clamp(last_done) + 1 : range_.start;
  reader.cursor.Advance();
}

void BufferRunner::EndReads(int32_t reader_id) {
  readers_.at(reader_id).position = range_.end + 1;
}

// --- Writing

bool BufferRunner::CanWrite(WritePolicy policy) const {
  // A stage that alone reads its own output would otherwise wait for itself.
  if (readers_.size() == 1 && readers_.begin()->second.is_writer) return true;
  if (policy == WritePolicy::kAlways) {
    VLOG(3) << "  Force Write  : " << *this;
    return true;
  }
  // No one has to be asked if the write misses the image, fits into the lines already counted, or
  // is the first to put anything there.
  const Range& lines = write_cursor_->buffer_range();
  if (!lines.Overlaps(range_) || MissingLines() < 1 ||
      write_position_ == range_.start) {
    return true;
  }

  // Readers that want earlier lines are behind, unless they have read them all.
  bool are_all_done = true;
  bool is_some_free = false;
  // A reader is behind if its next read ends before the lines of this write: it can go on without
  // them and free some room. If 16:23 is to be written, one whose read ends at 13 is behind and
  // one whose read ends at 17 is not. kNormal then waits for the first, while kForced writes for
  // the sake of the second.
  for (const auto& [id, reader] : readers_) {
    if (reader.is_writer) continue;
    const int32_t end = Clamp(reader.cursor.buffer_range().end);
    const bool is_behind = end < lines.start;
    const bool is_done = reader.position > range_.end;
    if (is_behind && !is_done) {
      are_all_done = false;
    } else {
      is_some_free = true;
    }
  }
  if (policy == WritePolicy::kNormal ? are_all_done : is_some_free) {
    if (policy == WritePolicy::kForced) VLOG(3) << "  Force Write  : " << *this;
    return true;
  }
  VLOG(3) << "  Cannot write : " << *this;
  return false;
}

void BufferRunner::StartWrite() {
  if (MissingLines() <= 0) {
    VLOG(3) << "  Can write    : " << *this;
    return;
  }
  // Grows by just what is missing, for instance from 8 by 2 to 10, and never shrinks, so the
  // largest need remains.
  stats_.min_required_lines += static_cast<int32_t>(MissingLines());
  VLOG(3) << "  Can write    : " << *this << ", min_required_lines becomes "
          << stats_.min_required_lines;
}

void BufferRunner::FinishWrite() {
  VLOG(3) << "  Write        : " << *this;
  write_position_ = NextWriteEnd();
  // Sums to which the next write adds are not there yet. Those of whole pages
  // count as if they were, since few line buffers have room for a page.
  if (!HasReducingAccumulatorOutput(*buffer_.GetUniqueWriter())) {
    // If the next write overlaps this one, the shared lines are not final: after 0:15 with 8:23 to
    // come, readers may have lines up to 7 only. NextWriteEnd is never below the start of the
    // image, so the bounds of the clamp are in order.
    write_position_ = std::clamp(write_cursor_->NextBufferRange().start,
                                 range_.start, write_position_);
  }
  // Comes last, because both positions above are worked out from the write that has just been
  // done.
  write_cursor_->Advance();
}

// Past the last line, so that CanRead holds for every reader, also for lines that FinishWrite kept
// back for a further write.
void BufferRunner::EndWrites() { write_position_ = range_.end + 1; }

void BufferRunner::DisableSlidingBuffer() {
  VLOG(3) << "  Disabling sliding buffer for " << buffer_.name() << "("
          << buffer_.program_buffer_name() << ")";
  CHECK(stats_.sliding_buffer_candidate) << buffer_;
  // The candidate flag stays set, so the statistics still tell that it was tried.
  stats_.sliding_buffer_disabled = true;
}

// A reader counts if it has lines left to read and its next ones are there. One that waits for
// later lines must not hold the writer, or both would wait for each other.
bool BufferRunner::HoldsWriter() const {
  return IsSlidingBuffer() && dimension_ == analysis::Dimension::kRows &&
         std::any_of(readers_.begin(), readers_.end(),
                     [this](const auto& item) {
                       const auto& [id, reader] = item;
                       return !reader.is_writer &&
                              reader.position <= range_.end && CanRead(id);
                     });
}

std::ostream& operator<<(std::ostream& stream, const BufferRunner& runner) {
  stream << runner.buffer_.name() << ": wr(" << runner.write_position_ << ")";
  if (runner.HasWriter()) stream << runner.write_cursor_->buffer_range();
  stream << ", ";
  for (const auto& [id, reader] : runner.readers_) {
    stream << "rd" << id << "(" << reader.position << ")"
           << reader.cursor.buffer_range() << ", ";
  }
  return stream;
}

}  // namespace korvane::mapping
