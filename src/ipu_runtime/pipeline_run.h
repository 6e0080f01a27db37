#ifndef IPU_RUNTIME_PIPELINE_RUN_H_
#define IPU_RUNTIME_PIPELINE_RUN_H_

#include <cstdint>
#include <string>
#include <vector>

#include "ipu_runtime/pipeline_parameter.h"

namespace ipu_runtime {

// A compiled pipeline for one kind of image processor. Not copied.
struct PipelineIr {
  int32_t device_hash;
  const void* data;
  int32_t size;
};

enum class CompilationMode : int32_t {
  kDynamic = 0,  // Compiles it on the device.
  kStatic = 1,   // It was compiled when the library was built.
};

// Everything that one run of a pipeline needs:
//
//   PipelineRun run;
//   run.name = "ipu_PyramidLaplaceLayer";
//   run.parameters = ...;
//   run.pipeline_irs = ...;
//   return Execute(user_context, std::move(run));
//
// Buffers have to be in device memory already. Threads take turns.
struct PipelineRun {
  std::string name;
  // What it computes, for profiles: "laplace,".
  std::string function_names;
  CompilationMode compilation_mode = CompilationMode::kStatic;
  std::vector<PipelineParameter> parameters;
  std::vector<InternalBuffer> internal_buffers;
  std::vector<PipelineIr> pipeline_irs;  // One for each kind of processor.

  // Of its only cluster: "ipu_PyramidLaplaceLayer_cluster0".
  std::string GetGraphName() const { return name + "_cluster0"; }
};

// Returns 0 when the run is queued, or over if jobs are not asynchronous; else
// kFailure, after a report.
int Execute(void* user_context, PipelineRun run);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_PIPELINE_RUN_H_
