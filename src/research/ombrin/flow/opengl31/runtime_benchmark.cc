/*
 * Times Runtime::Execute on a chain of 30 tiny shaders that each copy one vec4, so that binding
 * and dispatching outweigh the arithmetic. Adding the programs and Prepare happen once, before the
 * timed loop.
 */
#include <memory>

#include "base/check.h"
#include "benchmark/benchmark.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/runtime.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

// What it costs to run a model beside the work of its shaders.
void BM_Execute(benchmark::State& state) {
  const platform::EglTestHost host;
  const std::unique_ptr<CommandQueue> queue = MakeCommandQueue({});
  // Stays empty, so ids 0 to 30 are intermediate and the runtime makes their buffers.
  const GlObjectTable external_objects;
  const GlShader shader = CompileShader(R"(
      layout(std430, binding = 0) buffer From { vec4 from; };
      layout(std430, binding = 1) buffer To { vec4 to; };
      void main() { to = from; })");
  Runtime runtime({true, true}, queue.get(), &external_objects);
  for (uint32_t i = 0; i < 30; ++i) {
    Object from;
    from.data_type = DataType::kFloat32;
    from.object_type = ObjectType::kBuffer;
    from.size = uint32_t{1};
    from.object = i;
    Object to = from;
    to.binding = 1;
    to.object = i + 1;
    CHECK(runtime.AddProgram(shader, {}, {from, to}, {1, 1, 1}).ok());
  }
  CHECK(runtime.Prepare().ok());
  for (auto _ : state) {
    CHECK(runtime.Execute([](float) {}).ok());
    // Waits for the GPU, so that an iteration pays for its own dispatches instead of leaving them
    // to a later one.
    glFinish();
  }
}
BENCHMARK(BM_Execute)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace research::ombrin::flow::opengl
