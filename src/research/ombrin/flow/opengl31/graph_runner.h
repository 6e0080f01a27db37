#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_GRAPH_RUNNER_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_GRAPH_RUNNER_H_

#include <any>
#include <vector>

#include "research/ombrin/flow/model.h"
#include "research/ombrin/flow/opengl31/compiled_model.h"
#include "research/ombrin/flow/opengl31/shader_code.h"

// Runs graphs on the GPU in tests. Tensors have their elements in the order of
// their shape and come in the order of the graph's inputs and outputs. Whatever
// fails ends the test program.
namespace research::ombrin::flow::opengl {

using Tensors = std::vector<std::vector<float>>;

Tensors RunGraph(const Model& graph, const Tensors& inputs,
                 const CompilationOptions& options = {});

// The same for a graph that is already compiled.
Tensors RunCompiledModel(const CompiledModel& model, const Model& graph,
                         const Tensors& inputs);

// The same for a graph with a single operation, which has one output.
struct InputTensor {
  BHWC shape;
  std::vector<float> data;
};
std::vector<float> RunOperation(OperationType type, const std::any& attributes,
                                const std::vector<InputTensor>& inputs,
                                const BHWC& output,
                                const CompilationOptions& options = {});

// Numbers from -limit to limit that differ.
std::vector<float> MakeNumbers(int64_t count, float limit = 1);
InputTensor MakeInput(const BHWC& shape, float limit = 1);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_GRAPH_RUNNER_H_
