#ifndef KORVANE_COMPILER_MAPPING_COMPILED_APPLICATION_BUILDER_H_
#define KORVANE_COMPILER_MAPPING_COMPILED_APPLICATION_BUILDER_H_

#include <memory>

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/statusor.h"

namespace korvane::mapping {

// Makes a blob for each list of parameters of a valid stored pipeline, still
// without the host's copies. Refuses a pipeline whose mapping names units that
// this image processor does not have, so build the application before anything
// else follows the mapping.
util::StatusOr<std::unique_ptr<CompiledApplication>>
BuildCompiledApplicationFromPipelineIr(
    const pipeline_ir::PipelineIr& ir,
    const common::hardware::IpuDescription& ipu);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_COMPILED_APPLICATION_BUILDER_H_
