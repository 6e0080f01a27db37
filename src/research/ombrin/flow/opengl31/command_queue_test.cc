/*
 * Counts how often a queue flushes by defining glFlush itself, then dispatches an empty shader 20
 * times for several renderer names. A last test checks that a failed dispatch reaches the caller.
 */
#include "research/ombrin/flow/opengl31/command_queue.h"

#include <string>

#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace {
int flush_count;
}  // namespace

// Takes the place of the driver's function in this program.
extern "C" void GL_APIENTRY glFlush() { ++flush_count; }

namespace research::ombrin::flow::opengl {
namespace {

struct FlushCase {
  const char* name;
  const char* renderer;
  // An interval of 10 gives 2, an interval of 1 gives 20, and the default queue gives 0.
  int flushes;  // In 20 programs.
};

class FlushTest : public testing::TestWithParam<FlushCase> {};

TEST_P(FlushTest, DependsOnTheGpu) {
  // Comes first, as compiling and linking need a current GL context.
  const platform::EglTestHost host;
  GlProgram program;
  ASSERT_TRUE(GlProgram::Link(CompileShader("void main() {}"), &program).ok());
  GpuInfo gpu_info;
  gpu_info.renderer_name = GetParam().renderer;
  gpu_info.vendor = VendorOfRenderer(gpu_info.renderer_name);
  const auto queue = MakeCommandQueue(gpu_info);
  // Set here so that flushes from the setup or an earlier case don't count.
  flush_count = 0;
  for (int i = 0; i < 20; ++i) {
    ASSERT_TRUE(queue->Dispatch(program, {1, 1, 1}).ok());
  }
  EXPECT_EQ(flush_count, GetParam().flushes);
}

INSTANTIATE_TEST_SUITE_P(
    CommandQueue, FlushTest,
    testing::Values(FlushCase{"Adreno630", "Adreno (TM) 630", 2},
                    FlushCase{"OtherAdreno", "Adreno (TM) 530", 20},
                    FlushCase{"OtherGpu", "Mali-G72", 0}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(CommandQueueTest, PassesFailuresOn) {
  const platform::EglTestHost host;
  // This GlProgram was never linked, so there is nothing to dispatch.
  EXPECT_FALSE(MakeCommandQueue({})->Dispatch(GlProgram(), {0, 1, 1}).ok());
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
