#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_SHADER_CODEGEN_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_SHADER_CODEGEN_H_

#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Completes the code of a node to a shader. Around it comes what all have in
// common: declarations, the place of each invocation and, where the code leaves
// that to the compiler, reading inputs and writing outputs.
util::Status BuildShaderCode(const CompilationOptions& options,
                             const GpuInfo& gpu_info,
                             CompiledNodeAttributes node, ShaderCode* shader);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_SHADER_CODEGEN_H_
