#ifndef KORVANE_COMPILER_MAPPING_SLIDING_BUFFER_H_
#define KORVANE_COMPILER_MAPPING_SLIDING_BUFFER_H_

#include <cstdint>

#include "korvane/compiler/representation/pipeline_buffer.h"

// A line buffer needs much less room if its rows slide down the image while
// they are written and read. That takes a reader which walks in step with the
// writer.
namespace korvane::mapping {

// Whether every reader goes on by as many rows as the writer, and reads what
// was just written.
bool AccessPatternsMatch(const PipelineBuffer& buffer);

// The log says why not.
bool CanUseSlidingBuffer(const PipelineBuffer& buffer);

// Where the sliding rows of such a buffer begin, from the first row that is
// written; never below it.
int32_t CalculateFbOffset(const PipelineBuffer& buffer, int32_t sliding_rows);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_SLIDING_BUFFER_H_
