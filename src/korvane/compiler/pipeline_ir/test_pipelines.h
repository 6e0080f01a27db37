#ifndef KORVANE_COMPILER_PIPELINE_IR_TEST_PIPELINES_H_
#define KORVANE_COMPILER_PIPELINE_IR_TEST_PIPELINES_H_

#include <cstdint>

#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"

// Complete stored pipelines for tests.
namespace pipeline_ir {

// Its one program makes an image of 1280 x 720 half as large and sends its
// values through a table:
//
//   stage 0 "__in" ------> buffer 0 -+
//   stage 2, parameters -> buffer 2 -+-> stage 4 -> buffer 1 -> stage 1 "__out"
//   stage 3 "__curve" ---> buffer 3 -+   "halve"
PipelineIr HalvingPipeline();

// With the same stages and buffers, but it keeps the size, 640 x 480, and reads
// one pixel around each of its positions.
PipelineIr BlurringPipeline();

// HalvingPipeline() behind a row of programs that keep the size: with 29 of
// them, 60 nodes and 95 KB.
PipelineIr LongPipeline(int num_programs);

// Of an image that begins at (0, 0).
void SetImageSize(int32_t width, int32_t height, ImageShape* shape);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_TEST_PIPELINES_H_
