#ifndef KORVANE_COMPILER_PIPELINE_IR_HALVING_PIPELINE_H_
#define KORVANE_COMPILER_PIPELINE_IR_HALVING_PIPELINE_H_

#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"

// A complete stored pipeline for tests. Its one program makes an image of
// 1280 x 720 half as large and sends its values through a table:
//
//   stage 0 "__in" ------> buffer 0 -+
//   stage 2, parameters -> buffer 2 -+-> stage 4 -> buffer 1 -> stage 1 "__out"
//   stage 3 "__curve" ---> buffer 3 -+   "halve"
namespace pipeline_ir {

PipelineIr HalvingPipeline();

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_HALVING_PIPELINE_H_
