#include "wireless/android/camera/lib_face/described_network.h"

#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/string_view.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/lib_face/gpu_test_util.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Key;

constexpr char kHeader[] = R"(#version 310 es
layout(std430) buffer;
layout(rgba16f, binding = 0) readonly uniform mediump image2D constant;
layout(binding = 1) buffer Output { highp float numbers[]; };
)";

// Appends what it sees.
constexpr char kAppend[] = R"(
void main() {
  if (gl_GlobalInvocationID != uvec3(0)) return;
  ivec2 last = imageSize(constant) - 1;
  int next = int(numbers[0]);
  numbers[next + 1] = float(value);
  numbers[next + 2] = imageLoad(constant, last).r;
  numbers[next + 3] = float(last.x + 1);
  numbers[next + 4] = float(last.y + 1);
  numbers[next + 5] = float(gl_NumWorkGroups.z);
  numbers[0] = float(next + 5);
})";

constexpr char kEmpty[] = R"(
layout(local_size_x = 1) in;
void main() {})";

// 1.0 and 2.0 as half floats.
constexpr absl::string_view kOnes("\0\x3C\0\x3C\0\x3C\0\x3C", 8);
constexpr absl::string_view kTwos("\0\x40\0\x40\0\x40\0\x40", 8);

const common::EmbeddedFile kFiles[] = {
    MakeEmbeddedFile("header", kHeader), MakeEmbeddedFile("append", kAppend),
    MakeEmbeddedFile("empty", kEmpty),   MakeEmbeddedFile("ones", kOnes),
    MakeEmbeddedFile("twos", kTwos),     {}};

class DescribedNetworkTest : public testing::Test {
 protected:
  bool Create(const std::string& description) {
    return network_.Create(MakeEmbeddedFile("network.json", description), {});
  }

  // The numbers that the programs appended.
  std::vector<float> Run() {
    const common::gl::ShaderStorageBuffer* const output =
        network_.FindBuffer("output");
    glBindBuffer(GL_SHADER_STORAGE_BUFFER, output->buffer());
    const std::vector<float> zeros(output->size() / sizeof(float));
    glBufferSubData(GL_SHADER_STORAGE_BUFFER, 0, output->size(), zeros.data());
    network_.Run();
    glMemoryBarrier(GL_BUFFER_UPDATE_BARRIER_BIT);
    glBindBuffer(GL_SHADER_STORAGE_BUFFER, output->buffer());
    const auto* const numbers = static_cast<const float*>(glMapBufferRange(
        GL_SHADER_STORAGE_BUFFER, 0, output->size(), GL_MAP_READ_BIT));
    return std::vector<float>(numbers + 1,
                              numbers + 1 + static_cast<int>(numbers[0]));
  }

  const platform::EglTestHost host_;
  DescribedNetwork network_{kFiles};
};

std::string AppendStep(const std::string& binding, const std::string& parameter,
                       const std::string& sizes) {
  return absl::StrCat(
      R"({"shader_header": "header", "shader_body": "append", )", sizes,
      R"("parameters": [{"name": "value", )", parameter, R"(}],
          "objects_mapping": [
            {"new_binding": 0, "access": "readonly", "action": "const",
             "orig_shader_id": 5, "orig_binding": )",
      binding, R"(},
            {"new_binding": 1, "access": "readwrite", "action": "buffer",
             "texbuf_id": "output"}]})");
}

TEST_F(DescribedNetworkTest, RunsProgramsInOrderWithAllTheyRead) {
  const std::string one =
      R"("workgroup_size": [1, 1, 1], "global_dim": [1, 1, 1], )";
  const std::string many =
      R"("workgroup_size": [1, 1, 34], "global_dim": [1, 1, 67], )";
  ASSERT_TRUE(Create(absl::StrCat(
      R"({"const_data": [
           {"orig_shader_id": 5, "binding": 1, "size": 8,
            "filename": ["ones", "twos"]},
           {"orig_shader_id": 5, "binding": 2, "dim": [1, 1, 2],
            "filename": ["twos", "ones"]},
           {"orig_shader_id": 5, "binding": 3, "dim": [1, 1],
            "filename": "twos"}],
         "buffers": [{"texbuf_id": "output", "size": 400}],
         "programs": [)",
      AppendStep("1", R"("type": "const", "value": [7])", many), ",",
      AppendStep("2", R"("type": "uniform", "value": [8])", one), ",",
      AppendStep("3", R"("type": "uniform", "value": [9])", one), "]}")));
  EXPECT_THAT(Run(), ElementsAre(7, 2, 2, 1, 2,  //
                                 8, 1, 1, 2, 1,  //
                                 9, 2, 1, 1, 1));
  // The last two share one.
  EXPECT_THAT(
      network_.GetBinaries(),
      ElementsAre(Key(std::tuple("header",
                                 "layout(local_size_x = 1, local_size_y = 1, "
                                 "local_size_z = 1) in;\n"
                                 "uniform mediump int value;\n",
                                 "append")),
                  Key(std::tuple("header",
                                 "layout(local_size_x = 1, local_size_y = 1, "
                                 "local_size_z = 34) in;\n"
                                 "const int value = 7;\n",
                                 "append"))));
}

TEST_F(DescribedNetworkTest, WritesParametersIntoPrograms) {
  ASSERT_TRUE(Create(R"({"programs": [
      {"shader_header": "header", "shader_body": "empty", "parameters": [
        {"name": "a", "type": "const", "value": [1, -2]},
        {"name": "b", "type": "const", "value": [1, 2, 3, 4]},
        {"name": "c", "type": "uniform", "value": [1, 2]},
        {"name": "d", "type": "uniform", "value": [1, 2, 3, 4]}]}]})"));
  EXPECT_THAT(network_.GetBinaries(),
              ElementsAre(Key(std::tuple("header",
                                         "const ivec2 a = ivec2(1,-2);\n"
                                         "const ivec4 b = ivec4(1,2,3,4);\n"
                                         "uniform mediump ivec2 c;\n"
                                         "uniform mediump ivec4 d;\n",
                                         "empty"))));
}

// Descriptions with a single entry.
std::string Texture(const std::string& members) {
  return absl::StrCat(R"({"textures": [{"texbuf_id": "a", )", members, "}]}");
}
std::string Program(const std::string& members) {
  return absl::StrCat(R"({"programs": [{"shader_header": "header", )", members,
                      "}]}");
}
std::string Parameter(const std::string& members) {
  return Program(absl::StrCat(R"("shader_body": "empty", "parameters": [{)",
                              members, "}]"));
}
std::string Mapping(const std::string& members) {
  return Program(absl::StrCat(
      R"("shader_body": "empty", "objects_mapping": [{)", members, "}]"));
}

TEST_F(DescribedNetworkTest, LeavesOutWhatMakesNoSense) {
  const std::string constant =
      R"("action": "const", "access": "readonly", "new_binding": 0)";
  const std::string texture =
      R"("action": "texture", "access": "writeonly", "new_binding": 0)";
  const struct {
    std::string description;
    const char* error;
  } cases[] = {
      {Texture(R"("dimension": [1, 1])"), "texture type is not set!"},
      {Texture(R"("type": "GL_RGBA8")"), "texture dimension is not set!"},
      {Texture(R"("type": "GL_RGBA8", "dimension": [1])"),
       "texture dimension is not supported! size = 1"},
      {Texture(R"("type": "GL_R8", "dimension": [1, 1])"),
       "Invalid texture type:GL_R8"},
      {Program(R"("parameters": [])"), "Program shader source is not set!"},
      {Program(R"("shader_body": "empty", "workgroup_size": [1, 1])"),
       "Program workgroup size setting is incorrect!"},
      {Program(R"("shader_body": "empty", "workgroup_size": [1, 1, 1],
                  "global_dim": [1])"),
       "workgroup_size / global_dim should be in 3-dimension array!"},
      {Parameter(R"("name": "a", "type": "const")"),
       "parameter name and value should be both be set!"},
      {Parameter(R"("name": "a", "type": "const", "value": [1, 2, 3])"),
       "Unsupported value size!"},
      {Parameter(R"("name": "a", "type": "float", "value": [1])"),
       "Unsupported type: float"},
      {Mapping(R"("access": "readonly")"), "No action assigned!"},
      {Mapping(R"("action": "const")"), "No access assigned!"},
      {Mapping(R"("action": "const", "access": "readonly")"),
       "No new_binding assigned!"},
      {Mapping(R"("action": "const", "access": "all", "new_binding": 0)"),
       "Unknown access type!"},
      {Mapping(constant), "const action setting missing!"},
      {Mapping(constant + R"(, "orig_shader_id": 5, "orig_binding": 6)"),
       "No map for 5:6"},
      {Mapping(texture), "action texture missing texbuf_id!"},
      {Mapping(texture + R"(, "texbuf_id": "b")"),
       "cannot find buffer/texture id b"},
  };
  for (const auto& c : cases) {
    const base::LogCapture log;
    DescribedNetwork network(kFiles);
    EXPECT_TRUE(
        network.Create(MakeEmbeddedFile("network.json", c.description), {}));
    network.Run();
    EXPECT_EQ(glGetError(), GL_NO_ERROR) << c.description;
    EXPECT_THAT(log.Errors(), Contains(c.error)) << c.description;
  }
}

TEST_F(DescribedNetworkTest, FailsWithoutAllItsParts) {
  const struct {
    const char* description;
    const char* error;
  } cases[] = {
      {"{", "network.json parse failed."},
      {R"({"const_data": [{"filename": "ones", "dim": [1]}]})",
       "Unsupported dimension number: 1"},
      {R"({"const_data": [{"filename": "threes", "size": 4}]})",
       "Buffer not found:threes"},
      {R"({"const_data": [{"filename": "ones", "dim": [1, 2]}]})",
       "Buffer too small:ones"},
      {R"({"programs": [{"shader_header": "header", "shader_body": "b"}]})",
       "Shader not found:b"},
      {R"({"programs": [{"shader_header": "ones", "shader_body": "empty"}]})",
       "CreateShader failed from source:"},
  };
  for (const auto& c : cases) {
    const base::LogCapture log;
    DescribedNetwork network(kFiles);
    EXPECT_FALSE(
        network.Create(MakeEmbeddedFile("network.json", c.description), {}));
    EXPECT_THAT(log.Errors(), Contains(c.error)) << c.description;
  }
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
