/*
 * Runs small compute shaders to check GlProgram from compilation to dispatch. Values go in as
 * uniforms, the shader writes them to a storage buffer, and the test reads that back. The other
 * tests check what failures report and that they leave the target as it was. Those that need a
 * context take it from the fixture.
 */
#include "research/ombrin/flow/opengl31/gl_program.h"

#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

// The host is made before the body of a test and ends after it, so the GL objects that are local
// to a test are deleted while the context is still there.
class GlProgramTest : public testing::Test {
 private:
  const platform::EglTestHost host_;
};

TEST_F(GlProgramTest, RunsWithEveryKindOfUniform) {
  GlProgram program;
  ASSERT_TRUE(GlProgram::Link(CompileShader(R"(
      layout(std430, binding = 3) buffer Output { float values[]; } result;
      uniform int a;
      uniform ivec2 b;
      uniform ivec4 c;
      uniform uint d;
      uniform uvec4 e;
      uniform highp float f;
      uniform highp vec2 g;
      uniform highp vec4 h;
      uniform ivec2 i[2];
      void main() {
        result.values[0] = float(a);
        result.values[1] = float(b.x * 10 + b.y);
        result.values[2] = float(c.x * 1000 + c.y * 100 + c.z * 10 + c.w);
        result.values[3] = float(d);
        result.values[4] = float(e.x * 1000u + e.y * 100u + e.z * 10u + e.w);
        result.values[5] = f;
        result.values[6] = g.x - g.y;
        result.values[7] = dot(h, vec4(1000, 100, 10, 1));
        result.values[8] = float(i[0].x * 1000 + i[0].y * 100
                                 + i[1].x * 10 + i[1].y);
      })"),
                              &program)
                  .ok());
  // The components of each vector and array differ, so that a swapped or lost one shows as a wrong
  // digit: `c` must give 1234, `i` 9 * 1000 + 8 * 100 + 7 * 10 + 6 = 9876, and `g` 0.5 - 2 = -1.5.
  // The last name is missing from the shader and must still succeed.
  const std::vector<Variable> uniforms = {
      {"a", -5},
      {"b", int2{1, 2}},
      {"c", int4{1, 2, 3, 4}},
      {"d", uint32_t{7}},
      {"e", uint4{5, 6, 7, 8}},
      {"f", 0.5f},
      {"g", float2{0.5f, 2}},
      {"h", float4{4, 3, 2, 1}},
      {"i", std::vector<int2>{{9, 8}, {7, 6}}},
      {"not in this program", 1},
  };
  for (const Variable& uniform : uniforms) {
    EXPECT_TRUE(program.SetUniform(uniform).ok()) << uniform.name;
  }
  // One zero for each of the nine results; 3 is the binding in the shader.
  const GlBuffer result = MakeBuffer(std::vector<float>(9));
  ASSERT_TRUE(result.BindRange(3).ok());
  ASSERT_TRUE(program.Dispatch({1, 1, 1}).ok());
  // Without the barrier, the read below might not see what the shader wrote.
  glMemoryBarrier(GL_ALL_BARRIER_BITS);
  EXPECT_THAT(ContentsOf(result),
              ElementsAre(-5, 12, 1234, 7, 5678, 0.5, -1.5, 4321, 9876));
}

TEST_F(GlProgramTest, TellsWhyAShaderDoesNotCompile) {
  // Starts with a valid shader, so that its unchanged id at the end shows that the failed Compile
  // did not touch it.
  GlShader shader = CompileShader("void main() {}");
  const GLuint id = shader.id();
  const util::Status status =
      GlShader::Compile(GL_COMPUTE_SHADER, "nonsense", &shader);
  EXPECT_EQ(status.error_code(), util::error::INTERNAL);
  // After the prefix comes the log of the driver, so the 0:1 depends on how the driver writes
  // positions.
  EXPECT_THAT(status.message(), StartsWith("Shader compilation failed: 0:1"));
  EXPECT_THAT(status.message(), EndsWith("\nProblem shader is:\nnonsense"));
  EXPECT_EQ(shader.id(), id);
}

TEST_F(GlProgramTest, TellsWhyAProgramDoesNotLink) {
  GlProgram program;
  // A function that is declared but has no body passes compilation and is missed only by the
  // linker.
  const util::Status status = GlProgram::Link(
      CompileShader("void missing(); void main() { missing(); }"), &program);
  EXPECT_EQ(status.error_code(), util::error::UNAVAILABLE);
  EXPECT_THAT(
      status.message(),
      testing::ContainsRegex("^Program is not properly linked: .*missing.*"));
  EXPECT_EQ(program.id(), 0);
}

TEST_F(GlProgramTest, RefusesEmptyDispatch) {
  GlProgram program;
  ASSERT_TRUE(GlProgram::Link(CompileShader("void main() {}"), &program).ok());
  EXPECT_EQ(program.Dispatch({1, 0, 1}).message(), "Invalid workgroups");
}

// Does without the fixture and so without a context: glCreateProgram gives 0, and Link returns
// before it looks at the empty shader.
TEST(GlProgramWithoutContextTest, CannotLink) {
  GlProgram program;
  EXPECT_EQ(GlProgram::Link(GlShader(), &program).error_code(),
            util::error::UNKNOWN);
}

TEST(CountWorkgroupsTest, CoversTheWorkload) {
  // 9 by 4 is rounded up to 3, 8 by 4 is exactly 2, and 1 by 4 still takes 1.
  EXPECT_EQ(CountWorkgroups({9, 8, 1}, {4, 4, 4}), (uint3{3, 2, 1}));
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
