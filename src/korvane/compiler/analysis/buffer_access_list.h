#ifndef KORVANE_COMPILER_ANALYSIS_BUFFER_ACCESS_LIST_H_
#define KORVANE_COMPILER_ANALYSIS_BUFFER_ACCESS_LIST_H_

#include <vector>

#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::analysis {

// Along which a stage walks over its image.
enum class Dimension { kColumns, kRows };

struct BufferAccessPair {
  PipelineBuffer* buffer;
  BufferAccessType type;
};

inline bool operator==(const BufferAccessPair& a, const BufferAccessPair& b) {
  return a.buffer == b.buffer && a.type == b.type;
}

// When a stage starts and stops to read and write each of its buffers while it
// works on one piece of its image. A program that has been translated says so
// itself; for others the order of their instructions counts.
std::vector<BufferAccessPair> GetBufferAccessList(const PipelineStage& stage,
                                                  Dimension dimension);

}  // namespace korvane::analysis

#endif  // KORVANE_COMPILER_ANALYSIS_BUFFER_ACCESS_LIST_H_
