#ifndef KORVANE_COMPILER_MAPPING_STAGE_CURSOR_H_
#define KORVANE_COMPILER_MAPPING_STAGE_CURSOR_H_

#include <cstdint>
#include <ostream>

#include "korvane/base/range.h"
#include "korvane/compiler/analysis/buffer_access_list.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program_buffer.h"

namespace korvane::mapping {

// Where a stage is in its image, along one dimension, and which lines of one of
// its buffers it reads or writes there. Lines are rows, or columns:
//
//   StageCursor cursor = MakeReadCursor(Dimension::kRows, *stage, *buffer);
//   cursor.buffer_range();  // -1:16
//   cursor.Advance();
//   cursor.buffer_range();  // 15:32
//
// The pipeline must live as long, and not change.
class StageCursor {
 public:
  // MakeReadCursor() and MakeWriteCursor() know which program buffer it is.
  StageCursor(analysis::Dimension dimension, const PipelineStage& stage,
              const ProgramBuffer* program_buffer, bool is_reader);

  // Counts from 0, or from the first iteration that the access belongs to.
  int32_t iteration() const { return iteration_; }
  // The lines of the stage's own image.
  const base::Range& stage_range() const { return stage_range_; }
  const base::Range& buffer_range() const { return buffer_range_; }
  // How many lines of the stage an iteration goes on, and of the buffer.
  int32_t step() const { return step_; }
  int32_t BufferStep() const;

  void Advance() { Move(1); }
  void Retreat() { Move(-1); }
  // To the last iteration that ends no later in the buffer than the other one.
  void AdvanceTo(const StageCursor& other);

  // What an iteration later or earlier would be.
  base::Range NextBufferRange() const;
  base::Range PreviousBufferRange() const;

 private:
  const ProgramBuffer::PipelineAccess& Access() const;
  const BufferAxis& Axis() const;
  void Move(int32_t num_iterations);
  base::Range FindBufferRange() const;

  analysis::Dimension dimension_;
  const ProgramBuffer* program_buffer_;  // Null for a transfer.
  bool is_reader_;
  int32_t step_;
  int32_t iteration_ = 0;
  base::Range stage_range_;
  base::Range buffer_range_;
};

// For a stage that reads, or writes, the buffer. At its first iteration, or at
// the first that reaches the buffer's image.
StageCursor MakeReadCursor(analysis::Dimension dimension,
                           const PipelineStage& stage,
                           const PipelineBuffer& buffer,
                           bool advance_to_buffer_start = false);
StageCursor MakeWriteCursor(analysis::Dimension dimension,
                            const PipelineStage& stage,
                            const PipelineBuffer& buffer,
                            bool advance_to_buffer_start = false);

// How many lines the stage's last step reads beyond the buffer's image. Below 0
// if it ends before that.
int32_t LinesReadBeyondImage(analysis::Dimension dimension,
                             const PipelineStage& stage,
                             const PipelineBuffer& buffer);

// The columns or rows of a region.
base::Range LinesOf(const base::ImageRegion& region,
                    analysis::Dimension dimension);

// "s(0:7),b(0:9)[8]": lines of the stage and of the buffer, and the step.
std::ostream& operator<<(std::ostream& stream, const StageCursor& cursor);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_STAGE_CURSOR_H_
