/*
 * Takes a graph from plain float vectors to results on the GPU and back. RunOperation() builds a
 * graph with one node and passes it to RunGraph(), which compiles it and hands the model to
 * RunCompiledModel(). There the inputs are uploaded as PHWC4, the model runs once, and the outputs
 * are read back into the order of their shape. The table of buffers, keyed by value id, is what
 * connects the graph's values with the run.
 */
#include "research/ombrin/flow/opengl31/graph_runner.h"

#include <memory>

#include "base/check.h"
#include "research/ombrin/flow/opengl31/command_queue.h"
#include "research/ombrin/flow/opengl31/compiler.h"
#include "research/ombrin/flow/opengl31/gl_object_table.h"
#include "research/ombrin/flow/opengl31/gpu_info.h"
#include "research/ombrin/flow/opengl31/node_shader_registry.h"
#include "research/ombrin/flow/opengl31/test_util.h"
#include "research/ombrin/flow/opengl31/weight_layout.h"
#include "research/ombrin/flow/opengl31/workgroup_calculator.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

void CheckOk(const util::Status& status) { CHECK(status.ok()) << status; }

void IgnoreProgress(float) {}

void AddBuffer(const Value& value, const std::vector<float>& phwc4,
               GlObjectTable* buffers) {
  CheckOk(buffers->RegisterBuffer(value.id, MakeBuffer(phwc4)));
}

std::vector<float> ToPHWC4(const std::vector<float>& data, const BHWC& shape) {
  std::vector<float> phwc4;
  CheckOk(ConvertToPHWC4(Tensor<BHWC>{"", shape, data}, &phwc4));
  return phwc4;
}

// The inverse of ToPHWC4() for a batch of one. The loop over c ends at shape.c, which drops the
// padding of the last slice.
std::vector<float> FromPHWC4(const std::vector<float>& phwc4,
                             const BHWC& shape) {
  std::vector<float> data;
  const int32_t pixel_count = shape.h * shape.w;
  for (int32_t pixel = 0; pixel < pixel_count; ++pixel) {
    for (int32_t c = 0; c < shape.c; ++c) {
      // Each slice holds four channels of all pixels before the next slice starts. For h = 1, w =
      // 2, c = 5, channel 4 of pixel 1 is at (4 / 4 * 2 + 1) * 4 + 0 = 12.
      data.push_back(phwc4[(c / 4 * pixel_count + pixel) * 4 + c % 4]);
    }
  }
  return data;
}

}  // namespace

Tensors RunGraph(const Model& graph, const Tensors& inputs,
                 const CompilationOptions& options) {
  GpuInfo gpu_info;
  CheckOk(ReadGpuInfo(&gpu_info));
  std::unique_ptr<CompiledModel> model;
  // The registry and the calculator are temporaries that end with this statement, so they serve
  // the compilation only and are gone when the model runs.
  CheckOk(Compile(options, graph, *NewNodeShaderRegistry(),
                  *MakeDefaultWorkgroupCalculator(gpu_info), IgnoreProgress,
                  &model));
  return RunCompiledModel(*model, graph, inputs);
}

Tensors RunCompiledModel(const CompiledModel& model, const Model& graph,
                         const Tensors& inputs) {
  GlObjectTable buffers;
  const std::vector<Value*> input_values = graph.GraphInputs();
  // Inputs are matched by position, so with unequal counts the loop would run past the values or
  // leave some without a buffer.
  CHECK_EQ(input_values.size(), inputs.size());
  for (size_t i = 0; i < inputs.size(); ++i) {
    const Value& value = *input_values[i];
    AddBuffer(value, ToPHWC4(inputs[i], value.tensor.shape), &buffers);
  }
  for (const Value* value : graph.GraphOutputs()) {
    const int64_t size = Phwc4ElementCount(value->tensor.shape);
    // Filled with -1 rather than 0, so that elements the shaders fail to write stand out in the
    // results.
    AddBuffer(*value, std::vector<float>(size, -1), &buffers);
  }

  const std::unique_ptr<CommandQueue> queue = MakeCommandQueue({});
  // Declared after the table and the queue, whose addresses it is made with, and so destroyed
  // before them.
  std::unique_ptr<InferenceContext> inference;
  CheckOk(model.NewRun({true, true}, &buffers, queue.get(), IgnoreProgress,
                       &inference));
  CheckOk(inference->Execute(IgnoreProgress));
  Tensors outputs;
  for (const Value* value : graph.GraphOutputs()) {
    outputs.push_back(FromPHWC4(ContentsOf(*buffers.LookupBuffer(value->id)),
                                value->tensor.shape));
  }
  return outputs;
}

std::vector<float> RunOperation(OperationType type, const std::any& attributes,
                                const std::vector<InputTensor>& inputs,
                                const BHWC& output,
                                const CompilationOptions& options) {
  Model graph;
  std::vector<ValueId> ids;
  Tensors data;
  for (const InputTensor& input : inputs) {
    ids.push_back(AddInput(input.shape, &graph));
    data.push_back(input.data);
  }
  AddOperation(type, attributes, ids, output, &graph);
  return RunGraph(graph, data, options)[0];
}

std::vector<float> MakeNumbers(int64_t count, float limit) {
  // As kPrime is prime and doesn't divide kFactor, the remainders of the first 7919 indices all
  // differ; after that they repeat. Index 0 gives -limit, index 1 gives about -0.098 * limit, and
  // limit itself is never reached.
  constexpr int64_t kPrime = 7919, kFactor = 3571;
  std::vector<float> numbers(count);
  for (int64_t i = 0; i < count; ++i) {
    numbers[i] = limit * (2.0f * (i * kFactor % kPrime) / kPrime - 1);
  }
  return numbers;
}

InputTensor MakeInput(const BHWC& shape, float limit) {
  return {shape, MakeNumbers(ElementCount(shape), limit)};
}

}  // namespace research::ombrin::flow::opengl
