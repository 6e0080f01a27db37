#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILER_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILER_H_

#include <functional>
#include <memory>

#include "research/ombrin/flow/model.h"
#include "research/ombrin/flow/opengl31/compiled_model.h"
#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "research/ombrin/flow/opengl31/workgroup_calculator.h"
#include "util/task/status.h"

// Turns a graph into programs for the GPU:
//
//   const auto node_shaders = NewNodeShaderRegistry();
//   const auto workgroups = MakeDefaultWorkgroupCalculator(gpu_info);
//   std::unique_ptr<CompiledModel> model;
//   RETURN_IF_ERROR(Compile(options, graph, *node_shaders, *workgroups,
//                           [](float progress) {}, &model));
//
// Nodes run in the order of their ids.
namespace research::ombrin::flow::opengl {

// For the GPU of the current context. Progress goes up to 1, but may end before
// that. After a failure `compiled_model` is unchanged.
util::Status Compile(const CompilationOptions& options, const Model& graph,
                     const NodeShader& node_shader,
                     const WorkgroupCalculator& workgroup_calculator,
                     const std::function<void(float)>& progress,
                     std::unique_ptr<CompiledModel>* compiled_model);

// The part of it that needs no GPU: hands over the shaders in the order in
// which they run.
util::Status GenerateShaders(
    const CompilationOptions& options, const GpuInfo& gpu_info,
    const Model& graph, const NodeShader& node_shader,
    const std::function<util::Status(ShaderCode)>& callback);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_COMPILER_H_
