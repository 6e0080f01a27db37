/*
 * Wraps the making, filling and reading of GL objects so that callers get plain values, while
 * CheckOk() ends the program on a bad status.
 */
#include "research/ombrin/flow/opengl31/test_util.h"

#include "base/check.h"

namespace research::ombrin::flow::opengl {
namespace {

void CheckOk(const util::Status& status) { CHECK(status.ok()) << status; }

}  // namespace

GlShader CompileShader(const std::string& source) {
  GlShader shader;
  // GLSL ES wants the version directive first, so `source` must not bring its own.
  CheckOk(GlShader::Compile(
      GL_COMPUTE_SHADER,
      "#version 310 es\nlayout(local_size_x = 1) in;\n" + source, &shader));
  return shader;
}

GlBuffer MakeBuffer(const std::vector<float>& data) {
  GlBuffer buffer;
  CheckOk(CreateStorageBuffer(data.size(), &buffer));
  CheckOk(buffer.Write(data));
  return buffer;
}

std::vector<float> ContentsOf(const GlBuffer& buffer) {
  std::vector<float> data(buffer.bytes_size() / sizeof(float));
  CheckOk(buffer.Read(absl::MakeSpan(data)));
  return data;
}

}  // namespace research::ombrin::flow::opengl
