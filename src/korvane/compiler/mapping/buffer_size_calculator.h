#ifndef KORVANE_COMPILER_MAPPING_BUFFER_SIZE_CALCULATOR_H_
#define KORVANE_COMPILER_MAPPING_BUFFER_SIZE_CALCULATOR_H_

#include <cstdint>
#include <memory>
#include <set>

#include "korvane/compiler/mapping/pipeline_runner.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"
#include "util/task/status.h"

namespace korvane::mapping {

// An error if the calculator can't size the buffer of an image: one that
// somebody reads at a fractional ratio and others read, too. Those that have a
// size may be so.
util::Status CheckReaders(const Pipeline& pipeline);

// Beyond mirrored edges, readers need the outermost rows again, and some of
// them not the edge itself. Where hosts cut images, programs keep one row more.
// That makes so many rows, and with another height other ones. 0 if the edges
// are not mirrored.
int32_t RowsForMirroredEdges(const PipelineBuffer& buffer);

// Decides how much of its image every line buffer of a pipeline keeps: whole
// rows or, where the reader is in step with the writer, a window that slides
// along them. Lets the pipeline run to find out how many rows that takes.
//
//   BufferSizeCalculator(stp_desc, options, &pipeline).Calculate();
//
// Stages and buffers need their image regions. Buffers that have a size keep
// it.
class BufferSizeCalculator {
 public:
  BufferSizeCalculator(
      const common::hardware::StencilProcessorDescription& processor,
      const translation::TranslatorOptions& options, Pipeline* pipeline);

  // Once.
  void Calculate();

 private:
  using LineBufferSize = common::hardware::LineBufferSize;
  using Buffers = std::set<const PipelineBuffer*>;

  void SizeImages();
  void RunPipeline(const Buffers& sliding_buffers);
  LineBufferSize SizeOfImage(PipelineBuffer* buffer) const;
  bool WantsSlidingBuffer(const PipelineBuffer& buffer) const;
  // Of unknown type if there is a reason against it.
  LineBufferSize SlidingSize(const PipelineBuffer& buffer) const;
  LineBufferSize FullWidthSize(const PipelineBuffer& buffer,
                               int32_t rows) const;
  // For buffers that nobody reads.
  LineBufferSize SmallestSize(LineBufferSize size) const;
  LineBufferSize SizeOfConstants(const PipelineBuffer& buffer) const;
  LineBufferSize Aligned(const PipelineBuffer& buffer) const;

  const common::hardware::StencilProcessorDescription processor_;
  const translation::TranslatorOptions options_;
  Pipeline& pipeline_;
  std::unique_ptr<PipelineRunner> rows_;
  std::unique_ptr<PipelineRunner> columns_;  // Only for sliding buffers.
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_BUFFER_SIZE_CALCULATOR_H_
