#ifndef KORVANE_COMPILER_PIPELINE_IR_VALIDATE_PIPELINE_IR_H_
#define KORVANE_COMPILER_PIPELINE_IR_VALIDATE_PIPELINE_IR_H_

#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "util/task/status.h"

namespace pipeline_ir {

// Whether a stored pipeline is complete and all its parts fit together.
// Everything that reads one relies on that, so ask right after parsing:
//
//   PipelineIr ir;
//   if (!ir.ParseFromArray(data, size)) return ...;
//   RETURN_IF_ERROR(ValidatePipelineIr(ir)) << "in " << file;
//
// It is about pipelines that are ready to run, with assembled programs.
util::Status ValidatePipelineIr(const PipelineIr& ir);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_VALIDATE_PIPELINE_IR_H_
