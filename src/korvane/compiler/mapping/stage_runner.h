#ifndef KORVANE_COMPILER_MAPPING_STAGE_RUNNER_H_
#define KORVANE_COMPILER_MAPPING_STAGE_RUNNER_H_

#include <cstddef>
#include <cstdint>
#include <functional>
#include <limits>
#include <string>
#include <vector>

#include "korvane/base/range.h"
#include "korvane/compiler/mapping/line_buffer_runner.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::mapping {

// Takes one stage through its accesses to line buffers, in the order in which
// its program makes them, iteration by iteration.
class StageRunner {
 public:
  struct Access {
    BufferRunner* buffer;
    BufferAccessType type;
    int32_t reader_id;  // 0 if it writes.

    bool IsRead() const {
      return type == BUFFER_READ_START || type == BUFFER_READ_END;
    }
    const StageCursor& cursor() const {
      return IsRead() ? buffer->read_cursor(reader_id) : buffer->write_cursor();
    }
  };
  using FindRunner = std::function<const StageRunner&(const PipelineStage&)>;

  // The lines are those of the stage's image.
  StageRunner(PipelineStage* stage, const base::Range& lines,
              FindRunner find_runner)
      : stage_(stage), lines_(lines), find_runner_(std::move(find_runner)) {}

  PipelineStage* stage() const { return stage_; }
  const std::string& name() const { return stage_->name(); }

  // Its buffer must have the cursor.
  void AddAccess(const Access& access);
  bool IsFinished() const {
    return iteration_ > last_iteration_ && position_ == 0;
  }
  const Access& next_access() const { return accesses_[position_]; }

  // Makes as many accesses as it can, or, if writes are forced, one. False if
  // it has to wait.
  bool Run(WritePolicy policy);

  // Whether all readers of the buffer, which this stage writes, only wait for
  // this stage. Then a sliding buffer may go on.
  bool CanSlide(const BufferRunner& buffer) const;
  // A sliding buffer that keeps the stage at its rows. Null if there is none.
  BufferRunner* FindUnreadOutput() const;

 private:
  bool TryAccess(const Access& access, WritePolicy policy);
  void GoToNextAccess();
  void Finish();

  PipelineStage* const stage_;
  const base::Range lines_;
  const FindRunner find_runner_;
  std::vector<Access> accesses_;  // Of one iteration.
  size_t position_ = 0;
  int32_t iteration_ = std::numeric_limits<int32_t>::max();
  int32_t last_iteration_ = std::numeric_limits<int32_t>::min();
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_STAGE_RUNNER_H_
