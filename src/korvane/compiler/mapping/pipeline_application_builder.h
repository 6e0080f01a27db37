#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_APPLICATION_BUILDER_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_APPLICATION_BUILDER_H_

#include <memory>

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/statusor.h"

namespace korvane::mapping {

// Makes a blob for each table and each list of constants that the host loads
// into the processors, still without its copies, and tells what the programs
// expect of their parameters. The pipeline must be mapped, and its programs
// translated. Fails if they disagree about a name.
util::StatusOr<std::unique_ptr<CompiledApplication>> BuildCompiledApplication(
    const Pipeline& pipeline, const common::hardware::IpuDescription& ipu);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_APPLICATION_BUILDER_H_
