#ifndef KORVANE_COMPILER_MAPPING_LINE_BUFFER_RUNNER_H_
#define KORVANE_COMPILER_MAPPING_LINE_BUFFER_RUNNER_H_

#include <cstdint>
#include <map>
#include <optional>
#include <ostream>

#include "korvane/base/range.h"
#include "korvane/compiler/analysis/buffer_access_list.h"
#include "korvane/compiler/mapping/stage_cursor.h"
#include "korvane/compiler/representation/pipeline_buffer.h"

namespace korvane::mapping {

// What a line buffer needed while its pipeline ran. Of several reads, ranges
// tell the fewest and the most.
struct BufferStats {
  int32_t min_required_lines = 0;  // The most that it had to hold at once.
  int32_t write_lines = 0;         // Of one write.
  base::Range read_lines;
  base::Range reuse_lines;         // That the next read wants, too.
  base::Range lines_from_current;  // Of the writer's latest write.
  base::Range lines_from_prev;     // Of earlier ones.

  bool sliding_buffer_candidate = false;
  // Nobody could go on as long as it was one.
  bool sliding_buffer_disabled = false;
};

// How freely a stage may write.
enum class WritePolicy : int32_t {
  kNormal = 0,  // If it needs more lines, it waits for all readers.
  kForced = 1,  // It takes more lines if some reader waits for them.
  kAlways = 2,
};

// Writes and reads one line buffer on behalf of its stages, in one dimension,
// and keeps account of it. Readers are known by their index.
class BufferRunner {
 public:
  BufferRunner(analysis::Dimension dimension, const PipelineBuffer& buffer,
               bool sliding_buffer_candidate);

  const PipelineBuffer& buffer() const { return buffer_; }
  const BufferStats& stats() const { return stats_; }

  // The one writer, and each reader once.
  void SetWriteCursor(const StageCursor& cursor);
  void AddReadCursor(const StageCursor& cursor, int32_t reader_id);
  bool HasWriter() const { return write_cursor_.has_value(); }
  bool HasReaders() const { return !readers_.empty(); }
  const StageCursor& write_cursor() const { return *write_cursor_; }
  const StageCursor& read_cursor(int32_t reader_id) const {
    return readers_.at(reader_id).cursor;
  }

  bool CanRead(int32_t reader_id) const;
  void StartRead(int32_t reader_id);
  void FinishRead(int32_t reader_id);

  bool CanWrite(WritePolicy policy) const;
  void StartWrite();
  void FinishWrite();

  // The stage has done all its iterations.
  void EndReads(int32_t reader_id);
  void EndWrites();

  // How many lines the next write needs beyond those that the buffer has.
  int64_t MissingLines() const;
  bool IsSlidingBuffer() const {
    return stats_.sliding_buffer_candidate && !stats_.sliding_buffer_disabled;
  }
  void DisableSlidingBuffer();
  // Whether readers still want what was written last. In a sliding buffer, that
  // is only there as long as the writer is at these rows. Along them, the
  // window has room for the distance between both.
  bool HoldsWriter() const;

 private:
  friend std::ostream& operator<<(std::ostream& stream,
                                  const BufferRunner& runner);

  struct Reader {
    StageCursor cursor;
    int32_t position;     // The first line that it still needs.
    int32_t reuse_lines;  // The most that it keeps for its next read.
    bool is_writer;       // The stage reads its own output.
  };

  int32_t Clamp(int32_t line) const;
  int32_t NextWriteEnd() const;
  int32_t MinReadPosition() const;

  const analysis::Dimension dimension_;
  const PipelineBuffer& buffer_;
  const base::Range range_;  // The lines of its image.
  BufferStats stats_;
  std::optional<StageCursor> write_cursor_;
  int32_t write_position_;  // Behind the last line that was written.
  std::map<int32_t, Reader> readers_;
};

// "buffer1: wr8(8:15), rd0(0)(-1:8), "
std::ostream& operator<<(std::ostream& stream, const BufferRunner& runner);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_LINE_BUFFER_RUNNER_H_
