/*
 * Plays through the buffer accesses of one stage, in the order in which they were added and one
 * iteration after another. AddAccess() comes first and sets the span of iterations; Run() then
 * goes round the list, trying accesses until one has to wait for another stage or the policy asks
 * for a pause. The BufferRunners are where stages meet: what one stage writes there lets another
 * read, so runners depend on being called in turn.
 */
#include "korvane/compiler/mapping/stage_runner.h"

#include <algorithm>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"

namespace korvane::mapping {

void StageRunner::AddAccess(const Access& access) {
  accesses_.push_back(access);
  const StageCursor& cursor = access.cursor();
  constexpr const char* kTypes[] = {
      ":read_start:", ":read_finish:", ":write_start", ":write_finish"};
  VLOG(3) << "  Adding access: " << access.buffer->buffer().name()
          << kTypes[access.type]
          << (access.IsRead() ? std::to_string(access.reader_id) : "") << ", "
          << cursor;
  // The image may end in the middle of an iteration.
  const int64_t lines_left = int64_t{lines_.end} - cursor.stage_range().end;
  const int64_t iterations_left = base::CeilOfRatio(lines_left, cursor.step());
  iteration_ = std::min(iteration_, cursor.iteration());
  last_iteration_ =
      std::max(last_iteration_,
               cursor.iteration() + static_cast<int32_t>(iterations_left));
}

// Returns whether an access succeeded or the runner finished. A refused access keeps its place and
// is tried again by the next call. The normal policy goes on for up to a full round after
// progress; others stop after one access.
bool StageRunner::Run(WritePolicy policy) {
  VLOG(3) << "Running " << stage_->name() << ": cur iter " << iteration_
          << ", max iter " << last_iteration_ << ", cur pos " << position_
          << ", write_policy " << static_cast<int32_t>(policy);
  const size_t start = position_;
  bool has_advanced = false;
  do {
    const int32_t access_iteration = next_access().cursor().iteration();
    CHECK_GE(access_iteration, iteration_) << *stage_;
    // Otherwise the access belongs to a later iteration.
    if (access_iteration == iteration_) {
      if (!TryAccess(next_access(), policy)) return has_advanced;
      has_advanced = true;
    }
    GoToNextAccess();
    // Must come before the loop goes on, as there may be no next access to look at.
    if (IsFinished()) {
      Finish();
      return true;
    }
    if (has_advanced && policy != WritePolicy::kNormal) return true;
  } while (!has_advanced || position_ != start);
  return true;
}

void StageRunner::GoToNextAccess() {
  if (++position_ < accesses_.size()) return;
  position_ = 0;
  ++iteration_;
}

bool StageRunner::TryAccess(const Access& access, WritePolicy policy) {
  BufferRunner& buffer = *access.buffer;
  switch (access.type) {
    case BUFFER_READ_START:
      if (!buffer.CanRead(access.reader_id)) return false;
      buffer.StartRead(access.reader_id);
      return true;
    case BUFFER_READ_END:
      // Input lines are held until the outputs are read. Turning off sliding must release the
      // writer, or this loop would not end.
      while (BufferRunner* const output = FindUnreadOutput()) {
        if (policy != WritePolicy::kAlways) return false;
        output->DisableSlidingBuffer();
      }
      buffer.FinishRead(access.reader_id);
      return true;
    case BUFFER_WRITE_START:
      if (!CanSlide(buffer)) {
        if (policy != WritePolicy::kAlways) return false;
        buffer.DisableSlidingBuffer();
      }
      // Asked even after sliding is turned off, so a write can still be refused under any policy.
      if (!buffer.CanWrite(policy)) return false;
      buffer.StartWrite();
      return true;
    case BUFFER_WRITE_END:
      buffer.FinishWrite();
      return true;
  }
  LOG(FATAL) << "Unreachable code " << static_cast<int32_t>(access.type);
  return false;
}

// The buffer can slide only while its unfinished readers wait for this same writer. A reader that
// waits for another one could not take the lines in time. The writer's own reads don't count.
bool StageRunner::CanSlide(const BufferRunner& buffer) const {
  if (!buffer.IsSlidingBuffer()) return true;
  const PipelineStage* const writer = buffer.buffer().GetUniqueWriter();
  for (const PipelineStage* reader : buffer.buffer().readers()) {
    if (reader == writer) continue;
    const StageRunner& runner = find_runner_(*reader);
    if (runner.IsFinished()) continue;
    const Access& access = runner.next_access();
    const PipelineBuffer& awaited = access.buffer->buffer();
    if (awaited.GetUniqueWriter() != writer) {
      VLOG(3) << "  Sliding buffer check failed for " << buffer.buffer().name()
              << ": Reader " << reader->name() << " waiting for "
              << awaited.name();
      return false;
    }
    CHECK(access.IsRead()) << *reader;
  }
  return true;
}

BufferRunner* StageRunner::FindUnreadOutput() const {
  const auto found = std::find_if(
      accesses_.begin(), accesses_.end(), [](const Access& access) {
        // Looks at the end of writes alone, so that an output is not considered twice.
        return access.type == BUFFER_WRITE_END && access.buffer->HoldsWriter();
      });
  return found == accesses_.end() ? nullptr : found->buffer;
}

// Only the end accesses count, since the start accesses name the same buffers and would end them
// twice.
void StageRunner::Finish() {
  for (const Access& access : accesses_) {
    if (access.type == BUFFER_WRITE_END) access.buffer->EndWrites();
    if (access.type == BUFFER_READ_END) {
      access.buffer->EndReads(access.reader_id);
    }
  }
}

}  // namespace korvane::mapping
