/*
 * Measures how long Compile takes for a chain of 30 nodes with fusion turned on. The graph, the
 * GPU context and the node shaders are set up once, outside the timed loop, and no model is run.
 */
#include "benchmark/benchmark.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/compiler.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"
#include "research/ombrin/flow/opengl31/node_shader_registry.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

// Ten times a depthwise convolution, a convolution of single pixels and an
// activation, as models for phones have them.
void BM_Compile(benchmark::State& state) {
  constexpr BHWC kShape = {1, 128, 128, 32};
  Model graph;
  ValueId value = AddInput(kShape, &graph);
  for (int i = 0; i < 10; ++i) {
    DepthwiseConvolution2DAttributes depthwise;
    // One pixel on each side makes up for the 3 x 3 kernel, so the shape stays the same and each
    // round can feed the next.
    depthwise.padding = {{1, 1}, {1, 1}};
    depthwise.weights = {"", {1, 3, 3, 32}, MakeNumbers(3 * 3 * 32)};
    value = AddOperation(OperationType::kDepthwiseConvolution, depthwise,
                         {value}, kShape, &graph);
    Convolution2DAttributes pointwise;
    pointwise.padding = {{0, 0}, {0, 0}};
    pointwise.weights = {"", {32, 1, 1, 32}, MakeNumbers(32 * 32)};
    value = AddOperation(OperationType::kConvolution2D, pointwise, {value},
                         kShape, &graph);
    value = AddOperation(OperationType::kReLU, ReLUAttributes{6}, {value},
                         kShape, &graph);
  }

  // Compile asks the current context for its limits, so the host has to stay alive during the
  // loop.
  const platform::EglTestHost host;
  const auto node_shaders = NewNodeShaderRegistry();
  const auto workgroups = MakeDefaultWorkgroupCalculator({});
  CompilationOptions options;
  options.fuse_operations = true;
  for (auto _ : state) {
    // A new model for each iteration; its destruction is part of the measured time.
    std::unique_ptr<CompiledModel> model;
    const util::Status status = Compile(
        options, graph, *node_shaders, *workgroups, [](float) {}, &model);
    if (!status.ok()) state.SkipWithError(status.message().c_str());
  }
}
BENCHMARK(BM_Compile)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace research::ombrin::flow::opengl
