/*
 * Checks the text and the fields that BuildShaderCode produces; no shader is compiled or run. The
 * tests start from the same small node, and most change a detail of it or an option. The first one
 * compares the complete source, the others look for the fragments that their change affects.
 */
#include "research/ombrin/flow/opengl31/shader_codegen.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::Not;

// Six elements match the workload of 3 x 2 x 1 in TestNode. Object type and binding keep their
// defaults, so the buffers and the binding 1 in the expected results come from BuildShaderCode.
Object TensorObject(AccessType access, uint32_t id) {
  Object object;
  object.access = access;
  object.data_type = DataType::kFloat32;
  object.size = 6u;
  object.object = id;
  return object;
}

// value_0 times a factor.
CompiledNodeAttributes TestNode() {
  CompiledNodeAttributes node;
  node.inputs = {TensorObject(AccessType::kRead, 3)};
  node.outputs = {TensorObject(AccessType::kWrite, 4)};
  node.code.parameters = {{"factor", 0.5f}};
  node.code.workload = {3, 2, 1};
  // Larger than the workload, so the two differ and a mix-up of the fields would show.
  node.code.workgroup = {8, 4, 1};
  // Uses value_0 without declaring it. That works because input and output are both kAuto: the
  // surrounding code declares and loads the value before this line and stores it after.
  node.code.source_code = "  value_0 *= $factor$;\n";
  node.code.input = IOStructure::kAuto;
  node.code.output = IOStructure::kAuto;
  node.node_indices = {7};
  return node;
}

TEST(BuildShaderCodeTest, SurroundsTheCodeOfTheNode) {
  ShaderCode shader;
  ASSERT_TRUE(BuildShaderCode({}, {}, TestNode(), &shader).ok());
  // Blank lines count as well. The one after the brace of main() comes from the line break at the
  // start of the body, the one before the closing brace from the join at its end.
  EXPECT_EQ(shader.source_code, R"(layout(std430) buffer;
precision highp float;
vec4 Vec4FromHalf(in uvec2 v) { return vec4(unpackHalf2x16(v.x), unpackHalf2x16(v.y)); }
uvec2 Vec4ToHalf(in vec4 v) { return uvec2(packHalf2x16(v.xy), packHalf2x16(v.zw)); }

layout(binding = 0) readonly buffer B0 { vec4 data[]; } input_data_0;
layout(binding = 1) writeonly buffer B1 { vec4 data[]; } output_data_0;

uniform float factor;
uniform int workload_x;
uniform int workload_y;
uniform int workload_z;

void main() {

  ivec3 gid = ivec3(gl_GlobalInvocationID.xyz);
  if (gid.x >= workload_x || gid.y >= workload_y || gid.z >= workload_z) {
    return;
  }
  int linear_index = (gid.z * workload_y + gid.y) * workload_x + gid.x;
  highp vec4 value_0 = input_data_0.data[linear_index];
  value_0 *= factor;
  output_data_0.data[linear_index] = value_0;

})");
  // The node's own parameter comes first and the three of the workload follow, in the order of the
  // uniforms above.
  EXPECT_THAT(shader.parameters,
              ElementsAre(Field(&Variable::name, "factor"),
                          Field(&Variable::name, "workload_x"),
                          Field(&Variable::name, "workload_y"),
                          Field(&Variable::name, "workload_z")));
  // Both tensors went in with binding 0, so the 1 was assigned on the way.
  EXPECT_THAT(shader.objects, ElementsAre(Field(&Object::binding, 0),
                                          Field(&Object::binding, 1)));
  EXPECT_EQ(shader.workload, (uint3{3, 2, 1}));
  EXPECT_EQ(shader.workgroup, (uint3{8, 4, 1}));
  EXPECT_THAT(shader.node_indices, ElementsAre(7));
}

TEST(BuildShaderCodeTest, WritesParametersIntoTheCode) {
  CompilationOptions options;
  options.inline_parameters = true;
  CompiledNodeAttributes node = TestNode();
  // A list cannot stand in the middle of an expression like a number, so it is expected as a const
  // array at the start of main().
  node.code.parameters.push_back({"offsets", std::vector<int2>{{1, 2}}});
  ShaderCode shader;
  ASSERT_TRUE(BuildShaderCode(options, {}, node, &shader).ok());
  // With the values in the text there is nothing left for the runtime to set. This includes the
  // workload, whose 3 and 2 appear directly in the bounds check.
  EXPECT_TRUE(shader.parameters.empty());
  EXPECT_THAT(shader.source_code,
              testing::AllOf(HasSubstr("value_0 *= 0.500000000f;"),
                             HasSubstr("gid.x >= 3 || gid.y >= 2"),
                             HasSubstr("void main() {\nconst ivec2 offsets[]"),
                             Not(HasSubstr("uniform"))));
}

TEST(BuildShaderCodeTest, LosesDigitsOnlyInArithmetic) {
  CompilationOptions options;
  options.allow_precision_loss = true;
  ShaderCode shader;
  ASSERT_TRUE(BuildShaderCode(options, {}, TestNode(), &shader).ok());
  // The first fragment shows highp coming back right before the first buffer, the second mediump
  // returning right before main().
  EXPECT_THAT(
      shader.source_code,
      testing::AllOf(HasSubstr("precision highp float;\nlayout(binding = 0)"),
                     HasSubstr("precision mediump float;\n\nvoid main() {")));
}

TEST(BuildShaderCodeTest, NodeMayTakeItsInputsItself) {
  CompiledNodeAttributes node = TestNode();
  // The output is still kAuto, so value_0 has to be declared for the final store, now as zero
  // instead of the input's element.
  node.code.input = IOStructure::kOnlyDefinitions;
  ShaderCode shader;
  ASSERT_TRUE(BuildShaderCode({}, {}, node, &shader).ok());
  EXPECT_THAT(shader.source_code, HasSubstr("highp vec4 value_0 = vec4(0);"));
  // The node went in by value, so it is intact and can be built again. With both sides left to the
  // node, neither a declaration of value_0 nor a store may appear. The source still multiplies
  // value_0, which is harmless as the text is only searched.
  node.code.output = IOStructure::kOnlyDefinitions;
  ASSERT_TRUE(BuildShaderCode({}, {}, node, &shader).ok());
  EXPECT_THAT(shader.source_code,
              testing::AllOf(Not(HasSubstr("vec4 value_0")),
                             Not(HasSubstr("output_data_0.data["))));
}

TEST(BuildShaderCodeTest, RefusesUnknownAndDoubleNames) {
  CompiledNodeAttributes node = TestNode();
  // One letter more than the parameter that exists, so no accessor knows the name and the message
  // must quote it.
  node.code.source_code = "$factors$";
  ShaderCode shader;
  EXPECT_THAT(BuildShaderCode({}, {}, node, &shader).message(),
              testing::StartsWith("Error while rewriting '$factors$'"));
  node = TestNode();
  // The node's parameter is added first, so the failure arises when the workload's own workload_x
  // follows.
  node.code.parameters.push_back({"workload_x", 1});
  EXPECT_EQ(BuildShaderCode({}, {}, node, &shader).message(),
            "There is a parameter with the same name");
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
